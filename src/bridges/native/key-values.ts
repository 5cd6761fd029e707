import { awaitServices, exec, execInTime, hasNativeShell, NativeFailure } from './bridge.ts';

interface Rows {
  length: number;
  item(index: number): { KEY: string; VALUE: string };
}
interface PluginDatabase {
  sqlBatch(statements: [sql: string, values: unknown[]][], done: () => void, failed: (error: unknown) => void): void;
  executeSql(
    sql: string,
    values: unknown[],
    done: (result: { rows: Rows }) => void,
    failed: (error: unknown) => void,
  ): void;
}
/** The published SQLite plugin. It runs statements, and knows nothing of keys. */
interface SqlitePlugin {
  openDatabase(
    options: { name: string; location: string },
    done: (database: PluginDatabase) => void,
    failed: (error: unknown) => void,
  ): void;
}

const service = 'SQLitePlugin';
const table = 'SQLITESTORAGE';
const creation = `CREATE TABLE IF NOT EXISTS ${table} (KEY TEXT, VALUE TEXT)`;
const fail = (action: string, reject: (error: Error) => void) => (reason: unknown) =>
  reject(reason instanceof Error ? reason : new NativeFailure(service, action, reason));

let database: Promise<PluginDatabase> | undefined;

async function openPlugin(plugin: SqlitePlugin, name: string, location: string): Promise<PluginDatabase> {
  const opened = await new Promise<PluginDatabase>((resolve, reject) =>
    plugin.openDatabase({ name, location }, resolve, fail('openDatabase', reject)),
  );
  await runAll(opened, [[creation, []]]);
  return opened;
}

const runAll = (opened: PluginDatabase, statements: [string, unknown[]][]) =>
  new Promise<void>((resolve, reject) => opened.sqlBatch(statements, resolve, fail('sqlBatch', reject)));

async function select(opened: PluginDatabase, condition = '', values: unknown[] = []) {
  const sql = `SELECT KEY, VALUE FROM ${table}${condition}`;
  const { rows } = await new Promise<{ rows: Rows }>((resolve, reject) =>
    opened.executeSql(sql, values, resolve, fail('executeSql', reject)),
  );
  return Array.from({ length: rows.length }, (_, at) => {
    const { KEY: keyl, VALUE: value } = rows.item(at);
    return { keyl, value };
  });
}

async function runInPlugin(plugin: SqlitePlugin, action: string, args: string[]): Promise<unknown> {
  const [key, value] = args;
  if (action === 'openDatabase') {
    database = openPlugin(plugin, key!, value!);
    await database;
    // The table is there, so that the caller need not make it.
    return null;
  }
  if (!database) throw new NativeFailure(service, action, 'The database is not open.');
  const opened = await database;
  const deletion: [string, unknown[]] = [`DELETE FROM ${table} WHERE KEY = ?`, [key]];
  if (action === 'selectItem') return select(opened, ' WHERE KEY = ?', [key]);
  if (action === 'selectALL') return select(opened);
  if (action === 'deleteItem') return runAll(opened, [deletion]);
  return runAll(opened, [deletion, [`INSERT INTO ${table} (KEY, VALUE) VALUES (?, ?)`, [key, value]]]);
}

/** Name in web storage for the sign that this phone's database has answered before. */
const sign = 'nativeDatabaseAnswers';

/**
 * Runs an action of the shell's key/value table. A database that has answered on this phone before may take its time,
 * because a slow one must not look empty.
 */
export async function callKeyValues(action: string, args: string[]): Promise<unknown> {
  await awaitServices();
  const plugin = (window as { sqlitePlugin?: SqlitePlugin }).sqlitePlugin;
  if (hasNativeShell() && plugin) return runInPlugin(plugin, action, args);
  if (localStorage.getItem(sign)) return exec(service, action, args);
  const answer = await execInTime(service, action, args);
  try {
    if (hasNativeShell()) localStorage.setItem(sign, 'true');
  } catch {
    // If web storage is full, the next start waits for the database no longer than this one.
  }
  return answer;
}
