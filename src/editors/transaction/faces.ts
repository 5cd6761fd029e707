import type { FinishAnswer, MenuEntry, TransactionRow } from '../../contract/index.ts';
import type { MVeltoOffline } from '../../offline/index.ts';

/** Where the user is in the transaction. */
export interface Place {
  formNo: number;
  /** Row whose page is open; 0 where the form's list shows. */
  domId: number;
  /** For a sub-form, the row above and the key by which its rows are found. */
  above?: { row: TransactionRow; key: string };
  /** Earlier states of the row: from when its page opened, and from each time a sub-form was opened. */
  earlier: TransactionRow[];
  isNew?: boolean;
  /** Whether the page lists the records of a lookup, over the form's own list. */
  isSelection?: boolean;
}

export interface TransactionNews {
  /** Another page is at hand, or the rows of its form were replaced: it is drawn anew. */
  page: Place;
  /** Fields, by id, that got another value than the user has typed: their inputs refresh. */
  fields: string[];
  /** Faults have come or gone. */
  faults: ReadonlyMap<string, string>;
  /** A row was chosen in its list, or is only offered again. */
  selection: TransactionRow;
  /** A step waits for the activity of that name; null when it goes on. */
  pending: string | null;
  /**
   * Scanned rows that wait for the server: their number, the obstacle that holds them up, and a row that was refused.
   */
  scans: { count: number; obstacle: string; refused?: { text: string; reason: string } };
  /** A process has begun to run on the server, or has ended. */
  running: boolean;
  /** The editor with this id closes: its answers are not waited for any more. */
  end: string;
}

/** "A" add, "E" edit, "V" view. */
export type EditorMode = 'A' | 'E' | 'V';

/** Where an editor begins. */
export interface EditorStart {
  entry: MenuEntry;
  mode: EditorMode;
  /** The record's key, its values joined by ":"; empty for a new one. */
  key?: string;
  /** Goes on with a transaction that waits on the device. */
  kept?: MVeltoOffline;
  editorId?: string;
  /** Values that the first form begins with, by column. */
  presets?: Record<string, string>;
  /** Id of the link that has led here. */
  cameBy?: string;
  /** XML from outside the app that names the form which a wizard begins with. */
  wizardParameters?: string;
}

/** The result of a finished transaction. */
export interface Finished extends FinishAnswer {
  /** It waits on the device for the server; `tranId` is empty then. */
  isWaiting: boolean;
  /** The server has worked out more of it than the device knows. */
  isPartial?: boolean;
}

/** A transaction that was saved, and what there is to show of it. */
export interface SavedTransaction extends Finished {
  /** Summary as markup from outside; empty when there is none. */
  html: string;
  /** "Transaction Completed #ID SO-1042", or that it waits on the device. */
  message: string;
}
