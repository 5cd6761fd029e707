import { checkNull, VeltoConstants } from '../../base/index.ts';

/** Whether a code is the signed-in user's. The suite names people by their user code or by their employee code. */
export const isMe = (code: string): boolean =>
  checkNull(code) !== '' && [VeltoConstants.userId, VeltoConstants.employeeCode].includes(checkNull(code));
