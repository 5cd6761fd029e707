/*
 * Saves transactions that devices send, and makes a repeated sending harmless. The action reads
 * the request, checks that it comes from the signed-in user, and passes the rest to `saveOnce`,
 * which keeps the answer of each successful save by company, user and offline id.
 */
import {
  errorAnswer,
  readSentTransaction,
  syncAction,
  writeSyncAnswer,
  type SentTransaction,
} from '../../src/contract/index.ts';
import { saveTransaction, type Company, type User } from '../company/index.ts';
import type { Conversation } from '../suite.ts';

interface SyncedTransaction {
  xml: string;
  answer: string;
}

/** Transactions that devices have sent, by company, and then by user code and offline id. */
const syncedByCompany = new WeakMap<Company, Map<string, SyncedTransaction>>();

/** Saves a transaction from a device. One that arrives again with the same offline id gets the first answer. */
export function saveOnce(company: Company, user: User, sent: Omit<SentTransaction, 'userId'>) {
  const { objName, offlineId, xml, isForced } = sent;
  if (!syncedByCompany.has(company)) syncedByCompany.set(company, new Map());
  const synced = syncedByCompany.get(company)!;
  // The user code is part of the key, so two users may use the same offline id without getting
  // each other's answers.
  const id = `${user.code} ${offlineId}`;
  const before = synced.get(id);
  if (before && before.xml !== xml)
    return errorAnswer({
      id: 'SYNCED',
      message: 'The server has an earlier version of this transaction.',
      description: 'Change it there, and delete it on this device.',
    });
  if (before) return before.answer;
  const { tranId, errors } = saveTransaction(company, user, objName, xml, isForced);
  // Nothing is remembered after an error, so the device can send the transaction again under the
  // same offline id.
  if (errors.length) return errorAnswer(...errors);
  const answer = writeSyncAnswer(offlineId, tranId);
  synced.set(id, { xml, answer });
  return answer;
}

export const conversations: Conversation[] = [
  {
    path: 'RIADataSyncServlet',
    action: syncAction,
    answer({ suite: { company }, session: { user }, get }) {
      const { userId, ...sent } = readSentTransaction(get);
      // Capitals in the user id do not matter. An empty offline id is refused too, since
      // `saveOnce` could not tell such transactions apart.
      const isOwn = userId.toUpperCase() === user.code.toUpperCase() && sent.offlineId;
      return isOwn
        ? saveOnce(company, user, sent)
        : errorAnswer({ id: 'SESSIONCHG', message: 'Another user has signed in.' });
    },
  },
];
