import type { Widget } from '../../kit/index.ts';
import type { WallToWallPanel } from '../../widgets/index.ts';
import type { EditorMode, OpenTransaction } from '../transaction/index.ts';

/** A page of a transaction. It draws itself when it is created, and is gone after `dispose`. */
export interface FormPage extends Widget {
  /** Gives the focus to the first field that can be filled in. */
  focusFirst(): void;
  /**
   * Commits the text that is still being typed, and returns whether the form can be left. If not, messages stand at the
   * missing and wrong fields, and the first of them has the focus.
   */
  check(): boolean;
}

/** The screen around a transaction, as its pages and its summary use it. */
export interface EditorScreen extends WallToWallPanel {
  readonly transaction: OpenTransaction;
  /** Begins another transaction of the object, or opens a saved one, in this screen. Returns false if that fails. */
  begin(mode: EditorMode, key?: string): Promise<boolean>;
  /** Closes the editor and leads back to the screen from which it was opened. */
  leave(): void;
}
