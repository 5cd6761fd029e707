import {
  errorAnswer,
  readSentTransaction,
  syncAction,
  writeTaken,
  type SentTransaction,
} from '../../src/contract/index.ts';
import { saveTransaction, type Company, type User } from '../company/index.ts';
import type { Conversation } from '../suite.ts';

interface Taken {
  xml: string;
  answer: string;
}

/** Transactions that came from devices, by user and offline id. */
const taken = new WeakMap<Company, Map<string, Taken>>();

/** Saves a transaction from a device once for each offline id, even if it arrives twice or in different ways. */
export function takeOnce(company: Company, user: User, { objName, offlineId, xml }: Omit<SentTransaction, 'userId'>) {
  if (!taken.has(company)) taken.set(company, new Map());
  const known = taken.get(company)!;
  const id = `${user.code} ${offlineId}`;
  const before = known.get(id);
  if (before && before.xml !== xml)
    return errorAnswer({
      id: 'SYNCED',
      message: 'The server has an earlier version of this transaction.',
      description: 'Change it there, and delete it on this device.',
    });
  if (before) return before.answer;
  const { tranId, errors } = saveTransaction(company, user, objName, xml);
  if (errors.length) return errorAnswer(...errors);
  const answer = writeTaken(offlineId, tranId);
  known.set(id, { xml, answer });
  return answer;
}

export const conversations: Conversation[] = [
  {
    path: 'RIADataSyncServlet',
    action: syncAction,
    answer({ suite: { company }, session: { user }, get }) {
      const { userId, ...sent } = readSentTransaction(get);
      const isOwn = userId.toUpperCase() === user.code.toUpperCase() && sent.offlineId;
      return isOwn ? takeOnce(company, user, sent) : '<Root></Root>';
    },
  },
];
