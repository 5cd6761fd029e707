import { getValueByTagName, parseXml, xmlElement } from '../base/index.ts';
import { readWarnings } from './errors.ts';
import { SuiteFailure } from './failure.ts';
import { expectNoRefusal } from './outcome.ts';
import { readAnsweredTransaction } from './rows.ts';

/**
 * A transaction that waited on a device reaches the suite by a POST to `RIADataSyncServlet` with the fields `ACTION`
 * "SYNC_TRANSACTION", `USER_ID`, `OBJ_NAME`, `OFFLINE_ID` and `XML_DATA` (its rows). When the suite has saved it, it
 * answers
 *
 *   <Root><syncedId>the offline id</syncedId><prv_tran_id>SO-1042</prv_tran_id></Root>
 *
 * Columns that the server works out may be empty or old in rows that are marked "A" or "E", because the device had no
 * network when they were entered. The suite works them out before it saves the transaction.
 *
 * Settled: a device repeats a request that got no answer. The suite saves a transaction of a user once for each offline
 * id, and gives every repeated request the first answer. It refuses another `XML_DATA` under the same id with an error:
 * the user changed the transaction after the suite had saved it. After a refusal the same id may come again, with
 * `FORCESAVE` "true" if the suite has only warned and the user has agreed to that in the editor. If the
 * session belongs to another user than the transaction, it is over: the answer is an error with the id "SESSIONCHG".
 */
export const syncAction = 'SYNC_TRANSACTION';

export interface SentTransaction {
  userId: string;
  objName: string;
  offlineId: string;
  xml: string;
  /** Whether the user has agreed to the warnings for which the suite has refused it before. */
  isForced?: boolean;
}

export const writeSentTransaction = ({
  userId,
  objName,
  offlineId,
  xml,
  isForced,
}: SentTransaction): [string, string][] => [
  ['ACTION', syncAction],
  ['USER_ID', userId],
  ['OBJ_NAME', objName],
  ['OFFLINE_ID', offlineId],
  ['XML_DATA', xml],
  ...(isForced ? [['FORCESAVE', 'true'] satisfies [string, string]] : []),
];

export const readSentTransaction = (get: (name: string) => string): SentTransaction => ({
  userId: get('USER_ID'),
  objName: get('OBJ_NAME'),
  offlineId: get('OFFLINE_ID'),
  xml: get('XML_DATA'),
  isForced: get('FORCESAVE') === 'true',
});

export const writeSyncAnswer = (offlineId: string, tranId: string): string =>
  `<Root>${xmlElement('syncedId', {}, offlineId)}${xmlElement('prv_tran_id', {}, tranId)}</Root>`;

/**
 * The suite's answer to a sent transaction: saved (the key is empty if the answer does not name it), refused with a
 * reason, or unclear. An unclear transaction may be on the server, so it is not sent again without asking the user.
 */
export type SyncVerdict = { tranId: string } | { refusal: string } | 'unclear';

/** Reads an answer in plain words: the saved key alone, or a sentence that says yes and may hold the key. */
function readWords(text: string): SyncVerdict {
  const keys = text.match(/[\w/-]*\d[\w/-]*/g) ?? [];
  const saysYes = /\bsuccess(ful(ly)?)?\b/i.test(text) && !/\b(no|not|without)\b/i.test(text);
  if (!saysYes && keys[0] !== text) return 'unclear';
  return { tranId: keys.length === 1 ? keys[0]! : '' };
}

export function readSyncVerdict(text: string, offlineId: string): SyncVerdict {
  try {
    // A transaction with a key is saved, even if the server warns of something in it.
    const key = /<prv_tran_id\b/.test(text) ? getValueByTagName(parseXml(text), 'prv_tran_id').trim() : '';
    if (key && readWarnings(text).length) return { tranId: key };
    expectNoRefusal(text);
    if (!text.trim().startsWith('<')) return readWords(text.trim());
    const root = parseXml(text);
    const tranId = getValueByTagName(root, 'prv_tran_id').trim();
    const syncedId = getValueByTagName(root, 'syncedId').trim();
    if (syncedId && syncedId !== offlineId) return 'unclear';
    if (tranId || syncedId) return { tranId };
    const { rows } = readAnsweredTransaction(text);
    // The server may answer with the saved rows alone.
    if (rows.length) return { tranId: rows.find(({ formNo }) => formNo === 1)?.dbId ?? '' };
    const { tagName, textContent } = root.documentElement;
    // The suite may say "false" in an element of any name.
    return tagName === 'Root' && textContent?.trim() && !/false/i.test(textContent) ? { tranId } : 'unclear';
  } catch (error) {
    return error instanceof SuiteFailure && error.reason === 'errors'
      ? { refusal: error.message.replace(/\s*\n/g, ' ') }
      : 'unclear';
  }
}
