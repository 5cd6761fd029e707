/*
 * Drives the sync screen through its DOM: the tests save transactions with the real offline
 * functions, open the screen, click, and wait until rows or notices follow. Dialogs, the editor
 * and the store of refused files are replaced by mocks. The order within a test counts, since each
 * step works on what the one before has left: the first test syncs, opens and then deletes the
 * same three transactions.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startSession } from '../../../test/session.ts';
import { defineScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import {
  listWaiting,
  MVeltoOffline,
  performOfflineDelete,
  registerAttachmentUploader,
  sync,
  writeOfflineDataToFile,
  type RefusedFile,
} from '../../offline/index.ts';
import type { EditorArguments } from '../../editors/screen/index.ts';
import { openSyncScreen } from './index.ts';

const state = VeltoGlobal.getInstance();

beforeEach(() => {
  startSession('MAYA');
  // Questions are answered with yes unless a test overrules it.
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
});

async function save(objName: string, values: Record<string, string>): Promise<void> {
  const editor = new MVeltoOffline(objName, 'MAYA1');
  editor.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values }]);
  await writeOfflineDataToFile(editor);
}

test('the sync screen shows what waits and why, follows a run, opens and deletes', async () => {
  // Type W makes the row a visit: the name on the first line, then place and speciality joined as
  // 'Harbour,Heart'.
  localStorage.setItem('call_OFFLINE-OBJTYPE', 'W');
  // Values of type S are decoded, so 'Call%20back' is shown as 'Call back', while '100% done',
  // which is no valid encoding, must come through unchanged.
  localStorage.setItem('note_OFFLINE-OBJTYPE', 'S');
  localStorage.setItem('note_OFFLINE-DISPMETADATA', '<title> - <text>');
  await save('call', { strg_name: 'Dr. <b>Okafor', locality_descr: 'Harbour', speciality_descr: 'Heart' });
  await save('note', { title: '100% done', text: 'Call%20back' });
  await save('other', { what: 'ever' });
  const screen = openSyncScreen();
  screen.enter();
  expect(document.querySelector('.sync-header')!.firstElementChild!.className).toBe('dataModelImage');
  const texts = () => [...document.querySelectorAll('.sync-row-detail')].map((row) => (row as HTMLElement).innerText);
  // Every waiting transaction shows, even if the app knows nothing of its object.
  const rows = ['Dr. <b>Okafor\nHarbour,Heart', '100% done\nCall back', 'New entry'];
  await vi.waitFor(() => expect(texts()).toEqual(rows));

  // The run rejects because 'call' is refused; what counts here is the reason that its row gains.
  await sync().catch(() => {});
  await vi.waitFor(() => expect(texts()[0]).toBe(`${rows[0]}\nNothing is known by this name. call`));

  const open = vi.fn((_entry: object, _start?: EditorArguments) => ({ screenKey: '', enter() {}, close() {} }));
  defineScreen('editor', async () => open);
  const [first] = document.querySelectorAll<HTMLElement>('.sync-row-content');
  state.setSyncRunning(true);
  const alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
  first!.click();
  // Needs no wait, because openWaiting checks for a running sync before its first await.
  expect(alert).toHaveBeenCalledWith('Sync in progress, transaction can not be edited.');
  state.setSyncRunning(false);
  // Two editors of one transaction would overwrite each other's.
  for (let press = 0; press < 2; press++) first!.click();
  await vi.waitFor(() => expect(open).toHaveBeenCalled());
  // The editor gets the saved forms in its second argument, with the markup characters of the name
  // untouched.
  expect(open.mock.calls[0]![1]!.waiting!.getRows(1)[0]?.values.strg_name).toBe('Dr. <b>Okafor');
  expect(open).toHaveBeenCalledOnce();
  for (let left = 3; left > 0; left--) {
    // The delete buttons of all rows share one id, so the query finds the topmost row left: 3 rows
    // become 2, then 1, then 0.
    document.querySelector<HTMLElement>('#sync_delete')!.click();
    // The row leaves the screen after its transaction has left the device.
    await vi.waitFor(() => expect(document.querySelectorAll('#sync_delete')).toHaveLength(left - 1));
    expect(await listWaiting()).toHaveLength(left - 1);
  }
  await vi.waitFor(() => expect(document.body.innerText).toContain('No Offline Saved Transactions'));
  screen.close();
});

test('a refused file is deleted when the user confirms it', async () => {
  const file: RefusedFile = { id: '1', name: 'shop.png', objName: 'call', recordKey: '7', failure: 'Too large' };
  const remove = vi.fn(async () => {});
  // The list is empty as soon as remove has been called, so a redraw after the deletion finds no
  // file.
  registerAttachmentUploader({ listRefused: async () => (remove.mock.calls.length ? [] : [file]), remove });
  // Says no to the first question only; the second click gets the yes from beforeEach.
  const confirm = vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValueOnce(false);
  const screen = openSyncScreen();
  screen.enter();
  const button = () => document.querySelector<HTMLElement>('[aria-label="Delete shop.png"]');
  await vi.waitFor(() => expect(button()).not.toBeNull());
  button()!.click();
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  expect(remove).not.toHaveBeenCalled();
  button()!.click();
  await vi.waitFor(() => expect(button()).toBeNull());
  expect(remove).toHaveBeenCalledExactlyOnceWith('1');
  screen.close();
});

test('what was saved for an address that no connection has any more can be sent to the new one', async () => {
  const before = VeltoConstants.loginHostUrl;
  // A transaction keeps the address that is set while it is saved, so putting the former value
  // back leaves it stranded.
  VeltoConstants.loginHostUrl = 'https://old.example';
  await save('call', { strg_name: 'Dr. Okafor' });
  VeltoConstants.loginHostUrl = before;
  const screen = openSyncScreen();
  screen.enter();
  const notice = await vi.waitFor(() => document.querySelector('.sync-stranded section') ?? expect.fail('no notice'));
  expect(notice.textContent).toContain('1 transaction was saved for old.example');
  expect(document.body.innerText).toContain('No Offline Saved Transactions');
  notice.querySelector('button')!.click();
  // The transaction reaches the server, which refuses it here.
  await vi.waitFor(() => expect(document.body.innerText).toContain('Nothing is known by this name. call'));
  expect(document.querySelector('.sync-stranded section')).toBeNull();
  // A refused transaction stays on the device, so the test removes it itself.
  for (const transaction of await listWaiting()) await performOfflineDelete(transaction);
  screen.close();
});
