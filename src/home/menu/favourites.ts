import { getCommonParams, perSession, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { readFavourites, type MenuEntry } from '../../contract/index.ts';
import { askAnew, cachedSource, SuiteAnswer, type CachedQuestion } from '../../objects/index.ts';

const parametersFor = (ACTION: string) => ({
  ACTION,
  APPL_NAME: VeltoConstants.conApplNm,
  LOGIN_MODE: VeltoGlobal.getInstance().loginMode,
});

/** The user's favourites among the current application's menu entries. */
export class VeltoMobFvrtGridGen extends SuiteAnswer<MenuEntry[]> {
  static readonly getInstance = perSession(() => new VeltoMobFvrtGridGen());
  private readonly question: CachedQuestion;

  private constructor() {
    const question = {
      servlet: 'MVeltoFavouriteServlet',
      parameters: {
        ...parametersFor('FAVOURITE'),
        ...(VeltoGlobal.getInstance().isHostedMode() ? {} : Object.fromEntries(getCommonParams())),
      },
      name: `${VeltoConstants.userId}_FAVOURITE`,
    };
    super({ ...cachedSource(question, readFavourites), showsCopyFirst: true });
    this.question = question;
  }

  /** Adds an entry's object to the favourites. The server answers with the new list. */
  async add({ objName }: MenuEntry): Promise<void> {
    const parameters = { ...parametersFor('UPDATE'), OBJ_NAME: objName, UPDATE_FLAG: 'true' };
    this.set(readFavourites(await askAnew({ ...this.question, parameters })));
  }
}

/** Adds an entry to the user's favourites, on the server and on the device. */
export const addToFavourite = (entry: MenuEntry): Promise<void> => VeltoMobFvrtGridGen.getInstance().add(entry);
