import { equalsIgnoreCase, openScreen, VeltoConstants, type AppScreen } from '../base/index.ts';
import type { SignInAnswer } from '../contract/index.ts';
import type { WidgetLike } from '../kit/index.ts';
import { emptyConnection } from './connections.ts';

/**
 * What outlives one sign-in screen; all of them share it. The address of the sign-in is `VeltoConstants.loginHostUrl`,
 * the digest of the password `VeltoConstants.currentPassword`.
 */
export const signInSession = {
  /** "Login:True" in a page that the server hosts, else "Login:False". */
  marker: 'Login:False',
  /** As typed, or as the server corrected it. */
  userId: '',
  /** What the server told of the signed-in user. */
  user: null as SignInAnswer | null,
  /** Adds a connection to those that are stored. */
  isNewConnection: false,
  /** The user has signed out without a network: his password opens the connection, nothing less. */
  loggedOutOffline: false,
  /** The connection under way; it is stored as soon as everything in it is known. */
  connection: emptyConnection(),
};

export const isHostedLogin = (): boolean => equalsIgnoreCase(signInSession.marker, 'Login:True');

/** Some pages sign their users in by a code to their phone. Null elsewhere. */
export function openOneTimePassword(startKey = ''): Promise<AppScreen> | null {
  const host = document.getElementById('otp-host-url')?.textContent?.trim();
  if (!host) return null;
  VeltoConstants.hostUrl = VeltoConstants.loginHostUrl = host;
  return openScreen('oneTimePassword', startKey);
}

/** Ends a sign-in that cannot go on. The form shows the message, at its field where there is one. */
export class SignInRefused extends Error {
  constructor(
    message = '',
    readonly field?: 'user' | 'password' | 'server',
  ) {
    super(message);
  }
}

/** The screen that the steps of a sign-in take turns on. */
export interface SignInScreen {
  /** Screen that the user was on his way to; the empty text for the usual start panel. */
  readonly startKey: string;
  showStep(title: string, content: WidgetLike, footer: WidgetLike | null): void;
  close(): void;
}
