import type { SignInAnswer } from '../../contract/index.ts';

/** Messages by the status in the server's answer. The empty status stands for all others. */
const refusals = {
  '': 'Authentication failed',
  INVALID: 'Invalid user id and/or password. Please enter valid user id and password',
  RESIGNED: 'Employee is resigned !',
  NO_JOIN_DATE: 'You are not allowed to login, Employee join date is empty !',
};
export const approvalPending = 'This device approval is pending from admin.';

/** Whether no further try with this password makes sense: it is wrong, or the server has replaced it. */
export const isPasswordRefused = ({ status, justLockedAfter, lockedAfter }: SignInAnswer): boolean =>
  status === 'INVALID' || Boolean(justLockedAfter || lockedAfter);

/** Whether the user has to answer something, or to update the app, before the server lets him in. */
export const hasQuestions = ({ deviceStatus, upgradeMessage, otherSession }: SignInAnswer): boolean =>
  deviceStatus === 'VERIFY' || deviceStatus === 'NOT_REGISTERED' || upgradeMessage !== '' || otherSession === 'Y';

/** Returns the reason why the server refuses the user or the device; empty if it accepts them or has questions. */
export function refusalOf(answer: SignInAnswer): string {
  if (answer.justLockedAfter)
    return `Your Password has been blocked since it was wrongly entered ${answer.justLockedAfter} times new password is sent to your email/mobile`;
  if (answer.lockedAfter)
    return (
      `Your account is locked temporarily due to a password wrongly entered more than ${answer.lockedAfter} times. ` +
      'Your new password has been sent to your email/mobile! ' +
      'So please login with a password sent on your email/mobile and unlock your account.'
    );
  if (answer.status !== 'ACCEPTED') return refusals[answer.status] ?? refusals[''];
  if (answer.deviceStatus !== 'NOT_REGISTERED') return '';
  if (answer.approvalPending === 'Y') return approvalPending;
  return answer.strictlyEnforced === 'Y' ? 'Only registered device is allow to login' : '';
}
