import { checkNull, debugLog, messageOf, VeltoGlobal, whileBusy } from '../base/index.ts';
import { getHostUrl } from '../net/index.ts';
import { deviceValue } from '../storage/index.ts';
import { whileSendingFiles } from './holds.ts';
import { offlineNews } from './news.ts';
import { uploader, type RefusedFile } from './uploader/index.ts';

/** Web-storage key of the attachments that an editor has cached for its transaction. */
export const attachmentsKey = (dataKey: string): string => `${dataKey}_ATTACH_CACHING_IDS`;

export const cachedAttachments = (dataKey: string): string[] => deviceValue(attachmentsKey(dataKey)).list;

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
  if (id) deviceValue(attachmentsKey(objName + editorId)).changeList((ids) => [...new Set([...ids, id])]);
}

/** The transaction is given up: its files go with it. */
export function forgetAttachments(dataKey: string, more: string[] = []): void {
  const ids = [...new Set([...more, ...cachedAttachments(dataKey)])];
  void deviceValue(attachmentsKey(dataKey)).remove();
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

/** Shows what the user waits for. `leave` lets him go on without it. */
export const whileSyncing = <T>(text: string, work: () => Promise<T>, leave?: () => void): Promise<T> =>
  whileBusy(work, text, leave && { title: 'Sync Later', leave });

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
  const listed = deviceValue(key);
  const ids = [...new Set([...more, ...listed.list])];
  if (!ids.length) return true;
  const send = async () => {
    await uploader.upload(ids, getHostUrl(), !isAutomatic).finally(tellFiles);
    listed.changeList((others) => others.filter((id) => !ids.includes(id)));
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
