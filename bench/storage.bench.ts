/*
 * Compares the app's cached answers with bare calls of idb on the same store, 1,000 keys one after
 * the other. prepare writes the values through userCopy first, so that the reads find them.
 */
import { openDB, type IDBPDatabase } from 'idb';
import { VeltoGlobal } from '../src/base/index.ts';
import { userCopy } from '../src/storage/index.ts';
import type { BenchRow } from './row.ts';

const keys = Array.from({ length: 1000 }, (_, index) => `metadata_${index}`);
const value = '<Root><Detail1><field><![CDATA[value]]></field></Detail1></Root>';

async function each(work: (key: string) => unknown): Promise<void> {
  for (const key of keys) await work(key);
}

let database: IDBPDatabase;

/** Both sides work on the store that serves browser pages. */
async function prepare(): Promise<void> {
  VeltoGlobal.getInstance().setHostedMode(true);
  localStorage.setItem('userName', 'u1');
  localStorage.setItem('siteCode', 'S1');
  await each((key) => userCopy(key).keep(value));
  // Opened without a version, so it takes the database as it is; the writes above must have
  // created it with its store.
  database = await openDB('VeltoStorageIDB');
}

export const rows: BenchRow[] = [
  {
    name: '1,000 writes of cached answers',
    limit: 1.3,
    prepare,
    ours: () => each((key) => userCopy(key).keep(value)),
    // Writes under the plain key, beside the entries that end in _u1_S1.
    baseline: () => each((key) => database.put('VELTOSTORAGE', { keyId: key, keyValue: value })),
  },
  {
    name: '1,000 reads of cached answers',
    limit: 1.3,
    prepare,
    ours: () => each((key) => userCopy(key).read()),
    baseline: () => each((key) => database.get('VELTOSTORAGE', `${key}_u1_S1`)),
  },
];
