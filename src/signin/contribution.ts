import { defineScreen, exportToWindow, VeltoGlobal } from '../base/index.ts';
import { registerUserInfo } from '../widgets/index.ts';
import { changeProfilePicOfPosts, initVeltoUserInfo, showUserImage } from './user-image.ts';

export function contribute(): void {
  defineScreen('login', () => import('./index.ts').then(({ openLogin }) => openLogin));
  defineScreen('connections', () => import('./applications-panel.ts').then(({ openConnections }) => openConnections));
  defineScreen('oneTimePassword', () => import('./otp-login.ts').then(({ openOTPLogin }) => openOTPLogin));
  defineScreen('changeApplication', () =>
    import('./application.ts').then(({ changeApplication }) => changeApplication),
  );
  registerUserInfo(() => [initVeltoUserInfo(), null]);
  exportToWindow({
    changeProfilePicOfPosts,
    updateToggleValue: async (value: string, callback?: (answer: unknown) => void) =>
      callback?.(await (await import('./preferences.ts')).updateToggleValue(value)),
  });
  VeltoGlobal.getInstance().events.on('signedIn', () => void showUserImage());
}
