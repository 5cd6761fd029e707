import { perSession, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { readFavourites, type MenuEntry } from '../../contract/index.ts';
import { askAnew, cachedSource, SuiteAnswer, type CachedQuestion } from '../../objects/index.ts';

const parametersFor = (ACTION: string) => ({
  ACTION,
  APPL_NAME: VeltoConstants.conApplNm,
  LOGIN_MODE: VeltoGlobal.getInstance().loginMode,
});

/** The user's own short list of menu entries in the application at hand. */
export class VeltoMobFvrtGridGen extends SuiteAnswer<MenuEntry[]> {
  static readonly getInstance = perSession(() => new VeltoMobFvrtGridGen());
  private readonly question: CachedQuestion;

  private constructor() {
    const question = {
      servlet: 'MVeltoFavouriteServlet',
      parameters: parametersFor('FAVOURITE'),
      name: `${VeltoConstants.userId}_FAVOURITE`,
    };
    super({ ...cachedSource(question, readFavourites), showsCopyFirst: true });
    this.question = question;
  }

  /** Puts the entry's object on the list. The server answers with the new list. */
  async add({ objName }: MenuEntry): Promise<void> {
    const parameters = { ...parametersFor('UPDATE'), OBJ_NAME: objName, UPDATE_FLAG: 'true' };
    this.set(readFavourites(await askAnew({ ...this.question, parameters })));
  }
}

/** Puts an entry among the user's favourites. They show it at once, and keep it on the device. */
export const addToFavourite = (entry: MenuEntry): Promise<void> => VeltoMobFvrtGridGen.getInstance().add(entry);
