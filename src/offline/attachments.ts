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

const waits: string[] = [];

function showWait(): void {
  const loading = VeltoLoadingPanel.getInstance('M');
  loading.showLoading(waits.length > 0);
  if (waits.length) loading.setMessage(waits.at(-1)!);
}

/** Shows what the user waits for, and then again what he waited for before. */
export async function whileSyncing<T>(text: string, work: () => Promise<T>): Promise<T> {
  waits.push(text);
  showWait();
  try {
    return await work();
  } finally {
    waits.pop();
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
  const loading = VeltoLoadingPanel.getInstance('M');
  const later = new Promise<boolean>((resolve) => {
    if (offerLater) loading.addExtra(h('button', { class: 'loadingOpt', onclick: () => resolve(false) }, 'Sync Later'));
  });
  try {
    return await whileSyncing('Synchronising attachments', () => Promise.race([sent, later]));
  } finally {
    loading.clearExtras();
  }
}
