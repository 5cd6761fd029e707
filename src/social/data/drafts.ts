import { VeltoConstants } from '../../base/index.ts';
import { getHostUrl } from '../../net/index.ts';

/**
 * Texts that a user has written and not sent yet, by their subject. They outlive the session, which may end while the
 * user writes. Other users do not see them.
 */
export function keepDrafts<Draft>(): () => Map<string, Draft> {
  const byUser = new Map<string, Map<string, Draft>>();
  return () => {
    const user = `${getHostUrl()} ${VeltoConstants.userId}`;
    const own = byUser.get(user) ?? new Map<string, Draft>();
    byUser.set(user, own);
    return own;
  };
}
