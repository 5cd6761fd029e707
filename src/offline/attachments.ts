import { checkNull, debugLog, messageOf, VeltoGlobal } from '../base/index.ts';
import { h, VeltoLoadingPanel } from '../kit/index.ts';
import { getHostUrl } from '../net/index.ts';
import { rawStore } from '../storage/index.ts';
import { whileSendingFiles } from './holds.ts';
import { offlineNews } from './news.ts';
import { uploader, type RefusedFile } from './uploader/index.ts';

/** Web-storage key of the attachments that an editor has cached for its transaction. */
export const attachmentsKey = (dataKey: string): string => `${dataKey}_ATTACH_CACHING_IDS`;

const idsUnder = (key: string) =>
  rawStore
    .get(key)
    .split(',')
    .map((id) => id.trim())
    .filter(Boolean);

export const cachedAttachments = (dataKey: string): string[] => idsUnder(attachmentsKey(dataKey));

/**
 * Notes an attachment for the transaction that is being edited, by default in the editor at hand. Throws when the
 * storage is full: the file would stay behind.
 */
export function addCachingKeyToLocalStorage(
  cachingId: string | null,
  objName: string,
  editorId = VeltoGlobal.getInstance().currentScreen?.object?.editorId ?? '',
): void {
  const id = checkNull(cachingId);
  if (id) rawStore.updateList(attachmentsKey(objName + editorId), (ids) => [...new Set([...ids, id])]);
}

/** The transaction is given up: its files go with it. */
export function forgetAttachments(dataKey: string, more: string[] = []): void {
  const ids = [...new Set([...more, ...cachedAttachments(dataKey)])];
  rawStore.remove(attachmentsKey(dataKey));
  if (ids.length) uploader.drop(ids).catch((error) => debugLog(`forgetAttachments: ${messageOf(error)}`));
}

/** Files that the server has refused. */
export const listRefusedFiles = (): Promise<RefusedFile[]> => uploader.listRefused();

/** Deletes a file that the server has refused. */
export async function removeRefusedFile({ id }: RefusedFile): Promise<void> {
  await uploader.remove(id);
  await tellFiles();
}

const tellFiles = async () => offlineNews.emit('files', await listRefusedFiles());

/** Sends the files that wait by themselves. Those that were refused go again when the user asks for it. */
export async function sendLooseFiles(isAsked: boolean): Promise<void> {
  await whileSendingFiles(() => uploader.uploadLoose(isAsked)).finally(tellFiles);
}

const waits: { text: string; leave?: () => void }[] = [];

function showWait(): void {
  const loading = VeltoLoadingPanel.getInstance('M');
  const wait = waits.at(-1);
  loading.showLoading(wait !== undefined);
  loading.clearExtras();
  if (!wait) return;
  loading.setMessage(wait.text);
  if (wait.leave)
    loading.addExtra(h('button', { type: 'button', class: 'loadingOpt', onclick: wait.leave }, 'Sync Later'));
}

/** Shows what the user waits for, and then again what he waited for before. `leave` lets him go on without it. */
export async function whileSyncing<T>(text: string, work: () => Promise<T>, leave?: () => void): Promise<T> {
  const wait = { text, leave };
  waits.push(wait);
  showWait();
  try {
    return await work();
  } finally {
    waits.splice(waits.indexOf(wait), 1);
    showWait();
  }
}

export interface AttachmentSync {
  hideProgress?: boolean;
  /** Lets the user go on without waiting. */
  offerLater?: boolean;
  /** Caching ids that are known beside those under the key. */
  more?: string[];
  /** Nobody waits for it, so that no question may come. */
  isAutomatic?: boolean;
}

/**
 * Sends the attachments that are listed under a key of web storage. Afterwards they are no longer listed: one that has
 * not arrived waits by itself. False when the user goes on without them.
 */
export async function syncAttachment(
  key: string,
  { more = [], isAutomatic = false, ...told }: AttachmentSync = {},
): Promise<boolean> {
  const ids = [...new Set([...more, ...idsUnder(key)])];
  if (!ids.length) return true;
  const send = async () => {
    await uploader.upload(ids, getHostUrl(), !isAutomatic).finally(tellFiles);
    rawStore.updateList(key, (listed) => listed.filter((id) => !ids.includes(id)));
  };
  return whileSendingAttachments(send(), told);
}

/** Sends the files that wait by themselves, because the user asks for it. False when he goes on without them. */
export const syncLooseAttachments = (): Promise<boolean> =>
  whileSendingAttachments(sendLooseFiles(true), { offerLater: true });

async function whileSendingAttachments(
  sending: Promise<void>,
  { hideProgress, offerLater }: Pick<AttachmentSync, 'hideProgress' | 'offerLater'>,
): Promise<boolean> {
  const sent = sending.then(() => true);
  if (hideProgress) return sent;
  let leave = () => {};
  const later = new Promise<boolean>((resolve) => (leave = () => resolve(false)));
  return whileSyncing('Synchronising attachments', () => Promise.race([sent, later]), offerLater ? leave : undefined);
}
