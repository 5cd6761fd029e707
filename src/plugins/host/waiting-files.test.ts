/*
 * Checks how files that wait on the device get to the server, stay, or are dropped. `keep` puts a
 * file into the shared `ContentCache`, either with a transaction or loose, and a sync or a
 * clean-up then runs on it. Afterwards `waiting` tells what is left on the device and `arrived`
 * what the server holds for the record, so that together they show a file that is lost or sent
 * twice. Failures are brought in through the test session, a replaced `fetch` or a stubbed device
 * bridge.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { uploadAsDevice } from '../../../pages/trials/file-transfer.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession, signIn } from '../../../test/session.ts';
import { nativeShell } from '../../bridges/index.ts';
import { answerInBrowser } from '../../bridges/native/stand-in/index.ts';
import { documentServlet, readDocuments, type SuiteFailure } from '../../contract/index.ts';
import { askSuite } from '../../net/index.ts';
import { VeltoStorageIndexedDB } from '../../storage/index.ts';
import { hostPlugins, PickedFile } from '../core/index.ts';
import { ContentCache } from './content-cache.ts';
import { appSurroundings } from './surroundings.ts';
import { dropForgotten, dropLocalIds, listRefused, syncLocalIds, syncLoose } from './waiting-files.ts';

type Told = (value: unknown) => void;

const cache = ContentCache.getInstance();
const place = { objName: 'sales_order', refSeries: 'S-ORD', refId: 'SO-1001' };
const details = { docType: 'Other documents', description: '', metadata: '', expiresOn: '', mayDownload: false };
let suite: TestSuite;

beforeEach(async () => {
  suite = startSession();
  hostPlugins(() => appSurroundings);
  // Stored entries can outlast a test, and leftovers would appear in the lists that the next one
  // compares.
  for (const prefix of ['#', 'copy:'])
    for (const { local_id: id } of await VeltoStorageIndexedDB.getDataBelow(prefix)) await cache.remove(id);
});

/**
 * An empty `transaction` makes the file a loose one, which `syncLoose` sends.
 */
const keep = (name: string, transaction: string, text = name) =>
  cache.add(PickedFile.fromPage(new File([text], name)), place, details, transaction);
const waiting = async () => (await cache.listOwn()).map(({ org_file_name: name }) => name);
async function arrived(): Promise<string[]> {
  const parameters = { ACTION: 'DOCUMENT_GET_DATA', OBJ_NAME: place.objName, REF_SER: '', REF_ID: place.refId };
  return readDocuments(await askSuite({ servlet: documentServlet, method: 'POST', parameters })).map(
    ({ name }) => name,
  );
}

test('exactly the files of a transaction go with it', async () => {
  await keep('first.txt', 'A1');
  await keep('other.txt', 'A2');
  await keep('alone.txt', '');
  await keep('second.txt', 'A1');
  // The empty id must not match loose files, whose key is empty too: alone.txt stays.
  await syncLocalIds(['A1', '']);
  expect([await arrived(), await waiting()]).toEqual([
    ['first.txt', 'second.txt'],
    ['other.txt', 'alone.txt'],
  ]);
  await dropLocalIds(['A2']);
  expect(await waiting()).toEqual(['alone.txt']);
});

test.each(['UPLOAD_PROFILE_IMG', 'UPLOAD_D0CMENT'])(
  'a file arrives once, though the answer to %s is lost',
  async (action) => {
    await keep('note.txt', 'A1');
    const { fetch } = globalThis;
    globalThis.fetch = async (input, init) => {
      const { url } = new Request(input, init);
      // The request reaches the server before the error is thrown, so the server has done its part
      // while the app believes that the connection broke.
      const answer = await fetch(input, init);
      if (!url.includes(action) && !suite.requests.at(-1)!.body.includes(action)) return answer;
      globalThis.fetch = fetch;
      throw new TypeError('Failed to fetch');
    };
    // A network failure ends `sendAll` without releasing the file. It keeps its transaction A1,
    // and the second sync finds it by that id.
    await expect(syncLocalIds(['A1'])).rejects.toMatchObject({ reason: 'network' });
    expect(await waiting()).toEqual(['note.txt']);
    await syncLocalIds(['A1']);
    expect([await arrived(), await waiting()]).toEqual([['note.txt'], []]);
  },
);

test('a refused file and one at which the server fails stay, and hold up no others', async () => {
  for (const name of ['refused.txt', 'late.txt', 'good.txt']) await keep(name, 'A1');
  await keep('unfinished.txt', 'A2');
  suite.try('errors', { match: 'UPLOAD_D0CMENT' });
  const { fetch } = globalThis;
  globalThis.fetch = async (input, init) => {
    const answer = await fetch(input, init);
    // Just the first request that mentions late.txt gets the status 500; the real `fetch` is put
    // back before the answer is returned.
    if (!suite.requests.at(-1)!.body.includes('late.txt')) return answer;
    globalThis.fetch = fetch;
    return new Response('Server error', { status: 500 });
  };
  // Resolves although late.txt got no proper answer, because `syncLocalIds` swallows the reason
  // "answer". Both files that failed are now loose, but only refused.txt has a failure text.
  await syncLocalIds(['A1'], false, 'SO-1141');
  expect(await arrived()).toEqual(['good.txt']);
  const record = { objName: 'sales_order', recordKey: 'SO-1141' };
  const failure = expect.stringMatching(/refused this/);
  expect(await listRefused()).toMatchObject([{ name: 'refused.txt', ...record, failure }]);
  // The automatic sync passes over files with a failure, so late.txt goes and refused.txt stays
  // until the user asks. unfinished.txt still belongs to A2 and is not loose.
  await syncLoose(false);
  expect(await waiting()).toEqual(['refused.txt', 'unfinished.txt']);
  await syncLoose(true);
  expect([await waiting(), await listRefused()]).toEqual([['unfinished.txt'], []]);
});

