import { Events } from '../base/index.ts';
import type { DownloadStatus } from './data-models.ts';
import type { WaitingTransaction } from './waiting.ts';
import type { MVeltoOffline } from './transaction.ts';
import type { RefusedFile } from './uploader/index.ts';

/** Events about waiting transactions, their files and the data models, for the screens that show them. */
export const offlineNews = new Events<{
  /** A waiting transaction that was saved, saved again, or refused by the server. */
  changed: WaitingTransaction;
  /** A transaction that no longer waits: the server has accepted it, or the user has deleted it. */
  gone: WaitingTransaction;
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
