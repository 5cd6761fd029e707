/*
 * Plays a user of the transaction editor from end to end and checks both what the page shows and
 * what the company's records hold afterwards. A suite is started anew for each test, while
 * `state`, `VeltoConstants` and the listeners of `contribute` are shared by all of them. Tests
 * press buttons by label and type into fields by id. `endSession` and `signIn` act out a lost
 * session and the return of a user, so that work laid aside can be followed through to its
 * reopening.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordsOf } from '../../../server/company/index.ts';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { openScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { registerOfflineRoad } from '../../net/index.ts';
import { listKept, navigateToEditor, offlineRoad, offlineStates, sync } from '../../offline/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import type { EditorArguments, VeltoEditorContainer } from './container.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;

// Runs once for the whole module: a second call would add another "started" listener, and
// unfinished work would be resumed twice.
contribute();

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
// `offline` lives on the shared state, so a test that fails halfway would leave the next one
// without a network.
afterEach(() => {
  state.offline = false;
  suite.stop();
});

/**
 * Buttons that are hidden or lie in an inert part are passed over, since a screen in the
 * background can have one of the same name.
 */
const find = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (button) => (button.ariaLabel ?? button.textContent) === name && !button.closest('[inert]') && !button.hidden,
  );
/**
 * Tries again until the button exists, then clicks once. It does not wait for what the click sets
 * off, so each test waits for its own outcome.
 */
const press = async (name: string) => (await vi.waitFor(() => find(name) ?? expect.fail(`no button ${name}`))).click();
const heading = () => document.querySelector('.editor-header h2')?.textContent;
const title = () => document.querySelector('.titleLabel')?.textContent;

/**
 * Setting `value` from code fires no event, so the input event is sent by hand.
 */
function type(fieldId: string, value: string): void {
  const input = document.getElementById(fieldId) as HTMLInputElement;
  input.value = value;
  input.dispatchEvent(new Event('input', { bubbles: true }));
}

/**
 * `openEditor` returns its screen before the session has opened. The heading is drawn only after
 * that, which makes it the sign that the page can be used.
 */
async function open(args: EditorArguments, entry: Partial<MenuEntry> = {}): Promise<void> {
  const order = MenuEntry.of({ objName: 'sales_order', objType: 'T', title: 'Orders', ...entry });
  await openScreen('editor', order, args);
  await vi.waitFor(() => expect(heading()).toBe(order.objName === 'customer' ? 'Customer' : 'Order'));
}

/**
 * Signing out comes first, while the editor still has its session to lay aside. Then device and
 * server both forget the open transaction.
 */
function endSession(): void {
  state.setSignedIn(false);
  offlineStates.clear();
  suite.company.openEditors.clear();
  new WallToWallPanel('Sign in').enter();
}

/** The device sends what waits as soon as the user is in. */
async function signIn(userId: string): Promise<void> {
  // Home is entered before "started" is emitted, so that it lies beneath the editors that are
  // resumed and shows again when they close. The event starts the resuming but does not wait for
  // it.
  VeltoConstants.userId = userId;
  suite.signIn(userId);
  state.setSignedIn(true);
  await sync();
  new WallToWallPanel('Home').enter();
  state.events.emit('started', state);
}

// The first Abort closes an untouched order at once. The second has to ask, and Cancel answers
// that question: at the main form the editor draws no Cancel of its own.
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

// A refused edit leaves the viewing session in place, which is why Back is still there to press.
// Where editing begins, Abort takes its place.
test('a record is viewed, then edited; a confirmed one stays as it is', async () => {
  await open({ keyValues: 'SO-1001:' });
  await press('Edit');
  await vi.waitFor(() => expect(window.alert).toHaveBeenCalledWith('A confirmed order stays as it is.'));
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

// The order has a second form to pass before it can finish, the customer has not.
test.each(['sales_order', 'customer'])(
  'what was typed into a %s outlives the session, for its user alone',
  async (objName) => {
    const reference = objName === 'customer' ? 'city' : 'reference';
    const entry = { objName, isOfflineEnabled: String(objName === 'sales_order') };
    const field = () => document.querySelector<HTMLInputElement>(`[id="Detail1.1.${reference}"]`);
    await open({ mode: 'E', keyValues: objName === 'customer' ? 'C1002' : 'SO-1140' }, entry);
    type(`Detail1.1.${reference}`, 'typed');
    endSession();
    expect(field()).toBeNull();
    await signIn('MAYA');
    await vi.waitFor(() => expect(field()?.value).toBe('typed'));
    if (objName === 'sales_order') await press('Next');
    await press('Finish');
    await vi.waitFor(() => expect(document.body.textContent).toContain('Transaction Completed'));
    await press('Close');
    const [saved] = recordsOf(suite.company, objName).find(([head]) => Object.values(head!.values).includes('typed'))!;
    expect(saved!.values[reference]).toBe('typed');

    // Once another user has signed in, the work left behind is not offered again, not even to the
    // user who typed it.
    await open({ mode: 'A' });
    type('Detail1.1.reference', 'secret');
    endSession();
    await signIn('OMAR');
    await signIn('MAYA');
    // That nothing opens cannot be waited for: `waitFor` would pass at its first try, before the
    // resuming had a chance to run.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect([title(), document.body.textContent]).toEqual(['Home', expect.not.stringContaining('secret')]);
  },
);

test('what waits on the device is opened again, outlives the session, and takes its own place', async () => {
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
  // The network is back for the sign-in alone; the order is then finished offline a second time.
  state.offline = false;
  endSession();
  await signIn('MAYA');
  await vi.waitFor(() => expect(heading()).toBe('Order'));
  state.offline = true;
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('It waits to be sent.'));
  // Finishing again replaces the entry that already waits, instead of adding a second one.
  expect(await listKept()).toHaveLength(1);
  state.offline = false;
  await sync();
  const saved = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
  // The record has its six rows still, although the device finished the order without having its
  // lines.
  expect([saved[0]!.values.reference, saved.length]).toEqual(['second', 6]);
  (state.currentScreen as VeltoEditorContainer).close();
});
