import {
  defineScreen,
  exportToWindow,
  messageOf,
  preloadScreen,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
} from '../base/index.ts';
import { registerUserInfo } from '../widgets/index.ts';
import { openLogin } from './login/login.ts';
import { changeProfilePicOfPosts, initVeltoUserInfo, showUserImage } from './user/user-image.ts';

/** Signs out the browser's other tabs, and lets the sync know the servers of the user's connections. */
async function beginSession(): Promise<void> {
  const { tellOtherTabs } = await import('./account/other-tabs.ts');
  tellOtherTabs();
  const [{ registerServers }, { readServers }] = await Promise.all([
    import('../offline/index.ts'),
    import('./account/connections.ts'),
  ]);
  registerServers(readServers);
}

/** Loads the screens for signing out and in again, because there may be no network when they are needed. */
async function loadWaysOut(): Promise<void> {
  for (const name of ['login', 'connections', 'sync'] as const) preloadScreen(name);
  await Promise.all([import('./steps/sign-in.ts'), import('./steps/new-pin.ts'), import('./user/user-panel.ts')]);
}

const logFailure = (work: Promise<unknown>) => void work.catch((error) => writeLog(messageOf(error)));

export function contribute(): void {
  // Most starts begin with this screen, so it comes with the app.
  defineScreen('login', async () => openLogin);
  defineScreen('connections', () => import('./login/connections.ts').then(({ openConnections }) => openConnections));
  defineScreen('oneTimePassword', () =>
    import('./login/one-time-password.ts').then(({ openOTPLogin }) => openOTPLogin),
  );
  defineScreen('changeApplication', () =>
    import('./steps/application.ts').then(({ changeApplication }) => changeApplication),
  );
  // The page names the application, unless a native shell has handed over another one.
  VeltoConstants.conApplNm ||= document.getElementById('APPL_NAME')?.textContent?.trim() ?? '';
  defineScreen('changeSite', () => import('./steps/application.ts').then(({ changeSite }) => changeSite));
  // The header has room for two parts, but the user's picture is enough.
  registerUserInfo(() => [initVeltoUserInfo(), null]);
  exportToWindow({
    changeProfilePicOfPosts,
    updateToggleValue: async (value: string, callback?: (answer: unknown) => void) =>
      callback?.(await (await import('./user/preferences.ts')).updateToggleValue(value)),
  });
  const { events } = VeltoGlobal.getInstance();
  events.on('sessionChanged', () => void showUserImage());
  events.on('sessionChanged', (signedIn) => signedIn && logFailure(beginSession()));
  events.on('started', () => logFailure(loadWaysOut()));
}
