/*
 * Shows the stored connections as tiles, or opens one of them by itself. openConnections builds
 * the panel and has generateAppPanel fill it; that also decides whether a connection opens
 * unasked. In that case only a logo is shown, and enter starts the connection when the screen
 * appears. A tapped tile takes the same path through CommandExceute, which hands this panel to a
 * ConnectionLock as its screen.
 */
import { openScreen, VeltoConstants, VeltoGlobal, type AppScreen } from '../base/index.ts';
import { DialogPopup, h, type WidgetLike } from '../kit/index.ts';
import { Resources } from '../styles/index.ts';
import { connectionPrefix, readConnections, readForAll, type StoredConnectionRecord } from './connections.ts';
import { signInSession } from './session.ts';
import { createLogo, imageOr, StepScreen } from './step-screen.ts';
import { ConnectionLock, type ConnectionScreen } from './unlock.ts';

/** Lists the stored connections, and lends its screen to what opens one of them. */
export class VeltoApplicationsPanel extends StepScreen implements ConnectionScreen {
  isListWanted = false;
  /**
   * Filled by appending, so generateAppPanel is meant to run once for each panel.
   */
  private readonly list = h('div', { class: 'connections' });
  private connections: StoredConnectionRecord[] = [];
  /** Opens by itself as soon as the screen shows. */
  private first: StoredConnectionRecord | undefined;

  constructor(
    private readonly listTitle: string,
    startKey = '',
  ) {
    super(listTitle, startKey);
    const addNew = () => this.openLogin('New');
    this.setHeader(h('button', { class: 'addIcon icon-add', title: 'Add New', onclick: addNew }, 'Add New'));
  }

  async generateAppPanel(keys: string[]): Promise<void> {
    this.connections = await readConnections(keys.filter((key) => key.startsWith('h:')));
    const [one, another] = this.connections;
    if (!one)
      this.list.append(h('p', { class: 'errlabel' }, 'No connections available! Please create new connection..'));
    this.list.append(...this.connections.map((connection) => this.createTile(connection)));

    // The counter is compared before it is raised: at 0 this is the first list, and from the next
    // panel on it is not.
    const isFirstList = VeltoConstants.connectionLists++ === 0;
    // Without any connection this branch runs too, but first stays undefined and the list with its
    // message is shown.
    if (isFirstList || !another || VeltoGlobal.getInstance().openedFromNotification) {
      const last = await readForAll('curConnection');
      // The connection used last is preferred; if it is not among these, the first one opens.
      this.first = this.connections.find((connection) => connectionPrefix(connection) === last) ?? one;
    }
    this.showStep(this.listTitle, this.first ? h('div', { class: 'sign-in-start' }, createLogo()) : this.list, null);
  }

  private createTile(connection: StoredConnectionRecord): HTMLElement {
    const { selectedAppName, curDescrLable, curAppDesc, currhostUrl } = connection;
    const image = imageOr(Resources.appLogo.uri, {
      class: 'appsImg',
      src: `${currhostUrl}/tarvex/images/${encodeURIComponent(selectedAppName.trim())}.png`,
    });
    // The application's name is added only where the description says nothing: "SFA(No description
    // available)", but "(Sales)" for a described one.
    const name = curAppDesc.includes('No description available') ? selectedAppName : '';
    return h(
      'button',
      { class: 'appPanelLabel', onclick: () => this.CommandExceute(connection) },
      h('span', { class: 'feedImgCntr' }, image),
      h('span', { class: 'descriptionLbl', id: `VeltoApplication_${curDescrLable}` }, curDescrLable),
      h('span', { class: 'applicationDescLabel' }, `${name}(${curAppDesc})`),
    );
  }

  /** A connection is chosen. */
  CommandExceute(connection: StoredConnectionRecord): Promise<void> {
    return new ConnectionLock(this, connection, this.connections.length === 1).open();
  }

  override enter(): void {
    super.enter();
    const { first } = this;
    // Cleared before opening, so that coming back to this screen doesn't open the connection
    // again.
    this.first = undefined;
    if (first) void this.CommandExceute(first);
  }

  showList(): void {
    this.isListWanted = true;
    // Calls the inherited showStep directly, so the hideAll in the override below is not run for
    // the list.
    super.showStep(this.listTitle, this.list, null);
  }

  /** A step takes the whole screen, also from a popup. */
  override showStep(title: string, content: WidgetLike, footer: WidgetLike | null): void {
    DialogPopup.hideAll();
    super.showStep(title, content, footer);
  }

  editConnection(connection: StoredConnectionRecord): Promise<AppScreen> {
    // A copy, so that assigning other values to the session's connection doesn't alter the record
    // behind the tile.
    signInSession.connection = { ...connection };
    return this.openLogin('Edit');
  }

  private openLogin(purpose: 'New' | 'Edit'): Promise<AppScreen> {
    // With marker "M" and start key "K", editing gives "M:#Edit%K".
    return openScreen('login', `${signInSession.marker}:#${purpose}%${this.startKey}`);
  }
}

export async function openConnections(title: string, keys: string[], startKey?: string): Promise<AppScreen> {
  const panel = new VeltoApplicationsPanel(title, startKey);
  await panel.generateAppPanel(keys);
  return panel;
}
