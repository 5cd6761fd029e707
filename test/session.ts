import { openDB } from 'idb';
import { expect, onTestFinished, vi } from 'vitest';
import { startSuite, type TestSuite } from '../server/for-tests.ts';
import { VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { VeltoStorageIndexedDB } from '../src/storage/index.ts';

const constants = { ...VeltoConstants };

/** Signs a user in, in place of the one before. */
export function signIn(suite: TestSuite, userId: string, application = 'SFA'): void {
  suite.signIn(userId, application);
  Object.assign(VeltoConstants, { userId, conApplNm: application });
  VeltoGlobal.getInstance().setSignedIn(true);
}

/**
 * After a lost answer, a screen must show what the server has. Compares it with what it shows after a fresh start, with
 * nothing stored on the device. `read` returns what the screen says, `open` opens it again.
 */
export async function expectFreshStartToShowTheSame(
  suite: TestSuite,
  open: () => Promise<unknown>,
  read: () => unknown,
): Promise<void> {
  const shown = read();
  localStorage.clear();
  await VeltoStorageIndexedDB.clearIDBData();
  signIn(suite, VeltoConstants.userId);
  await open();
  await vi.waitFor(() => expect(read()).toEqual(shown));
}

/** Removes the waiting transactions of a test. Most tests have none, and then the database is not there. */
async function clearWaiting(): Promise<void> {
  const databases = await indexedDB.databases();
  if (!databases.some(({ name }) => name === 'VeltoWaiting')) return;
  const db = await openDB('VeltoWaiting');
  await Promise.all([...db.objectStoreNames].map((store) => db.clear(store)));
  db.close();
}

/** A phone on which the user has just signed in. Nothing is stored on it, and the suite answers until the test ends. */
export function startSession(userId = 'MAYA', application = 'SFA'): TestSuite {
  localStorage.clear();
  // The database is empty before the test stores anything. If it does not open in time, only tests that need it fail.
  VeltoStorageIndexedDB.clearIDBData().catch(() => {});
  const suite = startSuite();
  onTestFinished(suite.stop);
  onTestFinished(clearWaiting);
  Object.assign(VeltoConstants, constants, { hostUrl: location.origin, deviceUuid: 'd' });
  const state = VeltoGlobal.getInstance();
  Object.assign(state, { offline: false, connectionMode: 'ONLINE', callerInterface: 'MOBILE', deviceType: 'Mobile' });
  signIn(suite, userId, application);
  vi.spyOn(console, 'log').mockImplementation(() => {});
  return suite;
}
