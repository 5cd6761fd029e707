import { equalsIgnoreCase, openScreen, VeltoConstants, type AppScreen } from '../../base/index.ts';
import type { SignInAnswer } from '../../contract/index.ts';
import { emptyConnection } from './connections.ts';

/**
 * The user who is signing in or has signed in. All sign-in screens share it. The server's address is in
 * `VeltoConstants.loginHostUrl`, the digest of the password in `VeltoConstants.currentPassword`.
 */
export const account = {
  /** "Login:True" in a page that the server hosts, else "Login:False". */
  marker: 'Login:False',
  /** As typed, or as the server corrected it. */
  userId: '',
  /** What the server told of the signed-in user. */
  user: null as SignInAnswer | null,
  /** The sign-in adds a connection to the stored ones. */
  isNewConnection: false,
  /** The user has signed out without a network: only his password opens the connection then. */
  loggedOutOffline: false,
  /** The connection that is used or being set up; it is stored as soon as everything in it is known. */
  connection: emptyConnection(),
};

export const isHostedLogin = (): boolean => equalsIgnoreCase(account.marker, 'Login:True');

/** Opens the sign-in by a code that is sent to the phone. Null if the page isn't set up for it. */
export function openOneTimePassword(startKey = ''): Promise<AppScreen> | null {
  const { codeLoginHost } = VeltoConstants;
  if (!codeLoginHost) return null;
  VeltoConstants.hostUrl = VeltoConstants.loginHostUrl = codeLoginHost;
  return openScreen('oneTimePassword', startKey);
}

export const badServer = 'Please check server credentials or contact Administrator';

/** Stops a sign-in. The form shows the message, below the field if one is named. */
export class SignInRefused extends Error {
  constructor(
    message = '',
    readonly field?: 'user' | 'password' | 'server',
  ) {
    super(message);
  }
}
