/*
 * Compares saving transactions offline with writing the same texts straight into IndexedDB, and
 * syncing 200 transactions with sending the same requests in a loop. `createOrder` supplies the
 * data for both comparisons. A sync uses up the waiting transactions, so `fill` runs in `prepare`
 * and again as `tidy`, to give the next sync a full queue.
 */
import { openDB, type IDBPDatabase } from 'idb';
import { getRandomNumber, VeltoConstants } from '../src/base/index.ts';
import { passwordDigest, writeSentTransaction } from '../src/contract/index.ts';
import { askWithoutSession } from '../src/net/signin/index.ts';
import { getOfflineTransCnt, joinForms, MVeltoOffline, sync, writeOfflineDataToFile } from '../src/offline/index.ts';
import type { BenchRow } from './row.ts';

const objName = 'sales_order';

/** An order as an editor holds it. */
function createOrder(lines: number): MVeltoOffline {
  const order = { order_date: '01/02/2026', terms: 'CASH', cust_code: 'C1001' };
  const line = { item_code: 'I2001', qty: '3', remarks: 'x'.repeat(100) };
  const editor = new MVeltoOffline(objName, `MAYA${getRandomNumber()}`);
  editor.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values: order }]);
  const rows = Array.from({ length: lines }, (_, index) => ({ formNo: 2, domId: index + 1, dbId: '', values: line }));
  editor.setRows(2, rows);
  return editor;
}

async function signIn(): Promise<void> {
  Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0' });
  const login = { action: 'MVLOGIN', isSHA256Appld: 'true', conApplNm: 'SFA' };
  const user = { USER: 'MAYA', PASSWORD: passwordDigest('welcome'), ...login };
  await askWithoutSession('AuthenticateServlet', user, 'POST');
}

const saves = 20;
/**
 * Built once, outside the measured time. The remarks alone come to 900 × 100 = 90,000 characters.
 */
const long = createOrder(900);
let texts: IDBPDatabase;

const syncs = 200;
async function fill(): Promise<void> {
  // Tops the queue up instead of adding a fixed number: with none waiting it writes 200, and after
  // the baseline, which leaves the queue alone, it finds 200 and writes none.
  for (let waiting = await getOfflineTransCnt(); waiting < syncs; waiting++)
    await writeOfflineDataToFile(createOrder(3));
}

export const rows: BenchRow[] = [
  {
    name: `Saving ${saves} transactions of 200 KB, beside writing the same texts`,
    limit: 1.3,
    runs: 31,
    async prepare() {
      VeltoConstants.userId = 'MAYA';
      texts = await openDB('texts', 1, {
        // Runs when the database is first created. The store makes its own keys, because `put` is
        // called without one.
        upgrade: (db) => void db.createObjectStore('texts', { autoIncrement: true }),
      });
    },
    async ours() {
      for (let index = 0; index < saves; index++) {
        const editor = new MVeltoOffline(objName, `MAYA${getRandomNumber()}`);
        // Each save gets an editor with an id of its own but takes over the finished forms, so
        // building 900 lines is not measured.
        for (const form of long.forms) editor.setForm(...form);
        await writeOfflineDataToFile(editor);
      }
    },
    async baseline() {
      for (let index = 0; index < saves; index++) {
        // Strict durability asks the browser to flush the data to disk before it reports the
        // transaction as complete.
        const transaction = texts.transaction('texts', 'readwrite', { durability: 'strict' });
        // The promise of `put` is not awaited, because `done` settles after the write and rejects
        // if the transaction fails.
        void transaction.store.put(joinForms(long.forms));
        await transaction.done;
      }
    },
  },
  {
    name: `Syncing ${syncs} transactions, beside the same requests in a loop`,
    limit: 1.3,
    runs: 15,
    async prepare() {
      await signIn();
      await fill();
    },
    ours: () => sync(),
    async baseline() {
      for (let index = 0; index < syncs; index++) {
        const { offlineId, forms } = createOrder(3);
        // Wraps the order in the form of a sent transaction by hand, so that this side sends
        // without the offline store.
        const sent = writeSentTransaction({ userId: 'MAYA', objName, offlineId, xml: joinForms(forms) });
        await askWithoutSession('RIADataSyncServlet', Object.fromEntries(sent), 'POST');
      }
    },
    tidy: fill,
  },
];