test.each([
  ['network', 'the connection breaks', () => void (suite.network = false), ['note.txt']],
  ['session', 'the session has ended', () => suite.try('session'), ['note.txt']],
  // The transaction is on the server, so its file waits without it.
  [undefined, 'the server fails', () => suite.try('status500'), ['note.txt']],
  [undefined, 'the server takes it', () => {}, []],
])('a file leaves by the transfer of the device; failure %s: %s', async (reason, _, prepare, left) => {
  await keep('note.txt', 'A1');
  const exec = vi.fn((success: Told, error: Told, service: string, action: string, args: unknown[]) => {
    if (service === 'FileTransfer') return void uploadAsDevice(success, error, args);
    answerInBrowser(service, action, args).then(success, error);
  });
  vi.stubGlobal('cordova', { exec });
  onTestFinished(() => void vi.unstubAllGlobals());
  prepare();
  // Not awaited yet, since the transfer starts only after the `deviceready` event below. A failure
  // becomes its reason, and success becomes undefined.
  const sent = syncLocalIds(['A1']).then(
    () => undefined,
    (error: SuiteFailure) => error.reason,
  );
  // The event is sent again on each attempt, because one that is fired before the bridge listens
  // would be lost.
  await vi.waitFor(() => {
    document.dispatchEvent(new Event('deviceready'));
    expect(exec.mock.calls.some(([, , service]) => service === 'FileTransfer')).toBe(true);
  });
  expect([await sent, await waiting(), await listRefused()]).toEqual([reason, left, []]);
});

test('files that an earlier version listed in web storage are sent', async () => {
  await keep('note.txt', 'A1');
  await keep('unfinished.txt', 'A2');
  // The list names A1 alone. `syncLoose` first turns the files of that transaction into loose
  // ones, so note.txt is sent and the file of A2 is not.
  localStorage.setItem(`MAYA@${location.host}_ATTACH_CACHING_IDS`, 'A1');
  await syncLoose(false);
  expect([await arrived(), await waiting()]).toEqual([['note.txt'], ['unfinished.txt']]);
});

test('on a full device copies make room, and what waits stays', async () => {
  await keep('waits.txt', 'A1');
  await cache.saveCopy('D1', 'seen.txt', new Blob(['seen']));
  const write = nativeShell.files.write;
  // Writing fails as long as the copy of D1 exists. Keeping photo.txt can therefore succeed only
  // if the cache gives up that copy and writes again.
  const full = vi.spyOn(nativeShell.files, 'write').mockImplementation(async (path, content) => {
    if (await cache.findPath('D1')) throw new Error('QuotaExceededError');
    await write(path, content);
  });
  await keep('photo.txt', 'A1');
  expect([await waiting(), await cache.read('D1')]).toEqual([['waits.txt', 'photo.txt'], null]);
  full.mockRejectedValue(new Error('QuotaExceededError'));
  await expect(keep('late.txt', 'A1')).rejects.toThrow('This device has no room for the file.');
  expect(await waiting()).toEqual(['waits.txt', 'photo.txt']);
  // Even when entries can no longer be updated, files that were sent have to leave the device.
  vi.spyOn(VeltoStorageIndexedDB, 'updateData').mockRejectedValue(new Error('QuotaExceededError'));
  await syncLocalIds(['A1']);
  expect([await arrived(), await waiting()]).toEqual([['waits.txt', 'photo.txt'], []]);
});

test('copies belong to one user and one document', async () => {
  const text = async (id: string) => (await cache.read(id))?.text();
  await cache.saveCopy('D1', 'note.txt', new Blob(['one']));
  await cache.saveCopy('D2', 'note.txt', new Blob(['two']));
  expect([await text('D1'), await text('D2')]).toEqual(['one', 'two']);
  // The copy was saved by the user before, so the same document id finds nothing for this one.
  signIn(suite, 'OMAR');
  expect(await text('D1')).toBeUndefined();
});

test('a killed page leaves nothing behind for ever, and no file of a saved record is forgotten', async () => {
  const month = 31 * 24 * 3_600_000;
  // Files kept under this clock are 31 days old when the real one returns, just over the limit of
  // 30 days in `dropForgotten`.
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - month);
  await keep('forgotten.txt', 'A1');
  await keep('kept.txt', 'A2');
  await keep('alone.txt', '');
  now.mockRestore();
  await keep('fresh.txt', 'A3');
  // Each of the other files stays for its own reason: A2 is in the given list, alone.txt has no
  // transaction, and fresh.txt is too young.
  await dropForgotten(['A2']);
  expect(await waiting()).toEqual(['kept.txt', 'alone.txt', 'fresh.txt']);
});
