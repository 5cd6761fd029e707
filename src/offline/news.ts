import { Events } from '../base/index.ts';
import type { DownloadStatus } from './data-models.ts';
import type { KeptTransaction } from './kept.ts';
import type { MVeltoOffline } from './transaction.ts';
import type { RefusedFile } from './uploader/index.ts';

/** What screens follow of the work that waits on the device. */
export const offlineNews = new Events<{
  /** Saved, saved again, or refused by the server. */
  kept: KeptTransaction;
  /** Taken by the server, or deleted by the user. */
  gone: KeptTransaction;
  /** Files that the server has refused, after some were sent or deleted. */
  files: RefusedFile[];
  /** An editor has left what waits as it was. */
  released: MVeltoOffline;
  /** What a running sync is at. */
  progress: string;
  /** How far the download of data models is. */
  download: DownloadStatus;
  /** A data model on the device has changed: name of its file, without the ending. */
  dataModel: string;
  /** Today's work summaries take a transaction in ("A") or out ("D"). */
  today: { offlineId: string; xml: string; mode: 'A' | 'D' };
}>();
