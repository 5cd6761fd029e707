import { VeltoConstants } from '../../base/index.ts';
import { getHostUrl } from '../../net/index.ts';
import { currentOwner } from '../../storage/index.ts';
import type { OpenTransaction } from './open-transaction.ts';

interface LaidAside {
  /** Address of the suite and user code. */
  user: string;
  /** Application and site in which the transaction was begun. */
  applicationAndSite: string;
  transaction: OpenTransaction;
}

let laidAside: LaidAside[] = [];

const currentUserAndSite = (): Omit<LaidAside, 'transaction'> => ({
  user: `${getHostUrl()} ${VeltoConstants.userId.toUpperCase()}`,
  applicationAndSite: `${VeltoConstants.conApplNm} ${currentOwner().siteCode}`,
});

/** Sets an unfinished transaction aside until its user has signed in again. */
export function layAside(transaction: OpenTransaction): void {
  if (transaction.isLaidAside) return;
  void transaction.keep();
  transaction.isLaidAside = true;
  laidAside.push({ ...currentUserAndSite(), transaction });
}

/** Ends a transaction that was laid aside, and that the user has given up. */
export function forgetLaidAside(transaction: OpenTransaction): void {
  laidAside = laidAside.filter((left) => left.transaction !== transaction);
  transaction.isLaidAside = false;
  transaction.end();
}

/**
 * Prepares the transactions that were laid aside, after a sign-in: the server no longer knows them. A transaction
 * without unsaved changes ends, because the device may have sent it meanwhile.
 */
export function prepareLaidAside(): void {
  const unchanged = laidAside.filter(({ transaction }) => !transaction.isChanged);
  laidAside = laidAside.filter(({ transaction }) => transaction.isChanged);
  for (const { transaction } of unchanged) {
    transaction.isLaidAside = false;
    transaction.end();
  }
  for (const { transaction } of laidAside) transaction.server.isBehind = true;
}

/**
 * Returns the transactions that the user has left unfinished in this application and site, to be opened again. Those of
 * another one that wait on the device are left to their copies there, so that the sync screen can open them here, too.
 */
export function resumeLaidAside(): OpenTransaction[] {
  const { user, applicationAndSite } = currentUserAndSite();
  const own = laidAside.filter((left) => left.user === user);
  const resumed = own.filter((left) => left.applicationAndSite === applicationAndSite);
  const leftToDevice = own.filter((left) => !resumed.includes(left) && left.transaction.offline?.isStored);
  laidAside = laidAside.filter((left) => !resumed.includes(left) && !leftToDevice.includes(left));
  for (const { transaction } of resumed) transaction.isLaidAside = false;
  for (const { transaction } of leftToDevice) transaction.leaveToDevice();
  return resumed.map(({ transaction }) => transaction);
}

/** Titles of the transactions that the user has left unfinished in another application or site. */
export function getTitlesLeftElsewhere(): string[] {
  const { user, applicationAndSite } = currentUserAndSite();
  const others = laidAside.filter((left) => left.user === user && left.applicationAndSite !== applicationAndSite);
  return others.map(({ transaction }) => transaction.start.entry.title);
}
