import { messageOf, openScreen, VeltoConstants, VeltoGlobal, writeLog, type AppScreen } from '../../base/index.ts';
import { DialogPopup, h, type WidgetLike } from '../../kit/index.ts';
import { deviceValue, lastSignIn } from '../../storage/index.ts';
import { Resources } from '../../styles/index.ts';
import { account } from '../account/account.ts';
import { connectionPrefix, readConnections, type StoredConnectionRecord } from '../account/connections.ts';
import { createLogo, imageOr, StepScreen } from '../forms/step-screen.ts';
import { ConnectionLock, type ConnectionScreen } from './unlock.ts';

/**
 * The list of stored connections. The steps that open one of them show on the same screen. The connection that was used
 * last opens by itself when the app has just started, when a notification has opened the app, and when there is no
 * other connection.
 */
export class VeltoApplicationsPanel extends StepScreen implements ConnectionScreen {
  /** True once the user has gone back to the list. A password is then asked for in a popup over it. */
  isListWanted = false;
  private readonly list = h('div', { class: 'connections' });
  private readonly addNew = h(
    'button',
    { class: 'connections-add addIcon icon-add', title: 'Add New', onclick: () => this.openLogin('New') },
    'Add New',
  );
  private connections: StoredConnectionRecord[] = [];
  /** The connection that opens by itself when the screen is entered. */
  private connectionToOpen: StoredConnectionRecord | undefined;

  /** `startKey` is the key of the screen that opens after the sign-in. */
  constructor(
    private readonly listTitle: string,
    startKey = '',
  ) {
    super(listTitle, startKey);
    this.setHeader(this.addNew);
  }

  /** Draws the list, and chooses the connection that opens by itself. */
  async generateAppPanel(keys: string[]): Promise<void> {
    this.connections = await readConnections(keys.filter((key) => key.startsWith('h:')));
    const [firstOne, secondOne] = this.connections;
    const rows = firstOne
      ? this.connections.map((connection) => this.createTile(connection))
      : [h('p', { class: 'errlabel' }, 'No connections available! Please create new connection..')];
    this.list.append(h('div', {}, ...rows));
    if (firstOne && VeltoGlobal.getInstance().deviceType === 'Tablet') {
      const src = `${firstOne.currhostUrl}/tarvex/images/ClientLogo.png`;
      this.list.append(imageOr(Resources.appLogo.uri, { class: 'sign-in-logo', src }));
    }

    const isFirstList = VeltoConstants.connectionListCount++ === 0;
    if (isFirstList || !secondOne || VeltoGlobal.getInstance().openedFromNotification) {
      const last = await lastSignIn.connection.read();
      this.connectionToOpen = this.connections.find((connection) => connectionPrefix(connection) === last) ?? firstOne;
    }
    this.showStep(
      this.listTitle,
      this.connectionToOpen ? h('div', { class: 'sign-in-start' }, createLogo()) : this.list,
      null,
    );
  }

  /**
   * Returns the stored values that describe the current connection; null where one is missing. They are for a program
   * that takes the connection over: the app itself doesn't call this.
   */
  async getStoredConnectionData(names: string[], buildNumber: string): Promise<Map<string, string | null>> {
    const data = new Map<string, string | null>();
    const add = async (...stored: string[]) => {
      for (const name of stored) data.set(name, await deviceValue(name).find());
    };
    try {
      await add('userName', 'CURR_CONN_ID');
      // "/h:SFA./" begins the names of what belongs to the connection "h:SFA".
      const prefix = data.get('CURR_CONN_ID') ?? '';
      await add(`${prefix}AuthenticateURL`, 'curConnection', prefix.slice(1, -2));
      for (const name of names) data.set(name, deviceValue(name).text || null);
      await add('GEO_POS_OPTION', 'APPL_DATE_FORMAT', 'APPL_DATETIME_FORMAT');
      data.set(`${prefix}BUILD_NO`, buildNumber);
      await add('DESCDETAILS', 'counter');
    } catch (error) {
      writeLog(`Exception inside getStoredConnectionData ${messageOf(error)}`);
    }
    return data;
  }

  private createTile(connection: StoredConnectionRecord): HTMLElement {
    const { selectedAppName, curDescrLable, curAppDesc, currhostUrl } = connection;
    const image = h('img', {
      class: 'appsImg',
      src: `${currhostUrl}/tarvex/images/${encodeURIComponent(selectedAppName.trim())}.png`,
      alt: '',
      onerror: () => image.replaceWith(h('span', { class: 'veltoConnImg' })),
    });
    // Without a description, this text already holds the application's name.
    const description = curAppDesc.includes('No description available') ? curAppDesc : `(${curAppDesc})`;
    return h(
      'button',
      { class: 'appPanelLabel', onclick: () => this.CommandExceute(connection) },
      h('span', { class: 'feedImgCntr' }, image),
      h('span', { class: 'descriptionLbl', id: `VeltoApplication_${curDescrLable}` }, curDescrLable),
      h('span', { class: 'applicationDescLabel' }, description),
    );
  }

  /** Opens the chosen connection. */
  CommandExceute(connection: StoredConnectionRecord): Promise<void> {
    return new ConnectionLock(this, connection, this.connections.length === 1).open();
  }

  override enter(): void {
    super.enter();
    const { connectionToOpen } = this;
    this.connectionToOpen = undefined;
    if (connectionToOpen) void this.CommandExceute(connectionToOpen);
    else this.element.querySelector<HTMLElement>('.pin-row input')?.focus();
  }

  showList(): void {
    this.isListWanted = true;
    this.showStep(this.listTitle, this.list, null);
  }

  /** Also closes the popup in which a step may have begun. */
  override showStep(title: string, content: WidgetLike, footer: WidgetLike | null): void {
    DialogPopup.hideAll();
    this.addNew.hidden = content !== this.list;
    super.showStep(title, content, footer);
  }

  editConnection(connection: StoredConnectionRecord): Promise<AppScreen> {
    DialogPopup.hideAll();
    account.connection = { ...connection };
    return this.openLogin('Edit');
  }

  private openLogin(purpose: 'New' | 'Edit'): Promise<AppScreen> {
    return openScreen('login', `${account.marker}:#${purpose}%${this.startKey}`);
  }
}

export async function openConnections(title: string, keys: string[], startKey?: string): Promise<AppScreen> {
  const panel = new VeltoApplicationsPanel(title, startKey);
  await panel.generateAppPanel(keys);
  return panel;
}
