/*
 * Tests the data models on the device from their first download to their expiry, and next to them
 * the refresh list, the option lists of forms and the QR text. Each test starts a session with a
 * simulated server, `suite`, lets its answers or its network fail, and calls the offline
 * functions. What was fetched is judged by the requests that `suite` has recorded, and what was
 * stored by reading again with the network off. The folder of data model files outlives a session,
 * so it is emptied after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TestSuite } from '../../server/for-tests.ts';
import { startSession } from '../../test/session.ts';
import { formatDate, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { writeDataModelLog } from '../contract/index.ts';
import { deviceValue, userCopy } from '../storage/index.ts';
import * as offline from './index.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;

beforeEach(() => {
  suite = startSession();
});
afterEach(async () => {
  // The QR test sets the system time without fake timers, which replaces the date alone. This
  // brings the real date back.
  vi.useRealTimers();
  await nativeShell.files.removeFolder('scopeData');
});

const rowsOf = (text: string) => (JSON.parse(text) as { DETAILS: Record<string, string>[] }).DETAILS;
/**
 * File names of the requested data models in the order of the requests, failed ones included.
 * Other requests yield an empty list, which `flatMap` drops.
 */
const downloads = () => suite.requests.flatMap(({ url }) => /\/DataModels\/([^?]*)/.exec(url)?.[1] ?? []);

test.each([
  ['MOBILE', 'status500'],
  ['MOBILE', 'half'],
  ['BROWSER', 'page'],
] as const)(
  'the first sign-in sets everything up, later ones what is open or over: %s, %s',
  async (callerInterface, failure) => {
    state.callerInterface = callerInterface;
    suite.try(failure, { match: 'customer.json' });
    // No log is stored yet, so the set-up counts as the first one and must empty the user's
    // folder, in a browser too.
    const otherServers = 'scopeData/MAYA/customer~region=N.json';
    await nativeShell.files.write(otherServers, '{}');
    await offline.setUpDataModels();
    expect(await nativeShell.files.read(otherServers)).toBeNull();
    const { total } = offline.getDownloadStatus();
    // The file whose answer was spoilt keeps the state "NA" and does not stop the others.
    expect(offline.getDownloadStatus()).toMatchObject({ done: total - 1 });
    expect(deviceValue('OFFLINE-OBJ-MAYA').text).toContain('sales_order,visit');
    await offline.setUpDataModels();
    // The first set-up asks for each file once, the failing one included. The second finds a
    // stored log and fetches only what is not marked "true", so one request is added.
    expect(downloads()).toHaveLength(total + 1);
    expect(downloads().slice(0, total)).toEqual(expect.arrayContaining(['customer.json', 'item.json']));
    expect(downloads().slice(total)).toEqual(['customer.json']);
    expect(offline.getDownloadStatus()).toMatchObject({ done: total, total });

    suite.network = false;
    expect(rowsOf(await offline.getDataModelData('customer'))[0]).toMatchObject({ id: 'C1001' });
  },
);

test('a record that was just saved is found among those on the device, which are not fetched again', async () => {
  await offline.setUpDataModels();
  const find = async (key: string) => rowsOf(await offline.getDataModelData('customer')).filter(({ id }) => id === key);
  const before = (await find('C1001'))[0]!;
  const fetched = downloads().length;
  // Quotes and braces inside a value must not be taken for the end of a row when the new row is
  // put into the text.
  await offline.followSavedRecord('customer', 'C9', { cust_name: 'A "new" {one}', city: 'Pune' });
  expect(await find('C9')).toMatchObject([{ cust_code: 'C9', value: 'A "new" {one}', cust_name: 'A "new" {one}' }]);
  for (const cust_name of ['Brace } \\" Ltd', 'Renamed'])
    await offline.followSavedRecord('customer', 'C1001', { cust_name });
  // Two renames leave a single row. Columns that the saved values lack keep what they had before.
  expect(await find('C1001')).toEqual([{ ...before, cust_name: 'Renamed', value: 'Renamed' }]);
  expect(await find('C9')).toHaveLength(1);
  // A row that could not be put into the text would have caused a new download.
  expect(downloads()).toHaveLength(fetched);
});

