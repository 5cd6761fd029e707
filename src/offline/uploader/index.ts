// This folder is small and separate, because the module that sends files registers here when the app starts.
import { VeltoConstants } from '../../base/index.ts';
import { getHostUrl } from '../../net/index.ts';

/** A file that the server has refused. It stays on the device until the user deletes it, or sends it again. */
export interface RefusedFile {
  id: string;
  name: string;
  /** The object and the key of its record. The key is empty if the device does not know it. */
  objName: string;
  recordKey: string;
  /** The server's message. */
  failure: string;
}

/** Sends files from the device's content cache. */
export interface AttachmentUploader {
  /**
   * Sends the files of a transaction that the server has accepted, by their caching ids. Files that have not arrived
   * become loose files. Rejects without a network or a session. Files that arrived in an interrupted run count as sent.
   * `isAsked` tells that the user waits for it, and can answer questions. `recordKey` is that of the transaction's
   * record.
   */
  upload(cachingIds: string[], hostUrl: string, isAsked: boolean, recordKey: string): Promise<void>;
  /**
   * Sends loose files, which wait without a transaction. Refused files are sent again only when the user asks for it.
   */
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

/** Registers the uploader of the content cache, which is on a higher floor. */
export function registerAttachmentUploader(parts: Partial<AttachmentUploader>): void {
  Object.assign(uploader, parts);
}

/** Web-storage key under which earlier versions listed a user's loose files. */
export const looseAttachmentsKey = (): string =>
  `${VeltoConstants.userId.toUpperCase()}@${new URL(getHostUrl(), document.baseURI).host}_ATTACH_CACHING_IDS`;
