import { checkNull, debugLog, messageOf, VeltoGlobal, whileBusy } from '../base/index.ts';
import { getHostUrl } from '../net/index.ts';
import { deviceValue } from '../storage/index.ts';
import { whileSendingFiles } from './reserved.ts';
import { offlineNews } from './news.ts';
import { uploader, type RefusedFile } from './uploader/index.ts';

/**
 * Web-storage key of the attachments that an editor has cached for its transaction. `dataKey` is the object's name and
 * the id of the editor. The value is a list of caching ids: by each, the device's content cache finds a group of files.
 */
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

function dropFiles(cachingIds: string[]): void {
  if (cachingIds.length) uploader.drop(cachingIds).catch((error) => debugLog(`forgetAttachments: ${messageOf(error)}`));
}

/** Deletes the files of a transaction that the user has given up: those in its list, and `moreIds`. */
export function forgetAttachments(dataKey: string, moreIds: string[] = []): void {
  const ids = [...new Set([...moreIds, ...cachedAttachments(dataKey)])];
  void deviceValue(attachmentsKey(dataKey)).remove();
  dropFiles(ids);
}

/**
 * Deletes the files that were added to a waiting transaction by a change which the user has given up. Those that were
 * saved with the transaction stay.
 */
export function forgetUnsavedAttachments(dataKey: string, savedIds: string[]): void {
  const unsavedIds = cachedAttachments(dataKey).filter((id) => !savedIds.includes(id));
  if (!unsavedIds.length) return;
  deviceValue(attachmentsKey(dataKey)).changeList((ids) => ids.filter((id) => !unsavedIds.includes(id)));
  dropFiles(unsavedIds);
}

/** Lists the files that the server has refused. */
export const listRefusedFiles = (): Promise<RefusedFile[]> => uploader.listRefused();

/** Deletes a file that the server has refused. */
export async function removeRefusedFile({ id }: RefusedFile): Promise<void> {
  await uploader.remove(id);
  await announceRefusedFiles();
}

const announceRefusedFiles = async () => offlineNews.emit('files', await listRefusedFiles());

/**
 * Sends the loose files, which wait without a transaction. Refused files are sent again only when the user asks for it.
 */
export async function sendLooseFiles(isAsked: boolean): Promise<void> {
  await whileSendingFiles(() => uploader.uploadLoose(isAsked)).finally(announceRefusedFiles);
}

/** Shows a text while the work runs. With `leave`, the user can go on without waiting. */
export const whileSyncing = <T>(text: string, work: () => Promise<T>, leave?: () => void): Promise<T> =>
  whileBusy(work, text, leave && { title: 'Sync Later', leave });

export interface AttachmentSync {
  hideProgress?: boolean;
  /** Lets the user go on without waiting. */
  offerLater?: boolean;
  /** Caching ids of further files, which the list under the key may lack. */
  moreIds?: string[];
  /** The sync runs in the background, so it must not ask the user anything. */
  isAutomatic?: boolean;
  /** Key of the record that the attachments belong to. */
  recordKey?: string;
}

/**
 * Sends the attachments that are listed under a key of web storage, and empties the list: a file that has not arrived
 * becomes a loose file. Resolves to false when the user goes on without waiting.
 */
export async function syncAttachment(
  key: string,
  { moreIds: more = [], isAutomatic = false, recordKey = '', ...progressOptions }: AttachmentSync = {},
): Promise<boolean> {
  const idList = deviceValue(key);
  const ids = [...new Set([...more, ...idList.list])];
  if (!ids.length) return true;
  const send = async () => {
    await uploader.upload(ids, getHostUrl(), !isAutomatic, recordKey).finally(announceRefusedFiles);
    idList.changeList((others) => others.filter((id) => !ids.includes(id)));
  };
  return whileSendingAttachments(send(), progressOptions);
}

/** Sends the loose files at the user's request. Resolves to false when the user goes on without waiting. */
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
