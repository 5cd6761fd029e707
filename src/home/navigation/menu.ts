import {
  equalsIgnoreCase,
  Events,
  getCommonParams,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
} from '../../base/index.ts';
import { readMenu, type MenuEntry, type MenuTree } from '../../contract/index.ts';
import { askServer, findCached, userMenu, wizardServlet, type Question } from '../../objects/index.ts';
import { isOffline } from '../../offline/index.ts';

export const isFolder = ({ menuType }: MenuEntry): boolean => equalsIgnoreCase(menuType, 'FOLDER');

/** The entry opens a new transaction over the object's list. */
export const isForAdding = ({ openKind }: MenuEntry): boolean => equalsIgnoreCase(openKind, 'A');

const question = (): Question => ({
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

/** The menu of the application at hand, kept as long as the session lasts. */
export class VeltoExpFeedGen {
  private static instance: VeltoExpFeedGen | undefined;
  static getInstance(): VeltoExpFeedGen {
    return (this.instance ??= new VeltoExpFeedGen());
  }

  /** The server's menu has taken the place of the device's copy. */
  readonly events = new Events<{ change: MenuTree }>();
  private application = '';
  private tree: Promise<MenuTree> | null = null;

  private constructor() {
    VeltoGlobal.getInstance().events.on('signedIn', () => this.forget());
  }

  /** At once where the device has a copy; the server is asked all the same, as rights come and go. */
  getTree(): Promise<MenuTree> {
    if (this.application !== VeltoConstants.conApplNm) this.forget();
    this.application = VeltoConstants.conApplNm;
    return (this.tree ??= this.load().catch((error) => {
      this.forget();
      throw error;
    }));
  }

  private forget(): void {
    this.tree = null;
    userMenu.entries = [];
  }

  private take(text: string): MenuTree {
    const tree = readMenu(text);
    userMenu.entries = [...tree.entries.values()];
    return tree;
  }

  private async load(): Promise<MenuTree> {
    const copy = await findCached(question());
    if (copy) {
      if (!isOffline()) this.refresh(copy).catch((error) => writeLog(`The menu stays as it was: ${messageOf(error)}`));
      return this.take(copy);
    }
    const text = await askServer(question());
    if (text === null) throw new Error('The server tells of no menu.');
    return this.take(text);
  }

  private async refresh(copy: string): Promise<void> {
    const { tree } = this;
    const text = await askServer({ ...question(), info: null });
    if (text === null || text.trim() === copy || tree !== this.tree) return;
    const news = this.take(text);
    this.tree = Promise.resolve(news);
    this.events.emit('change', news);
  }
}
