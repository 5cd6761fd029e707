import { equalsIgnoreCase, messageOf, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { keptPasswordName, readConnections, readConnectionsOf, type StoredConnectionRecord } from './connections.ts';

/*
 * The phone's secure store, for callers that can do without it: where it fails, the user types his password.
 */

const logFailure = (name: string) => (error: unknown) =>
  writeLog(`The secure store fails on ${name}: ${messageOf(error)}`);

/** Reads a secret; the empty text if there is none, or if the secure store fails. */
export const findSecret = async (name: string): Promise<string> =>
  (await nativeShell.readSecret(name).catch(logFailure(name))) ?? '';

export const tryWriteSecret = (name: string, value: string | null): Promise<void> =>
  nativeShell.writeSecret(name, value).catch(logFailure(name));

/**
 * Removes a password that the server refuses, for all connections of this user to this server. Each further try with it
 * would bring the account nearer to being locked.
 */
export async function forgetPassword({ curUser, currhostUrl }: StoredConnectionRecord): Promise<void> {
  const connections = [...(await readConnections()), ...(await readConnectionsOf(curUser))];
  const isSame = (connection: StoredConnectionRecord) =>
    equalsIgnoreCase(connection.curUser, curUser) && connection.currhostUrl === currhostUrl;
  const names = new Set(connections.filter(isSame).map(keptPasswordName));
  for (const name of names) await tryWriteSecret(name, null);
}
