/*
 * Checks the functions that dashboard pages call: formatting, tile texts, downloads, links,
 * attachments, requests, kept work, text selection and appointments. Each test begins with a new
 * session for the user MAYA, and data kept in `localStorage` is found under keys that end in this
 * name. Where a test concerns the server, it either reads the requests that `suite` has recorded
 * or replaces `suite.answer` to set the reply. The page itself is real: tests build the elements
 * that a function looks for and then read what has become of them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { defineScreen, type AppScreen, type ScreenName } from '../../base/index.ts';
import { MenuEntry, type LinkRequest } from '../../contract/index.ts';
import { userMenu } from '../../objects/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { formattedValue, groupArrayMain } from './page-glue/formatting.ts';
import { pageFunctions } from './page-glue/index.ts';
import * as texts from './page-glue/tile-texts.ts';
import { getRowFeedData, invokeDashboardLink } from './links.ts';

/**
 * Set anew before each test, so requests recorded by one test do not count in another.
 */
let suite: TestSuite;
beforeEach(() => {
  suite = startSession('MAYA');
  // Must agree with the ending `_MAYA` of the keys that the tests write and read below.
  localStorage.userName = 'MAYA';
});

// Amounts in "RS" are shortened to crores (ten millions) and lakhs (hundred thousands): 23,456,789
// / 10,000,000 is 2.35 when rounded. Below a lakh the figure stays whole. Zero, and a negative
// figure without a format, become a single space, while 7 without a format stays a number, which
// `toBe` tells apart from the text "7".
test.each([
  [23_456_789, 'RS', '₹ 2.35 Cr'],
  ['150000', 'RS', '₹ 1.50 L'],
  [999, 'RS', '₹ 999'],
  [2345678.9, 'MAX_FR_DIG_2', '₹ 23,45,678.9'],
  [12.3456, '%', '12.35 %'],
  [7, undefined, 7],
  [0, 'RS', ' '],
  [-23_456_789, 'RS', '₹ -2.35 Cr'],
  [-5, '%', '-5.00 %'],
  [-5, undefined, ' '],
])('the figure %s as "%s"', (value, format, expected) => {
  expect(formattedValue(value, format)).toBe(expected);
});

test('rows are grouped key by key, dates in their order', () => {
  const row = (REGION: string, VISIT_DATE: string, N: number) => ({ REGION, REGION_NAME: `${REGION}!`, VISIT_DATE, N });
  // The later date of region N comes first on purpose: the regions must keep the order in which
  // they appear, but the days must be sorted.
  const rows = [row('N', '20260305', 1), row('S', '20260101', 2), row('N', '20260104', 3), row('N', '20260305', 4)];
  // The empty key adds no level, so the regions are at the top and the days directly below them.
  const groups = groupArrayMain(rows, ['', 'REGION', 'VISIT_DATE'], true);
  expect(groups.map(({ REGION, REGION_NAME, id }) => [REGION, REGION_NAME, id])).toEqual([
    ['N', 'N!', 0],
    ['S', 'S!', 0],
  ]);
  const [north] = groups as unknown as [
    { children: { VISIT_DATE: string; collapsed: boolean; children: { N: number }[] }[] },
  ];
  // Two rows of N share the day 20260305. They stay together in one group, in the order of the
  // input: 1, then 4.
  expect(north.children.map((day) => [day.VISIT_DATE, day.collapsed, day.children.map(({ N }) => N)])).toEqual([
    ['20260104', true, [3]],
    ['20260305', true, [1, 4]],
  ]);
});

const customer = (CUST_CODE: string, CUST_TYPE: string, LISTED = 'N') => ({ CUST_CODE, CUST_TYPE, LISTED });
/**
 * Keeps an answer of `TodaysServlet` as the tile texts read it. The second place has no
 * `CUSTOMERS`, which the readers must bear. Without arguments there are no call details, but the
 * count of 12 remains.
 */
const keepToday = (...CUSTOMERS: object[]) =>
  (localStorage.TodaysServlet_MAYA = JSON.stringify({
    CALL_DETAILS: CUSTOMERS.length ? [{ EVENT_DATE: '01/01/2027', PLACES: [{ CUSTOMERS }, {}] }] : [],
    MY_CALLLIST_COUNT: [{ OPTION_TYPE: 'CUSTOMER', OPTION_VALUE: '12' }],
  }));

