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
  /** The user's id as typed, or as the server has corrected it. */
  userId: '',
  /** The server's data about the signed-in user. */
  user: null as SignInAnswer | null,
  /** The sign-in adds a connection to the stored ones. */
  isNewConnection: false,
  /** The user has signed out without a network: only his password opens the connection then. */
  loggedOutOffline: false,
  /** Id of a user whose stored password the server has refused. The next form tells him that it has changed. */
  changedPasswordOf: '',
  /** The user signs in by a one-time code, although he has a PIN. */
  needsCode: false,
  /** The user has forgotten his PIN, and chooses a new one after the sign-in by a code. */
  isPinForgotten: false,
  /** The connection that is used or being set up; it is stored as soon as everything in it is known. */
  connection: emptyConnection(),
};

/**
 * Name of the stored logout that the server does not know of yet. It is here, and not in `logout.ts`, so that the
 * sign-in form can look for it without loading that file.
 */
export const pendingLogoutName = 'untoldLogout';

/** Whether the server hosts the page, for users in a browser. The page has no native shell then. */
export const isHostedLogin = (): boolean => equalsIgnoreCase(account.marker, 'Login:True');

/** Whether users of this app sign in by one-time codes instead of passwords. */
export const isCodeLogin = (): boolean => Boolean(VeltoConstants.codeLoginHost);

/**
 * Opens the sign-in by a one-time code, which is sent to the phone. Returns null if the app isn't set up for it.
 * `startKey` is the key of the screen that opens after the sign-in.
 */
export function openOneTimePassword(startKey = ''): Promise<AppScreen> | null {
  const { codeLoginHost } = VeltoConstants;
  if (!codeLoginHost) return null;
  VeltoConstants.hostUrl = VeltoConstants.loginHostUrl = codeLoginHost;
  return openScreen('oneTimePassword', startKey);
}

export const badServer = 'Please check server credentials or contact Administrator';

export const serverSilent = 'The server cannot be reached. Please check your network, or try again later.';
export const serverFailed = 'The server has failed, so it could not check your password. Please try again later.';
export const passwordHasChanged = 'Your password has changed. Please enter the new one.';

/** Stops a sign-in. The form shows the message, below the field if one is named. It is empty if the user cancelled. */
export class SignInRefused extends Error {
  constructor(
    message = '',
    readonly field?: 'user' | 'password' | 'server',
  ) {
    super(message);
  }
}

/** The server has not answered, so the password was neither accepted nor refused. */
export class ServerOutOfReach extends SignInRefused {}
