/*
 * Turns the callback operations of the shell's plugin into a key/value table with promises. Each
 * method that reads or changes data first waits for `open`, which shares one opening of the
 * database and its table among all callers, and then sends its own operation through `ask`.
 * Failures on the way, those of the opening included, go to `logAndThrow`. The table name matters
 * only when the table is made; the other operations pass just keys and values.
 */
import { debugTraceLog, messageOf, writeLog } from '../base/index.ts';
import { logAndThrow } from './failures.ts';
import type { SqlDatabase } from './sql-database.ts';

interface StoredRow {
  keyl: string;
  value: unknown;
}

/**
 * Both callbacks come first and the arguments follow as one array. `never` as the answer's type
 * lets `ask` pass a `resolve` of any type.
 */
type Operation = (success: (answer: never) => void, failure: (reason: unknown) => void, args: unknown[]) => void;
type Operations = Record<'openDatabase' | 'insertItem' | 'deleteItem' | 'selectItem' | 'selectALL', Operation>;

/** Asks the shell's SQLite service, which the shell offers as `window.plugins.SQLitePlugin`. */
function ask<T>(operation: keyof Operations, ...args: unknown[]): Promise<T> {
  const { plugins } = window as unknown as { plugins: { SQLitePlugin: Operations } };
  return new Promise((resolve, reject) => plugins.SQLitePlugin[operation](resolve, reject, args));
}

/** Key/value table in the native shell's SQLite. */
export class VeltoNativeSqliteDB {
  private opened: Promise<void> | undefined;

  constructor(
    private readonly databaseName: string,
    private readonly tableName: string,
  ) {}

  private open(): Promise<void> {
    // Calls that come while the database is still opening get the same promise, so the table is
    // made once.
    return (this.opened ??= ask<SqlDatabase | null>('openDatabase', this.databaseName, 'default')
      .then((database) => this.createTableIfNotExist(this.tableName, database))
      .catch((error) => {
        // Without this, one failed opening would be kept and every later call would fail with it.
        // Callers that already wait still get the error.
        this.opened = undefined;
        throw error;
      }));
  }

  /** Null for an absent key. */
  getItem(key: string): Promise<string | null> {
    // The table has no unique key, so one key may have several rows, and the last counts: rows
    // with "a" and then "b" give "b".
    return this.open()
      .then(() => ask<StoredRow[]>('selectItem', key))
      .then((rows) => (rows.length ? String(rows.at(-1)!.value) : null))
      .catch(logAndThrow('[getDataItem] Exception is=[%]'));
  }

  /**
   * A key that has two rows is listed twice.
   */
  getKeys(): Promise<string[]> {
    return this.open()
      .then(() => ask<StoredRow[]>('selectALL'))
      .then((rows) => rows.map((row) => row.keyl))
      .catch(logAndThrow('[getKeys] Exception is=[%]'));
  }

  async insertDataItemOnNative(key: string, value: string): Promise<void> {
    await this.open()
      .then(() => ask('insertItem', key, value))
      .catch(logAndThrow('[insertDataItemOnNative] Exception is=[%]'));
  }

  async removeItem(key: string): Promise<void> {
    await this.open()
      .then(() => ask('deleteItem', key))
      .catch(logAndThrow('[removeItem] Exception is:: %'));
  }

  /** Makes the table. A service that returns no database has made it by itself. */
  createTableIfNotExist(tableName: string, database: SqlDatabase | null): Promise<void> {
    return new Promise((resolve, reject) => {
      if (!database) return resolve(debugTraceLog('database object is null.'));
      database.transaction(
        (transaction) =>
          transaction.executeSql(
            `CREATE TABLE IF NOT EXISTS ${tableName} (KEY TEXT, VALUE TEXT)`,
            [],
            () => writeLog('Table created successfully.'),
            (_, error) => {
              writeLog(`Error occurred while creating the table.:: ${messageOf(error)}`);
              // True gives up the transaction, so its failure callback rejects the promise and
              // `open` can try again.
              return true;
            },
          ),
        (error) => {
          writeLog(`Error in create table transaction:: ${messageOf(error)}`);
          reject(error);
        },
        () => {
          writeLog('Create table transaction completed.');
          resolve();
        },
      );
    });
  }
}
