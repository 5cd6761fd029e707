import { equalsIgnoreCase, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { isServerInReach } from '../../net/index.ts';
import type { ObjectStart } from '../../objects/index.ts';
import type { MVeltoOffline } from '../../offline/index.ts';
import { forgetLaidAside, OpenTransaction, type EditorStart } from '../transaction/index.ts';
import { VeltoEditorContainer } from './container.ts';

/** The arguments of the screen "editor", beside its menu entry. */
export interface EditorArguments extends ObjectStart {
  /** The transaction that waits on the device, to be continued. */
  waiting?: MVeltoOffline;
  /** Id under which the device keeps the transaction and its files; a new one by default. */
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
  void reopenEditor(new OpenTransaction(start));
}

/** Opens the editor of a transaction that was laid aside when its user had to sign in again. */
export async function reopenEditor(transaction: OpenTransaction): Promise<void> {
  const screen = new VeltoEditorContainer(transaction, VeltoGlobal.getInstance().currentScreen);
  screen.enter();
  const { isOutcomeUnknown } = transaction;
  const notice = isOutcomeUnknown
    ? 'It may have been done already: please look first. Everything you have entered is still here.'
    : 'You can go on: everything you have entered is still here.';
  if (await screen.show()) screen.showNotice(notice, !isOutcomeUnknown);
  else await offerToForget(transaction);
}

/**
 * Tells the user that an unfinished transaction cannot be opened. He may delete it: he may have lost the right to open
 * it, and would be told so after each sign-in.
 */
async function offerToForget(transaction: OpenTransaction): Promise<void> {
  const { title } = transaction.start.entry;
  const news = `"${title}" cannot be opened now. What you have entered stays on this device, and opens again after the next sign-in.`;
  const alertBox = VeltoAlertBox.getInstance();
  if (!(await isServerInReach())) return alertBox.showAlert(news, 'Not finished yet');
  if (!(await alertBox.showConfirm(news, 'Not finished yet', 'Delete', 'Keep'))) return;
  if (await alertBox.showConfirm('Do you want to delete this?')) forgetLaidAside(transaction);
}
