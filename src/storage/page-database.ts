import { cdata, messageOf, plainAlert } from '../base/index.ts';
import { openSqlDatabase, rowsOf, runSql, type SqlDatabase, type SqlResult, type SqlRow } from '../bridges/index.ts';

type Told<T> = ((value: T) => void) | undefined;
/** Gets the message, and behind it the error itself. */
type Failed = ((message: string, error: unknown) => void) | undefined;
type Statement = [sql: string, values?: string[]];

const valueTable = 'CREATE TABLE IF NOT EXISTS VELTOSTORAGE( KEY, DATA ) ';
const offlineIdTable = 'CREATE TABLE IF NOT EXISTS OFFLINE_DATA_ID( OFFLINE_ID, OBJ_NAME, REF_COL, REF_VAL ) ';

/** Both tables are always there: pages rarely ask for them first. */
function run(...statements: Statement[]): Promise<SqlResult> {
  if (!webdb.db) webdb.open();
  const readOnly = statements.every(([sql]) => /^\s*select\b/i.test(sql));
  return runSql(webdb.db!, [[valueTable], [offlineIdTable], ...statements], readOnly);
}

const logged = (error: unknown) => console.log(`There has been an error: ${messageOf(error)}`);

/** Changes something without an answer. */
const change = (...statements: Statement[]) => void run(...statements).catch(logged);

function ask<T>(statement: Statement, answer: (result: SqlResult) => T, success: Told<T>, failure: Failed): void {
  run(statement)
    .then(answer)
    .then(success, (error) => {
      logged(error);
      failure?.(messageOf(error), error);
    });
}

const asking =
  <T>(answer: (result: SqlResult) => T) =>
  (sql: string, success: Told<T>, failure: Failed) =>
    ask([sql], answer, success, failure);

const text = (value: unknown) => String(value ?? '');
const valuesOf = (result: SqlResult, column: string) => rowsOf(result).map((row) => text(row[column]));

/** The database as pages know it. */
const webdb = {
  db: null as SqlDatabase | null,
  open: () => void (webdb.db = openSqlDatabase('veltostorage')),
  createTable: () => change([valueTable]),
  setStorageItem: (key: string, value: string) =>
    change(['INSERT INTO VELTOSTORAGE( KEY, DATA ) VALUES (?, ?)', [key, value]]),
  updateStorageItem: (key: string, value: string) =>
    change(['UPDATE VELTOSTORAGE SET DATA = ? WHERE KEY = ?', [value, key]]),
  getStorageItem: (key: string, success: Told<string>, failure: Failed) =>
    ask(
      ['SELECT DATA FROM VELTOSTORAGE WHERE KEY = ?', [key]],
      (result) => valuesOf(result, 'DATA')[0] ?? '',
      success,
      failure,
    ),
};

const element = (name: string, value: unknown) => `<${name}>${cdata(text(value))}</${name}>`;

/** A row as an element of its table. Some columns hold the attributes of an element instead of a value. */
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

const allKeys = 'SELECT KEY FROM VELTOSTORAGE';

/** Functions by which page scripts and pages of the server use the database. */
export const pageDatabase = {
  veltostorage: { webdb },
  init(): void {
    webdb.open();
    run([valueTable]).then(pageDatabase.createTBLTranDetails, (error) =>
      plainAlert(`Inside open db :::: ${messageOf(error)}`),
    );
  },

  /** One transaction: two writes of a new key at the same time make one row. */
  setStorageItem: (key: string, value: string) =>
    change(
      ['UPDATE VELTOSTORAGE SET DATA = ? WHERE KEY = ?', [value, key]],
      [
        'INSERT INTO VELTOSTORAGE SELECT ?, ? WHERE NOT EXISTS (SELECT 1 FROM VELTOSTORAGE WHERE KEY = ?)',
        [key, value, key],
      ],
    ),
  getStorageItem: webdb.getStorageItem,
  removeStorageItem: (key: string) => change(['DELETE FROM VELTOSTORAGE WHERE KEY = ?', [key]]),
  getStorageItemLenght: (success: Told<string>, failure: Failed) =>
    ask([allKeys], ({ rows }) => String(rows.length), success, failure),
  getStorageItemKey: (index: number, success: Told<string>, failure: Failed) =>
    ask([allKeys], (result) => valuesOf(result, 'KEY')[index] ?? '', success, failure),
  getStorageKeys: (success: Told<string>, failure: Failed) =>
    ask([allKeys], (result) => ['', ...valuesOf(result, 'KEY')].join('~~~'), success, failure),

  createTBLTranDetails: () => pageDatabase.createTable(offlineIdTable, console.log, console.log),
  createTable: asking(() => 'Table created successfully.'),
  insertValueIntoTbl: asking(({ rowsAffected }) => `No of rows inserted [${rowsAffected}]`),
  deleteRecordFrmTbl: asking(({ rowsAffected }) => `Number of rows deleted[${rowsAffected}]`),
  selectOfflineDataId: asking((result) => valuesOf(result, 'OFFLINE_ID').at(-1) ?? ''),
  countTotRows: asking(({ rows }) => rows.length),
  checkRecord: asking(({ rows }) => String(rows.length > 0)),
  selectAllOfflineDataIds: asking((result) => `<Root>${rowsOf(result).map(offlineIdAsXml).join('')}</Root>`),
  selectRecord: (sql: string, table: string, columnNames: string, success: Told<string>, failure: Failed) =>
    asking((result) => {
      const columns = columnNames.split('~~colnName~~');
      return rowsOf(result).map((row) => rowAsXml(row, table, columns)).join(''); // prettier-ignore
    })(sql, success, failure),

  deleteIDBRecord: (store: IDBObjectStore, key: IDBValidKey) => store.delete(key),
  continueCursor: (cursor: IDBCursor) => cursor.continue(),
};
