/*
 * Exercises the IndexedDB layer from opening to reading back: first that the stores exist and that
 * the page survives an upgrade made through another connection, then how documents are inserted,
 * replaced and found. Both tests work on the same database, so connections opened by hand must be
 * closed again.
 */
import { openDB } from 'idb';
import { beforeEach, expect, test, vi } from 'vitest';
import { databaseFunctions } from './indexed-db.ts';
import { getPreference, VeltoIDBCache, VeltoStorageIndexedDB } from './index.ts';
import { recordPreference } from './preference.ts';

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

const picture = 'data:image/png;base64,iVBORw0KGgo=';

test('whoever opens the database first, every store is there, and another page may add one', async () => {
  const { setIndexedDBStoreItem, getIndexedDBStoreItem, getData } = VeltoStorageIndexedDB;
  await setIndexedDBStoreItem('a', '1');
  await recordPreference();
  expect(getPreference().get('isTableCreated')).toBe('Yes');
  const elsewhere = await openDB('VeltoStorageIDB');
  expect([...elsewhere.objectStoreNames]).toEqual(['Contents_DOCUMENTS', 'VELTOSTORAGE']);
  // This connection has no `blocking` handler, so left open it would hold up the upgrade below.
  elsewhere.close();
  // The higher version fires `blocking` on the page's own connection, which closes and is
  // forgotten; the reads below therefore open a new one.
  const later = await openDB('VeltoStorageIDB', elsewhere.version + 5, {
    upgrade: (database) => void database.createObjectStore('Contents_OTHER', { keyPath: 'local_id' }),
  });
  later.close();
  expect([await getIndexedDBStoreItem('a'), await getData('none')]).toEqual(['1', {}]);
});

test('documents by id and by index', async () => {
  const { insertData, updateData } = VeltoStorageIndexedDB;
  const write = (record: object) => databaseFunctions.saveAttachmentDataToIndexedDB('NEW', JSON.stringify(record));
  localStorage.setItem('CONTENT_TABLE_NAME', 'NEW');
  await write({ local_id: '#1', doc_id: 'd1', file_type: 'png', content: picture });
  await expect(insertData({ local_id: '#1' })).rejects.toThrow();
  const { content } = await VeltoIDBCache.getData('d1', 'DOC_ID');
  // The twelve base64 characters with one "=" decode to 8 bytes, and the type comes from
  // `file_type`.
  expect([(content as Blob).type, (content as Blob).size]).toEqual(['image/png', 8]);
  // `put` replaces the whole record, so `doc_id` and `file_type` are gone; with a `full_path` the
  // cache leaves out the content.
  await updateData({ local_id: '#1', full_path: 'a/b.png', content: picture });
  expect(await VeltoIDBCache.getData('#1')).toEqual({ local_id: '#1', full_path: 'a/b.png' });
  await updateData({ local_id: '#1', content: 'data:image/svg+xml,<svg/>' });
  expect((await VeltoIDBCache.getData('#1')).content).toBe('data:image/svg+xml,<svg/>');
  localStorage.removeItem('CONTENT_TABLE_NAME');
});
