/*
 * Plays a user who enters orders and visits in editors, saves them on the device and syncs them
 * with a test server whose records can be read directly. Most checks compare two sides: what still
 * waits on the device, and which orders have arrived at the server. The tests share the constants,
 * the global state, the device's database and the registered attachment functions, so whatever one
 * of them changes there stays until it is set back. The hooks begin a new server session for each
 * test and delete the transactions that the last one has left.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { TestSuite } from '../../server/for-tests.ts';
import { startSession } from '../../test/session.ts';
import { recordsOf } from '../../server/company/index.ts';
import { defineScreen, getRandomNumber, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { SuiteFailure, writeErrors } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { deviceValue } from '../storage/index.ts';
import { contribute } from './contribution.ts';
import * as offline from './index.ts';

const state = VeltoGlobal.getInstance();
/**
 * A copy from before the tests change anything, since they write to the constants themselves. The
 * test about servers takes the host address back from it.
 */
const before = { ...VeltoConstants };
let suite: TestSuite;

// Questions are answered with yes and messages close at once, because no user is there to do it. A
// test that needs a no replaces the answer itself.
beforeEach(async () => {
  suite = startSession();
  VeltoConstants.autoSync = 'Y';
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
});
// The list holds just the signed-in user's transactions, so both users that the tests sign in are
// gone through. An order left behind would be sent by the next test's sync and spoil its expected
// keys and counts.
afterEach(async () => {
  for (const user of ['MAYA', 'OMAR']) {
    signIn(user);
    for (const order of await offline.listWaiting()) await offline.performOfflineDelete(order);
  }
});

/**
 * Changes both sides: the user id by which the device picks its transactions, and the session in
 * which the server answers. The tests also change the server's side alone, to play a session that
 * has changed underway.
 */
function signIn(userId: string): void {
  VeltoConstants.userId = userId;
  suite.signIn(userId.toUpperCase());
}

/** An order as an editor of its own holds it. */
function enter(
  reference: string,
  cust_code = 'C1001',
  editor = new offline.MVeltoOffline('sales_order', `MAYA${getRandomNumber()}`),
) {
  // Given an earlier editor, this replaces its rows, so saving changes the same transaction
  // instead of adding one. The server knows the customer C1001; codes such as "nobody" are there
  // to be refused.
  const order = { order_date: '01/02/2026', terms: 'CASH', cust_code, reference };
  editor.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values: order }]);
  editor.setRows(2, [{ formNo: 2, domId: 1, dbId: '', values: { item_code: 'I2001', qty: '3' } }]);
  return editor;
}
/**
 * Stores the order on the device without sending it, also while the server can be reached.
 */
const keep = (editor: offline.MVeltoOffline) => offline.writeOfflineDataToFile(editor, 'Sales Orders');
const saveOrder = (reference: string, cust_code?: string) => keep(enter(reference, cust_code));

/** Orders on the server, by what the user wrote as their reference. */
const arrived = () =>
  recordsOf(suite.company, 'sales_order')
    .map(([head]) => head!.values.reference!)
    .filter((reference) => reference.startsWith('trip'));
/**
 * One text for each waiting transaction, in sending order: [''] means that one waits and was not
 * refused, [] that nothing waits.
 */
const waiting = async () => (await offline.listWaiting()).map(({ failure }) => failure);
/**
 * Turns a run into one value to compare: the number of transactions it has sent, such as 2, or the
 * reason for which it was rejected, such as 'refused'.
 */
const ending = (run: Promise<offline.SyncResult>) =>
  run.then(
    ({ size }) => size,
    ({ reason }) => reason as string,
  );

/** The server takes the next request, and its answer is lost on the way. */
function loseNextAnswer(): void {
  // The real function is put back before the request goes out, so only one answer is lost and a
  // repeated request gets through. The request is awaited before the error is thrown, so the
  // server has already handled it by then.
  const real = globalThis.fetch;
  globalThis.fetch = async (...request) => {
    globalThis.fetch = real;
    await real(...request);
    throw new TypeError('Failed to fetch');
  };
}

