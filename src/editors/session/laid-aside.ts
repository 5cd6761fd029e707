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
  if (session.isLaidAside) return;
  session.isLaidAside = true;
  laidAside.push({ ...whoWorksWhere(), session });
}

/**
 * Someone has signed in. He gets back what he has left himself, unless it was saved after all: the device may have been
 * at it. The server has forgotten these transactions.
 */
export function claimLaidAside(): void {
  const { user } = whoWorksWhere();
  const isWanted = (left: LaidAside) => left.user === user && left.session.isChanged;
  const others = laidAside.filter((left) => !isWanted(left));
  laidAside = laidAside.filter(isWanted);
  for (const { session } of others) {
    session.isLaidAside = false;
    session.end();
  }
  for (const { session } of laidAside) session.server.isBehind = true;
}

/** What the user has left where he works now. */
export function takeUp(): EditorSession[] {
  const { place } = whoWorksWhere();
  const taken = laidAside.filter((left) => left.place === place);
  laidAside = laidAside.filter((left) => left.place !== place);
  for (const { session } of taken) session.isLaidAside = false;
  return taken.map(({ session }) => session);
}
