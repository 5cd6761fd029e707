import { VeltoConstants } from '../../base/index.ts';
import { getHostUrl } from '../../net/index.ts';

/**
 * What a user has written and not sent yet, by what it is about: whoever comes back finds it. It outlives the session,
 * which may end while somebody writes; nobody else sees it.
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
