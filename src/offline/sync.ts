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
  type TakeError,
} from '../net/index.ts';
import { deviceValue, NotSaved } from '../storage/index.ts';
import { AutomaticWork } from './again.ts';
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
import { hold, isSendingAnywhere, release, whileSending } from './holds.ts';
import {
  drop,
  isOurs,
  listKept,
  noteFailure,
  readKeptForms,
  walkKept,
  withoutPlace,
  type KeptTransaction,
} from './kept.ts';
import { offlineNews } from './news.ts';
import { describe, setLastDCRDate, syncTodaysDashboard, writeOfflineDataToFile } from './save.ts';
import { joinForms, type FormTexts, type MVeltoOffline } from './transaction.ts';
import type { RefusedFile } from './uploader/index.ts';

export const connectFirst = 'This action requires network connection. \nPlease connect and try again.';

/**
 * A run has ended early: the transaction at its head was refused or got no answer, or the user goes on without waiting
 * for it. It waits, like those behind it. The message is for the user; it is empty when he knows already.
 */
export class SyncStopped extends Error {
  constructor(
    readonly reason: 'refused' | 'unanswered' | 'postponed',
    message: string,
    /** Offline id of that transaction. */
    readonly offlineId = '',
  ) {
    super(message);
  }
}

/** An editor that has just saved its transaction. It shows the errors that the server finds in it. */
interface SavingEditor {
  transaction: MVeltoOffline;
  takeError: TakeError;
}

/** A run that the user has asked for, one that begins by itself, or another try of that. */
type RunKind = 'asked' | 'automatic' | 'retried';

interface Run {
  editor?: SavingEditor;
  kind: RunKind;
  /** The user goes on without waiting for the rest. */
  signal: AbortSignal;
  /** Keys of the records that the server has made of the transactions, by offline id. */
  keys: Map<string, string>;
}

/** Sends a transaction and gives the server's verdict; null when the answer does not mention it. */
async function exchange(kept: KeptTransaction, xml: string, run: Run, isRepeat = false): Promise<SyncVerdict> {
  const { offlineId } = kept;
  const { editor, signal } = run;
  // Another user, or the same one on another server, may have signed in since the transaction was read.
  if (!isOurs(kept)) throw new SyncStopped('unanswered', '', offlineId);
  const isEditors = editor?.transaction.offlineId === offlineId;
  try {
    const text = await askSuite({
      servlet: 'RIADataSyncServlet',
      method: 'POST',
      parameters: Object.fromEntries(writeSentTransaction({ ...kept, xml })),
      quiet: true,
      needsPosition: true,
      isRepeatable: true,
      signal,
    });
    return readSyncVerdict(200, text, offlineId);
  } catch (error) {
    if (!(error instanceof SuiteFailure)) throw error;
    const { reason, answer } = error;
    if (reason === 'errors') {
      const text = answer?.text ?? '';
      // Errors of other transactions are shown on the sync screen only.
      if (isEditors) showServerErrors(text, editor!.takeError);
      return readSyncVerdict(200, text, offlineId);
    }
    if (reason === 'answer') throw new SyncStopped('unanswered', error.message, offlineId);
    const isLost = reason === 'network' && !signal.aborted;
    // The server may have taken it, and only its answer got lost: asked again, it gives the same one.
    if (isLost && isEditors && !isRepeat && !(await isNetworkPoor())) return exchange(kept, xml, run, true);
    throw new SyncStopped('unanswered', isLost ? connectFirst : '', offlineId);
  }
}

/** Sends the files of a transaction. A refused file does not stop the run: it becomes a loose file. */
async function sendAttachments(kept: KeptTransaction, { kind }: Run): Promise<void> {
  if (!kept.attachments.length && !cachedAttachments(kept.dataKey).length) return;
  offlineNews.emit('progress', 'Syncing attachment...');
  const told = { offerLater: true, hideProgress: kind === 'retried', isAutomatic: kind !== 'asked' };
  try {
    if (await syncAttachment(attachmentsKey(kept.dataKey), { ...told, more: kept.attachments })) return;
  } catch (error) {
    const words = error instanceof SuiteFailure ? '' : messageOf(error);
    throw new SyncStopped('unanswered', words, kept.offlineId);
  }
  throw new SyncStopped('postponed', '', kept.offlineId);
}

