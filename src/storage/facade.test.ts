/*
 * Runs the same facade tests over each kind of store that can stand behind web storage. A road
 * sets the global state by which `largerStore` chooses, anew for each call, so switching needs no
 * reload. Sign-in is just two web storage entries, from which the keys of user values are built.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { VeltoGlobal } from '../base/index.ts';
import { installPluginFaces } from '../bridges/index.ts';
import { VeltoStorage, VeltoStorageIndexedDB } from './index.ts';

const state = VeltoGlobal.getInstance();

function signIn(userName: string, siteCode: string): void {
  localStorage.setItem('userName', userName);
  localStorage.setItem('siteCode', siteCode);
}

const roads = {
  'web storage': () => {},
  'the IndexedDB of a browser page': () => (state.callerInterface = 'browser'),
  'the IndexedDB of a hosted page': () => state.setHostedMode(true),
  "the phone's SQLite": () => (state.deviceOS = 'Android'),
};

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  installPluginFaces();
  localStorage.clear();
  signIn('u1', 'S1');
});
// Clearing web storage does not reach IndexedDB, so that is emptied separately; the state goes
// back to the values under which web storage stands alone.
afterEach(async () => {
  localStorage.clear();
  await VeltoStorageIndexedDB.clearIDBData();
  state.callerInterface = 'MOBILE';
  state.setHostedMode(false);
  state.deviceOS = 'Other';
});

describe.each(Object.entries(roads))('on %s', (_, take) => {
  beforeEach(() => void take());

  test('a value belongs to a user on a site', async () => {
    await VeltoStorage.setItem('X', 'first');
    expect(localStorage.getItem('X_u1_S1')).toBe('first');
    // The synchronous read takes the key literally, and the value lies under `X_u1_S1`.
    expect(VeltoStorage.getItemSync('X')).toBeNull();
    signIn('u2', 'S1');
    expect(await VeltoStorage.getItem('X')).toBe('');
    await VeltoStorage.setItem('X', 'second');
    // Removes only `X_u2_S1`, so the first user's value must still be there.
    await VeltoStorage.removeItem('X');
    signIn('u1', 'S1');
    expect(await VeltoStorage.getItem('X')).toBe('first');
    expect(await VeltoStorage.getKeys()).toContain('X_u1_S1');
  });

  test('a write is read back by the next read, and reads answer in their order', async () => {
    const answers: string[] = [];
    const note = (key: string) => VeltoStorage.getItem(key).then((value) => answers.push(value.slice(0, 5)));
    // The writes are deliberately not awaited: the reads must still see the 500,000 characters,
    // and the later of the two values for `small`.
    void VeltoStorage.setItem('large', 'large'.repeat(100_000));
    void VeltoStorage.setItem('small', 'old');
    void VeltoStorage.setItem('small', 'small');
    await Promise.all([note('large'), note('small'), note('absent')]);
    expect(answers).toEqual(['large', 'small', '']);
  });
});

test('a global key is shared by all users', async () => {
  // `hostUrl` is in `globalKeys`, so its key gets no user or site suffix and the synchronous read
  // finds it.
  await VeltoStorage.setItem('hostUrl', 'v');
  expect(VeltoStorage.getItemSync('hostUrl')).toBe('v');
  signIn('u9', 'S9');
  expect(await VeltoStorage.getItem('hostUrl')).toBe('v');
});
