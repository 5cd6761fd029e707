import { equalsIgnoreCase, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import type { ObjectStart } from '../../objects/index.ts';
import type { MVeltoOffline } from '../../offline/index.ts';
import { OpenTransaction, type EditorStart } from '../transaction/index.ts';
import { VeltoEditorContainer } from './container.ts';

/** The arguments of the screen "editor", beside its menu entry. */
export interface EditorArguments extends ObjectStart {
  /** The transaction that waits on the device, to be continued. */
  waiting?: MVeltoOffline;
  editorId?: string;
  /** Message over the first page, such as the reason why the server has refused the transaction. */
  notice?: string;
  /** Whether the record can only be viewed. */
  isViewOnly?: boolean;
}

/** Opens a new transaction, or the record that has the key: to be viewed, unless the entry's mode says otherwise. */
export function openEditor(
  entry: MenuEntry,
  { mode, keyValues = '', notice = '', isViewOnly = false, ...rest }: EditorArguments = {},
): AppScreen {
  const key = keyValues.replace(/:$/, '');
  const modeOfEntry = equalsIgnoreCase(entry.editMode, 'E') ? 'E' : 'V';
  const start = { entry, mode: mode ?? (key ? modeOfEntry : 'A'), key, ...rest };
  const screen = new VeltoEditorContainer(new OpenTransaction(start), VeltoGlobal.getInstance().currentScreen);
  screen.isViewOnly = isViewOnly;
  void screen.show().then(() => notice && screen.showNotice(notice));
  return screen;
}

/** Opens the editor of a transaction that was unfinished when the app ended. */
export function resumeEditor(start: EditorStart): void {
  const transaction = new OpenTransaction(start);
  transaction.isChanged = true;
  reopenEditor(transaction);
}

/** Opens the editor of a transaction that was laid aside when its user had to sign in again. */
export function reopenEditor(transaction: OpenTransaction): void {
  const screen = new VeltoEditorContainer(transaction, VeltoGlobal.getInstance().currentScreen);
  screen.enter();
  const { isOutcomeUnknown } = transaction;
  const notice = isOutcomeUnknown
    ? 'It may have been done already: please look first. Everything you have entered is still here.'
    : 'You can go on: everything you have entered is still here.';
  void screen.show().then(() => screen.showNotice(notice, !isOutcomeUnknown));
}
