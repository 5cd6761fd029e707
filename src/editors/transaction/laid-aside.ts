import { VeltoConstants } from '../../base/index.ts';
import { getHostUrl } from '../../net/index.ts';
import { rawStore } from '../../storage/index.ts';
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
  place: `${VeltoConstants.conApplNm} ${rawStore.get('siteCode')}`,
});

/** Keeps a transaction that is not finished for its user, who has to sign in again. */
export function layAside(transaction: OpenTransaction): void {
  if (transaction.isLaidAside) return;
  transaction.isLaidAside = true;
  laidAside.push({ ...whoWorksWhere(), transaction });
}

/**
 * Someone has signed in. He gets back what he has left himself, unless it was saved after all: the device may have been
 * at it. The server has forgotten these transactions.
 */
export function claimLaidAside(): void {
  const { user } = whoWorksWhere();
  const isWanted = (left: LaidAside) => left.user === user && left.transaction.isChanged;
  const others = laidAside.filter((left) => !isWanted(left));
  laidAside = laidAside.filter(isWanted);
  for (const { transaction } of others) {
    transaction.isLaidAside = false;
    transaction.end();
  }
  for (const { transaction } of laidAside) transaction.server.isBehind = true;
}

/** What the user has left where he works now. */
export function takeUp(): OpenTransaction[] {
  const { place } = whoWorksWhere();
  const taken = laidAside.filter((left) => left.place === place);
  laidAside = laidAside.filter((left) => left.place !== place);
  for (const { transaction } of taken) transaction.isLaidAside = false;
  return taken.map(({ transaction }) => transaction);
}
