import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as frame } from 'vitest/browser';
import { recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { defineScreen, replacePlainAlert, VeltoGlobal } from '../../base/index.ts';
import { DeviceFileUtil } from '../../bridges/index.ts';
import { MenuEntry, writeObjectDetails, type ActionInfoBean, type LinkActionInfoBean } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { listWaiting } from '../../offline/index.ts';
import type { EditorScreen } from '../interfaces/index.ts';
import { getAllFormSummaryXsl, OpenTransaction, type EditorMode } from '../transaction/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { showSummary } from './index.ts';

/** A screen around an editor that only notes what the summary wants of it. */
class Screen extends WallToWallPanel implements EditorScreen {
  /**
   * Compared as a whole array, so a second or unwanted call fails a test as much as a missing one.
   */
  readonly calls: string[] = [];
  constructor(readonly transaction: OpenTransaction) {
    super('Sales Orders');
  }
  /**
   * Answers true, upon which the summary disposes itself; after false it would stay open. Without
   * a key the trim leaves "begin A".
   */
  begin(mode: EditorMode, key = ''): Promise<boolean> {
    this.calls.push(`begin ${mode} ${key}`.trim());
    return Promise.resolve(true);
  }
  leave(): void {
    this.calls.push('leave');
    this.dispose();
  }
}

const state = VeltoGlobal.getInstance();
/**
 * Both are optional because `onPageLoad` exists only while a test sets it, and the other one comes
 * with the first summary that has markup.
 */
const pageWindow = window as {
  onPageLoad?: (title: string, dataXml: string) => void;
  disableSummaryButton?: (title: string) => void;
};
let suite: TestSuite;
let screen: Screen;

beforeEach(() => {
  suite = startSession('OMAR');
  // New, Edit, Delete and downloads ask a question first, and would wait here for an answer that
  // nobody gives.
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
});
afterEach(() => {
  delete pageWindow.onPageLoad;
  screen.dispose();
  screen.transaction.end();
});

/** Saves an open order once more and shows its summary: the given markup, or the server's own if that is null. */
async function save(
  key = 'SO-1140',
  html: string | null = '<table><td>877.90</td></table><img src=x onerror="alert(1)">',
  isOffline = false,
): Promise<void> {
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T', isOfflineEnabled: 'true' });
  const transaction = new OpenTransaction({ entry, mode: 'E', key });
  expect(await transaction.open()).toBe(true);
  expect(await transaction.mainForms.next()).toBe(true);
  screen = new Screen(transaction);
  document.body.append(screen.element);
  // Set after the order has been opened, so that only the finish happens offline and the change is
  // left waiting on the device.
  state.offline = isOffline;
  const finished = await transaction.finish();
  const message = finished!.isWaiting ? 'It waits' : `Completed ${finished!.tranId}`;
  // Only null asks the server for markup. An empty string stays empty, which gives a summary
  // without preview and without calls of the object's script.
  const markup = html ?? (await getAllFormSummaryXsl('sales_order', finished!)).html;
  showSummary(screen, { ...finished!, html: markup, message });
}

const buttons = () => [...document.querySelectorAll<HTMLButtonElement>('#summaryActionPanel > button')];
const titles = () => buttons().map(({ textContent }) => textContent);
/**
 * A button has its title as id. A title without a button throws here, so a test cannot pass by
 * tapping nothing.
 */
const tap = (title: string) =>
  buttons()
    .find(({ id }) => id === title)!
    .click();
const orders = () => recordsOf(suite.company, 'sales_order').map(([head]) => head!.values);
const order = () => orders().find(({ order_no }) => order_no === 'SO-1140');

test('a saved transaction shows what the server draws of it, without what would run', async () => {
  await save();
  // The preview is empty at first: its markup is added once the code that cleans it has loaded.
  await vi.waitFor(() => expect(document.querySelector('#summaryDataPreviewPanel')!.textContent).toBe('877.90'));
  expect(document.querySelector('#summaryDataPreviewPanel img')!.hasAttribute('onerror')).toBe(false);
  expect(document.activeElement!.textContent).toBe('Completed SO-1140');
  expect(titles()).toEqual(['New', 'Edit', 'Confirm', 'Delete', 'Customer', 'Close']);
});

test('the lines of an order fit on a phone, with their amounts', async () => {
  await frame.viewport(360, 640);
  onTestFinished(() => frame.viewport(414, 896));
  await save('SO-1140', null);
  const preview = await vi.waitFor(() => document.querySelector('#summaryDataPreviewPanel')!);
  await vi.waitFor(() => expect(preview.textContent).toContain('Amount'));
  expect(preview.scrollWidth).toBe(preview.clientWidth);
});

test.each([
  ['New', 'begin A'],
  ['Edit', 'begin E SO-1140'],
  ['Delete', 'leave'],
  ['Close', 'leave'],
])('%s: %s', async (title, expected) => {
  await save();
  tap(title);
  await vi.waitFor(() => expect(screen.calls).toEqual([expected]));
  // Only Delete may take the order from the server; after the other three it must still be there.
  expect(order() === undefined).toBe(title === 'Delete');
  await vi.waitFor(() => expect(buttons()).toEqual([]));
});

test('an action that the server runs leaves the summary open, tells how it went and shows what it has changed', async () => {
  await save();
  const news = document.querySelector('.summary-news')!;
  const asks = () => suite.requests.filter(({ url }) => url.includes('WebQXTServiceHandlerServlet2')).length;
  suite.try('errors', { match: 'WebQXTServiceHandlerServlet2' });
  tap('Confirm');
  // Confirm asks no question, so the tap marks the button busy at once, and null here means that
  // the action has ended.
  await vi.waitFor(() => expect(buttons()[2]!.ariaBusy).toBeNull());
  // After the failure there was one request, no "done" in the notice, and the order is still open.
  // The second tap shows that the button works again.
  expect([asks(), news.textContent, order()!.order_status]).toEqual([1, '', 'O']);
  tap('Confirm');
  await vi.waitFor(() => expect(news.textContent).toBe('Confirm: done'));
  expect(order()!.order_status).toBe('C');
  await vi.waitFor(() => expect(document.querySelector('.previewPanelStyle')!.textContent).toContain('Confirmed'));
});

test('what waits on the device can be deleted there, and the server is asked nothing about it', async () => {
  await save('SO-1139', '', true);
  expect(document.body.textContent).toContain('It waits');
  // While the order waits, only actions that begin another one or remove this one are left, and
  // links are dropped.
  expect(titles()).toEqual(['New', 'Delete', 'Close']);
  expect(await listWaiting()).toHaveLength(1);
  tap('Delete');
  await vi.waitFor(() => expect(screen.calls).toEqual(['leave']));
  expect(await listWaiting()).toEqual([]);
  // Deleting took away the waiting change only; the order itself is still on the server.
  expect(orders().some(({ order_no }) => order_no === 'SO-1139')).toBe(true);
});

/** Shows the summary again with other actions and links. */
function showWith(actions: Partial<ActionInfoBean>[], links: Partial<LinkActionInfoBean>[] = []): void {
  const { details } = screen.transaction;
  // The summary's number is that of the last form plus one: 3 for an order with two forms.
  const ofSummary = actions.map((action) => ({ objContext: '3', ...action }));
  const { forms } = details;
  details.setDetails(writeObjectDetails({ object: details.object!, forms, actions: ofSummary, links }));
  // Buttons are found by a selector over the whole document, so those of the earlier summary would
  // be counted too.
  document.querySelector('#summary-maincontainer')!.remove();
  const saved = { editFlag: 'E', tranId: 'SO-1140', rows: [], dataXml: '<Root/>', isWaiting: false };
  showSummary(screen, { ...saved, html: '<p>Saved</p>', message: '' });
}

test('the first five actions that have something to do here leave no room for links, and the script of the object sees all', async () => {
  await save();
  // The blanks around the title check that it is trimmed before the button is looked up.
  pageWindow.onPageLoad = vi.fn((title) => title === 'Print' && pageWindow.disableSummaryButton!(' Print '));
  const run = ['Confirm', 'Print', 'Send', 'Archive', 'Sixth'].map((title) => ({
    title,
    actionType: 'U',
    serviceHandler: '2',
  }));
  // Only "Again" gets a button of these three. With the five of `run` that makes six, so "Sixth"
  // is cut off and no room is left for the link.
  const others = [
    { title: 'Again', actionType: 'S', id: 'A' },
    { title: 'Unknown', actionType: 'S', id: 'Q' },
    { title: 'Offer', actionType: 'U', serviceHandler: '4' },
  ];
  showWith([...others, ...run], [{ title: 'Customer', formNo: '3' }]);
  expect(titles()).toEqual(['Again', 'Confirm', 'Print', 'Send', 'Archive', 'Close']);
  // Eight actions and one link: the script is called for titles without a button too.
  expect(pageWindow.onPageLoad).toHaveBeenCalledTimes(9);
  expect(pageWindow.onPageLoad).toHaveBeenLastCalledWith('Customer', '<Root/>');
  expect(
    buttons()
      .filter((button) => button.disabled)
      .map(({ id }) => id),
  ).toEqual(['Print']);
});

test.each([
  ['false', '2', ''],
  ['false', '3', ''],
  ['The credit limit is reached.', '2', 'The credit limit is reached.'],
  ['Sent to two customers.', '3', 'Sent to two customers.'],
  ['<p>Sent<br>', '6', 'Send: done'],
])('after the answer %j to an action of handler %s, the summary says %j', async (body, serviceHandler, news) => {
  await save();
  const tell = vi.fn();
  replacePlainAlert(tell);
  showWith([{ title: 'Send', actionType: 'U', serviceHandler }]);
  const answer = vi.spyOn(suite, 'answer').mockResolvedValue({ status: 200, type: 'text/plain', body });
  tap('Send');
  await vi.waitFor(() => expect(answer).toHaveBeenCalled());
  await vi.waitFor(() => expect(buttons()[0]!.ariaBusy).toBeNull());
  answer.mockRestore();
  // A refusal is told once, either in the notice or, for a bare "false", by an alert, but never by
  // both.
  expect([document.querySelector('.summary-news')!.textContent, tell.mock.calls.length]).toEqual([news, news ? 0 : 1]);
});

test('a download brings the file that the server makes of the record, and no error page in its place', async () => {
  await save();
  const showAlert = vi.fn();
  replacePlainAlert(showAlert);
  const saveForUser = vi.spyOn(DeviceFileUtil, 'saveForUser').mockResolvedValue();
  showWith([
    { title: 'As a file', actionType: 'U', serviceHandler: '1', id: 'X', serviceCodeCData: 'RecordFileServlet' },
  ]);
  // The alerts add up over both rounds, hence `at + 1`: one after the first, two after the second.
  for (const [at, refusal] of (['page', 'no'] as const).entries()) {
    suite.try(refusal, { match: 'RecordFileServlet' });
    tap('As a file');
    await vi.waitFor(() => expect(showAlert).toHaveBeenCalledTimes(at + 1));
    // The alert comes before the button is released, and a tap while the page is busy would be
    // ignored.
    await vi.waitFor(() => expect(buttons()[0]!.ariaBusy).toBeNull());
  }
  expect(saveForUser).not.toHaveBeenCalled();
  tap('As a file');
  await vi.waitFor(() => expect(saveForUser).toHaveBeenCalledWith(expect.any(Blob), 'sales_order_SO-1140.xml', 'XML'));
  expect(screen.calls).toEqual([]);
});

test('links of the record stand on its summary and lead on from there', async () => {
  const opened: unknown[] = [];
  // Replaces the editor by a plain panel that notes how the link opened it.
  defineScreen('editor', async () => (entry, start) => {
    opened.push([entry.objName, start?.mode, start?.keyValues]);
    return new WallToWallPanel('Customer');
  });
  await save();
  expect(titles()).toContain('Customer');
  tap('Customer');
  // The summary leaves only after the link has run, so a link that fails would keep it open.
  await vi.waitFor(() => expect(screen.calls).toEqual(['leave']));
  expect(opened).toEqual([['customer', 'V', `${order()!.cust_code}:`]]);
});
