import { openScreen, VeltoConstants } from '../base/index.ts';
import { isNetworkPoor } from '../net/index.ts';
import { storeForAll } from './connections.ts';
import type { SignInEntry } from './credential-form.ts';
import { SignInRefused } from './session.ts';

/** What the sign-in form needs before a new password can be asked for. */
export async function startForgotPassword({ userId, hostUrl }: SignInEntry): Promise<void> {
  if (!userId) throw new SignInRefused('Please enter valid User ID', 'user');
  if (!hostUrl) throw new SignInRefused('Please enter valid server URL', 'server');
  if (await isNetworkPoor()) throw new SignInRefused('Poor Network');
  VeltoConstants.hostUrl = VeltoConstants.loginHostUrl = hostUrl;
  await storeForAll('hostUrl', hostUrl);
  await openScreen('forgotPassword', userId);
}
