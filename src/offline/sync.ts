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

/** An editor that has just saved its transaction. What the server finds wrong with it is the editor's to show. */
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
  /** Keys that the server has given what it took, by offline id. */
  keys: Map<string, string>;
}

/** What the server says to a transaction; null when it says nothing about it. */
async function exchange(kept: KeptTransaction, xml: string, run: Run, isRepeat = false): Promise<SyncVerdict> {
  const { offlineId } = kept;
  const { editor, signal } = run;
  // Someone else may have signed in since it was read, or the same user elsewhere.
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
      // Why others are refused stands on the sync screen.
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

/** A file that the server refuses holds up nothing: it waits by itself from then on. */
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
 * Resolves when the server has everything of a transaction, so that it may leave the device. Gives what was sent; null
 * for one of others that was refused in the run of an editor, whose own one it does not hold up.
 */
async function send(kept: KeptTransaction, forms: FormTexts, run: Run): Promise<string | null> {
  const { offlineId } = kept;
  const xml = joinForms(forms);
  const verdict = await exchange(kept, xml, run);
  if (!verdict) throw new SyncStopped('unanswered', connectFirst, offlineId);
  if ('refusal' in verdict) {
    const own = run.editor?.transaction.offlineId === offlineId ? run.editor.transaction : null;
    // A new one leaves the device: its editor still has it, and saves it again. One that waited before stays.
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

/** What the server has taken is removed at most this often, as that costs as much as several requests. */
const dropPause = 250;

/** What was sent last, for summary pages. */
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

/** A refused transaction holds back those behind it, but no files of records that the server has. */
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

/** Keys that the server has given what a run has brought it, by offline id. */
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
    // The editor's own one has arrived. What has stopped the run after it is not the editor's matter.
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

/** Sends what waits, in the order of saving. Rejects with a SyncStopped at the first that does not get through. */
export const sync = (): Promise<SyncResult> => begin('asked');

const tellRefused = (files: RefusedFile[]) =>
  VeltoAlertBox.getInstance().showAlert(
    `${files.map(({ name, failure }) => `${name}: ${failure}`).join('\n')}\nThe sync screen keeps what was refused.`,
    'Offline Data',
  );

/** The key that the server has given the editor's transaction; null when it has not got there. */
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
 * Ends an editor's transaction: keeps it and sends it, after those that were saved before. Gives the key that the
 * server has for it; null while it waits on the device. What the server refuses is the editor's again.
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

/** What the server has refused holds up every automatic run, until the user deals with it on the sync screen. */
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

/** Files that wait by themselves go to the server whatever else waits. */
const automaticFiles = new AutomaticWork(async () => {
  await sendLooseFiles(false);
  return true;
});

/** The network is back, as the native shell or the browser tells. */
export async function networkFoundAndSync(isNetwork: string): Promise<void> {
  if (!equalsIgnoreCase(isNetwork, 'true')) return;
  await automaticRun.begin();
  void automaticFiles.begin();
}

/** Some page of the app sends what waits: what it has just sent may be on the server already. */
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
