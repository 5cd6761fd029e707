import type { FinishAnswer, MenuEntry } from '../../contract/index.ts';
import type { Widget } from '../../kit/index.ts';
import type { MVeltoOffline } from '../../offline/index.ts';
import type { WallToWallPanel } from '../../widgets/index.ts';
import type { EditorSession } from './session.ts';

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
}

/** The page of one row of a form. It draws itself from the session as it is built, and ends with `dispose`. */
export interface FormPage extends Widget {
  /** Gives the focus to the first field that takes it. */
  focusFirst(): void;
  /**
   * Takes in what is still being typed. False when the form cannot be left as it is: what is missing or wrong stands at
   * its fields then, and the first of them has the focus.
   */
  check(): boolean;
}
export type CreateFormPage = (session: EditorSession, formNo: number, domId: number) => FormPage;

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

/** The screen around a session, as the summary finds it. */
export interface EditorScreen extends WallToWallPanel {
  readonly session: EditorSession;
  /** Begins another transaction of the object, or opens a saved one, in this screen. False: it stays as it is. */
  begin(mode: EditorMode, key?: string): Promise<boolean>;
  /** Leads back to where the editor was opened from. */
  leave(): void;
}
export type ShowSummary = (screen: EditorScreen, saved: SavedTransaction) => void;