test('the server takes the news that an object has changed', async () => {
  const answers = vi.spyOn(suite, 'answer');
  await offline.updateDirtyDataModel('customer');
  // `updateDirtyDataModel` only logs a failure, so its promise proves nothing. The status of the
  // server's answer is checked instead.
  expect(await answers.mock.results[0]!.value).toMatchObject({ status: 200 });
});

test('explorer and favourites open again however a set-up ends', async () => {
  await deviceValue('SERVER_CALL_LIST').save('{"DOWNLOAD_DATAMODELS":"false"}');
  suite.network = false;
  // When `isOffline` holds, the call resolves to false. The rejection shows that it went on to the
  // request, so the mark must be removed although the request failed.
  await expect(offline.downloadDataModels()).rejects.toThrow();
  expect(deviceValue('SERVER_CALL_LIST').text).toBe('');
});

test('a data model is cut to its scope, and each scope is a copy of its own', async () => {
  const read = (scope: string, key?: string) => offline.getDataModelData('customer', scope, key).then(rowsOf);
  // The key names only `region`, so `x=1` is cut off and the copy belongs to the scope "region=N".
  // The read without a network below finds that same copy.
  expect(new Set((await read('region=N&x=1', 'region')).map(({ region }) => region))).toEqual(new Set(['N']));
  expect((await read('region=S')).length).toBeLessThan((await read('')).length);
  suite.network = false;
  expect((await read('region=N'))[0]!.region).toBe('N');
  await expect(read('region=E')).rejects.toThrow('not on this device');
});

test.each([
  ['today', 0, false],
  ['tomorrow', 1, true],
])('a data model that expires %s', async (_, days, isValid) => {
  // `isExpired` parses by the application's date format, so the pattern here has to agree with it.
  const expiraryDate = formatDate(new Date(Date.now() + days * 86_400_000), 'dd/MM/yyyy');
  const log = writeDataModelLog([{ dataModelName: 'item', expiraryDate }, { dataModelName: 'customer' }], []);
  // Only the next request gets this log. Later ones reach the simulated server again.
  vi.spyOn(suite, 'answer').mockResolvedValueOnce({ status: 200, type: 'text/plain', body: log });
  await offline.getDataModelLog();
  // A data model without an expiry date counts as valid, and so does one that the log does not
  // list.
  expect([offline.checkValidity('item'), offline.checkValidity('customer'), offline.checkValidity('?')]).toEqual([
    isValid,
    true,
    true,
  ]);
  await offline.updateInvalidDatamodels();
  expect(downloads()).toEqual(isValid ? [] : ['item.json']);
  // A data model that was just fetched is not fetched again for each order.
  for (let order = 0; order < 2; order++) await offline.getDataModelData('item');
  // The expired model was fetched by the update and then counts as renewed. The valid one has no
  // copy yet, so the first read fetches it and the second does not.
  expect(downloads()).toEqual(['item.json']);
});

test.each(['MOBILE', 'BROWSER'])(
  'a bad answer for a data model does not stay, and a full device works with what comes: %s',
  async (callerInterface) => {
    state.callerInterface = callerInterface;
    // An earlier version of the app has kept it.
    await userCopy('item').keep('null');
    await nativeShell.files.write('scopeData/MAYA/item.json', 'null');
    // Bound before the spy is set, otherwise the mock would call itself.
    const real = suite.answer.bind(suite);
    let file: string | null = 'null';
    vi.spyOn(suite, 'answer').mockImplementation(async (request) =>
      file && request.url.includes('/DataModels/') ? { status: 200, type: 'text/plain', body: file } : real(request),
    );
    // The loop assigns the outer `file`, which the mock reads at each request.
    for (file of ['null', '{"error":"busy"}', '<Root></Root>'])
      await expect(offline.getDataModelData('item')).rejects.toThrow('not on this device');
    file = null;
    const full = () => Promise.reject(new Error('full'));
    vi.spyOn(nativeShell.files, 'write').mockImplementation(full);
    const refuse = () => {
      throw new DOMException('', 'QuotaExceededError');
    };
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(refuse);
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(refuse);
    // No storage takes the text, so it is held in memory, where reads look first. The old "null"
    // copy does not hide it.
    expect(rowsOf(await offline.getDataModelData('item'))[0]).toMatchObject({ id: 'I2001' });
  },
);