/**
 * Sends a transaction with its files, after which it may leave the device. Gives the XML that was sent. In an editor's
 * run, it gives null for another transaction that was refused, so that the editor's own is still sent.
 */
async function send(kept: KeptTransaction, forms: FormTexts, run: Run): Promise<string | null> {
  const { offlineId } = kept;
  const xml = joinForms(forms);
  const verdict = await exchange(kept, xml, run);
  if (!verdict) throw new SyncStopped('unanswered', connectFirst, offlineId);
  if ('refusal' in verdict) {
    const own = run.editor?.transaction.offlineId === offlineId ? run.editor.transaction : null;
    // A refused new transaction leaves the device, because its editor still has it and saves it again. One that waited
    // before stays.
    if (!own || own.isInOfflineEdit) await noteFailure(kept, verdict.refusal);
    else if (own.isKept && (await drop(kept)).length) {
      own.isKept = false;
      syncTodaysDashboard(kept, forms, 'D');
    }
    if (run.editor && !own) return null;
    throw new SyncStopped('refused', verdict.refusal, offlineId);
  }
  await sendAttachments(kept, run);
  run.keys.set(offlineId, verdict.tranId);
  return xml;
}

/**
 * Shortest time between two removals of sent transactions, in milliseconds. A removal takes as long as several
 * requests.
 */
const dropPause = 250;

/** XML of the last transaction that was sent, for summary pages. */
const lastTransaction = deviceValue('LAST_TRANS_XML');

async function sendKept(run: Run): Promise<void> {
  const own = run.editor?.transaction;
  if (own && !own.isKept) return void (await send(withoutPlace(describe(own)), own.forms, run));
  const taken: KeptTransaction[] = [];
  let lastXml = '';
  let dropping: Promise<unknown> = Promise.resolve();
  let droppedAt = performance.now();
  try {
    for await (const [kept, forms] of walkKept(own?.offlineId)) {
      const sent = await send(kept, forms, run);
      if (sent === null) continue;
      lastXml = sent;
      taken.push(kept);
      // If the app is killed before they are removed, they are sent again, and the server recognises them.
      if (performance.now() - droppedAt < dropPause) continue;
      await dropping;
      dropping = drop(...taken.splice(0));
      dropping.catch(() => {});
      droppedAt = performance.now();
    }
  } finally {
    if (lastXml) void lastTransaction.keep(lastXml);
    await Promise.all([dropping, drop(...taken)]);
  }
  if (run.keys.size) offlineNews.emit('progress', 'Syncing data complete');
}

/**
 * Sends the transactions up to the first refused one, and then the loose files if the user asked for the run. A refusal
 * does not stop the files, whose records are on the server.
 */