test('texts of the tiles', () => {
  // Nothing has been kept yet, so these are the texts for missing data.
  expect([texts.getTodaysDashboardStatus('CUST_TYPE'), texts.getCallListCount('Customer')]).toEqual([
    'Not visited yet',
    'No Customers',
  ]);
  keepToday(customer('1', 'D'), customer('2', 'D'), customer('3', 'W'));
  // The texts are compared exactly, including the leading space and the comma after the last type.
  expect(texts.getTodaysDashboardStatus('CUST_TYPE')).toBe(' Doctors : 2,  Wholesaler : 1, ');
  expect(texts.getTodaysDashboardStatus('LISTED')).toBe(' Unlisted : 3');
  // The total is the kept `OPTION_VALUE` of 12, not the number of the three customers above.
  expect(texts.getCallListCount('Customer')).toBe('Total Call List : 12\n');
  expect(texts.getUserActSummary('CALL_LIST_COUNT')).toBe('');
  localStorage.UserActSummary_MAYA = JSON.stringify({ userActSummary: { NO_OF_PLACES: 3, NO_OF_TAGS: 0 } });
  // Three cases in one list: a count of 3 gives the number and its unit, a count of 0 gives an
  // empty number and "No Tags", and a count that is absent is treated like none. An unknown kind
  // gives an empty text.
  const kinds = ['PTE_COUNT', 'PTE_MSG', 'TAGS_COUNT', 'TAGS_MSG', 'CALL_LIST_COUNT', 'OTHER'];
  expect(kinds.map(texts.getUserActSummary)).toEqual([3, 'place(s)', '', 'No Tags', 'No Customers', '']);
  // Two ids separated by a comma make two pending transactions; failed ones are not counted from
  // this list.
  localStorage.offlineDataIDList = 'a, b';
  expect([texts.getAutoSyncStatus('PENDING'), texts.getAutoSyncStatus('FAILED')]).toEqual([
    '2 Transaction(s) Pending',
    'No Failed Transaction',
  ]);
});

test('whom to call on a day is kept once each, until a day without calls', () => {
  // Customer 1 is already noted for the day, so the update may add only customer 2.
  localStorage['01/01/2027_StrgCode'] = '1';
  keepToday(customer('1', 'D'), customer('2', 'D'));
  // The second argument is empty; the codes come from what `keepToday` has stored.
  texts.updateCacheDCRData('TodaysServlet', {});
  expect(localStorage['01/01/2027_StrgCode']).toBe('1,2');
  keepToday();
  texts.updateCacheDCRData('TodaysServlet', {});
  // The entry is removed, not left as an empty text.
  expect(localStorage['01/01/2027_StrgCode']).toBeUndefined();
});

// In an object the properties besides `status` are counted, in an array its elements. An object
// that only tells of loading counts as 0. The expected values are texts because `localStorage`
// stores nothing else.
test.each([
  [{ status: 'Success', A: 1, B: 2 }, '2'],
  [[1, 2, 3], '3'],
  [{ reponse: 'loading' }, '0'],
])('the count of %j is %s', (data, count) => {
  texts.updateCacheDatamodel('S', data);
  expect(localStorage.S_COUNT_MAYA).toBe(count);
});

test('documents come one after another, from the end of the list', async () => {
  Object.assign(window, { _getHostURL: () => '' });
  const fileInfo = vi.spyOn(nativeShell.files, 'info').mockResolvedValue(null);
  const list = ['A', 'B', 'C'].map((id) => ({ DOC_ID: id, FILE_NAME: `${id}.pdf`, DOC_TYPE: 'pdf' }));
  // The request for B fails, and A must still be fetched after it.
  suite.try('status500', { match: 'DOC_ID=B' });
  // `downloadInBatch` reports its end through a callback, which resolves the promise here.
  await new Promise<void>((done) => void pageFunctions.downloadInBatch(list, done));
  // From here on the batch takes the way of a browser, where a click on a link starts the
  // download.
  delete (window as { _getHostURL?: unknown })._getHostURL;
  // A browser does not report the end of a download. `done` is called all the same.
  const clicked = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  await new Promise<void>(
    (done) => void pageFunctions.downloadInBatch([{ DOC_ID: 'D', FILE_NAME: 'd', DOC_TYPE: 'pdf' }], done),
  );
  expect(clicked).toHaveBeenCalledOnce();
  // The click is replaced above and sends nothing, so D does not appear among the requests.
  const order = suite.requests.flatMap(({ url }) => /DOC_ID=(\w)/.exec(url)?.[1] ?? []);
  // The batch takes its entries from the end of the caller's own array, which is why `list` is
  // empty afterwards.
  expect([order, list, fileInfo.mock.calls[0]![0]]).toEqual([['C', 'B', 'A'], [], 'base/cache/downloads/files/C.pdf']);
});

