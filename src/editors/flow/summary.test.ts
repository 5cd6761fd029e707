import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordsOf } from '../../../server/company/index.ts';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { MenuEntry, writeObjectDetails, type ActionInfoBean, type LinkActionInfoBean } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { registerOfflineRoad } from '../../net/index.ts';
import { listKept, offlineRoad } from '../../offline/index.ts';
import { EditorSession, type EditorMode, type EditorScreen } from '../core/session.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { showSummary } from './index.ts';

/** A screen around an editor that only notes what the summary wants of it. */
class Screen extends WallToWallPanel implements EditorScreen {
  readonly asked: string[] = [];
  constructor(readonly session: EditorSession) {
    super('Sales Orders');
  }
  begin(mode: EditorMode, key = ''): Promise<boolean> {
    this.asked.push(`begin ${mode} ${key}`.trim());
    return Promise.resolve(true);
  }
  leave(): void {
    this.asked.push('leave');
    this.dispose();
  }
}

const before = { ...VeltoConstants };
const state = VeltoGlobal.getInstance();
const page = window as {
  onPageLoad?: (title: string, dataXml: string) => void;
  disableSummaryButton?: (title: string) => void;
};
let suite: TestSuite;
let screen: Screen;

beforeEach(() => {
  suite = startSuite();
  suite.signIn('OMAR');
  localStorage.clear();
  Object.assign(VeltoConstants, before, { userId: 'OMAR', conApplNm: 'SFA', GEO_POS_OPTION: '0', deviceUuid: 'd' });
  state.setSignedIn(true);
  registerOfflineRoad(offlineRoad);
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
});
afterEach(() => {
  state.offline = false;
  delete page.onPageLoad;
  screen.dispose();
  screen.session.end();
  suite.stop();
});

/** Saves an open order once more and shows its summary. */
async function save(
  key = 'SO-1140',
  html = '<table><td>877.90</td></table><img src=x onerror="alert(1)">',
  isOffline = false,
): Promise<void> {
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T', isOfflineEnabled: 'true' });
  const session = new EditorSession({ entry, mode: 'E', key });
  expect(await session.open()).toBe(true);
  expect(await session.next()).toBe(true);
  screen = new Screen(session);
  document.body.append(screen.element);
  state.offline = isOffline;
  const finished = await session.finish();
  const message = finished!.isWaiting ? 'It waits' : `Completed ${finished!.tranId}`;
  showSummary(screen, { ...finished!, html, message });
}

const buttons = () => [...document.querySelectorAll<HTMLButtonElement>('#summaryActionPanel > button')];
const titles = () => buttons().map(({ textContent }) => textContent);
const tap = (title: string) =>
  buttons()
    .find(({ id }) => id === title)!
    .click();
const orders = () => recordsOf(suite.company, 'sales_order').map(([head]) => head!.values);
const order = () => orders().find(({ order_no }) => order_no === 'SO-1140');

test('a saved transaction shows what the server draws of it, without what would run', async () => {
  await save();
  await vi.waitFor(() => expect(document.querySelector('#summaryDataPreviewPanel')!.textContent).toBe('877.90'));
  expect(document.querySelector('#summaryDataPreviewPanel img')!.hasAttribute('onerror')).toBe(false);
  expect(document.activeElement!.textContent).toBe('Completed SO-1140');
  expect(titles()).toEqual(['New', 'Edit', 'Confirm', 'Delete', 'Close']);
});

test.each([
  ['New', 'begin A'],
  ['Edit', 'begin E SO-1140'],
  ['Delete', 'leave'],
  ['Close', 'leave'],
])('%s: %s', async (title, asked) => {
  await save();
  tap(title);
  await vi.waitFor(() => expect(screen.asked).toEqual([asked]));
  expect(order() === undefined).toBe(title === 'Delete');
  await vi.waitFor(() => expect(buttons()).toEqual([]));
});

