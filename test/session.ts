import { openDB } from 'idb';
import { onTestFinished, vi } from 'vitest';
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
