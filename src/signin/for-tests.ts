import { expect, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startSuite } from '../../server/for-tests.ts';
import { defineScreen, openScreen, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { account } from './account/account.ts';
import { emptyConnection } from './account/connections.ts';
import { contribute } from './contribution.ts';

/** Called for each start panel that opens, with its title. */
export const opened = vi.fn();
export const startPanel = () => vi.waitFor(() => expect(opened).toHaveBeenCalled()).then(() => opened.mock.lastCall);

export const button = (name: string) => page.getByRole('button', { name, exact: true });
export const alertText = () => page.getByRole('alert').filter({ hasText: /./ });

const constants = { ...VeltoConstants };
const session = { ...account };
contribute();
for (const name of ['startPanel', 'inbox', 'explorer'] as const)
  defineScreen(name, async () => (...[title]: unknown[]) => {
    opened(name, title);
    return { screenKey: '', enter() {}, close() {} };
  });

/** The app starts on an empty device. Questions are answered with No. */
export function beginTest() {
  localStorage.clear();
  opened.mockClear();
  restart();
  const state = VeltoGlobal.getInstance();
  state.setSignedIn(false);
  Object.assign(state, { loginMode: 'MV', loginReopened: false, sessionOut: false });
  Object.assign(state, { connectionMode: 'ONLINE', appUpdated: false });
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const confirm = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(false);
  return { suite: startSuite(), confirm };
}

/** Forgets everything that the device does not keep. */
export function restart(): void {
  Object.assign(VeltoConstants, constants, { userConnections: 'true', conApplNm: 'SFA' });
  Object.assign(account, session, { connection: emptyConnection() });
  document.querySelectorAll('.floating').forEach((popup) => popup.remove());
}

export async function signIn(user: string, password = 'welcome', marker = 'Login:False'): Promise<void> {
  // A screen that the test before has opened late may cover the first one.
  await vi.waitFor(async () => {
    await openScreen('login', marker);
    await page.getByLabelText('User Id').fill(user, { timeout: 3_000 });
  }, 30_000);
  await page.getByLabelText('Password', { exact: true }).fill(password);
  await button('Login').click();
}
