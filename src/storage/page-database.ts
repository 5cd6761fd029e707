import { cdata, messageOf } from '../base/index.ts';
import {
  openSqlDatabase,
  openValues,
  rowsOf,
  runSql,
  type SqlDatabase,
  type SqlResult,
  type SqlRow,
} from './sql-database.ts';

type Success<T> = ((value: T) => void) | undefined;
/** Callback for a failure. It gets the message, then the error itself. */
type Failure = ((message: string, error: unknown) => void) | undefined;

/** Makes the table in which pages note the records that they have stored on the device. */
const offlineIdTable = 'CREATE TABLE IF NOT EXISTS OFFLINE_DATA_ID( OFFLINE_ID, OBJ_NAME, REF_COL, REF_VAL ) ';

const text = (value: unknown) => String(value ?? '');
const logError = (error: unknown) => console.log(`There has been an error: ${messageOf(error)}`);

function callBack<T>(answer: Promise<T>, success: Success<T>, failure: Failure): void {
  answer.then(success, (error) => {
    logError(error);
    failure?.(messageOf(error), error);
  });
}

/** Writes a value. If its key has no row yet, a row is only added when `adds` is true. */
async function writeValue(key: string, value: string, adds: boolean): Promise<void> {
  const { store, done } = await openValues('readwrite');
  const id = await store.index('KEY').getKey(text(key));
  if (id !== undefined || adds) await store.put({ KEY: text(key), DATA: text(value) }, id);
  await done;
}

async function removeValue(key: string): Promise<void> {
  const { store, done } = await openValues('readwrite');
  const ids = await store.index('KEY').getAllKeys(text(key));
  await Promise.all([...ids.map((id) => store.delete(id)), done]);
}

async function readValue(key: string): Promise<string> {
  const { store } = await openValues('readonly');
  return text((await store.index('KEY').get(text(key)))?.DATA);
}

async function readKeys<T>(answer: (keys: string[]) => T): Promise<T> {
  const { store } = await openValues('readonly');
  return answer((await store.getAll()).map(({ KEY }) => text(KEY)));
}

/** Functions of the database, under the names that pages use. */
const webdb = {
  db: null as SqlDatabase | null,
  open: () => void (webdb.db = openSqlDatabase()),
  /** The table is always there. */
  createTable: () => {},
  setStorageItem: (key: string, value: string) => void writeValue(key, value, true).catch(logError),
  updateStorageItem: (key: string, value: string) => void writeValue(key, value, false).catch(logError),
  getStorageItem: (key: string, success: Success<string>, failure: Failure) =>
    callBack(readValue(key), success, failure),
};

/** Runs one statement. The table of offline ids is made first, because most pages do not ask for it. */
function runStatement(sql: string): Promise<SqlResult> {
  if (!webdb.db) webdb.open();
  return runSql(webdb.db!, [offlineIdTable, sql], /^\s*select\b/i.test(sql));
}

/** Makes a function of pages: it runs an SQL statement, and its callback gets what `answer` reads from the result. */
const sqlFunction =
  <T>(answer: (result: SqlResult) => T) =>
  (sql: string, success: Success<T>, failure: Failure) =>
    callBack(runStatement(sql).then(answer), success, failure);

const element = (name: string, value: unknown) => `<${name}>${cdata(text(value))}</${name}>`;

/** Writes a row as an element named after its table. Some columns hold the attributes of an element, not a value. */
function rowAsXml(row: SqlRow, table: string, columns: string[]): string {
  let [attributes, children, offlineId] = ['', '', ''];
  for (const name of columns) {
    const value = text(row[name]);
    if (name === `${table}Attr`) attributes = value;
    else if (name === 'offline_id') offlineId = `<${name} ${value} />`;
    else children += name === 'attribute' ? `<${name} ${value} />` : element(name, value);
  }
  return `<${table} ${attributes} > ${children}${offlineId}</${table}>`;
}

const offlineIdColumns = ['OFFLINE_ID', 'OBJ_NAME', 'REF_COL', 'REF_VAL'];
const offlineIdAsXml = (row: SqlRow) =>
  `<OFFLINE_ID>${offlineIdColumns.map((name) => element(name, row[name])).join('')}</OFFLINE_ID>`;

/** Functions by which page scripts and pages of the server use the database. */
export const pageDatabase = {
  veltostorage: { webdb },
  init(): void {
    webdb.open();
    pageDatabase.createTBLTranDetails();
  },

  setStorageItem: webdb.setStorageItem,
  getStorageItem: webdb.getStorageItem,
  removeStorageItem: (key: string) => void removeValue(key).catch(logError),
  getStorageItemLenght: (success: Success<string>, failure: Failure) =>
    callBack(
      readKeys((keys) => String(keys.length)),
      success,
      failure,
    ),
  getStorageItemKey: (index: number, success: Success<string>, failure: Failure) =>
    callBack(
      readKeys((keys) => keys[index] ?? ''),
      success,
      failure,
    ),
  getStorageKeys: (success: Success<string>, failure: Failure) =>
    callBack(
      readKeys((keys) => ['', ...keys].join('~~~')),
      success,
      failure,
    ),

  createTBLTranDetails: () => pageDatabase.createTable(offlineIdTable, console.log, console.log),
  createTable: sqlFunction(() => 'Table created successfully.'),
  insertValueIntoTbl: sqlFunction(({ rowsAffected }) => `No of rows inserted [${rowsAffected}]`),
  deleteRecordFrmTbl: sqlFunction(({ rowsAffected }) => `Number of rows deleted[${rowsAffected}]`),
  selectOfflineDataId: sqlFunction((result) => text(rowsOf(result).at(-1)?.OFFLINE_ID)),
  countTotRows: sqlFunction(({ rows }) => rows.length),
  checkRecord: sqlFunction(({ rows }) => String(rows.length > 0)),
  selectAllOfflineDataIds: sqlFunction((result) => `<Root>${rowsOf(result).map(offlineIdAsXml).join('')}</Root>`),
  selectRecord: (sql: string, table: string, columnNames: string, success: Success<string>, failure: Failure) =>
    sqlFunction((result) => {
      const columns = columnNames.split('~~colnName~~');
      return rowsOf(result)
        .map((row) => rowAsXml(row, table, columns))
        .join('');
    })(sql, success, failure),

  deleteIDBRecord: (store: IDBObjectStore, key: IDBValidKey) => store.delete(key),
  continueCursor: (cursor: IDBCursor) => cursor.continue(),
};