describe('a waiting transaction', () => {
  test('is saved and sent with a full web storage, in the order of saving', async () => {
    // Fills web storage with texts of 1,048,576 characters until one is rejected, then with half
    // that size, and so on down to 1. At the end not even one character under such a key finds
    // room. Transactions must not mind, as they are kept in IndexedDB.
    for (let size = 1 << 20; size > 0; size >>= 1)
      try {
        // Has no end condition: the error that setItem throws when the quota is reached leaves the
        // loop. Size and part together make each key new, as a repeated key would replace a text
        // instead of adding one.
        for (let part = 0; ; part++) localStorage.setItem(`full ${size} ${part}`, 'x'.repeat(size));
      } catch {
        // No room for this size.
      }
    await saveOrder('trip 1');
    await saveOrder('trip 2');
    expect((await offline.sync()).size).toBe(2);
    expect(arrived()).toEqual(['trip 1', 'trip 2']);
    expect(await waiting()).toEqual([]);
  });

  test('is neither shown to another user nor sent by him', async () => {
    await saveOrder('trip 1');
    signIn('OMAR');
    expect([await waiting(), await ending(offline.sync())]).toEqual([[], 0]);
    // Small letters on purpose: the owner of a transaction is compared in capitals, so this is the
    // same user as MAYA.
    signIn('maya');
    expect(await waiting()).toEqual(['']);
    // The session may have changed while the request was on its way.
    suite.signIn('OMAR');
    // The device still takes the user for MAYA, but the server's session is OMAR's. The order must
    // neither arrive under his name nor count as refused.
    expect(await ending(offline.sync())).toBe('unanswered');
    expect([await waiting(), arrived()]).toEqual([[''], []]);
  });

  test('waits for its own server', async () => {
    await saveOrder('trip 1');
    // Host and user id together make the owner of a transaction. With another host the order is
    // neither listed nor sent, though it is still in the database.
    VeltoConstants.loginHostUrl = 'https://other.example';
    expect([await waiting(), await ending(offline.sync())]).toEqual([[], 0]);
    VeltoConstants.loginHostUrl = before.loginHostUrl;
    // The user may have gone elsewhere while a run was under way.
    const run = offline.sync();
    // Runs before the sync can go on from its first wait. How the run ends does not matter here;
    // what counts is that the order still waits and has not arrived.
    VeltoConstants.loginHostUrl = 'https://other.example';
    await ending(run);
    VeltoConstants.loginHostUrl = before.loginHostUrl;
    expect([await waiting(), arrived()]).toEqual([[''], []]);
  });

  test('takes its own place when its editor saves it again, also under another date', async () => {
    const editor = enter('trip 1');
    await keep(editor);
    await saveOrder('trip 2');
    enter('trip 1b', 'C1001', editor);
    // The other date changes the key under which a form finds the order, but the stored entry is
    // looked up by its offline id. So it is overwritten at its old place, ahead of "trip 2", and
    // two transactions wait rather than three.
    await offline.writeOfflineDataToFile(editor, 'Sales Orders', '02-02-2026');
    expect(await waiting()).toHaveLength(2);
    await offline.sync();
    expect(arrived()).toEqual(['trip 1b', 'trip 2']);
  });

  test('is told to pages that count what waits and what was refused, and to every screen', async () => {
    const [one, other] = [await saveOrder('trip 1', 'none'), await saveOrder('trip 2')];
    await ending(offline.sync());
    const lists = () => ['offlineDataIDList', 'offlineDataIDResultList'].map((name) => deviceValue(name).text);
    // The lists are written 300 ms after a change, once for all changes in that time, so the test
    // has to wait for them. The refused order is in both lists, since it still waits; the run
    // stopped there, which leaves the second one waiting too.
    await vi.waitFor(() => expect(lists()).toEqual([`${one.fileId}, ${other.fileId}`, `${one.dataKey}_result`]));
    await vi.waitFor(() => expect(state.getRefusedCount()).toBe(1));
    await offline.performOfflineDelete(one);
    await vi.waitFor(() => expect(lists()).toEqual([other.fileId, '']));
    await vi.waitFor(() => expect(state.getRefusedCount()).toBe(0));
  });
});

