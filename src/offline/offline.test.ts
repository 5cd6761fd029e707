import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { startSuite, type TestSuite } from '../../server/for-tests.ts';
import { recordsOf } from '../../server/company/index.ts';
import { DynamicHashMap, getRandomNumber, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { writeRow } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { registerOfflineRoad, VeltoRequestBuilder } from '../net/index.ts';
import { rawStore } from '../storage/index.ts';
import * as offline from './index.ts';

const state = VeltoGlobal.getInstance();
const before = { ...VeltoConstants };
let suite: TestSuite;

beforeEach(async () => {
  suite = startSuite();
  localStorage.clear();
  signIn('MAYA');
  Object.assign(VeltoConstants, before, { userId: 'MAYA', autoSync: 'Y', GEO_POS_OPTION: '0', deviceUuid: 'd' });
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
});
afterEach(async () => {
  for (const user of ['MAYA', 'OMAR']) {
    signIn(user);
    for (const kept of await offline.listKept()) await offline.performOfflineDelete(kept);
  }
  offline.offlineStates.clear();
  suite.stop();
});

function signIn(userId: string): void {
  VeltoConstants.userId = userId;
  suite.signIn(userId.toUpperCase());
}

const orderXml = (reference: string, cust_code = 'C1001') => {
  const order = { order_date: '01/02/2026', terms: 'CASH', cust_code, reference };
  return [
    writeRow({ formNo: 1, domId: 1, dbId: '', values: order }),
    writeRow({ formNo: 2, domId: 1, dbId: '', values: { item_code: 'I2001', qty: '3' } }),
  ];
};

/** Saves an order in an editor of its own. */
async function saveOrder(reference: string, cust_code?: string) {
  state.editorIds.set('sales_order', `${VeltoConstants.userId}${getRandomNumber()}`);
  const editor = offline.offlineStates.open('sales_order');
  orderXml(reference, cust_code).forEach((xml, index) => editor.setForm(String(index + 1), xml));
  return { editor, kept: await offline.writeOfflineDataToFile(editor, 'Sales Orders') };
}

/** Orders on the server, by what the user wrote as their reference. */
const arrived = () =>
  recordsOf(suite.company, 'sales_order')
    .map(([head]) => head!.values.reference!)
    .filter((reference) => reference.startsWith('trip'));
const waiting = async () => (await offline.listKept()).map(({ failure }) => failure);
const ending = (run: Promise<unknown>) => run.then(String, ({ reason }) => reason);

/** The server takes the next request, and its answer is lost on the way. */
function loseNextAnswer(): void {
  const real = globalThis.fetch;
  globalThis.fetch = async (...request) => {
    globalThis.fetch = real;
    await real(...request);
    throw new TypeError('Failed to fetch');
  };
}

describe('a kept transaction', () => {
  test('is saved and sent with a full web storage, in the order of saving', async () => {
    for (let size = 1 << 20; size > 0; size >>= 1)
      try {
        for (let part = 0; ; part++) localStorage.setItem(`full ${size} ${part}`, 'x'.repeat(size));
      } catch {
        // No room for this size.
      }
    await saveOrder('trip 1');
    await saveOrder('trip 2');
    expect(await offline.sync()).toBe('Total processed : [2]');
    expect(arrived()).toEqual(['trip 1', 'trip 2']);
    expect(await waiting()).toEqual([]);
  });

  test('is neither shown to another user nor sent by him', async () => {
    await saveOrder('trip 1');
    signIn('OMAR');
    expect([await waiting(), await ending(offline.sync())]).toEqual([[], 'Total processed : [0]']);
    signIn('maya');
    expect(await waiting()).toEqual(['']);
    // The session may have changed while the request was on its way.
    suite.signIn('OMAR');
    expect(await ending(offline.sync())).toBe('unanswered');
    expect([await waiting(), arrived()]).toEqual([[''], []]);
  });

  test('waits for its own server', async () => {
    await saveOrder('trip 1');
    VeltoConstants.loginHostUrl = 'https://other.example';
    expect([await waiting(), await ending(offline.sync())]).toEqual([[], 'Total processed : [0]']);
    VeltoConstants.loginHostUrl = before.loginHostUrl;
    // The user may have gone elsewhere while a run was under way.
    const run = offline.sync();
    VeltoConstants.loginHostUrl = 'https://other.example';
    await ending(run);
    VeltoConstants.loginHostUrl = before.loginHostUrl;
    expect([await waiting(), arrived()]).toEqual([[''], []]);
  });

  test('takes its own place when its editor saves it again, also under another date', async () => {
    const { editor, kept } = await saveOrder('trip 1');
    await saveOrder('trip 2');
    state.editorIds.set('sales_order', kept.dataKey.slice('sales_order'.length));
    editor.setForm('1', orderXml('trip 1b')[0]!);
    await offline.writeOfflineDataToFile(editor, 'Sales Orders', '02-02-2026');
    expect(await waiting()).toHaveLength(2);
    await offline.sync();
    expect(arrived()).toEqual(['trip 1b', 'trip 2']);
  });

  test('is told to pages that count what waits and what was refused', async () => {
    const [one, other] = [(await saveOrder('trip 1', 'none')).kept, (await saveOrder('trip 2')).kept];
    await ending(offline.sync());
    const lists = () => ['offlineDataIDList', 'offlineDataIDResultList'].map(rawStore.get);
    await vi.waitFor(() => expect(lists()).toEqual([`${one.fileId}, ${other.fileId}`, `${one.dataKey}_result`]));
    await offline.performOfflineDelete(one);
    await vi.waitFor(() => expect(lists()).toEqual([other.fileId, '']));
  });
});

describe('a sync run', () => {
  test('sends nothing twice when an answer is lost', async () => {
    await saveOrder('trip 1');
    loseNextAnswer();
    expect(await ending(offline.sync())).toBe('unanswered');
    expect([await waiting(), arrived()]).toEqual([[''], ['trip 1']]);
    expect(await ending(offline.sync())).toBe('Total processed : [1]');
    expect([await waiting(), arrived()]).toEqual([[], ['trip 1']]);
  });

  test.each([
    ['no network', () => void (suite.network = false)],
    ['status 500', () => suite.try('status500')],
    ['a page of someone else', () => suite.try('page')],
    ['an ended session', () => suite.try('session')],
  ])('keeps what got no word of the server: %s', async (_, prepare) => {
    await saveOrder('trip 1');
    prepare();
    expect(await ending(offline.sync())).toBe('unanswered');
    expect([await waiting(), arrived()]).toEqual([[''], []]);
  });

  test('stops at what the server refuses, notes why, and no network starts the next one', async () => {
    await saveOrder('trip 1');
    await saveOrder('trip 2', 'nobody');
    await saveOrder('trip 3');
    await offline.networkFoundAndSync('TRUE');
    const refused = ['Customer is not known. Please correct it under Order.', ''];
    expect([await waiting(), arrived()]).toEqual([refused, ['trip 1']]);
    await offline.networkFoundAndSync('true');
    expect(await waiting()).toEqual(refused);
    await offline.performOfflineDelete((await offline.listKept())[0]!);
    await offline.networkFoundAndSync('false');
    expect(await waiting()).toEqual(['']);
    await offline.networkFoundAndSync('true');
    expect([await waiting(), arrived()]).toEqual([[], ['trip 1', 'trip 3']]);
  });

  test('brings an editor an answer for what it has just saved, whatever became of the others', async () => {
    const takeError = vi.fn(() => true);
    const finish = () => ending(offline.sync({ state: offline.offlineStates.current!, takeError }));
    await saveOrder('trip 1', 'nobody');
    await saveOrder('trip 2', 'nobody either');
    // The editor holds what the server refuses.
    expect([await finish(), (await waiting()).length, takeError.mock.calls.length]).toEqual(['refused', 1, 1]);
    await saveOrder('trip 3');
    await finish();
    expect([(await waiting()).length, arrived()]).toEqual([1, ['trip 3']]);
    await offline.performOfflineDelete((await offline.listKept())[0]!);
    await saveOrder('trip 4');
    loseNextAnswer();
    await finish();
    expect([await waiting(), arrived()]).toEqual([[], ['trip 3', 'trip 4']]);
  });

  test('leaves what the user opens again until he has saved or left it, and keeps it when it is refused', async () => {
    const { editor, kept } = await saveOrder('trip 1');
    await saveOrder('trip 2');
    offline.offlineStates.close(editor);
    const open = async () =>
      offline.offlineStates.open('sales_order', {
        offlineId: kept.offlineId,
        forms: await offline.readKeptForms(kept),
      });
    const state = await open();
    await offline.sync();
    expect([await waiting(), arrived()]).toEqual([[''], ['trip 2']]);
    state.setForm('1', orderXml('trip 1b', 'nobody')[0]!);
    await offline.writeOfflineDataToFile(state);
    expect(await ending(offline.sync({ state, takeError: () => true }))).toBe('refused');
    expect(await waiting()).toEqual(['Customer is not known. Please correct it under Order.']);
    state.setForm('1', orderXml('trip 1c')[0]!);
    await offline.writeOfflineDataToFile(state);
    await offline.sync({ state, takeError: () => true });
    expect([await waiting(), arrived()]).toEqual([[], ['trip 2', 'trip 1c']]);
  });

  test('sends what is saved meanwhile, and keeps what is changed meanwhile', async () => {
    const { editor, kept } = await saveOrder('trip 1');
    const real = globalThis.fetch;
    globalThis.fetch = async (...request) => {
      globalThis.fetch = real;
      const answer = await real(...request);
      editor.setForm('1', orderXml('trip 1b')[0]!);
      state.editorIds.set('sales_order', kept.dataKey.slice('sales_order'.length));
      await offline.writeOfflineDataToFile(editor);
      await saveOrder('trip 2');
      return answer;
    };
    await offline.sync();
    expect([await waiting(), arrived()]).toEqual([[''], ['trip 1', 'trip 2']]);
    expect(await ending(offline.sync())).toBe('refused');
    expect((await waiting())[0]).toContain('earlier version');
  });

  test('sends the attachments before the transaction leaves the device', async () => {
    const upload = vi.fn().mockRejectedValueOnce(new Error('The file is too large.')).mockResolvedValue(undefined);
    offline.registerAttachmentUploader(upload);
    state.editorIds.set('sales_order', 'MAYA1');
    for (const id of ['#1', '#2', '#1', null]) offline.addCachingKeyToLocalStorage(id, 'sales_order');
    const editor = offline.offlineStates.open('sales_order');
    orderXml('trip 1').forEach((xml, index) => editor.setForm(String(index + 1), xml));
    await offline.writeOfflineDataToFile(editor);
    // Web storage loses its last seconds when the app is killed.
    localStorage.clear();
    expect(await ending(offline.sync())).toBe('attachments');
    expect(await waiting()).toEqual(['The file is too large.']);
    expect(await ending(offline.sync())).toBe('Total processed : [1]');
    expect(upload.mock.calls.map(([ids]) => ids)).toEqual([['#1', '#2'], ['#1', '#2']]); // prettier-ignore
    expect(arrived()).toEqual(['trip 1']);
  });
});

test('dates of visits that were entered on the device', () => {
  VeltoConstants.displayDateFormat = 'dd-MMM-yyyy';
  offline.registerObjectDetails(() => ({ object: { daySpan: '3' }, forms: [] }));
  for (const event_date of ['30-Jan-2026', '30-Jan-2026', '31-Jan-2026', 'soon']) {
    const editor = new offline.MVeltoOffline('visit');
    editor.putRows([{ formNo: 1, domId: 1, dbId: '', values: { event_date } }]);
    offline.setLastDCRDate(editor);
  }
  const told = ['SAVED_DCR_DATE', 'LAST_DCR_DATE', 'LAST_DCR_DATE_DISP', 'MAX_DCR_DATE'];
  expect(told.map((name) => rawStore.get(`visit_${name}`))).toEqual(['2026-01-30;2026-01-31', '2026-01-31', '31-Jan-2026', '2026-02-01']); // prettier-ignore
});

describe('an offline-enabled editor', () => {
  const ask = (entries: Record<string, string>) =>
    new VeltoRequestBuilder('POST', '/tarvex/RIAWizardHandlerServlet').sendMapRequest(
      DynamicHashMap.of<string | null>({ OFFLINE_ENABLED: 'true', ...entries }),
    );
  beforeEach(() => {
    registerOfflineRoad(offline.offlineRoad);
    VeltoConstants.currentObjName = 'sales_order';
    state.editorIds.set('sales_order', `MAYA${getRandomNumber()}`);
    state.offline = true;
  });
  afterEach(() => void (state.offline = false));

  test('goes through its forms and finishes on the device', async () => {
    const [order, line] = orderXml('trip 1') as [string, string];
    localStorage.setItem('lines', `<Root>${orderXml('')[1]!.replace('I2001', 'I2009')}</Root>`);
    const next = { METHOD_NAME: 'snipAndSetRequestDom', ACTION: 'next', FORM_NO: '2', LOCAL_STORAGE_KEY: 'lines' };
    expect((await ask({ ...next, DETAIL_XML: order })).text).toContain('I2009');
    const done = await ask({ ...next, ACTION: 'Done', DETAIL_XML: line });
    expect(done.text).toContain('I2001');
    const back = await ask({ METHOD_NAME: 'snipAndSetRequestDom', ACTION: 'Previous', FORM_NO: '1' });
    expect(back.text).toContain('trip 1');
    // The last form's fields come with the finish itself.
    const fields = new URLSearchParams({ 'Detail1.1.reference': 'trip 2', 'Detail1.1.cust_code': 'C1002' });
    const finish = await ask({ METHOD_NAME: 'endTransaction', REQUEST_DATA: String(fields) });
    expect(finish.text).toContain('Success');
    expect(suite.requests).toEqual([]);
    state.offline = false;
    expect((await waiting()).length).toBe(1);
  });

  test('finishes with the server alone while the device has no room', async () => {
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    const editor = offline.offlineStates.open('sales_order');
    orderXml('trip 1').forEach((xml, index) => editor.setForm(String(index + 1), xml));
    const finish = () => ask({ METHOD_NAME: 'endTransaction' });
    await expect(finish()).rejects.toThrow('full');
    state.offline = false;
    await finish();
    loseNextAnswer();
    await offline.sync({ state: editor, takeError: () => true });
    expect([await waiting(), arrived()]).toEqual([[], ['trip 1']]);
    vi.mocked(IDBObjectStore.prototype.put).mockRestore();
  });

  test.each([
    ['the same date waits already', '01-Feb-2026', 'network'],
    ['the date is free', '02-Feb-2026', 'went on'],
  ])('leaves its first form when %s', async (_, event_date, expected) => {
    const visit = (date: string) => writeRow({ formNo: 1, domId: 1, dbId: '', values: { event_date: date } });
    const editor = offline.offlineStates.open('sales_order');
    editor.setForm('1', visit('01-Feb-2026'));
    await offline.writeOfflineDataToFile(editor);
    offline.offlineStates.open('sales_order');
    vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValueOnce(false);
    const step = { METHOD_NAME: 'snipAndSetRequestDom', ACTION: 'next', FORM_NO: '2', DETAIL_XML: visit(event_date) };
    expect(await ending(ask(step).then(() => 'went on'))).toBe(expected);
    expect(await offline.getExistingOfflineFileId('sales_order', '01-Feb')).toBe('');
  });
});
