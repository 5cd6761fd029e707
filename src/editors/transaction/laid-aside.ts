import { VeltoConstants } from '../../base/index.ts';
import { getHostUrl } from '../../net/index.ts';
import { currentOwner } from '../../storage/index.ts';
import type { OpenTransaction } from './open-transaction.ts';

interface LaidAside {
  user: string;
  /** Application and site that he works in. */
  place: string;
  transaction: OpenTransaction;
}

let laidAside: LaidAside[] = [];

const whoWorksWhere = (): Omit<LaidAside, 'transaction'> => ({
  user: `${getHostUrl()} ${VeltoConstants.userId.toUpperCase()}`,
  place: `${VeltoConstants.conApplNm} ${currentOwner().siteCode}`,
});

/** Keeps a transaction that is not finished for its user, who has to sign in again. */
export function layAside(transaction: OpenTransaction): void {
  if (transaction.isLaidAside) return;
  transaction.isLaidAside = true;
  laidAside.push({ ...whoWorksWhere(), transaction });
}

/**
 * Prepares the kept transactions after a sign-in. The server no longer knows them. One without unsaved changes ends,
 * because the device may have sent it meanwhile. Those of other users stay for them.
 */
export function claimLaidAside(): void {
  const finished = laidAside.filter(({ transaction }) => !transaction.isChanged);
  laidAside = laidAside.filter(({ transaction }) => transaction.isChanged);
  for (const { transaction } of finished) {
    transaction.isLaidAside = false;
    transaction.end();
  }
  for (const { transaction } of laidAside) transaction.server.isBehind = true;
}

/** Takes back the transactions that the user has left unfinished in this application and site. */
export function takeUp(): OpenTransaction[] {
  const { user, place } = whoWorksWhere();
  const taken = laidAside.filter((left) => left.user === user && left.place === place);
  laidAside = laidAside.filter((left) => !taken.includes(left));
  for (const { transaction } of taken) transaction.isLaidAside = false;
  return taken.map(({ transaction }) => transaction);
}
