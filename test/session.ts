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

/** A phone on which the user has just signed in. Nothing is stored on it, and the suite answers until the test ends. */
export function startSession(userId = 'MAYA', application = 'SFA'): TestSuite {
  localStorage.clear();
  // The database is empty before the test stores anything. If it does not open in time, only tests that need it fail.
  VeltoStorageIndexedDB.clearIDBData().catch(() => {});
  const suite = startSuite();
  onTestFinished(suite.stop);
  Object.assign(VeltoConstants, constants, { hostUrl: location.origin, deviceUuid: 'd' });
  const state = VeltoGlobal.getInstance();
  Object.assign(state, { offline: false, connectionMode: 'ONLINE', callerInterface: 'MOBILE', deviceType: 'Mobile' });
  signIn(suite, userId, application);
  vi.spyOn(console, 'log').mockImplementation(() => {});
  return suite;
}