// A key value without more opens that record for viewing. `cust_code.1` turns into the preset
// `cust_code: 'C1'`, and `ORDER_NO` must not come along. A component receives the whole row under
// its own names, a report receives them in lower case.
test.each<[string, Partial<LinkRequest['linkInfo']>, string, ScreenName, object]>([
  ['a record', { TargetObject: 'sales_order' }, 'SO-1001:', 'editor', { mode: 'V', keyValues: 'SO-1001:' }],
  [
    'a new record for the customer of a row, and with nothing else of it',
    { TargetObject: 'sales_order', LinkType: 4, LinkArg: 'cust_code.1' },
    'C1:',
    'editor',
    { mode: 'A', presets: { cust_code: 'C1' } },
  ],
  ['an object', { TargetObject: 'sales_order' }, '', 'object', { presets: {} }],
  [
    'a component',
    { TargetObject: 'places', LinkForm: 'LINK' },
    '',
    'component',
    { presets: { CUST: 'C1', ORDER_NO: 'SO-1' } },
  ],
  ['a report', { TargetObject: 'statement' }, '', 'object', { presets: expect.objectContaining({ cust: 'C1' }) }],
])('a link leads to %s', async (_, linkInfo, pkFieldValue, name, start) => {
  const opened = vi.fn();
  // Each screen is defined as a function that only notes its name and arguments, so the test sees
  // which one a link has chosen.
  for (const screen of ['editor', 'object', 'component'] as const)
    defineScreen(screen, async () => (...args: unknown[]) => {
      opened(screen, ...args);
      return { screenKey: '', enter() {}, close() {} } as AppScreen;
    });
  // The object type "R" in the menu is what makes `statement` a report; the link itself does not
  // say so.
  userMenu.entries = [MenuEntry.of({ objName: 'statement', objType: 'R', title: 'Statement' })];
  const link = { LinkType: '1', LinkTitle: 'Link', TargetObject: '', ...linkInfo };
  const request = {
    linkInfo: link,
    pkFieldValue,
    objName: '',
    isAnyRowSelected: true,
    feedData: 'CUST:C1,ORDER_NO:SO-1',
  };
  // Two calls at the same time, like a double tap, may open only one screen.
  await Promise.all([invokeDashboardLink(request), invokeDashboardLink(request)]);
  expect(opened).toHaveBeenCalledExactlyOnceWith(name, expect.objectContaining({ objName: link.TargetObject }), start);
});

test('the documents of a record open with the first one, as soon as they are there', async () => {
  const panel = document.createElement('div');
  Object.assign(window, { getAttachmentsPluginUI: () => panel });
  const opened = vi.fn();
  for (const id of ['attachment-content', 'hiddenAttachDiv_'])
    document.body.append(Object.assign(document.createElement('div'), { id }));
  const tapped = document.createElement('a');
  tapped.setAttribute('name', 'P1');
  // The panel is still empty at this point. The buttons are added afterwards, so the function has
  // to wait for them.
  pageFunctions.showAttachment(tapped);
  for (const name of ['first', 'second']) {
    const onclick = () => opened(name);
    panel.append(Object.assign(document.createElement('button'), { className: 'attachedFile', onclick }));
  }
  // The first button must be pressed exactly once, and the second not at all.
  await vi.waitFor(() => expect(opened.mock.calls).toEqual([['first']]));
  expect(document.getElementById('attachment-content')!.contains(panel)).toBe(true);
});

test('a component asks with files, parameters in the address, and references', async () => {
  const ask = vi
    .spyOn(suite, 'answer')
    .mockImplementation(async () => ({ status: 200, type: 'text/plain', body: 'ok' }));
  const form = new FormData();
  form.append('file', new File(['x'], 'x.txt'));
  await pageFunctions.askSuite({ servlet: 'Upload', form, query: { A: 'a&b' }, reference: 'R1' });
  // The servlet already has a parameter in its address, so the query must continue with "&" and
  // not with a second "?". `parameters` go into the body instead.
  await pageFunctions.askSuite({ servlet: 'Save?X=1', method: 'POST', query: { A: '1' }, parameters: { B: '2' } });
  const [upload, save] = ask.mock.calls.map(([{ url, contentType, body }]) => [
    url,
    contentType,
    new TextDecoder().decode(body),
  ]);
  // The "&" inside the value is encoded as %26, or it would start a new parameter. The reference
  // travels as `randomStr`.
  expect(upload).toEqual([
    expect.stringMatching(/Upload\?A=a%26b&randomStr=R1/),
    expect.stringContaining('multipart'),
    expect.stringContaining('x.txt'),
  ]);
  expect(save).toEqual([expect.stringMatching(/Save\?X=1&A=1/), expect.anything(), 'B=2']);
});