test('a phone finds the copy of a single scope also if the server has sent XML', async () => {
  state.callerInterface = 'MOBILE';
  const text = '<DOCUMENTROOT><GROUP0><HEADER0><DETAIL><id>I1</id></DETAIL></HEADER0></GROUP0></DOCUMENTROOT>';
  // The log says nothing about this scope, so the reader tries "json" first and then "xml".
  await nativeShell.files.write('scopeData/MAYA/item~SITE=S1.xml', text);
  suite.network = false;
  expect(await offline.getDataModelData('item', 'SITE=S1')).toBe(text);
});

const entry = (name: string, scope: string, count: number) =>
  `[datamodel=${name}$$scopeparameter=${scope}$$count=${count}]`;

// The name is compared without regard to case, the count goes up by one, and the entry moves to
// the end. A list with a single entry ends with the separator.
test.each([
  ['the first one', '', `${entry('item', 's', 1)}~~~`],
  ['one with another scope', `${entry('ITEM', 'old', 2)}~~~`, `${entry('item', 's', 3)}~~~`],
  [
    'the last of several',
    `${entry('a', '', 1)}~~~${entry('item', '', 2)}`,
    `${entry('a', '', 1)}~~~${entry('item', 's', 3)}`,
  ],
  ['beside what is no entry', 'x~~~[datamodel=a]', `${entry('item', 's', 1)}~~~`],
])('a data model enters the refresh list: %s', async (_, before, after) => {
  await userCopy('refresh_datamodel_list-MAYA').keep(before);
  await offline.storeDataModelListForRefresh('item', 's');
  expect(await userCopy('refresh_datamodel_list-MAYA').read()).toBe(after);
});

test.each([
  ['is not there', 'page', ['MAYA/terms', 'terms']],
  ['cannot be read now', 'status500', ['MAYA/terms']],
] as const)("a list is read from the right files if the user's own one %s", async (_, trial, files) => {
  suite.try(trial, { match: 'MAYA/terms' });
  const text = await offline.readOptionFile('terms').catch(() => '');
  // A missing list of the user leads to the shared one. After a server error the shared one is not
  // asked for, since the user's own may exist.
  expect(suite.requests.map(({ url }) => /SCOPE_DATA\/(.*)\.json/.exec(url)?.[1])).toEqual(files);
  expect(text.includes('Cash')).toBe(files.length > 1);
});

test('options of list fields come from the device, each list under its field', async () => {
  const editor = new offline.MVeltoOffline('sales_order', 'MAYA1');
  await offline.getScopeData(editor, 'sales_order');
  expect(rowsOf(editor.scope.get('sales_order_terms')!)[0]).toEqual({ id: 'CASH', value: 'Cash' });
  suite.network = false;
  await offline.getScopeData(editor, 'sales_order');
  expect(window.alert).not.toHaveBeenCalled();
  // A form that gets a web page in place of data goes on without options.
  await userCopy('sales_order').keep('<html>');
  await expect(offline.getScopeData(editor, 'sales_order')).rejects.toThrow('Fail');
  await userCopy('sales_order').keep('[]');
  await offline.getScopeData(editor, 'sales_order');
  expect(window.alert).toHaveBeenLastCalledWith(expect.stringContaining('again'));
});

// The text is valid through the tenth minute, whatever the seconds, and also across the turn of
// the year. A code of ten characters passes, one of eleven does not. A refusal is the text
// "false", not a boolean.
test.each([
  ['E00101', '2026-03-09T10:00:00', '2026-03-09T10:10:59', 'E00101'],
  ['E00101', '2026-03-09T10:00:00', '2026-03-09T10:11:00', 'false'],
  ['ABCDEFGHIJ', '2026-12-31T23:59:59', '2027-01-01T00:05:00', 'ABCDEFGHIJ'],
  ['ABCDEFGHIJK', '2026-03-09T10:00:00', '2026-03-09T10:00:00', 'false'],
])('the QR text of %s, made at %s, read at %s', (code, made, read, expected) => {
  VeltoConstants.employeeCode = code;
  vi.setSystemTime(new Date(made));
  const text = offline.encodeQrCode();
  vi.setSystemTime(new Date(read));
  expect(offline.decodeQrCode(text)).toBe(expected);
  expect(offline.decodeQrCode(text.replace('#', '?'))).toBe('false');
  if (code === 'E00101') expect(text).toMatch(/^#4E0raM0901030120==26==10..00....$/);
});
