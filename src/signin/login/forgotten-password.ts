import type { SignInEntry } from '../forms/credential-form.ts';

/** The "Forgot Password ?" of the sign-in forms. Its code loads when it is pressed. */
export const forgottenPassword = {
  'Forgot Password ?': async (entry: SignInEntry) =>
    (await import('../steps/forgot-password.ts')).startForgotPassword(entry),
};