test('an action that the server runs leaves the summary open, tells how it went and shows what it has changed', async () => {
  await save();
  const news = document.querySelector('.summary-news')!;
  const asks = () => suite.requests.filter(({ url }) => url.includes('WebQXTServiceHandlerServlet2')).length;
  suite.try('errors', { match: 'WebQXTServiceHandlerServlet2' });
  tap('Confirm');
  await vi.waitFor(() => expect(buttons()[2]!.ariaBusy).toBeNull());
  expect([asks(), news.textContent, order()!.order_status]).toEqual([1, '', 'O']);
  tap('Confirm');
  await vi.waitFor(() => expect(news.textContent).toBe('Confirm: done'));
  expect(order()!.order_status).toBe('C');
  await vi.waitFor(() => expect(document.querySelector('.previewPanelStyle')!.textContent).toContain('Confirmed'));
});

test('what waits on the device can be deleted there, and the server is asked nothing about it', async () => {
  await save('SO-1139', '', true);
  expect(document.body.textContent).toContain('It waits');
  expect(titles()).toEqual(['New', 'Delete', 'Close']);
  expect(await listKept()).toHaveLength(1);
  tap('Delete');
  await vi.waitFor(() => expect(screen.asked).toEqual(['leave']));
  expect(await listKept()).toEqual([]);
  expect(orders().some(({ order_no }) => order_no === 'SO-1139')).toBe(true);
});

/** Shows the summary again with other actions and links. */
function showWith(actions: Partial<ActionInfoBean>[], links: Partial<LinkActionInfoBean>[] = []): void {
  const { details } = screen.session;
  const ofSummary = actions.map((action) => ({ objContext: '3', ...action }));
  const { forms } = details;
  details.setDetails(writeObjectDetails({ object: details.object!, forms, actions: ofSummary, links }));
  document.querySelector('#summary-maincontainer')!.remove();
  const saved = { editFlag: 'E', tranId: 'SO-1140', rows: [], dataXml: '<Root/>', isWaiting: false };
  showSummary(screen, { ...saved, html: '<p>Saved</p>', message: '' });
}

test('the first five actions that have something to do here get a button, and the script of the object sees all', async () => {
  await save();
  page.onPageLoad = vi.fn((title) => title === 'Print' && page.disableSummaryButton!(' Print '));
  const run = ['Confirm', 'Print', 'Send', 'Archive', 'Sixth'].map((title) => ({
    title,
    actionType: 'U',
    serviceHandler: '2',
  }));
  const others = [
    { title: 'Again', actionType: 'S', id: 'A' },
    { title: 'Unknown', actionType: 'S', id: 'Q' },
    { title: 'Offer', actionType: 'U', serviceHandler: '4' },
  ];
  showWith([...others, ...run], [{ title: 'Customer', formNo: '3' }]);
  expect(titles()).toEqual(['Again', 'Confirm', 'Print', 'Send', 'Archive', 'Close']);
  expect(page.onPageLoad).toHaveBeenCalledTimes(9);
  expect(page.onPageLoad).toHaveBeenLastCalledWith('Customer', '<Root/>');
  expect(buttons().filter((button) => button.disabled).map(({ id }) => id)).toEqual(['Print']); // prettier-ignore
});

test.each([
  ['ExportServlet', 'X', '/tarvex/ExportServlet?OBJ_NAME=sales_order&REF_ID=SO-1140&ACTION=DOWNLOAD_XML&'],
  ['/files/get?kind=1', 'Z', '/files/get?kind=1&OBJ_NAME=sales_order&REF_ID=SO-1140&FILTERQUERY='],
])('a download by %s', async (serviceCodeCData, id, address) => {
  await save();
  VeltoConstants.hostUrl = 'https://suite.example';
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  showWith([{ title: 'As a file', actionType: 'U', serviceHandler: '1', id, serviceCodeCData }]);
  tap('As a file');
  await vi.waitFor(() => expect(screen.asked).toEqual(['leave']));
  expect(open.mock.calls[0]![0]).toContain(`https://suite.example${address}`);
});
