import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordsOf } from '../../../server/company/index.ts';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { defineScreen, openScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { registerOfflineRoad } from '../../net/index.ts';
import { listKept, navigateToEditor, offlineRoad, sync } from '../../offline/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { openEditor, type EditorArguments, type VeltoEditorContainer } from './container.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;

defineScreen('editor', async () => openEditor);

beforeEach(() => {
  suite = startSuite();
  suite.signIn('MAYA');
  localStorage.clear();
  Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0', deviceUuid: 'd' });
  state.setSignedIn(true);
  registerOfflineRoad(offlineRoad);
  vi.spyOn(console, 'log').mockImplementation(() => {});
  new WallToWallPanel('Home').enter();
});
afterEach(() => {
  state.offline = false;
  suite.stop();
});

const find = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (button) => (button.ariaLabel ?? button.textContent) === name && !button.closest('[inert]') && !button.hidden,
  );
const press = async (name: string) => (await vi.waitFor(() => find(name) ?? expect.fail(`no button ${name}`))).click();
const heading = () => document.querySelector('.editor-header h2')?.textContent;
const title = () => document.querySelector('.titleLabel')?.textContent;

function type(fieldId: string, value: string): void {
  const input = document.getElementById(fieldId) as HTMLInputElement;
  input.value = value;
  input.dispatchEvent(new Event('input', { bubbles: true }));
}

async function open(args: EditorArguments, entry: Partial<MenuEntry> = {}): Promise<void> {
  const order = MenuEntry.of({ objName: 'sales_order', objType: 'T', title: 'Orders', ...entry });
  await openScreen('editor', order, args);
  await vi.waitFor(() => expect(heading()).toBe('Order'));
}

test('Abort asks when something would be lost', async () => {
  await open({ mode: 'A' });
  await press('Abort');
  expect(title()).toBe('Home');
  await open({ mode: 'A' });
  type('Detail1.1.reference', 'typed');
  await press('Abort');
  await press('Cancel');
  expect([title(), document.querySelector<HTMLInputElement>('[id="Detail1.1.reference"]')?.value]).toEqual(['Orders', 'typed']); // prettier-ignore
});

test('a record is viewed, then edited; a confirmed one stays as it is', async () => {
  await open({ keyValues: 'SO-1001:' });
  await press('Edit');
  await vi.waitFor(() => expect(document.querySelector('dialog')?.textContent).toContain('A confirmed order stays'));
  await press('OK');
  await press('Back');
  await open({ keyValues: 'SO-1140:' });
  expect(document.querySelector<HTMLInputElement>('[id="Detail1.1.reference"]')?.readOnly).toBe(true);
  await press('Edit');
  await vi.waitFor(() => expect(find('Abort')).toBeDefined());
  type('Detail1.1.reference', 'mended');
  await press('Next');
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('Transaction Completed #ID SO-1140'));
  await press('Close');
  expect(title()).toBe('Home');
});

test('what waits on the device is opened again, and takes its own place', async () => {
  const offline = { isOfflineEnabled: 'true' };
  await open({ mode: 'E', keyValues: 'SO-1140' }, offline);
  state.offline = true;
  type('Detail1.1.reference', 'first');
  // The lines are not on the device: the order can end without them.
  await press('Next');
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('It waits to be sent.'));
  await press('Close');
  await navigateToEditor((await listKept())[0]!);
  await vi.waitFor(() => expect([title(), heading()]).toEqual(['Sales Orders', 'Order']));
  type('Detail1.1.reference', 'second');
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('It waits to be sent.'));
  expect(await listKept()).toHaveLength(1);
  state.offline = false;
  await sync();
  const saved = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
  expect([saved[0]!.values.reference, saved.length]).toEqual(['second', 6]);
  (state.currentScreen as VeltoEditorContainer).close();
});
