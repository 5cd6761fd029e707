import {
  buildQueryString,
  debugLog,
  DynamicHashMap,
  equalsIgnoreCase,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
} from '../base/index.ts';
import { readSyncVerdict, writeSentTransaction } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { isNetworkPoor, RequestStopped, VeltoRequestBuilder, type Answer, type TakeError } from '../net/index.ts';
import { attachmentsKey, cachedAttachments, syncAttachment, whileSyncing } from './attachments.ts';
import {
  dataKeyOf,
  drop,
  listKept,
  nextKept,
  noteFailure,
  readAhead,
  readKeptForms,
  tellWebStorage,
  type KeptTransaction,
} from './kept.ts';
import { offlineNews } from './news.ts';
import { syncTodaysDashboard } from './save.ts';
import { joinForms, type FormTexts } from './state.ts';

/** A run has ended early: the transaction at its head was refused, or got no answer. It waits, like those behind it. */
export class SyncStopped extends Error {
  constructor(
    readonly reason: 'refused' | 'unanswered',
    message: string,
    /** Offline id of that transaction. */
    readonly offlineId: string,
  ) {
    super(message);
  }
}

/** An editor that has just saved its transaction. What the server finds wrong with it is the editor's to show. */
export interface SavingEditor {
  objName: string;
  takeError: TakeError;
}
interface Editor extends SavingEditor {
  dataKey: string;
}

async function exchange(kept: KeptTransaction, xml: string, takeError?: TakeError, isRepeat = false): Promise<Answer> {
  const builder = new VeltoRequestBuilder('POST', '/tarvex/RIADataSyncServlet');
  builder.showLoading = false;
  builder.takeError = takeError;
  const envelope = DynamicHashMap.of<string | null>({
    REQUEST_DATA: buildQueryString(writeSentTransaction({ ...kept, xml })),
    FORM_NO: '-100',
    IS_SYNC_REQ: 'true',
    // Nobody is asked to connect: what does not arrive waits on.
    IS_BACKGROUND_SYNC: 'true',
  });
  try {
    return await builder.sendMapRequest(envelope);
  } catch (error) {
    if (!(error instanceof RequestStopped)) throw error;
    if (error.reason === 'errors' && error.answer) return error.answer;
    // An editor waits. The server may have taken it, and its answer got lost: it gives the same one again.
    const isRepeated = takeError && !isRepeat && error.reason === 'network' && !(await isNetworkPoor());
    if (isRepeated) return exchange(kept, xml, takeError, true);
    throw new SyncStopped('unanswered', error.message, kept.offlineId);
  }
}

async function sendAttachments(kept: KeptTransaction): Promise<void> {
  if (!kept.attachments.length && !cachedAttachments(kept.dataKey).length) return;
  offlineNews.emit('progress', 'Syncing attachment...');
  try {
    const arrived = await syncAttachment(attachmentsKey(kept.dataKey), { offerLater: true, more: kept.attachments });
    if (arrived) return;
  } catch (error) {
    if (!(error instanceof RequestStopped)) {
      await noteFailure(kept, messageOf(error));
      throw new SyncStopped('refused', messageOf(error), kept.offlineId);
    }
  }
  throw new SyncStopped('unanswered', 'The attachments are sent later.', kept.offlineId);
}

let lastAnswer = '';
/** The server's word on the last transaction that it took: the editor that has just saved it finds the key there. */
export const getLastSyncAnswer = (): string => lastAnswer;

/**
 * Resolves when the server has everything of a transaction, so that it may leave the device. Gives what was sent; null
 * for one of others that was refused in the run of an editor, whose own one it does not hold up.
 */
async function send(kept: KeptTransaction, forms: FormTexts, editor: Editor | undefined): Promise<string | null> {
  const xml = joinForms(forms);
  const isEditors = kept.dataKey === editor?.dataKey;
  // Why others are refused stands on the sync screen.
  const answer = await exchange(kept, xml, isEditors ? editor?.takeError : editor && (() => true));
  const verdict = readSyncVerdict(answer.status, answer.text, kept.offlineId);
  if (!verdict) {
    const reason = `The answer has status ${answer.status} and says nothing of it.`;
    throw new SyncStopped('unanswered', reason, kept.offlineId);
  }
  if ('refusal' in verdict) {
    // The editor that has just saved it shows what is wrong, and saves it again.
    if (!isEditors) await noteFailure(kept, verdict.refusal);
    else if ((await drop(kept)).length) syncTodaysDashboard(kept.objName, forms, 'D');
    if (editor && !isEditors) return null;
    throw new SyncStopped('refused', verdict.refusal, kept.offlineId);
  }
  lastAnswer = answer.text.trim();
  await sendAttachments(kept);
  return xml;
}

