import type { FinishAnswer, MenuEntry, TransactionRow } from '../../contract/index.ts';
import type { MVeltoOffline } from '../../offline/index.ts';
import type { MissingAnswers } from '../../transactions/index.ts';

/** One of the open pages of a transaction: the list of a form, or one of its rows. */
export interface OpenPage {
  formNo: number;
  /** Number of the row whose page is open; 0 for the form's list. */
  domId: number;
  /** For a sub-form, the row that it belongs to, and the key by which the sub-form's rows are found. */
  above?: { row: TransactionRow; key: string };
  /** Earlier states of the row: from when its page opened, and from each time a sub-form was opened. */
  earlierRows: TransactionRow[];
  /** Questions to the server that had no answer when the page opened. */
  missingBefore: MissingAnswers;
  isNew?: boolean;
  /** Whether the page lists the records of a lookup, over the form's own list. */
  isSelection?: boolean;
}

/** Events of an open transaction. */
export interface TransactionNews {
  /** The open page, which must be drawn anew: it has just opened, or the rows of its form were replaced. */
  page: OpenPage;
  /** Fields, by id, that got another value than the user has typed: their inputs refresh. */
  fields: string[];
  /** The messages of all faults, by field id, after one was added or removed. */
  faults: ReadonlyMap<string, string>;
  /** A row that was chosen in its list, or given up again. */
  selection: TransactionRow;
  /** True after each change that the user has made, false when the transaction is saved. */
  changed: boolean;
  /** Name of the activity that a step waits for; null when the step goes on. */
  pending: string | null;
  /**
   * Scanned rows that wait for a scale or for the server: their number, the obstacle that holds them up, a row that was
   * refused, and whether a step of the user waits for a scale.
   */
  scans: { count: number; obstacle: string; refused?: { text: string; reason: string }; holdsUpStep: boolean };
  /** Whether a process runs on the server, after it has begun or ended. */
  running: boolean;
  /** Id of the editor, which closes now. */
  end: string;
}

/** A add, E edit, V view. */
export type EditorMode = 'A' | 'E' | 'V';

/** The transaction that an editor opens: a new one, a saved record, or one that waits on the device. */
export interface EditorStart {
  entry: MenuEntry;
  mode: EditorMode;
  /** The record's key, its values joined by ":"; empty for a new one. */
  key?: string;
  /** The transaction on the device that is continued: it waits there, or was unfinished when the app ended. */
  waiting?: MVeltoOffline;
  /** Id under which the server was asked to save it before the app ended, if it had not answered. */
  finishId?: string;
  /** Fields of which the server had not answered what follows from them before the app ended. */
  missingAnswers?: MissingAnswers;
  /** Id under which the device keeps the transaction and its files; a new one by default. */
  editorId?: string;
  /** Values that the first form begins with, by column. */
  presets?: Record<string, string>;
  /** Name of the document that the transaction was begun from before the app ended. */
  documentName?: string;
  /** Id of the link by which the user has come. */
  sourceLinkId?: string;
  /** XML from outside the app that names the form which a wizard begins with. */
  wizardParameters?: string;
}

/** The result of a finished transaction. */
export interface Finished extends FinishAnswer {
  /** Whether the transaction waits on the device; `tranId` is empty then. */
  isWaiting: boolean;
  /** Whether the server may have the record already, although the transaction waits: its answer did not say so. */
  isUnclear?: boolean;
  /** Whether the saved transaction has values of the server that the device does not have. */
  isPartial?: boolean;
  /** Whether the server has the record, and its files still wait on the device. */
  hasWaitingFiles?: boolean;
}

/** A saved transaction with the texts of its summary. */
export interface SavedTransaction extends Finished {
  /** Summary as markup from outside; empty when there is none. */
  html: string;
  /** "Transaction Completed #ID SO-1042", or that it waits on the device. */
  message: string;
}
