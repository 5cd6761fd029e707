// Small, and apart from the rest: who sends files makes himself known when the app starts.
import { VeltoConstants } from '../../base/index.ts';
import { getHostUrl } from '../../net/index.ts';

/** A file that the server has refused. It stays on the device until the user deletes it, or sends it again. */
export interface RefusedFile {
  id: string;
  name: string;
  /** What the server said. */
  failure: string;
}

/** Sends files from the device's content cache. */
export interface AttachmentUploader {
  /**
   * Sends the files of a transaction that the server has taken, by their caching ids. Afterwards none of them waits
   * with it: a file that has not arrived waits by itself. Rejects without a network or a session. What has arrived in a
   * run that was cut short counts as sent. `isAsked` tells that the user waits for it, and can answer questions.
   */
  upload(cachingIds: string[], hostUrl: string, isAsked: boolean): Promise<void>;
  /** Sends files that wait by themselves. Those that the server has refused go again when the user asks for it. */
  uploadLoose(isAsked: boolean): Promise<void>;
  listRefused(): Promise<RefusedFile[]>;
  remove(id: string): Promise<void>;
  /** Removes files whose transaction will never be sent. */
  drop(cachingIds: string[]): Promise<void>;
}

export const uploader: AttachmentUploader = {
  upload: () => Promise.reject(new Error('Nothing here can send attachments.')),
  uploadLoose: async () => {},
  listRefused: async () => [],
  remove: async () => {},
  drop: async () => {},
};

/** The content cache stands above this floor. */
export function registerAttachmentUploader(parts: Partial<AttachmentUploader>): void {
  Object.assign(uploader, parts);
}

/** Web-storage key under which earlier versions listed the files with which a user waits outside any transaction. */
export const looseAttachmentsKey = (): string =>
  `${VeltoConstants.userId.toUpperCase()}@${new URL(getHostUrl(), document.baseURI).host}_ATTACH_CACHING_IDS`;
