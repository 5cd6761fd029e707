/*
 * Calls `pageDatabase` and `pageTools` the way page scripts do, with callbacks at the end, which
 * `answerOf` turns into a promise. Both tables are emptied before each test, so the expected
 * counts and key lists start from nothing. Values written by key and rows changed by SQL are
 * checked against each other, since both reach the same stored rows.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { pageDatabase } from './page-database.ts';
import { pageTools } from './page-tools.ts';

/**
 * Parameters of type `never` let functions with any parameters be passed in.
 */
type Asking = (...args: never[]) => void;

/** The answer of a function that takes its callbacks last. */
const answerOf = (ask: Asking, ...args: unknown[]) =>
  new Promise((resolve, reject) => (ask as (...all: unknown[]) => void)(...args, resolve, reject));

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // The key/value rows are a table only during a transaction; `saveValues` then deletes the stored
  // rows that are gone from it.
  await answerOf(pageDatabase.deleteRecordFrmTbl, 'DELETE FROM VELTOSTORAGE');
  await answerOf(pageDatabase.deleteRecordFrmTbl, 'DELETE FROM OFFLINE_DATA_ID');
});

test('values by key, one row for each', async () => {
  const { getStorageItem, getStorageKeys, setStorageItem, removeStorageItem } = pageDatabase;
  expect([await answerOf(getStorageKeys), await answerOf(getStorageItem, 'a')]).toEqual(['', '']);
  // These calls return no promise. The reads below still see their writes, because IndexedDB runs
  // overlapping transactions in the order of their creation. The empty first value has a row too,
  // which the second call replaces.
  setStorageItem('a', '');
  setStorageItem('a', "it's");
  setStorageItem('b', '2');
  setStorageItem('c', '3');
  removeStorageItem('c');
  expect(await answerOf(getStorageItem, 'a')).toBe("it's");
  // An empty entry is joined in front, hence the leading separator.
  expect(await answerOf(getStorageKeys)).toBe('~~~a~~~b');
  expect(await answerOf(pageDatabase.getStorageItemLenght)).toBe('2');
  expect(await answerOf(pageDatabase.getStorageItemKey, 1)).toBe('b');
});

test('values are rows of a table to SQL texts, and what these change is read back', async () => {
  pageDatabase.setStorageItem('a', '1');
  pageDatabase.setStorageItem('b', '2');
  const rows = 'SELECT KEY, DATA FROM VELTOSTORAGE ORDER BY KEY DESC LIMIT 1';
  // There is no column `TAttr`, so the attributes are empty and two blanks stay before ">".
  expect(await answerOf(pageDatabase.selectRecord, rows, 'T', 'KEY')).toBe('<T  > <KEY><![CDATA[b]]></KEY></T>');
  await answerOf(pageDatabase.deleteRecordFrmTbl, "DELETE FROM VELTOSTORAGE WHERE KEY = 'a'");
  await answerOf(pageDatabase.insertValueIntoTbl, "INSERT INTO VELTOSTORAGE VALUES ('c', '3')");
  // The row inserted by SQL was stored under its row id, so this finds it by key and replaces it;
  // "c" is listed once.
  pageDatabase.setStorageItem('c', '4');
  expect(await answerOf(pageDatabase.getStorageKeys)).toBe('~~~b~~~c');
  expect(await answerOf(pageDatabase.getStorageItem, 'c')).toBe('4');
});

test('statements answer as text or XML', async () => {
  const insert = `INSERT INTO OFFLINE_DATA_ID VALUES ('1', 'orders', 'id', 'a]]>b'), ('2', 'visits', 'id', NULL)`;
  expect(await answerOf(pageDatabase.insertValueIntoTbl, insert)).toBe('No of rows inserted [2]');
  const all = 'SELECT * FROM OFFLINE_DATA_ID ORDER BY OFFLINE_ID';
  // The last row of the result counts, here the one with id 2.
  expect(await answerOf(pageDatabase.selectOfflineDataId, all)).toBe('2');
  expect(await answerOf(pageDatabase.countTotRows, all)).toBe(2);
  expect(await answerOf(pageDatabase.checkRecord, `${all} LIMIT 0`)).toBe('false');
  expect(await answerOf(pageDatabase.selectAllOfflineDataIds, `${all} LIMIT 1`)).toBe(
    '<Root><OFFLINE_ID><OFFLINE_ID><![CDATA[1]]></OFFLINE_ID><OBJ_NAME><![CDATA[orders]]></OBJ_NAME>' +
      '<REF_COL><![CDATA[id]]></REF_COL><REF_VAL><![CDATA[a]]]]><![CDATA[>b]]></REF_VAL></OFFLINE_ID></Root>',
  );
  // `TAttr` goes into the start tag, and `offline_id` goes last although it is named second.
  const columns = ['C', 'offline_id', 'attribute', 'TAttr'].join('~~colnName~~');
  const row = `SELECT 'v' AS C, 'id="1"' AS offline_id, 'x="2"' AS attribute, 'y="3"' AS TAttr`;
  expect(await answerOf(pageDatabase.selectRecord, row, 'T', columns)).toBe(
    '<T y="3" > <C><![CDATA[v]]></C><attribute x="2" /><offline_id id="1" /></T>',
  );
});

test('a statement that fails changes nothing and tells its message', async () => {
  // `reject` takes only the first argument of the failure callback, so the promise rejects with
  // the message, not the error.
  await expect(answerOf(pageDatabase.insertValueIntoTbl, 'INSERT INTO nowhere VALUES (1)')).rejects.toContain(
    'nowhere',
  );
  expect(await answerOf(pageDatabase.countTotRows, 'SELECT * FROM OFFLINE_DATA_ID')).toBe(0);
});

// An empty quantity is read as "0.0" and gives 0; "x" gives NaN, which is shown as "0.0" as well.
test.each([
  ['2', '10.25', '20.5'],
  ['', '10.25', '0.0'],
  ['x', '10.25', '0.0'],
])('quantity "%s" at a rate of %s makes %s', (quantity, rate, value) => {
  document.body.innerHTML = ['quantity', 'landing_rate', 'value'].map((name) => `<input id="1.${name}">`).join('');
  const [first, second, last] = document.querySelectorAll('input');
  [first!.value, second!.value] = [quantity, rate];
  pageTools.evalQuantity('1.quantity');
  expect(last!.value).toBe(value);
});

test('files hold what was written last, and a missing one is a failure', async () => {
  await answerOf(pageTools.writeFile, 'notes/', 'a.txt', 'a long text');
  // The folder without its slash means the same file, and nothing of the longer text may remain.
  await answerOf(pageTools.writeFile, 'notes', 'a.txt', 'short');
  expect(await answerOf(pageTools.readFile, 'notes/a.txt')).toBe('short');
  await expect(answerOf(pageTools.readFile, 'notes/b.txt')).rejects.toBe('1');
});
