import { openDB, type DBSchema } from 'idb';
import type { Database } from 'sql.js';
import engineFile from 'sql.js/dist/sql-wasm-browser.wasm?url';
import type { StandInServices } from './index.ts';

export type SqlValue = string | number | Uint8Array | null;
export type SqlRow = Record<string, SqlValue>;

export interface SqlResult {
  rows: { length: number; item(index: number): SqlRow };
  rowsAffected: number;
}

export interface SqlTransaction {
  executeSql(
    sql: string,
    values?: SqlValue[],
    success?: (transaction: SqlTransaction, result: SqlResult) => void,
    /** Answers true to give the whole transaction up. */
    failure?: (transaction: SqlTransaction, error: Error) => boolean | void,
  ): void;
}

type Run = (run: (transaction: SqlTransaction) => void, failure?: (error: Error) => void, done?: () => void) => void;

/** A database as browsers had it once and the phone's SQLite has it still. */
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

interface FileSchema extends DBSchema {
  files: { key: string; value: Uint8Array };
}

const openFiles = once(() =>
  openDB<FileSchema>('SqlDatabases', 1, { upgrade: (database) => void database.createObjectStore('files') }),
);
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

/**
 * Each transaction reads the database's file and writes it back within one transaction of the browser's own database.
 * So no two pages undo each other's changes, and one that fails leaves the file as it was.
 */
async function runInFile(name: string, mode: IDBTransactionMode, run: (transaction: SqlTransaction) => void) {
  const { Database } = await loadEngine();
  const held = (await openFiles()).transaction('files', mode);
  const database = new Database(await held.store.get(name));
  try {
    run(transactionOn(database));
    if (mode === 'readonly') return;
    await Promise.all([held.store.put!(database.export(), name), held.commit(), held.done]);
  } finally {
    database.close();
  }
}

/** An SQL database in the page; its engine loads at the first transaction. */
export function openSqlDatabase(name: string): SqlDatabase {
  const start =
    (mode: IDBTransactionMode): Run =>
    (run, failure, done) =>
      void runInFile(name, mode, run).then(done, failure);
  return { transaction: start('readwrite'), readTransaction: start('readonly') };
}

type Statement = [sql: string, values?: SqlValue[]];

/** Runs statements in one transaction. The last one's result comes when they are saved. */
export function runSql(database: SqlDatabase, statements: Statement[], readOnly = false): Promise<SqlResult> {
  return new Promise((resolve, reject) => {
    let last: SqlResult;
    database[readOnly ? 'readTransaction' : 'transaction'](
      (transaction) => {
        for (const [sql, values] of statements) transaction.executeSql(sql, values, (_, result) => (last = result));
      },
      reject,
      () => resolve(last),
    );
  });
}

export const rowsOf = ({ rows }: SqlResult): SqlRow[] => Array.from({ length: rows.length }, (_, at) => rows.item(at));

const select = async (condition = '', values: SqlValue[] = []) =>
  rowsOf(
    await runSql(
      openSqlDatabase('SQLITEDB'),
      [[`SELECT KEY AS keyl, VALUE AS value FROM SQLITESTORAGE ${condition}`, values]],
      true,
    ),
  );

export const sqliteServices: StandInServices = {
  SQLitePlugin: {
    openDatabase: (name: string) => openSqlDatabase(name),
    selectItem: (key: string) => select('WHERE KEY = ?', [key]),
    selectALL: () => select(),
  },
};