test('entered work outlives the session, and belongs to its user', async () => {
  // The site stays the same, so the user's name alone separates the kept work.
  const comeBackAs = (userName: string) => Object.assign(localStorage, { userName, siteCode: 'S001' });
  comeBackAs('MAYA');
  await pageFunctions.keepWork('plan', { P1: 12 });
  comeBackAs('OMAR');
  expect(await pageFunctions.findWork('plan')).toBeNull();
  comeBackAs('MAYA');
  expect(await pageFunctions.findWork('plan')).toEqual({ P1: 12 });
  await pageFunctions.dropWork('plan');
  expect(await pageFunctions.findWork('plan')).toBeNull();
});

// Brackets mark the selected text. The label is taken from the same line: a gap of 200 pixels cuts
// off "Total", while the colon after 90 pixels still belongs to "Net amount". With nothing before
// the selection the label is empty, and the paragraph above does not count.
test.each([
  ['Invoice No: 4711 <b>Date: [12 Mar]</b>', 'Date:'],
  [
    'Total <span style="margin-left: 200px">Net amount</span> <span style="margin-left: 90px">:</span> [1200]',
    'Net amount :',
  ],
  ['[Alone]', ''],
])('the label before the selection in %s', async (markup, label) => {
  // The brackets become an `i` element that can be selected. `nowrap` keeps the text on one line
  // even in a narrow window, where a break would change the distances.
  document.body.innerHTML = `<p>Above: this</p><p style="white-space: nowrap">${markup.replace('[', '<i>').replace(']', '</i>')}</p>`;
  document.getSelection()!.selectAllChildren(document.querySelector('i')!);
  const selection = await new Promise((answer) => pageFunctions.processSelection.getLabelForSelection(false, answer));
  expect(selection).toMatchObject({ Label: label, Text: document.querySelector('i')!.textContent });
});

test('a message stands in what is in front, and the dashboard there is refreshed', async () => {
  const refreshed = vi.fn();
  const dashboard = (name: string) => `<button id="qvRefreshIcon" name="${name}"></button>`;
  // Both buttons have the same id, and the one below comes first in the document. A plain search
  // by id would therefore refresh the wrong dashboard.
  document.body.innerHTML = `${dashboard('below')}<dialog>${dashboard('front')}</dialog>`;
  for (const button of document.querySelectorAll('button')) button.onclick = () => refreshed(button.name);
  document.querySelector('dialog')!.showModal();
  vi.spyOn(suite, 'answer').mockResolvedValue({
    status: 200,
    type: 'text/plain',
    body: '{"type": "P", "description": "Done", "doctor_name": ["Rao"]}',
  });
  await pageFunctions.updateMyApptStatus(document.body);
  expect(refreshed.mock.calls).toEqual([['front']]);
  // The message has to be inside the dialog, because a modal dialog covers the rest of the page.
  expect(document.querySelector('dialog #snackbar')!.textContent).toBe('Done with Dr. Rao');
  // Removes the open dialog, which would otherwise still be in front in the next test.
  document.body.replaceChildren();
});

// The doctors may come as a list, a single text or null. Lists are joined by a comma without a
// space, and null leaves the place after "Dr. " empty.
test.each([
  ['["Rao","Iyer"]', 'Rao,Iyer'],
  ['"Rao"', 'Rao'],
  ['null', ''],
])('a deleted appointment is told, and gone from the dashboard, with the doctors %s', async (doctors, names) => {
  const refreshed = vi.fn();
  document.body.innerHTML = '<button id="qvRefreshIcon"></button>';
  document.querySelector('button')!.onclick = refreshed;
  // Answers the question before the deletion with yes; nobody is there to press a button.
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  // `doctors` is inserted as raw JSON, which is why the cases carry their own quotation marks.
  const body = `{"type": "P", "description": "Deleted", "doctor_name": ${doctors}}`;
  vi.spyOn(suite, 'answer').mockResolvedValue({ status: 200, type: 'text/plain', body });
  await pageFunctions.updateMyApptStatusDelete(document.body);
  expect(refreshed).toHaveBeenCalledOnce();
  expect(document.querySelector('#snackbar')!.textContent).toBe(`Deleted with Dr. ${names}`);
  document.body.replaceChildren();
});

test('a row in a link', () => {
  // Spaces around names and values are cut off, and a name without a colon gets an empty value.
  expect(getRowFeedData('a:1, b : 2 ,c')).toEqual({ a: '1', b: '2', c: '' });
});
