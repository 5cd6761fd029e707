import type { SignInEntry } from '../forms/credential-form.ts';

/** The button "Forgot Password ?", for the `otherButtons` of a sign-in form. Its code loads when it is pressed. */
export const forgottenPassword = {
  'Forgot Password ?': async (entry: SignInEntry) =>
    (await import('../steps/forgot-password.ts')).startForgotPassword(entry),
};
