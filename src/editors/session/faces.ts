import type { FinishAnswer, MenuEntry } from '../../contract/index.ts';
import type { MVeltoOffline } from '../../offline/index.ts';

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

/** What a finish has brought. */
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
