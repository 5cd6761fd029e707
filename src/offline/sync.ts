import { debugLog, equalsIgnoreCase, messageOf, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { readSyncVerdict, writeSentTransaction, type SyncVerdict } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import {
  askSuite,
  failureText,
  isNetworkPoor,
  isServerInReach,
  showServerErrors,
  SuiteFailure,
  type HandleError,
} from '../net/index.ts';
import { deviceValue, NotSaved } from '../storage/index.ts';
import { AutomaticWork } from './automatic-work.ts';
import {
  attachmentsKey,
  cachedAttachments,
  forgetAttachments,
  listRefusedFiles,
  sendLooseFiles,
  syncAttachment,
  syncLooseAttachments,
  whileSyncing,
} from './attachments.ts';
import { reserve, isSendingAnywhere, release, whileSending } from './reserved.ts';
import {
  removeUnchanged,
  isFilesOnly,
  isOurs,
  listWaiting,
  noteVerdict,
  readWaitingForms,
  walkWaiting,
  withoutStorage,
  type WaitingTransaction,
} from './waiting.ts';
import { offlineNews } from './news.ts';
import { descriptionOf, setLastDCRDate, syncTodaysDashboard, writeOfflineDataToFile } from './save.ts';
import { joinForms, type FormTexts, type MVeltoOffline } from './transaction.ts';
import { findUnfinishedChanges, forgetChanges } from './unfinished.ts';
import type { RefusedFile } from './uploader/index.ts';

export const connectFirst = 'This action requires network connection. \nPlease connect and try again.';

/**
 * A sync run has ended early, at a transaction that was refused or got no clear answer, or because the user went on
 * without waiting for it. This transaction and all later ones stay on the device. The message is for the user; it is
 * empty when he knows already.
 */
export class SyncStopped extends Error {
  constructor(
    readonly reason: 'refused' | 'unclear' | 'unanswered' | 'postponed',
    message: string,
    /** Offline id of the transaction at which the run has ended. */
    readonly offlineId = '',
  ) {
    super(message);
  }
}

const isAnswered = ({ reason }: SyncStopped) => reason === 'refused' || reason === 'unclear';

/** An editor that has just saved its transaction. It shows the errors that the server finds in it. */
interface SavingEditor {
  transaction: MVeltoOffline;
  handleError: HandleError;
  /** Whether the user has agreed to the server's warnings. */
  isForced: boolean;
}

/** 'asked': by the user. 'automatic': the network is back. 'retried': another try of an automatic run. */
type RunKind = 'asked' | 'automatic' | 'retried';

interface Run {
  editor?: SavingEditor;
  kind: RunKind;
  /** Aborted when the user goes on without waiting for the rest. */
  signal: AbortSignal;
  /** Keys of the records that the server has made of the transactions, by offline id. */
  keys: Map<string, string>;
  /** Asks once in a run whether transactions that may be on the server are sent again. */
  confirmRepetition: () => Promise<boolean>;
}

/**
 * Reason that is noted for a transaction whose answer does not say whether the server has saved it. Devices store this
 * text, and know such a transaction by it: with other words, an update would send it again without a question.
 */
export const mayHaveArrived =
  'The server has not said whether it has saved this. Please look there before you send it again, or delete it here.';

/** Asks whether a transaction that may be on the server is sent again. */
const confirmRepetition = () =>
  VeltoAlertBox.getInstance().showConfirm('Some of this may be on the server already. Do you want to send it again?');

/** Sends a transaction and returns the server's verdict. */
async function exchange(waiting: WaitingTransaction, xml: string, run: Run, isRepeat = false): Promise<SyncVerdict> {
  const { offlineId } = waiting;
  const { editor, signal } = run;
  // Another user, or the same one on another server, may have signed in since the transaction was read.
  if (!isOurs(waiting)) throw new SyncStopped('unanswered', '', offlineId);
  const isOwn = editor?.transaction.offlineId === offlineId;
  try {
    const text = await askSuite({
      servlet: 'RIADataSyncServlet',
      method: 'POST',
      parameters: Object.fromEntries(writeSentTransaction({ ...waiting, xml, isForced: isOwn && editor!.isForced })),
      quiet: true,
      needsPosition: true,
      isRepeatable: true,
      signal,
    });
    return readSyncVerdict(text, offlineId);
  } catch (error) {
    if (!(error instanceof SuiteFailure)) throw error;
    const { reason, answer } = error;
    if (reason === 'errors') {
      const text = answer?.text ?? '';
      // Errors of other transactions are shown on the sync screen only.
      if (isOwn) showServerErrors(text, editor!.handleError);
      return readSyncVerdict(text, offlineId);
    }
    if (reason === 'answer' || reason === 'gps') throw new SyncStopped('unanswered', error.message, offlineId);
    const isLost = reason === 'network' && !signal.aborted;
    // The server may have saved the transaction, and only its answer got lost. It answers a repeated one the same way.
    if (isLost && isOwn && !isRepeat && !(await isNetworkPoor())) return exchange(waiting, xml, run, true);
    throw new SyncStopped('unanswered', isLost ? connectFirst : '', offlineId);
  }
}

/**
 * Sends the files of a transaction that the server has saved. A refused file does not stop the run: it becomes a loose
 * file.
 */
async function sendAttachments(waiting: WaitingTransaction, recordKey: string, { kind, keys }: Run): Promise<void> {
  if (!waiting.attachments.length && !cachedAttachments(waiting.dataKey).length) return;
  // Lists show the record once, and the editor shows it as saved, even if the files go on waiting.
  if (await noteVerdict(waiting, { failure: '', recordKey, isOnServer: true })) keys.set(waiting.offlineId, recordKey);
  offlineNews.emit('progress', 'Syncing attachment...');
  const options = { offerLater: true, hideProgress: kind === 'retried', isAutomatic: kind !== 'asked', recordKey };
  try {
    if (await syncAttachment(attachmentsKey(waiting.dataKey), { ...options, moreIds: waiting.attachments })) return;
  } catch (error) {
    throw new SyncStopped('unanswered', failureText(error), waiting.offlineId);
  }
  throw new SyncStopped('postponed', '', waiting.offlineId);
}

/**
 * Sends a transaction with its files, and returns the XML that was sent. The transaction may then be removed from the
 * device. Returns null if it stays there and the run goes on: the user does not want to send it again, or it was
 * refused in the run of an editor, whose own transaction is still sent.
 */
async function send(waiting: WaitingTransaction, forms: FormTexts, run: Run): Promise<string | null> {
  const { offlineId } = waiting;
  const xml = joinForms(forms);
  const isOwn = run.editor?.transaction.offlineId === offlineId;
  if (waiting.failure === mayHaveArrived && !isOwn && !(await run.confirmRepetition())) return null;
  // Only the files still wait where the server has the record already.
  const verdict = isFilesOnly(waiting) ? { tranId: waiting.recordKey ?? '' } : await exchange(waiting, xml, run);
  if (verdict === 'unclear') {
    await noteVerdict(waiting, { failure: mayHaveArrived });
    if (run.editor && !isOwn) return null;
    throw new SyncStopped('unclear', mayHaveArrived, offlineId);
  }
  if ('refusal' in verdict) {
    const own = isOwn ? run.editor!.transaction : null;
    // A refused new transaction leaves the device, because its editor still has it and saves it again. One that waited
    // before stays.
    if (!own || own.isInOfflineEdit) await noteVerdict(waiting, { failure: verdict.refusal });
    else if (own.isStored && (await removeUnchanged(waiting)).length) {
      own.version = 0;
      syncTodaysDashboard(waiting, forms, 'D');
    }
    if (run.editor && !own) return null;
    throw new SyncStopped('refused', verdict.refusal, offlineId);
  }
  await sendAttachments(waiting, verdict.tranId, run);
  run.keys.set(offlineId, verdict.tranId);
  return xml;
}

/**
 * Shortest time between two removals of sent transactions, in milliseconds. A removal takes as long as several
 * requests.
 */
const removalPause = 250;

/** XML of the last transaction that was sent, for summary pages. */
const lastTransaction = deviceValue('LAST_TRANS_XML');

/** Sends all waiting transactions; only the editor's, if the device had no room to store it. */
async function sendWaiting(run: Run): Promise<void> {
  const own = run.editor?.transaction;
  if (own && !own.isStored) return void (await send(withoutStorage(descriptionOf(own)), own.forms, run));
  // Transactions with unfinished changes are not sent: the server would refuse the changes afterwards.
  const changedIds = await findUnfinishedChanges();
  const accepted: WaitingTransaction[] = [];
  let lastXml = '';
  let removal: Promise<unknown> = Promise.resolve();
  let removedAt = performance.now();
  try {
    for await (const [waiting, forms] of walkWaiting(own?.offlineId)) {
      const sentXml = changedIds.has(waiting.offlineId) ? null : await send(waiting, forms, run);
      if (sentXml === null) continue;
      lastXml = sentXml;
      accepted.push({ ...waiting, recordKey: run.keys.get(waiting.offlineId) ?? '' });
      // If the app is killed before they are removed, they are sent again, and the server recognises them.
      if (performance.now() - removedAt < removalPause) continue;
      await removal;
      removal = removeUnchanged(...accepted.splice(0));
      removal.catch(() => {});
      removedAt = performance.now();
    }
  } finally {
    if (lastXml) void lastTransaction.keep(lastXml);
    await Promise.all([removal, removeUnchanged(...accepted)]);
  }
  if (run.keys.size) offlineNews.emit('progress', 'Syncing data complete');
}

/**
 * Sends the transactions up to the first refused one, and then the loose files if the user asked for the run. A refusal
 * does not stop the files, whose records are on the server.
 */
async function sendAll(run: Run): Promise<void> {
  const refusal = await sendWaiting(run).catch((error) => {
    if (error instanceof SyncStopped && isAnswered(error)) return error;
    throw error;
  });
  if (!run.editor && run.kind === 'asked')
    await syncLooseAttachments().catch((error) => {
      throw refusal ?? new SyncStopped('unanswered', failureText(error));
    });
  if (refusal) throw refusal;
}

/** Keys of the records that the server has made in a run, by offline id. */
export type SyncResult = ReadonlyMap<string, string>;

async function startRun(kind: RunKind, editor?: SavingEditor): Promise<SyncResult> {
  const state = VeltoGlobal.getInstance();
  const postponing = new AbortController();
  let repetition: Promise<boolean> | undefined;
  const run: Run = {
    editor,
    kind,
    signal: postponing.signal,
    keys: new Map(),
    confirmRepetition: async () => !editor && (repetition ??= confirmRepetition()),
  };
  const work = () => whileSending(run.signal, () => sendAll(run));
  state.setSyncRunning(true);
  try {
    await (kind === 'retried' ? work() : whileSyncing('Synchronising data', work, () => postponing.abort()));
  } catch (error) {
    // Takes the failed step off the sync screen.
    offlineNews.emit('progress', 'Offline Data');
    // The editor's transaction has arrived. A failure of a later one does not concern the editor.
    if (editor && run.keys.has(editor.transaction.offlineId)) return run.keys;
    const isRefused = error instanceof SyncStopped && isAnswered(error);
    throw run.signal.aborted && !isRefused ? new SyncStopped('postponed', '') : error;
  } finally {
    state.setSyncRunning(false);
  }
  return run.keys;
}

let lastRun: Promise<unknown> = Promise.resolve();

/** Starts a run when the one before has ended. */
function queueRun(kind: RunKind, editor?: SavingEditor): Promise<SyncResult> {
  const run = lastRun.then(() => startRun(kind, editor));
  lastRun = run.catch(() => {});
  return run;
}

/** Sends the waiting transactions in the order of saving. Rejects with a SyncStopped at the first that fails. */
export const sync = (): Promise<SyncResult> => queueRun('asked');

const showRefusedFiles = (files: RefusedFile[]) =>
  VeltoAlertBox.getInstance().showAlert(
    `${files.map(({ name, failure }) => `${name}: ${failure}`).join('\n')}\nThe sync screen keeps what was refused.`,
    'Offline Data',
  );

/** Sends an editor's transaction and returns the key of its record; null when it has not reached the server. */
async function sendOwn(editor: SavingEditor): Promise<string | null> {
  const { offlineId } = editor.transaction;
  const refusedBefore = (await listRefusedFiles()).map(({ id }) => id);
  try {
    const key = (await queueRun('asked', editor)).get(offlineId) ?? null;
    const refused = (await listRefusedFiles()).filter(({ id }) => !refusedBefore.includes(id));
    if (refused.length) void showRefusedFiles(refused);
    return key;
  } catch (error) {
    if (!(error instanceof SyncStopped)) throw error;
    const isOwn = error.offlineId === offlineId;
    if (error.reason === 'refused' && isOwn) throw new SuiteFailure('errors');
    if (error.reason === 'unclear' && isOwn) {
      if (!editor.transaction.isStored) throw new SuiteFailure('answer', { words: mayHaveArrived });
      void VeltoAlertBox.getInstance().showAlert(mayHaveArrived);
    }
    return null;
  }
}

/**
 * Saves an editor's transaction on the device and sends it, after those that were saved before. Returns the key of its
 * record; null while it waits on the device. Rejects when the server refuses it: the editor stays open then. `isForced`
 * tells the server that the user has agreed to its warnings.
 */
export async function saveAndSend(
  transaction: MVeltoOffline,
  title: string,
  handleError: HandleError,
  isForced = false,
): Promise<string | null> {
  // Reserved, so that no other run sends it: the editor would not get its key.
  await reserve(transaction.offlineId);
  const failure = await writeOfflineDataToFile(transaction, title).then(
    () => null,
    (error: Error) => error,
  );
  const isReachable = await isServerInReach();
  // A new transaction that the device has no room for can still be sent.
  if (failure && (transaction.isStored || !isReachable)) throw failure;
  const key = isReachable ? await sendOwn({ transaction, handleError, isForced }) : null;
  if (key === null && !transaction.isStored) throw new NotSaved();
  if (key === null) setLastDCRDate(transaction);
  release(transaction.offlineId);
  return key;
}

export const getOfflineTransCnt = async (): Promise<number> => (await listWaiting()).length;
export const getOfflineFailedTransCnt = async (): Promise<number> =>
  (await listWaiting()).filter(({ failure }) => failure).length;

/**
 * Sends the waiting transactions in the background. A refused transaction stops all automatic runs until the user deals
 * with it on the sync screen.
 */
const automaticRun = new AutomaticWork(async (isRetry) => {
  const waiting = equalsIgnoreCase(VeltoConstants.autoSync, 'Y') ? await listWaiting() : [];
  if (!waiting.length || waiting.some(({ failure }) => failure)) return true;
  // The run at hand may fail, so this one is tried again later.
  if (VeltoGlobal.getInstance().isSyncRunning()) return false;
  if (await isNetworkPoor()) return false;
  try {
    debugLog(`onSuccess :: result : [${(await queueRun(isRetry ? 'retried' : 'automatic')).size}]`);
    return true;
  } catch (error) {
    debugLog(`onFailure :: reason : [${messageOf(error)}]`);
    return error instanceof SyncStopped && error.reason !== 'unanswered';
  }
});

/** Sends the loose files in the background, even if transactions can't be sent. */
const automaticFiles = new AutomaticWork(async () => {
  await sendLooseFiles(false);
  return true;
});

/** Starts the automatic runs. The native shell or the browser calls this when the network is back. */
export async function networkFoundAndSync(isNetwork: string): Promise<void> {
  if (!equalsIgnoreCase(isNetwork, 'true')) return;
  await automaticRun.begin();
  void automaticFiles.begin();
}

/**
 * Lets the background send what has just been saved. Its own screen may have failed to: on a weak network the device is
 * never offline, so that no network "comes back".
 */
export const sendSavedLater = (): void => automaticRun.beginLater();

/**
 * Whether any page of the app is sending transactions. One that it has just sent may be on the server already, so none
 * may be deleted.
 */
const isSyncing = async () => VeltoGlobal.getInstance().isSyncRunning() || isSendingAnywhere();

async function remove(waiting: WaitingTransaction): Promise<boolean> {
  const forms = await readWaitingForms(waiting);
  if ((await isSyncing()) || !(await removeUnchanged(waiting)).length) return false;
  forgetAttachments(waiting.dataKey, waiting.attachments);
  await forgetChanges(waiting.offlineId);
  if (!isFilesOnly(waiting)) syncTodaysDashboard(waiting, forms, 'D');
  return true;
}

/** Deletes a waiting transaction if the user confirms it. Returns false when it stays. */
export async function performOfflineDelete(waiting: WaitingTransaction): Promise<boolean> {
  if (await isSyncing()) return false;
  const question = isFilesOnly(waiting)
    ? `${waiting.recordKey || 'This transaction'} is on the server and stays there. Its files are only on this device. Delete them?`
    : 'Are you sure want to delete this transaction?';
  return (await VeltoAlertBox.getInstance().showConfirm(question)) && remove(waiting);
}

/** Deletes the transaction that an editor has just saved. The summary page, which calls this, has asked the user. */
export async function performOfflineAction(action: string, { offlineId }: MVeltoOffline): Promise<boolean> {
  if (!equalsIgnoreCase(action, 'Delete')) return false;
  const waiting = (await listWaiting()).find((other) => other.offlineId === offlineId);
  return waiting !== undefined && remove(waiting);
}
