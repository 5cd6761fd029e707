import { getCommonParams, perSession, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { readFavourites, type MenuEntry } from '../../contract/index.ts';
import { askForChange } from '../../net/index.ts';
import { cachedSource, keepCached, SuiteAnswer, type CachedQuestion } from '../../objects/index.ts';

const parametersFor = (ACTION: string) => ({
  ACTION,
  APPL_NAME: VeltoConstants.conApplNm,
  LOGIN_MODE: VeltoGlobal.getInstance().loginMode,
});

function canBeRead(answer: string): boolean {
  try {
    readFavourites(answer);
    return true;
  } catch {
    return false;
  }
}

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
      isUsable: canBeRead,
    };
    super({ ...cachedSource(question, readFavourites), showsCopyFirst: true });
    this.question = question;
  }

  /** Adds an entry's object to the favourites. If the server does not answer with the new list, it is asked for it. */
  async add({ objName }: MenuEntry): Promise<void> {
    const { servlet, name } = this.question;
    const parameters = { ...parametersFor('UPDATE'), OBJ_NAME: objName, UPDATE_FLAG: 'true' };
    const answer = await askForChange({ servlet, parameters }, 'repeat');
    const entries = canBeRead(answer) ? readFavourites(answer) : [];
    if (!entries.length) return this.reload();
    this.set(entries);
    await keepCached(name, answer);
  }
}

/** Adds an entry to the user's favourites, on the server and on the device. */
export const addToFavourite = (entry: MenuEntry): Promise<void> => VeltoMobFvrtGridGen.getInstance().add(entry);
