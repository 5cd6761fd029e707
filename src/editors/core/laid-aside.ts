import { VeltoConstants } from '../../base/index.ts';
import { getHostUrl } from '../../net/index.ts';
import { rawStore } from '../../storage/index.ts';
import type { EditorSession } from './session.ts';

interface LaidAside {
  user: string;
  /** Application and site that he works in. */
  place: string;
  session: EditorSession;
}

let laidAside: LaidAside[] = [];

const whoWorksWhere = (): Omit<LaidAside, 'session'> => ({
  user: `${getHostUrl()} ${VeltoConstants.userId.toUpperCase()}`,
  place: `${VeltoConstants.conApplNm} ${rawStore.get('siteCode')}`,
});

/** Keeps a transaction that is not finished for its user, who has to sign in again. */
export function layAside(session: EditorSession): void {
  laidAside.push({ ...whoWorksWhere(), session });
}

/** What the signed-in user has left where he works now. What someone else has left is gone. */
export function takeUp(): EditorSession[] {
  const { user, place } = whoWorksWhere();
  const own = laidAside.filter((left) => left.user === user);
  laidAside = own.filter((left) => left.place !== place);
  return own.filter((left) => left.place === place).map(({ session }) => session);
}
