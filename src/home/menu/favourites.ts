import { perSession, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { readFavourites, type MenuEntry } from '../../contract/index.ts';
import { KeptAnswer } from './kept-answer.ts';

const parametersFor = (ACTION: string) => ({
  ACTION,
  APPL_NAME: VeltoConstants.conApplNm,
  LOGIN_MODE: VeltoGlobal.getInstance().loginMode,
});

/** The user's own short list of menu entries in the application at hand. */
export class VeltoMobFvrtGridGen extends KeptAnswer<MenuEntry[]> {
  static readonly getInstance = perSession(() => new VeltoMobFvrtGridGen());

  private constructor() {
    super({
      servlet: 'MVeltoFavouriteServlet',
      parameters: parametersFor('FAVOURITE'),
      name: `${VeltoConstants.userId}_FAVOURITE`,
    });
  }

  protected read(text: string): MenuEntry[] {
    return readFavourites(text);
  }

  /** Puts the entry's object on the list. */
  add({ objName }: MenuEntry): Promise<void> {
    return this.renew({ parameters: { ...parametersFor('UPDATE'), OBJ_NAME: objName, UPDATE_FLAG: 'true' } });
  }
}

/** Puts an entry among the user's favourites. They show it at once, and keep it on the device. */
export const addToFavourite = (entry: MenuEntry): Promise<void> => VeltoMobFvrtGridGen.getInstance().add(entry);
