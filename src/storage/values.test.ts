/*
 * Follows work, copies and plain device values through a new build of the server, an update from
 * an earlier version and a failing write. `removeCopies` may take only the copies. The first group
 * runs once for each kind of device, which is chosen by the state that `VeltoGlobal` shares, so
 * that state is put back after each test. The owner is set before anything is stored, as it
 * becomes part of the names.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { VeltoGlobal } from '../base/index.ts';
import { installPluginFaces } from '../bridges/index.ts';
import {
  deviceValue,
  NotSaved,
  removeCopies,
  setOwner,
  userCopy,
  userWork,
  VeltoStorage,
  VeltoStorageIndexedDB,
} from './index.ts';
import { largerStore } from './larger-store.ts';

const state = VeltoGlobal.getInstance();

const devices = {
  'a page without a larger store': () => {},
  'a page of the server': () => state.setHostedMode(true),
  'a phone': () => (state.deviceOS = 'Android'),
};

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  installPluginFaces();
  localStorage.clear();
  await VeltoStorageIndexedDB.clearIDBData();
  await setOwner('MAYA', 'S001');
});
afterEach(async () => {
  // Empties the larger store before the state by which the device was chosen is reset.
  for (const key of (await largerStore()?.keys()) ?? []) await largerStore()!.remove(key);
  state.setHostedMode(false);
  state.deviceOS = 'Other';
});

const draft = '{"STORE":[["Detail1.1.remarks","half a survey"]]}';
const answer = '<Root><ObjDetails objName="sales_order"/></Root>';
const connection = '{selectedAppName=SFA, curUser=MAYA, selectedSiteCode=S001}';

const workName = 'SURVEY_DETAIL_emp_survey_MAYA';
const copyName = '/h:SFA./ACTION_LINK_XML_MAYA_sales_order';
const [work, copy] = [userWork(workName), userCopy(copyName)];
/**
 * The order is fixed as work, copy, plain value, and null stands for one that is absent.
 */
const everything = () => Promise.all([work.find(), copy.find(), deviceValue('h:SFA').find()]);

describe.each(Object.entries(devices))('on %s', (_, take) => {
  // Runs after the outer `beforeEach`, so the owner is already set. `void` drops the result,
  // because Vitest would call a returned function as a cleanup.
  beforeEach(() => void take());

  test('a new build of the server takes the copies away, and nothing else', async () => {
    await work.save(draft);
    await copy.keep(answer);
    await deviceValue('h:SFA').save(connection);
    expect(await everything()).toEqual([draft, answer, connection]);
    await removeCopies();
    expect(await everything()).toEqual([draft, null, connection]);
    expect(await VeltoStorage.getKeys()).toContain('h:SFA');
    // Removing copies does not block their names: the same copy can be kept again.
    await copy.keep(answer);
    expect(await copy.find()).toBe(answer);
    await work.remove();
    expect(await work.find()).toBeNull();
  });

  /** Earlier versions have marked in web storage what looks like XML or JSON, or lies in a larger store too. */
  test('what an earlier version has stored is there after the update, also when the server has a new build', async () => {
    // Work and copies lie under their name plus user and site, `_MAYA_S001`; a device value uses
    // its name as it stands.
    const stored = { 'h:SFA': connection, [`${copyName}_MAYA_S001`]: answer, [`${workName}_MAYA_S001`]: draft };
    for (const [key, value] of Object.entries(stored)) {
      localStorage.setItem(key, value);
      // The draft gets a mark too, although it is work, and must survive nevertheless.
      if (key !== 'h:SFA') localStorage.setItem(`VeltoStorageCopy:${key}`, '491000');
      await largerStore()?.set(key, value);
    }
    localStorage.setItem('offlineDataIDList', 'sales_order@1~SEP~sales_orderMAYA1');
    // The call in the setup came before these values existed.
    await setOwner('MAYA', 'S001');
    expect(await everything()).toEqual([draft, answer, connection]);
    await removeCopies();
    // `userCopy` knows that the value is a copy, and drops it.
    expect(await everything()).toEqual([draft, null, connection]);
    // The entry contains "~SEP~" but no comma, so it counts as one.
    expect(deviceValue('offlineDataIDList').list).toHaveLength(1);
    await work.save('{}');
    expect(await work.find()).toBe('{}');
  });
});

test('work is not in web storage, where the last minute may get lost, and a device that cannot keep it says so', async () => {
  await work.save(draft);
  expect(Object.values(localStorage)).not.toContain(draft);
  // Fails like a full database. The save must reject, and the draft stored before must stay
  // readable.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  await expect(work.save('{}')).rejects.toThrow(NotSaved);
  expect(await work.find()).toBe(draft);
});

test('JSON that cannot be read counts as none', async () => {
  // This copy exists but is no JSON, while the other two values are absent; all three give the
  // fallback passed in.
  await copy.keep('<html>');
  expect([await copy.readJson([]), await work.readJson({}), deviceValue('X').json(1)]).toEqual([[], {}, 1]);
});

test('a list is understood with any blanks and written with one after each comma', () => {
  const list = deviceValue('offlineDataIDList');
  // The list is changed without waiting for this save, so the new text must be readable at once.
  void list.save('a,b ,  c');
  list.changeList((ids) => [...ids, 'd']);
  expect(list.text).toBe('a, b, c, d');
});
