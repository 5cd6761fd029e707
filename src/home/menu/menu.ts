import { equalsIgnoreCase, getCommonParams, perSession, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { readMenu, type MenuEntry, type MenuTree } from '../../contract/index.ts';
import { userMenu, wizardServlet } from '../../objects/index.ts';
import { KeptAnswer } from './kept-answer.ts';

export const isFolder = ({ menuType }: MenuEntry): boolean => equalsIgnoreCase(menuType, 'FOLDER');

/** The entry opens a new transaction over the object's list. */
export const isForAdding = ({ openKind }: MenuEntry): boolean => equalsIgnoreCase(openKind, 'A');

/** The menu of the application at hand, one for each session. */
export class VeltoExpFeedGen extends KeptAnswer<MenuTree> {
  static readonly getInstance = perSession(() => new VeltoExpFeedGen());

  private constructor() {
    super({
      servlet: wizardServlet,
      parameters: {
        ACTION: 'EXPLORER',
        APPL_NAME: VeltoConstants.conApplNm.toUpperCase(),
        IS_MOBILE: 'true',
        ...(VeltoGlobal.getInstance().isHostedMode() ? {} : Object.fromEntries(getCommonParams())),
      },
      name: `${VeltoConstants.userId}_/tarvex/RIAWizardHandlerServlet?ACTION=EXPLORER`,
      isUsable: (text) => text.trimEnd().endsWith('</Root>'),
    });
  }

  protected read(text: string): MenuTree {
    const tree = readMenu(text);
    // An answer may come when another session has begun.
    if (this === VeltoExpFeedGen.getInstance()) userMenu.entries = [...tree.entries.values()];
    return tree;
  }
}
