import { openDB, type DBSchema, type IDBPObjectStore } from 'idb';
import type { Database } from 'sql.js';
import engineFile from 'sql.js/dist/sql-wasm-browser.wasm?url';

type SqlValue = string | number | Uint8Array | null;
export type SqlRow = Record<string, SqlValue>;

export interface SqlResult {
  rows: { length: number; item(index: number): SqlRow };
  rowsAffected: number;
}

interface SqlTransaction {
  executeSql(
    sql: string,
    values?: SqlValue[],
    success?: (transaction: SqlTransaction, result: SqlResult) => void,
    /** Returns true to give up the whole transaction. */
    failure?: (transaction: SqlTransaction, error: Error) => boolean | void,
  ): void;
}

type Run = (run: (transaction: SqlTransaction) => void, failure?: (error: Error) => void, done?: () => void) => void;

/** A database with the functions that browsers once had, and that the phone's SQLite still has. */
export interface SqlDatabase {
  transaction: Run;
  readTransaction: Run;
}

/** Loads at the first call. A failure is forgotten, so that the next call tries again. */
function once<T>(load: () => Promise<T>): () => Promise<T> {
  let loaded: Promise<T> | undefined;
  return () =>
    (loaded ??= load().catch((error) => {
      loaded = undefined;
      throw error;
    }));
}

interface PageValue {
  KEY: SqlValue;
  DATA: SqlValue;
}

interface FileSchema extends DBSchema {
  files: { key: string; value: Uint8Array };
  /** Rows of the table VELTOSTORAGE, by their row ids. */
  values: { key: number; value: PageValue; indexes: { KEY: string } };
}

const openFiles = once(() =>
  openDB<FileSchema>('PageDatabase', 1, {
    upgrade(database) {
      database.createObjectStore('files');
      database.createObjectStore('values', { autoIncrement: true }).createIndex('KEY', 'KEY');
    },
  }),
);
const fileName = 'veltostorage';
const loadEngine = once(async () => (await import('sql.js')).default({ locateFile: () => engineFile }));

function execute(database: Database, sql: string, values: SqlValue[]): SqlResult {
  const statement = database.prepare(sql, values);
  try {
    const rows: SqlRow[] = [];
    while (statement.step()) rows.push(statement.getAsObject());
    return { rows: { length: rows.length, item: (index) => rows[index]! }, rowsAffected: database.getRowsModified() };
  } finally {
    statement.free();
  }
}

function transactionOn(database: Database): SqlTransaction {
  const transaction: SqlTransaction = {
    executeSql(sql, values = [], success, failure) {
      let result: SqlResult;
      try {
        result = execute(database, sql, values);
      } catch (error) {
        if (!failure || failure(transaction, error as Error)) throw error;
        return;
      }
      success?.(transaction, result);
    },
  };
  return transaction;
}

/** Opens the key/value rows. They lie beside the database's file, so that reading and writing them needs no engine. */
export const openValues = async <Mode extends 'readonly' | 'readwrite'>(mode: Mode) =>
  (await openFiles()).transaction('values', mode);

type ValueStore = IDBPObjectStore<FileSchema, ('files' | 'values')[], 'values', IDBTransactionMode>;

/**
 * Copies the key/value rows into a table for the time of a transaction, as SQL statements expect them there. Returns
 * the rows by their ids.
 */
async function insertValues(database: Database, store: ValueStore): Promise<Map<number, PageValue>> {
  const [ids, rows] = await Promise.all([store.getAllKeys(), store.getAll()]);
  database.run('CREATE TABLE VELTOSTORAGE( KEY, DATA )');
  const insert = database.prepare('INSERT INTO VELTOSTORAGE( rowid, KEY, DATA ) VALUES (?, ?, ?)');
  rows.forEach(({ KEY, DATA }, at) => insert.run([ids[at]!, KEY, DATA]));
  insert.free();
  return new Map(ids.map((id, at) => [id, rows[at]!]));
}

/** Removes that table and stores the rows that have changed since `insertValues`. Returns the requests for it. */
function saveValues(database: Database, store: ValueStore, rowsBefore: Map<number, PageValue>): Promise<unknown>[] {
  const changes: Promise<unknown>[] = [];
  for (const { id, KEY, DATA } of rowsOf(execute(database, 'SELECT rowid AS id, KEY, DATA FROM VELTOSTORAGE', []))) {
    const old = rowsBefore.get(id as number);
    rowsBefore.delete(id as number);
    if (old?.KEY !== KEY || old?.DATA !== DATA) changes.push(store.put!({ KEY: KEY!, DATA: DATA! }, id as number));
  }
  for (const id of rowsBefore.keys()) changes.push(store.delete!(id));
  database.run('DROP TABLE VELTOSTORAGE');
  return changes;
}

/**
 * Reads the database's file, runs an SQL transaction on it and writes it back, all within one transaction of IndexedDB.
 * So no two pages undo each other's changes, and a transaction that fails leaves the file as it was.
 */
async function runInFile(mode: IDBTransactionMode, run: (transaction: SqlTransaction) => void) {
  const { Database } = await loadEngine();
  const fileTransaction = (await openFiles()).transaction(['files', 'values'], mode);
  const [files, values] = [fileTransaction.objectStore('files'), fileTransaction.objectStore('values')];
  const database = new Database(await files.get(fileName));
  try {
    const rowsBefore = await insertValues(database, values);
    run(transactionOn(database));
    if (mode === 'readonly') return;
    const changes = saveValues(database, values, rowsBefore);
    await Promise.all([
      ...changes,
      files.put!(database.export(), fileName),
      fileTransaction.commit(),
      fileTransaction.done,
    ]);
  } finally {
    database.close();
  }
}

/** The SQL database of page scripts; its engine loads at the first transaction. */
export function openSqlDatabase(): SqlDatabase {
  const start =
    (mode: IDBTransactionMode): Run =>
    (run, failure, done) =>
      void runInFile(mode, run).then(done, failure);
  return { transaction: start('readwrite'), readTransaction: start('readonly') };
}

/** Runs statements in one transaction. Returns the last one's result when all are saved. */
export function runSql(database: SqlDatabase, statements: string[], readOnly = false): Promise<SqlResult> {
  return new Promise((resolve, reject) => {
    let last: SqlResult;
    database[readOnly ? 'readTransaction' : 'transaction'](
      (transaction) => {
        for (const sql of statements) transaction.executeSql(sql, [], (_, result) => (last = result));
      },
      reject,
      () => resolve(last),
    );
  });
}

export const rowsOf = ({ rows }: SqlResult): SqlRow[] => Array.from({ length: rows.length }, (_, at) => rows.item(at));
