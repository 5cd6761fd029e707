import { equalsIgnoreCase, getCommonParams, perSession, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { readMenu, wizardServlet, type MenuEntry, type MenuTree } from '../../contract/index.ts';
import { cachedSource, SuiteAnswer, userMenu } from '../../objects/index.ts';

export const isFolder = ({ menuType }: MenuEntry): boolean => equalsIgnoreCase(menuType, 'FOLDER');

/** Whether the entry opens a new transaction, on top of the object's list. */
export const isForAdding = ({ openKind }: MenuEntry): boolean => equalsIgnoreCase(openKind, 'A');

/** The current application's menu, one for each session. The device's copy is shown while the server is asked. */
export class VeltoExpFeedGen extends SuiteAnswer<MenuTree> {
  static readonly getInstance = perSession(() => new VeltoExpFeedGen());

  private constructor() {
    const question = {
      servlet: wizardServlet,
      parameters: {
        ACTION: 'EXPLORER',
        APPL_NAME: VeltoConstants.conApplNm.toUpperCase(),
        IS_MOBILE: 'true',
        ...(VeltoGlobal.getInstance().isHostedMode() ? {} : Object.fromEntries(getCommonParams())),
      },
      name: `${VeltoConstants.userId}_/tarvex/${wizardServlet}?ACTION=EXPLORER`,
    };
    super({ ...cachedSource(question, readMenu), showsCopyFirst: true });
    this.events.on('change', ({ value }) => {
      // The answer may arrive after another session has begun.
      if (value && this === VeltoExpFeedGen.getInstance()) userMenu.entries = [...value.entries.values()];
    });
  }
}
