import { getValueByTagName, parseXml, xmlElement } from '../base/index.ts';
import { readErrors, reportsErrors } from './errors.ts';

/**
 * A transaction that waited on a device reaches the suite by a POST to `RIADataSyncServlet` with the fields `ACTION`
 * "SYNC_TRANSACTION", `USER_ID`, `OBJ_NAME`, `OFFLINE_ID` and `XML_DATA` (its rows). When the suite has saved it, it
 * answers
 *
 *   <Root><syncedId>the offline id</syncedId><prv_tran_id>SO-1042</prv_tran_id></Root>
 *
 * Settled: a device repeats a request that got no answer. The suite saves a transaction of a user once for each offline
 * id, and gives every repeated request the first answer. It refuses another `XML_DATA` under the same id with an error:
 * the user changed the transaction after the suite had saved it. After a refusal the same id may come again. For a
 * transaction of another user than the session's, the answer is an empty root: it stays on the device for that user.
 */
export const syncAction = 'SYNC_TRANSACTION';

export interface SentTransaction {
  userId: string;
  objName: string;
  offlineId: string;
  xml: string;
}

export const writeSentTransaction = ({ userId, objName, offlineId, xml }: SentTransaction): [string, string][] => [
  ['ACTION', syncAction],
  ['USER_ID', userId],
  ['OBJ_NAME', objName],
  ['OFFLINE_ID', offlineId],
  ['XML_DATA', xml],
];

export const readSentTransaction = (get: (name: string) => string): SentTransaction => ({
  userId: get('USER_ID'),
  objName: get('OBJ_NAME'),
  offlineId: get('OFFLINE_ID'),
  xml: get('XML_DATA'),
});

export const writeSyncAnswer = (offlineId: string, tranId: string): string =>
  `<Root>${xmlElement('syncedId', {}, offlineId)}${xmlElement('prv_tran_id', {}, tranId)}</Root>`;

/**
 * The suite's answer to a sent transaction: taken, refused with a reason, or neither. The page of some other server on
 * the way is neither: a transaction leaves the device only when the suite itself says that it has it.
 */
export type SyncVerdict = { tranId: string } | { refusal: string } | null;

export function readSyncVerdict(status: number, text: string, offlineId: string): SyncVerdict {
  if (status !== 200) return null;
  try {
    if (reportsErrors(text)) {
      const messages = readErrors(text).map(({ message, description }) => `${message} ${description}`.trim());
      return { refusal: messages.join('\n') };
    }
    const answer = parseXml(text);
    return getValueByTagName(answer, 'syncedId') === offlineId
      ? { tranId: getValueByTagName(answer, 'prv_tran_id') }
      : null;
  } catch {
    return null;
  }
}