describe('a sync run', () => {
  test('sends nothing twice when an answer is lost', async () => {
    await saveOrder('trip 1');
    loseNextAnswer();
    expect(await ending(offline.sync())).toBe('unanswered');
    // The order is on both sides now: the server has saved it, but the device has not heard of it.
    // The next run sends it again under the same offline id, by which the server sees that it has
    // it already.
    expect([await waiting(), arrived()]).toEqual([[''], ['trip 1']]);
    expect(await ending(offline.sync())).toBe(1);
    expect([await waiting(), arrived()]).toEqual([[], ['trip 1']]);
  });

  // None of these is a word about the order itself, so no failure may be noted: the text stays
  // empty, as for an order that was not sent yet.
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

  // The last column is how the run ends: 1 when the answer counts as arrival, otherwise the
  // reason. A warning beside a key is an arrival, for example, while a warning alone is a refusal.
  // Both 'refused' and 'unclear' leave the order on the device.
  test.each([
    ['another form', '<Root><prv_tran_id note="new">SO-7</prv_tran_id></Root>', 1],
    ['a word', 'Success', 1],
    ['a key beside a warning', `<Root>${writeErrors([{ type: 'W' }])}<prv_tran_id>SO-7</prv_tran_id></Root>`, 1],
    ['a warning alone', `<Root>${writeErrors([{ type: 'W', message: 'Late' }])}</Root>`, 'refused'],
    ['content', '<Root><Detail1><qty>4</qty></Detail1></Root>', 1],
    ['a refusal', 'false', 'refused'],
    ['a refusal in a root', '<Root><message>false</message></Root>', 'refused'],
    ['a refusal among other content', '<Root><saved>false</saved><stock>0</stock></Root>', 'unclear'],
    ['the saved key alone', '0001210', 1],
    ['a sentence', 'Transaction 0001210 saved successfully', 1],
    ['the saved rows', '<Root><Detail1 domID="1" dbID="SO-1"><qty>1</qty></Detail1></Root>', 1],
    ['nothing', '', 'unclear'],
    ['an empty root', '<Root></Root>', 'unclear'],
    ['unknown words', 'Queued', 'unclear'],
    ['a success that it denies', 'Saved without success', 'unclear'],
  ])('knows whether a transaction has arrived by %s', async (_, body, end) => {
    await saveOrder('trip 1');
    // Takes the place of the server's own handling, so no order is recorded there, even when the
    // answer speaks of success.
    const answer = vi.spyOn(suite, 'answer').mockResolvedValue({ status: 200, type: 'text/xml', body });
    expect(await ending(offline.sync())).toBe(end);
    expect(await waiting()).toHaveLength(end === 1 ? 0 : 1);
    if (end !== 'unclear') return;
    const sent = answer.mock.calls.length;
    // After an unclear answer the order may be on the server or not. A returning network therefore
    // must not send it again, and a sync does so only when the user agrees: the number of requests
    // stays the same until he does.
    await offline.networkFoundAndSync('true');
    const confirm = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(false);
    expect([await ending(offline.sync()), answer.mock.calls.length]).toEqual([0, sent]);
    // Comes after the count above, because restoring the spy also clears its calls. From here the
    // real test server answers, and it has not seen this order yet.
    answer.mockRestore();
    confirm.mockResolvedValue(true);
    expect([await ending(offline.sync()), await waiting()]).toEqual([1, []]);
  });

  test('stops at what the server refuses, notes why, and no network starts the next one', async () => {
    await saveOrder('trip 1');
    await saveOrder('trip 2', 'nobody');
    await saveOrder('trip 3');
    await offline.networkFoundAndSync('TRUE');
    // What waits after the run: "trip 2" with its reason, and "trip 3" without one, because the
    // run stopped before it. Sending in order matters, so nothing overtakes a refused transaction.
    const refused = ['Customer is not known. Please correct it under Order.', ''];
    expect([await waiting(), arrived()]).toEqual([refused, ['trip 1']]);
    // The user may be typing.
    expect(VeltoAlertBox.getInstance().showAlert).not.toHaveBeenCalled();
    await offline.networkFoundAndSync('true');
    expect(await waiting()).toEqual(refused);
    await offline.performOfflineDelete((await offline.listWaiting())[0]!);
    // Without a network the call starts nothing, though the refused order no longer blocks the
    // way. The next call, with 'true', sends "trip 3".
    await offline.networkFoundAndSync('false');
    expect(await waiting()).toEqual(['']);
    await offline.networkFoundAndSync('true');
    expect([await waiting(), arrived()]).toEqual([[], ['trip 1', 'trip 3']]);
  });

  test('brings an editor the key of what it has just saved, whatever became of the others', async () => {
    const handleError = vi.fn(() => true);
    // Gives the key of the saved record, null when the transaction stays on the device to be sent
    // later, or the reason of a rejection.
    const finish = (editor: offline.MVeltoOffline) =>
      offline.saveAndSend(editor, '', handleError).catch(({ reason }) => reason as string);
    await saveOrder('trip 1', 'nobody');
    // A refused transaction stays with its editor.
    const refused = enter('trip 2', 'nobody either');
    // The one that waits is "trip 1". A new order that is refused while its editor is open is not
    // left on the device as well. The entries are evaluated from left to right, so the list and
    // the calls are read after the save has ended.
    expect([await finish(refused), (await waiting()).length, handleError.mock.calls.length > 0]).toEqual([
      'errors',
      1,
      true,
    ]);
    expect(await finish(enter('trip 2', 'C1001', refused))).toBe('SO-1141');
    await offline.performOfflineDelete((await offline.listWaiting())[0]!);
    loseNextAnswer();
    // The key arrives although the first answer was lost. The numbers show that nothing was saved
    // twice: "trip 4" takes SO-1143 below, and "trip 5" SO-1144.
    expect(await finish(enter('trip 3'))).toBe('SO-1142');
    // A running sync leaves the transaction to its editor.
    await saveOrder('trip 4');
    // Not awaited, so that the editor saves while the run is going. The run ends with 1, its own
    // "trip 4", and does not count the order of the editor.
    const run = ending(offline.sync());
    expect([await finish(enter('trip 5')), await run]).toEqual(['SO-1144', 1]);
    state.offline = true;
    expect(await finish(enter('trip 6'))).toBeNull();
    state.offline = false;
    expect([await waiting(), arrived()]).toEqual([[''], ['trip 2', 'trip 3', 'trip 4', 'trip 5']]);
  });

  test('leaves what the user has open until he has saved or left it, in another page of the app too', async () => {
    // Stands in for the editor screen. It keeps its arguments, from which the test takes the
    // reopened editor further down.
    const open = vi.fn((_entry: object, start?: { waiting?: offline.MVeltoOffline }) => ({
      screenKey: '',
      enter() {},
      close() {},
      start,
    }));
    defineScreen('editor', async () => open);
    const order = await saveOrder('trip 1');
    await saveOrder('trip 2');
    // Another page of the app holds the lock.
    let release = () => {};
    const held = new Promise<void>((resolve) => (release = resolve));
    // The name has to be the one that holds.ts builds. A lock belongs to the request that took it,
    // not to the page, so this one keeps the module out just as another page would, until the
    // promise resolves.
    void navigator.locks.request(`Velto transaction ${order.offlineId}`, () => held);
    await expect(offline.navigateToEditor(order)).rejects.toThrow('another page');
    await offline.sync();
    // The held order is skipped, not waited for: "trip 2" goes out although it was saved later.
    expect([await waiting(), arrived()]).toEqual([[''], ['trip 2']]);
    release();
    await held;

    await offline.navigateToEditor(order);
    const editor = open.mock.lastCall![1]!.waiting!;
    await offline.sync();
    expect(await waiting()).toEqual(['']);
    // Unlike a new order, one that was already waiting stays on the device when it is refused, now
    // with the reason.
    enter('trip 1b', 'nobody', editor);
    await expect(offline.saveAndSend(editor, '', () => true)).rejects.toMatchObject({ reason: 'errors' });
    expect(await waiting()).toEqual(['Customer is not known. Please correct it under Order.']);
    enter('trip 1c', 'C1001', editor);
    expect(await offline.saveAndSend(editor, '', () => true)).toBe('SO-1142');
    expect([await waiting(), arrived()]).toEqual([[], ['trip 2', 'trip 1c']]);
  });

  test('sends what is saved meanwhile, and keeps what is changed meanwhile', async () => {
    const editor = enter('trip 1');
    await keep(editor);
    const real = globalThis.fetch;
    // Holds back the first answer until the sent order has been saved again and another one added.
    // The second save raises the stored version from 1 to 2, so the sync sees that what was
    // accepted is not what it has now.
    globalThis.fetch = async (...request) => {
      globalThis.fetch = real;
      const answer = await real(...request);
      await keep(enter('trip 1b', 'C1001', editor));
      await saveOrder('trip 2');
      return answer;
    };
    await offline.sync();
    // What waits is "trip 1b". The run had already passed its place, whereas "trip 2" got a later
    // place and was still sent by the same run.
    expect([await waiting(), arrived()]).toEqual([[''], ['trip 1', 'trip 2']]);
    // The changed order goes out under the offline id that the server already knows with other
    // content, so it is refused instead of being saved as a second order.
    expect(await ending(offline.sync())).toBe('refused');
    expect((await waiting())[0]).toContain('earlier version');
  });

  test('sends the attachments before the transaction leaves the device', async () => {
    const failure = new SuiteFailure('network', { words: 'The connection was lost.' });
    const upload = vi.fn().mockRejectedValueOnce(failure).mockResolvedValue(undefined);
    offline.registerAttachmentUploader({ upload });
    const progress: string[] = [];
    const stopListening = offline.offlineNews.on('progress', (text) => progress.push(text));
    const editor = enter('trip 1');
    // The repeated id and the null must drop out: the upload below gets '#1' and '#2' once each.
    for (const id of ['#1', '#2', '#1', null]) offline.addCachingKeyToLocalStorage(id, 'sales_order', editor.editorId);
    // Copies the ids into the stored transaction. That is why the files are still found after web
    // storage is cleared.
    await keep(editor);
    // Web storage loses its last seconds when the app is killed.
    localStorage.clear();
    await expect(offline.sync()).rejects.toThrow('The connection was lost.');
    expect(progress).toEqual(['Syncing attachment...', 'Offline Data']);
    stopListening();
    // The record is on the server. Only the files would be deleted, so the user is asked about them.
    const [withFiles] = await offline.listWaiting();
    expect(withFiles).toMatchObject({ failure: '', recordKey: 'SO-1141' });
    const confirm = vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValueOnce(false);
    expect(await offline.performOfflineDelete(withFiles!)).toBe(false);
    expect(confirm).toHaveBeenCalledWith(expect.stringMatching(/^SO-1141 is on the server.* Delete them/));
    // The second run sends just the files, which failed at first, and still counts as 1. The order
    // itself has arrived once.
    expect(await ending(offline.sync())).toBe(1);
    const sent = [['#1', '#2'], location.origin, true, 'SO-1141'];
    expect(upload.mock.calls).toEqual([sent, sent]);
    expect(arrived()).toEqual(['trip 1']);
  });

  test('that is on the server without a known key is not changed or sent again while its files wait', async () => {
    const lost = new SuiteFailure('network', { words: 'The connection was lost.' });
    const upload = vi.fn().mockRejectedValueOnce(lost).mockResolvedValue(undefined);
    offline.registerAttachmentUploader({ upload });
    const editor = enter('trip 1');
    offline.addCachingKeyToLocalStorage('#1', 'sales_order', editor.editorId);
    await keep(editor);
    // This answer reports success but names no key, so the device knows that the record exists and
    // not which one it is.
    const answer = vi.spyOn(suite, 'answer').mockResolvedValue({ status: 200, type: 'text/plain', body: 'Success' });
    expect(await ending(offline.sync())).toBe('unanswered');
    const [withFiles] = await offline.listWaiting();
    await expect(offline.navigateToEditor(withFiles!)).rejects.toThrow('Only its files');
    // Over both runs the transaction was sent once and the upload tried twice. Sending the
    // transaction again could not bring anything new.
    expect([await ending(offline.sync()), answer.mock.calls.length, upload.mock.calls.length]).toEqual([1, 1, 2]);
  });

  test('keeps the files of a waiting order when a later change is given up, and drops those of the change', async () => {
    const drop = vi.fn().mockResolvedValue(undefined);
    offline.registerAttachmentUploader({ drop });
    const editor = enter('trip 1');
    const addFile = ({ cachingId, editorId }: offline.MVeltoOffline) =>
      offline.addCachingKeyToLocalStorage(cachingId, 'sales_order', editorId);
    // Opens the waiting order in a new editor, as a user does who returns to it. Each such editor
    // has a caching id of its own, which tells the files of this change from earlier ones.
    const reopen = async () =>
      new offline.MVeltoOffline('sales_order', editor.editorId, (await offline.listWaiting())[0]);
    addFile(editor);
    await keep(editor);
    offline.closeOffline(editor);
    const change = await reopen();
    addFile(change);
    offline.closeOffline(change);
    // One call with a list of one id: the file of the change that was closed unsaved. The first
    // editor was closed too, but after saving, so its file stays.
    expect(drop.mock.calls).toEqual([[[change.cachingId]]]);
    const savedChange = await reopen();
    addFile(savedChange);
    await keep(savedChange);
    offline.closeOffline(savedChange);
    expect(drop).toHaveBeenCalledTimes(1);
    // Saving adds the new ids to those already stored with the transaction, so the file of the
    // first save is kept beside the new one.
    expect((await offline.listWaiting())[0]!.attachments).toEqual([editor.cachingId, savedChange.cachingId]);
    // The registered function outlives the test, so one that does nothing replaces the mock.
    offline.registerAttachmentUploader({ drop: async () => {} });
  });

  test('sends the files of saved records, though a transaction is refused', async () => {
    const uploadLoose = vi.fn().mockResolvedValue(undefined);
    offline.registerAttachmentUploader({ uploadLoose });
    await saveOrder('trip 1', 'nobody');
    expect(await ending(offline.sync())).toBe('refused');
    await offline.networkFoundAndSync('true');
    // Loose files belong to no waiting transaction, so the refused order does not hold them up in
    // either run. The first call comes from the sync, the second from the returning network.
    await vi.waitFor(() => expect(uploadLoose.mock.calls).toEqual([[true], [false]]));
    offline.registerAttachmentUploader({ uploadLoose: async () => {} });
  });

  test('begins again by itself when the server failed just as the network returned', async () => {
    await saveOrder('trip 1');
    suite.try('status500');
    const later = vi.spyOn(window, 'setTimeout');
    await offline.networkFoundAndSync('true');
    expect(arrived()).toEqual([]);
    // The spy lets the timers run as usual and just notes them. The pause picks out the retry,
    // since other timers, such as the one of 300 ms for the lists, are noted too. Calling its
    // function spares the test the 30 seconds.
    const [again] = later.mock.calls.find(([, pause]) => pause === 30_000)!;
    later.mockRestore();
    (again as () => void)();
    await vi.waitFor(() => expect(arrived()).toEqual(['trip 1']));
  });

  test('follows by itself a save that the server has left unanswered, though the device was never offline', async () => {
    contribute();
    const later = vi.spyOn(window, 'setTimeout');
    suite.try('status500');
    // Null tells the editor that the order is kept on the device and has no key yet.
    expect(await offline.saveAndSend(enter('trip 1'), '', () => true)).toBeNull();
    await vi.waitFor(() => expect(later.mock.calls.some(([, pause]) => pause === 30_000)).toBe(true));
    const [again] = later.mock.calls.find(([, pause]) => pause === 30_000)!;
    later.mockRestore();
    (again as () => void)();
    await vi.waitFor(() => expect(arrived()).toEqual(['trip 1']));
  });
});

