import { Events } from '../base/index.ts';
import type { DownloadStatus } from './data-models.ts';
import type { KeptTransaction } from './kept.ts';
import type { MVeltoOffline } from './transaction.ts';
import type { RefusedFile } from './uploader/index.ts';

/** Events about the work that waits on the device, for the screens that show it. */
export const offlineNews = new Events<{
  /** Saved, saved again, or refused by the server. */
  kept: KeptTransaction;
  /** Taken by the server, or deleted by the user. */
  gone: KeptTransaction;
  /** Files that the server has refused, after some were sent or deleted. */
  files: RefusedFile[];
  /** An editor has closed without changing its waiting transaction. */
  released: MVeltoOffline;
  /** The current step of a running sync, as text for the user. */
  progress: string;
  /** How far the download of data models is. */
  download: DownloadStatus;
  /** A data model on the device has changed: name of its file, without the ending. */
  dataModel: string;
  /** A visit that today's work summaries add ("A") or remove ("D"). */
  today: { offlineId: string; xml: string; mode: 'A' | 'D' };
}>();