async function run(editor: Editor | undefined): Promise<string> {
  const taken: KeptTransaction[] = [];
  let processed = 0;
  let lastXml = '';
  try {
    // Read one by one: what is saved meanwhile is sent too, and what another user saved is not.
    let next = await nextKept(0);
    while (next) {
      const [kept, forms] = next;
      const readNext = readAhead(kept);
      const sent = await send(kept, forms, editor);
      if (sent !== null) {
        lastXml = sent;
        taken.push(kept);
        // Those that a killed page leaves behind are sent again, which the server knows.
        if (++processed % 20 === 0) await drop(...taken.splice(0));
      }
      next = await readNext();
    }
  } finally {
    if (lastXml) tellWebStorage((store) => store.set('LAST_TRANS_XML', lastXml));
    await drop(...taken);
  }
  if (processed) offlineNews.emit('progress', 'Syncing data complete');
  else await syncAttachment('ATTACH_CACHING_IDS');
  return `Total processed : [${processed}]`;
}

async function runVisibly(editor: Editor | undefined): Promise<string> {
  const state = VeltoGlobal.getInstance();
  state.setSyncRunning(true);
  try {
    return await whileSyncing('Synchronising data', () => run(editor));
  } finally {
    state.setSyncRunning(false);
  }
}

let lastRun: Promise<unknown> = Promise.resolve();

/**
 * Sends what waits, in the order of saving, and rejects with a SyncStopped at the first that does not get through. An
 * editor that has just saved its transaction makes itself known: refused, it leaves the device, as the editor holds it.
 */
export function sync(saving?: SavingEditor): Promise<string> {
  const editor = saving && { ...saving, dataKey: dataKeyOf(saving.objName) };
  const begun = lastRun.then(() => runVisibly(editor));
  lastRun = begun.catch(() => {});
  return begun;
}

export const getOfflineTransCnt = async (): Promise<number> => (await listKept()).length;
export const getOfflineFailedTransCnt = async (): Promise<number> =>
  (await listKept()).filter(({ failure }) => failure).length;

/** The network is back, as the native shell or the browser tells. What the server has refused holds up the run. */
export async function networkFoundAndSync(isNetwork: string): Promise<void> {
  const isWanted = equalsIgnoreCase(isNetwork, 'true') && equalsIgnoreCase(VeltoConstants.autoSync, 'Y');
  if (!isWanted || VeltoGlobal.getInstance().isSyncRunning()) return;
  try {
    if (await isNetworkPoor()) return;
    const waiting = await listKept();
    if (!waiting.length || waiting.some(({ failure }) => failure)) return;
    debugLog(`onSuccess :: result : [${await sync()}]`);
  } catch (error) {
    debugLog(`onFailure :: reason : [${messageOf(error)}]`);
  }
}

async function remove(kept: KeptTransaction): Promise<boolean> {
  const forms = await readKeptForms(kept);
  // What a run has just sent may be on the server already.
  if (VeltoGlobal.getInstance().isSyncRunning() || !(await drop(kept)).length) return false;
  tellWebStorage((store) => store.remove(attachmentsKey(kept.dataKey)));
  syncTodaysDashboard(kept.objName, forms, 'D');
  return true;
}

/** Deletes a waiting transaction when the user confirms it; false when it stays. */
export async function performOfflineDelete(kept: KeptTransaction): Promise<boolean> {
  if (VeltoGlobal.getInstance().isSyncRunning()) return false;
  const question = 'Are you sure want to delete this transaction?';
  return (await VeltoAlertBox.getInstance().showConfirm(question)) && remove(kept);
}

/** Deletes the waiting transaction of an object's current editor, for a summary page whose user has confirmed it. */
export async function performOfflineAction(action: string, objName: string): Promise<boolean> {
  if (!equalsIgnoreCase(action, 'Delete')) return false;
  const dataKey = dataKeyOf(objName);
  const kept = (await listKept()).find((other) => other.dataKey === dataKey);
  return kept !== undefined && remove(kept);
}
