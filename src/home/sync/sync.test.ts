import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { defineScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { listKept, MVeltoOffline, offlineStates, sync, writeOfflineDataToFile } from '../../offline/index.ts';
import { openSyncScreen } from './index.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;

beforeEach(() => {
  localStorage.clear();
  suite = startSuite();
  suite.signIn('MAYA');
  Object.assign(VeltoConstants, { userId: 'MAYA', GEO_POS_OPTION: '0', deviceUuid: 'd' });
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
});
afterEach(() => suite.stop());

async function save(objName: string, values: Record<string, string>): Promise<void> {
  const editor = new MVeltoOffline(objName);
  editor.putRows([{ formNo: 1, domId: 1, dbId: '', values }]);
  state.editorIds.delete(objName);
  await writeOfflineDataToFile(editor);
}

test('the sync screen shows what waits and why, follows a run, opens and deletes', async () => {
  localStorage.setItem('call_OFFLINE-OBJTYPE', 'W');
  localStorage.setItem('note_OFFLINE-DISPMETADATA', '<title> - <text>');
  await save('call', { strg_name: 'Dr. <b>Okafor', locality_descr: 'Harbour', speciality_descr: 'Heart' });
  await save('note', { title: '100% done', text: 'Call%20back' });
  await save('other', { what: 'ever' });
  const screen = openSyncScreen();
  screen.enter();
  const texts = () => [...document.querySelectorAll('.sync-row-detail')].map((row) => (row as HTMLElement).innerText);
  // Nothing that waits stays out of sight, whatever the app knows of its object.
  const rows = ['Dr. <b>Okafor\nHarbour,Heart', '100% done - Call back', '-'];
  await vi.waitFor(() => expect(texts()).toEqual(rows));

  await sync().catch(() => {});
  await vi.waitFor(() => expect(texts()[0]).toBe(`${rows[0]}\nNothing is known by this name. call`));

  const open = vi.fn((_entry: object, _start: object) => ({ screenKey: '', enter() {}, close() {} }));
  defineScreen('editor', async () => open);
  const [first] = document.querySelectorAll<HTMLElement>('.sync-row-content');
  state.setSyncRunning(true);
  const alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
  first!.click();
  expect(alert).toHaveBeenCalledWith('Sync in progress, transaction can not be edited.');
  state.setSyncRunning(false);
  // Two editors of one transaction would overwrite each other's.
  for (let press = 0; press < 2; press++) first!.click();
  await vi.waitFor(() => expect(open).toHaveBeenCalled());
  expect(offlineStates.current?.getRows(1)[0]?.values.strg_name).toBe('Dr. <b>Okafor');

  expect(open).toHaveBeenCalledOnce();
  for (let left = 3; left > 0; left--) {
    document.querySelector<HTMLElement>('#sync_delete')!.click();
    await vi.waitFor(async () => expect(await listKept()).toHaveLength(left - 1));
  }
  await vi.waitFor(() => expect(document.body.innerText).toContain('No Offline Saved Transactions'));
  screen.close();
});
