// Small, and apart from the rest: who sends files makes himself known when the app starts.
import { VeltoConstants } from '../../base/index.ts';
import { getHostUrl } from '../../net/index.ts';

/**
 * Sends attachments from the device's content cache; rejects when one of them has not arrived. A run that was cut short
 * asks for the same ids again: what has arrived before counts as sent.
 */
export type AttachmentUploader = (cachingIds: string[], hostUrl: string) => Promise<void>;

export const uploader = {
  upload: (() => Promise.reject(new Error('Nothing here can send attachments.'))) as AttachmentUploader,
  drop: async (_cachingIds: string[]): Promise<void> => {},
};

/** The content cache stands above this floor. `drop` removes files whose transaction will never be sent. */
export function registerAttachmentUploader(upload: AttachmentUploader, drop = uploader.drop): void {
  Object.assign(uploader, { upload, drop });
}

/** Web-storage key of the files with which a user waits for the server outside any transaction. */
export const looseAttachmentsKey = (): string =>
  `${VeltoConstants.userId.toUpperCase()}@${new URL(getHostUrl(), document.baseURI).host}_ATTACH_CACHING_IDS`;
