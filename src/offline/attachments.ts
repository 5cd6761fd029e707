import { checkNull } from '../base/index.ts';
import { h, VeltoLoadingPanel } from '../kit/index.ts';
import { getHostUrl } from '../net/index.ts';
import { rawStore } from '../storage/index.ts';
import { dataKeyOf } from './kept.ts';

/**
 * Sends attachments from the device's content cache; rejects when one of them has not arrived. A run that was cut short
 * asks for the same ids again: what has arrived before counts as sent.
 */
export type AttachmentUploader = (cachingIds: string[], hostUrl: string) => Promise<void>;

let upload: AttachmentUploader = () => Promise.reject(new Error('Nothing here can send attachments.'));

/** The content cache stands above this floor. */
export function registerAttachmentUploader(uploader: AttachmentUploader): void {
  upload = uploader;
}

/** Web-storage key of the attachments that an editor has cached for its transaction. */
export const attachmentsKey = (dataKey: string): string => `${dataKey}_ATTACH_CACHING_IDS`;

const idsUnder = (key: string) => rawStore.get(key).split(',').map((id) => id.trim()).filter(Boolean); // prettier-ignore

export const cachedAttachments = (dataKey: string): string[] => idsUnder(attachmentsKey(dataKey));

/** Notes an attachment for the transaction that is being edited. A full storage throws: the file would stay behind. */
export function addCachingKeyToLocalStorage(cachingId: string | null, objName: string): void {
  const id = checkNull(cachingId);
  if (id) rawStore.updateList(attachmentsKey(dataKeyOf(objName)), (ids) => [...new Set([...ids, id])]);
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
}

/**
 * Sends the attachments that are listed under a key of web storage; they leave the list when they have arrived.
 * False when the user goes on without them.
 */
export async function syncAttachment(
  key: string,
  { hideProgress, offerLater, more = [] }: AttachmentSync = {},
): Promise<boolean> {
  const ids = [...new Set([...more, ...idsUnder(key)])];
  if (!ids.length) return true;
  const sent = upload(ids, getHostUrl()).then(() => {
    rawStore.updateList(key, (listed) => listed.filter((id) => !ids.includes(id)));
    return true;
  });
  if (hideProgress) return sent;
  let leave = () => {};
  const later = new Promise<boolean>((resolve) => (leave = () => resolve(false)));
  return whileSyncing('Synchronising attachments', () => Promise.race([sent, later]), offerLater ? leave : undefined);
}