test.each([
  ['', '31/01/2026'],
  ['dd-MMM-yyyy', '31-Jan-2026'],
])('visits that wait on the device leave their dates: %s', async (displayDateFormat, shown) => {
  Object.assign(VeltoConstants, { displayDateFormat });
  offline.registerObjectDetails(() => ({ object: { daySpan: '3' }, forms: [] }));
  state.offline = true;
  // The repeated day must appear once in the saved dates, and "soon", which is no date, must leave
  // no trace in them, although it is saved last.
  for (const event_date of ['30/01/2026', '30/01/2026', '31/01/2026', 'soon']) {
    const editor = new offline.MVeltoOffline('visit', 'MAYA1');
    editor.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values: { event_date } }]);
    await offline.saveAndSend(editor, 'Visits', () => true);
  }
  state.offline = false;
  expect(deviceValue('_title').text).toBe('Visits');
  const dayReportKeys = ['SAVED_DCR_DATE', 'LAST_DCR_DATE', 'LAST_DCR_DATE_DISP', 'MAX_DCR_DATE'];
  // Days are entered as 30/01/2026 but stored as 2026-01-30. Just the third value, which is for
  // display, follows the format of the constants.
  expect(dayReportKeys.map((name) => deviceValue(`visit_${name}`).text)).toEqual([
    '2026-01-30;2026-01-31',
    '2026-01-31',
    shown,
    '2026-02-01',
  ]);
});

test('a transaction that the device has no room for is sent at once, where that is possible', async () => {
  // Makes each write to IndexedDB fail as on a full disk. The module catches this error and
  // reports NotSaved in its place.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const editor = enter('trip 1');
  const finish = () => offline.saveAndSend(editor, '', () => true);
  state.offline = true;
  // Neither the device nor the server can take the order now, so the save has to fail visibly
  // instead of giving null.
  await expect(finish()).rejects.toThrow('full');
  state.offline = false;
  loseNextAnswer();
  // Even without a stored copy the order is sent again after the lost answer, and the server saves
  // it once. Nothing is left waiting.
  expect([await finish(), await waiting(), arrived()]).toEqual(['SO-1141', [], ['trip 1']]);
  // The spy sits on the prototype that all object stores share, so it would make later writes fail
  // as well.
  vi.mocked(IDBObjectStore.prototype.put).mockRestore();
});
