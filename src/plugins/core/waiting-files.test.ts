/*
 * Exercises the files that wait on the device until they are sent, using the app's own
 * surroundings and cache against a test suite server. Files go in through `keep` under the caching
 * id of a transaction and leave through the sync and drop functions. The outcome is read from two
 * sides: `arrived` asks the server, `waiting` asks the cache. Other tests cover copies of
 * documents, which share the device's storage with the waiting files but may be given up for them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession, signIn } from '../../../test/session.ts';
import { nativeShell } from '../../bridges/index.ts';
import { documentServlet, readDocuments } from '../../contract/index.ts';
import { askSuite } from '../../net/index.ts';
import { VeltoStorageIndexedDB } from '../../storage/index.ts';
import { appSurroundings } from '../app-surroundings.ts';
import { ContentCache } from './content-cache.ts';
import { PickedFile } from './picked-file.ts';
import { dropForgotten, dropLocalIds, syncLocalIds } from './send.ts';
import { setSurroundings } from './surroundings.ts';

const cache = ContentCache.getInstance();
const place = { objName: 'sales_order', refSeries: 'S-ORD', refId: 'SO-1001' };
const details = { docType: 'Other documents', description: '', metadata: '', expiresOn: '', mayDownload: false };
let suite: TestSuite;

beforeEach(async () => {
  suite = startSession();
  setSurroundings(appSurroundings);
  // Storage outlives a single test, so entries of both kinds, waiting files below "#" and copies
  // below "copy:", are removed before the next one.
  for (const prefix of ['#', 'copy:'])
    for (const { local_id: id } of await VeltoStorageIndexedDB.getDataBelow(prefix)) await cache.remove(id);
});

/**
 * The content defaults to the name, so differently named files also differ in content.
 */
const keep = (name: string, cachingId: string, text = name) =>
  cache.addFile(PickedFile.of(new File([text], name)), place, details, cachingId);
const waiting = async () => (await cache.listOwn()).map(({ org_file_name: name }) => name);
async function arrived(): Promise<string[]> {
  const parameters = { ACTION: 'DOCUMENT_GET_DATA', OBJ_NAME: place.objName, REF_SER: '', REF_ID: place.refId };
  return readDocuments(await askSuite({ servlet: documentServlet, parameters })).map(({ name }) => name);
}

test('exactly the files of a transaction go with it', async () => {
  await keep('first.txt', 'A1');
  await keep('other.txt', 'A2');
  await keep('second.txt', 'A1');
  await syncLocalIds(['A1']);
  expect([await arrived(), await waiting()]).toEqual([['first.txt', 'second.txt'], ['other.txt']]);
  await dropLocalIds(['A2']);
  expect(await waiting()).toEqual([]);
  // Three files were stored and none waits any more, yet two must still lie in the device's
  // folder.
  expect(await nativeShell.files.list('documents')).toHaveLength(2);
});

test.each(['UPLOAD_PROFILE_IMG', 'UPLOAD_D0CMENT'])(
  'a file arrives once, though the answer to %s is lost',
  async (action) => {
    await keep('note.txt', 'A1');
    const { fetch } = globalThis;
    // The request is passed on before the error is thrown, so the server has already acted when
    // the sender sees a network failure.
    globalThis.fetch = async (input, init) => {
      const { url } = new Request(input, init);
      const answer = await fetch(input, init);
      // The action may travel in the address or in the body, so both are searched.
      if (!url.includes(action) && !suite.requests.at(-1)!.body.includes(action)) return answer;
      // The real fetch is put back before throwing, so just one answer is lost and the second sync
      // goes through.
      globalThis.fetch = fetch;
      throw new TypeError('Failed to fetch');
    };
    await expect(syncLocalIds(['A1'])).rejects.toMatchObject({ reason: 'network' });
    expect(await waiting()).toEqual(['note.txt']);
    // The repeated upload carries the same UPLOAD_ID, which is derived from the file's id, and the
    // server must list the file once.
    await syncLocalIds(['A1']);
    expect([await arrived(), await waiting()]).toEqual([['note.txt'], []]);
  },
);

test('a refusal names the file, and it waits on', async () => {
  await keep('note.txt', 'A1');
  suite.try('errors', { match: 'UPLOAD_D0CMENT' });
  await expect(syncLocalIds(['A1'])).rejects.toThrow(/^note\.txt: .*The server refused this\./);
  expect(await waiting()).toEqual(['note.txt']);
});

test('on a full device copies make room, and what waits stays', async () => {
  await keep('waits.txt', 'A1');
  await cache.keepCopy('D1', 'seen.txt', new Blob(['seen']));
  const write = nativeShell.files.write;
  // Writing fails as long as the copy of D1 is stored, so `keep` can succeed only after that copy
  // has been removed.
  const full = vi.spyOn(nativeShell.files, 'write').mockImplementation(async (path, content) => {
    if (await cache.find('copy:MAYA@' + location.host + '/D1')) throw new Error('QuotaExceededError');
    await write(path, content);
  });
  await keep('photo.txt', 'A1');
  expect([await waiting(), await cache.read('D1')]).toEqual([['waits.txt', 'photo.txt'], null]);
  // From here on each write fails, even with the copy gone, so the new file must be refused
  // without harming those that wait.
  full.mockRejectedValue(new Error('QuotaExceededError'));
  await expect(keep('late.txt', 'A1')).rejects.toThrow('This device has no room for the file.');
  expect(await waiting()).toEqual(['waits.txt', 'photo.txt']);
  // Sending must also finish while the storage index accepts no update.
  vi.spyOn(VeltoStorageIndexedDB, 'updateData').mockRejectedValue(new Error('QuotaExceededError'));
  await syncLocalIds(['A1']);
  expect([await arrived(), await waiting()]).toEqual([['waits.txt', 'photo.txt'], []]);
});

test('copies belong to one user and one document', async () => {
  const text = async (id: string) => (await cache.read(id))?.text();
  await cache.keepCopy('D1', 'note.txt', new Blob(['one']));
  await cache.keepCopy('D2', 'note.txt', new Blob(['two']));
  expect([await text('D1'), await text('D2')]).toEqual(['one', 'two']);
  // The storage key of a copy contains the user's name, so another user must not find it.
  signIn(suite, 'OMAR');
  expect(await text('D1')).toBeUndefined();
});

test('a killed page leaves nothing behind for ever', async () => {
  const month = 31 * 24 * 3_600_000;
  // The first two files are stored with a clock 31 days behind; the real clock returns before the
  // third.
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - month);
  await keep('forgotten.txt', 'A1');
  await keep('kept.txt', 'A2');
  now.mockRestore();
  await keep('fresh.txt', 'A3');
  // The file of A2 survives because its id is passed, fresh.txt because of its age; forgotten.txt
  // has neither.
  await dropForgotten(['A2']);
  expect(await waiting()).toEqual(['kept.txt', 'fresh.txt']);
});