async function runThrough(run: Run): Promise<void> {
  const refusal = await sendKept(run).catch((error) => {
    if (error instanceof SyncStopped && error.reason === 'refused') return error;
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

async function execute(kind: RunKind, editor?: SavingEditor): Promise<SyncResult> {
  const state = VeltoGlobal.getInstance();
  const leaving = new AbortController();
  const run: Run = { editor, kind, signal: leaving.signal, keys: new Map() };
  const work = () => whileSending(run.signal, () => runThrough(run));
  state.setSyncRunning(true);
  try {
    await (kind === 'retried' ? work() : whileSyncing('Synchronising data', work, () => leaving.abort()));
  } catch (error) {
    // The editor's transaction has arrived. A failure of a later one does not concern the editor.
    if (editor && run.keys.has(editor.transaction.offlineId)) return run.keys;
    const isRefused = error instanceof SyncStopped && error.reason === 'refused';
    throw run.signal.aborted && !isRefused ? new SyncStopped('postponed', '') : error;
  } finally {
    state.setSyncRunning(false);
  }
  return run.keys;
}

let lastRun: Promise<unknown> = Promise.resolve();

function begin(kind: RunKind, editor?: SavingEditor): Promise<SyncResult> {
  const begun = lastRun.then(() => execute(kind, editor));
  lastRun = begun.catch(() => {});
  return begun;
}

/** Sends the waiting transactions in the order of saving. Rejects with a SyncStopped at the first that fails. */
export const sync = (): Promise<SyncResult> => begin('asked');

const tellRefused = (files: RefusedFile[]) =>
  VeltoAlertBox.getInstance().showAlert(
    `${files.map(({ name, failure }) => `${name}: ${failure}`).join('\n')}\nThe sync screen keeps what was refused.`,
    'Offline Data',
  );

/** Sends an editor's transaction and gives the key of its record; null when it has not reached the server. */
async function sendOwn(editor: SavingEditor): Promise<string | null> {
  const { offlineId } = editor.transaction;
  const refusedBefore = (await listRefusedFiles()).map(({ id }) => id);
  try {
    const key = (await begin('asked', editor)).get(offlineId) ?? null;
    const refused = (await listRefusedFiles()).filter(({ id }) => !refusedBefore.includes(id));
    if (refused.length) void tellRefused(refused);
    return key;
  } catch (error) {
    if (!(error instanceof SyncStopped)) throw error;
    if (error.reason === 'refused' && error.offlineId === offlineId) throw new SuiteFailure('errors');
    return null;
  }
}

/**
 * Saves an editor's transaction on the device and sends it, after those that were saved before. Gives the key of its
 * record; null while it waits on the device. Rejects when the server refuses it, and the editor goes on with it.
 */
export async function saveAndSend(
  transaction: MVeltoOffline,
  title: string,
  takeError: TakeError,
): Promise<string | null> {
  // No other run may take it to the server: the editor would not learn its key.
  await hold(transaction.offlineId);
  const failure = await writeOfflineDataToFile(transaction, title).then(
    () => null,
    (error: Error) => error,
  );
  const isReachable = await isServerInReach();
  // A new one that the device has no room for can still be sent.
  if (failure && (transaction.isKept || !isReachable)) throw failure;
  const key = isReachable ? await sendOwn({ transaction, takeError }) : null;
  if (key === null && !transaction.isKept) throw new NotSaved();
  if (key === null) setLastDCRDate(transaction);
  release(transaction.offlineId);
  return key;
}

export const getOfflineTransCnt = async (): Promise<number> => (await listKept()).length;
export const getOfflineFailedTransCnt = async (): Promise<number> =>
  (await listKept()).filter(({ failure }) => failure).length;

/**
 * Sends the waiting transactions in the background. A refused transaction stops all automatic runs until the user deals
 * with it on the sync screen.
 */
const automaticRun = new AutomaticWork(async (isRetry) => {
  const isWanted = equalsIgnoreCase(VeltoConstants.autoSync, 'Y') && !VeltoGlobal.getInstance().isSyncRunning();
  const waiting = isWanted ? await listKept() : [];
  if (!waiting.length || waiting.some(({ failure }) => failure)) return true;
  if (await isNetworkPoor()) return false;
  try {
    debugLog(`onSuccess :: result : [${(await begin(isRetry ? 'retried' : 'automatic')).size}]`);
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
 * Whether any page of the app is sending transactions. One that it has just sent may be on the server already, so none
 * may be deleted.
 */
const isSyncing = async () => VeltoGlobal.getInstance().isSyncRunning() || isSendingAnywhere();

async function remove(kept: KeptTransaction): Promise<boolean> {
  const forms = await readKeptForms(kept);
  if ((await isSyncing()) || !(await drop(kept)).length) return false;
  forgetAttachments(kept.dataKey, kept.attachments);
  syncTodaysDashboard(kept, forms, 'D');
  return true;
}

/** Deletes a waiting transaction when the user confirms it; false when it stays. */
export async function performOfflineDelete(kept: KeptTransaction): Promise<boolean> {
  if (await isSyncing()) return false;
  const question = 'Are you sure want to delete this transaction?';
  return (await VeltoAlertBox.getInstance().showConfirm(question)) && remove(kept);
}

/** Deletes what an editor has just saved on the device, for a summary page whose user has confirmed it. */
export async function performOfflineAction(action: string, { offlineId }: MVeltoOffline): Promise<boolean> {
  if (!equalsIgnoreCase(action, 'Delete')) return false;
  const kept = (await listKept()).find((other) => other.offlineId === offlineId);
  return kept !== undefined && remove(kept);
}
