/*
 * Shows one `EditorSession` as a full screen and turns the user's clicks and keys into steps of
 * that session. `openEditor` and `goOnWith` build the screen, `show` opens the session, and
 * `follow` subscribes to its events. With each "page" event, `draw` builds page and bars anew from
 * the session's `place`, so the screen keeps little state of its own. Steps run one at a time
 * through `go`. `begin` can exchange the session under a living screen, so handlers that last as
 * long as the screen have to read `this.current` when they run.
 */
import {
  equalsIgnoreCase,
  exportToWindow,
  removeShortcutHandler,
  setShortcutHandler,
  VeltoConstants,
  VeltoGlobal,
  type AppScreen,
} from '../../base/index.ts';
import type { ActionInfoBean, MenuEntry } from '../../contract/index.ts';
import { h, PopupOptions, VeltoAlertBox, VeltoLoadingPanel } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import type { MVeltoOffline } from '../../offline/index.ts';
import { NavigationGrid, WallToWallPanel } from '../../widgets/index.ts';
import { showSummary } from '../flow/index.ts';
import { createFormPage, showSuccessPage } from '../freeform/index.ts';
import { LineList } from '../lines/index.ts';
import './editor.css';
import { FormHeader } from './form-header.ts';
import { layAside } from './laid-aside.ts';
import { createPageFunctions } from './page-functions.ts';
import { takeTheFloor } from './requests.ts';
import { loadScopeScript, removeScopeScript } from './scope-scripts.ts';
import { chooseRows, ContainerServiceHandler } from './service-handlers.ts';
import { EditorSession, type EditorMode, type EditorScreen, type FormPage } from './session.ts';
import { SubFormLinks } from './sub-form-links.ts';
import { getAllFormSummaryXsl } from './summary.ts';

/** Style and keys of the buttons in header and footer. */
const buttons = {
  Previous: ['prevButtonIcon icon-back', 'Alt+PageUp'],
  Next: ['nextButtonIcon icon-next', 'Alt+PageDown'],
  Finish: ['finishButtonIcon icon-finish', 'Control+Enter'],
  Done: ['doneButtonIcon icon-tick', 'Control+Enter'],
  Cancel: ['cancelButtonIcon icon-cancel', 'Alt+Backspace'],
  Back: ['backButton icon-back', 'Alt+Backspace'],
  Add: ['addIcon icon-add', 'Alt+Insert'],
  Delete: ['deleteIcon icon-delete', 'Alt+Delete'],
  Edit: ['editButtonIcon', 'Alt+Enter'],
  More: ['plusButton', 'Alt+ContextMenu'],
} as const;
/**
 * `run` receives the button itself, which "More" needs as the anchor of its menu.
 */
type PlacedButton = [slot: number, name: keyof typeof buttons, isWanted: boolean, run: (button: Element) => unknown];

/** Shows how long a step waits, and lets the user go on without it. */
function showPending(activity: string | null, moveOn: () => void): void {
  // The panel is shared, so the extras of the last wait go first; otherwise a "Move On" button
  // would be added with every event. Null means that the wait is over.
  const panel = VeltoLoadingPanel.getInstance('M');
  panel.clearExtras();
  panel.showLoading(activity !== null);
  if (activity === null) return;
  panel.setMessage(`Waiting for ${activity} activity to get complete`);
  panel.addExtra(h('button', { type: 'button', class: 'loadingOpt', onclick: moveOn }, 'Move On'));
}

/** The screen of a transaction: one page at a time, the way to the others, and the summary at the end. */
export class VeltoEditorContainer extends WallToWallPanel implements EditorScreen {
  private page: FormPage | null = null;
  /**
   * Clicks by key combination, spelled as `onKey` puts it together, "Alt+Insert" for instance.
   */
  private readonly commands = new Map<string, () => void>();
  /** Where lists were left, by form. */
  private readonly scrolled = new Map<number, number>();
  private readonly abortButton = this.createHeaderButton('Abort', 'cancelButtonIcon');
  private readonly pageFunctions = createPageFunctions(this);
  private readonly notice = h('p', { class: 'editor-notice', role: 'alert' });
  /**
   * True while `go` runs a step. A further step is dropped, not queued.
   */
  private isMoving = false;
  /** Ends the listening to the session at hand. */
  private leaveSession = () => {};

  constructor(
    private current: EditorSession,
    parent: AppScreen | null,
  ) {
    super(current.start.entry.title, parent);
    // Signing out lays changed work aside while the session still holds it. Signing in again
    // disposes of this screen, because work laid aside is reopened in a new one.
    const stop = VeltoGlobal.getInstance().events.on('signedIn', (signedIn) => {
      if (signedIn) this.dispose();
      else if (this.current.isChanged) layAside(this.current);
    });
    // Preventing the default makes the browser ask before it leaves the page. It happens only
    // while there are changes to lose.
    const warn = (event: Event) => this.current.isChanged && event.preventDefault();
    window.addEventListener('beforeunload', warn);
    // Looks up `this.current` at the end, so that after `begin` the session in use is ended, not
    // the one the screen started with.
    this.onDispose(() => {
      stop();
      window.removeEventListener('beforeunload', warn);
      removeShortcutHandler('editor');
      removeScopeScript(this.current.objName);
      this.leaveSession();
      this.current.end();
    });
  }

  get session(): EditorSession {
    return this.current;
  }

  /** Starts the first call. A transaction that does not open leaves no empty screen, and what was typed is kept. */
  async show(): Promise<void> {
    const { objName, offline } = this.current;
    // Not awaited: the opening does not depend on the script's arrival.
    void loadScopeScript(objName, offline !== null);
    const isOpen = await this.current.open();
    // The screen may have been closed during the call. Its session has then been ended already,
    // and nothing may be drawn.
    if (this.disposed) return;
    if (isOpen) return this.follow(this.current);
    if (this.current.isChanged) layAside(this.current);
    this.close();
  }

  /**
   * Opens a second session beside the present one and changes over only when that has succeeded.
   * If the server refuses, as for a confirmed order, the old session takes the floor again and the
   * page stays as it was. The answer tells whether the change took place.
   */
  async begin(mode: EditorMode, key = ''): Promise<boolean> {
    const before = this.current;
    const session = new EditorSession({ entry: before.start.entry, mode, key });
    if (!(await session.open())) {
      session.end();
      takeTheFloor(before);
      return false;
    }
    // The listening stops before the old session ends, so that nothing it still emits is drawn
    // here.
    this.leaveSession();
    before.end();
    this.follow(session);
    return true;
  }

  leave(): void {
    this.close();
  }

  private follow(session: EditorSession): void {
    this.current = session;
    const stops = [
      session.events.on('page', () => this.draw()),
      session.events.on('pending', (activity) => showPending(activity, () => session.moveOn())),
    ];
    this.leaveSession = () => stops.forEach((stop) => stop());
    // A menu entry may come without a title; the object's own is known only once the session is
    // open.
    if (!this.title) this.setTitle(session.details.object?.title ?? '');
    this.tellWhatIsOpen();
    this.draw();
  }

  /**
   * Runs whenever the screen comes to the front. Shortcuts and window functions exist once per
   * page, so the editor entered last has to claim them for itself.
   */
  override enter(): void {
    super.enter();
    this.tellWhatIsOpen();
    setShortcutHandler('editor', (event) => this.onKey(event));
    exportToWindow(this.pageFunctions);
  }

  /**
   * These constants are global as well. They have to be set again after every change of session or
   * screen, or they would describe another transaction.
   */
  private tellWhatIsOpen(): void {
    takeTheFloor(this.current);
    VeltoConstants.currentObjType = this.current.start.entry.objType.toUpperCase();
    VeltoConstants.transactionMode = this.current.mode;
  }

  private onKey(event: KeyboardEvent): void {
    // Alt with PageDown becomes "Alt+PageDown" and finds Next. Control always stands before Alt,
    // and Shift is not looked at.
    const keys = `${event.ctrlKey ? 'Control+' : ''}${event.altKey ? 'Alt+' : ''}${event.key}`;
    const run = this.commands.get(keys);
    // Below another screen or an open dialog the key is left to the browser, as its default is
    // prevented only further down.
    if (!run || VeltoGlobal.getInstance().currentScreen !== this || document.querySelector('dialog[open]')) return;
    event.preventDefault();
    run();
  }

  // Pages

  private draw(): void {
    const { current: session, content, scrolled, page } = this;
    const { place } = session;
    // Has to be read before `clear` empties the content. `page` is still the one being left here.
    if (page instanceof LineList) scrolled.set(page.formNo, content.element.scrollTop);
    this.clear();
    this.commands.clear();
    const header = this.addToContent(new FormHeader(session));
    header.enableTip();
    // A `domId` of 0 stands for the list of a form's rows, any other for one row of it.
    this.page = this.addToContent(
      place.domId ? createFormPage(session, place.formNo, place.domId) : new LineList(session),
    );
    if (place.domId)
      this.addToContent(new SubFormLinks(session, (formNo) => this.go(() => session.openSubForm(formNo))));
    this.drawBars();
    // Set last, when the content has its full height again. A list left at 340 opens its row at 0
    // and is back at 340 on return.
    content.element.scrollTop = place.domId ? 0 : (scrolled.get(place.formNo) ?? 0);
    // On a phone the keyboard waits until it is asked for.
    if (equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'BROWSER')) this.page.focusFirst();
    else header.heading.focus({ preventScroll: true });
  }

  /** The buttons of the place at hand, each in its slot of the bar: 1 right, 2 left, 3 in the middle. */
  private drawBars(): void {
    const { current: session } = this;
    const { details, isAtMainForm, isReadOnly, place } = session;
    // "Own" means below the main form and open to changes: a row has Cancel, Done and Delete, a
    // list has Add. The main form has neither, and is left by Finish or Abort.
    const isOwnRow = !isAtMainForm && place.domId > 0 && !isReadOnly;
    const isOwnList = !place.domId && !isReadOnly;
    const actions = isReadOnly || isOwnRow ? [] : details.getActions(place.formNo).filter(({ metName }) => metName);
    const mayEdit = isAtMainForm && isReadOnly && details.may('E');
    const header = this.drawButtons([
      [2, 'Cancel', isOwnRow, () => this.cancelRow()],
      [2, 'Back', !isAtMainForm && !isOwnRow, () => session.leave()],
      [1, 'Done', isOwnRow, () => this.go(() => session.saveRow())],
      [1, 'Edit', mayEdit, () => this.go(() => this.begin('E', session.key))],
    ]);
    // Slot 2 is empty only at the main form. There the frame's own button fills it: back when
    // viewing, Abort when editing.
    this.setHeaderWidget(header.get(2) ?? (isReadOnly ? this.backButton : this.abortButton), 2);
    // The empty span displaces the button of the page before.
    this.setHeader(header.get(1) ?? h('span'));

    const hasPrevious = isAtMainForm && details.getPreviousForm(place.formNo) !== null;
    const hasNext = isAtMainForm && details.getNextForm(place.formNo) !== null;
    const footer = this.drawButtons([
      [2, 'Previous', hasPrevious, () => this.go(() => session.previous(), false)],
      [2, 'Delete', isOwnRow, () => this.deleteRow()],
      [3, 'Add', isOwnList, () => this.go(() => session.addRow())],
      [3, 'More', actions.length > 0, (button) => this.offer(actions, button)],
      [1, 'Next', hasNext, () => this.go(() => session.next())],
      [1, 'Finish', isAtMainForm && !isReadOnly && session.canFinish, () => this.go(() => this.finish())],
    ]);
    const bar = new NavigationGrid(3);
    for (const [slot, buttons] of footer) bar.setWidget(buttons, slot);
    this.setFooter(footer.size ? bar : null);
  }

  /**
   * The map has only slots that received a button. Callers rely on this: a missing slot makes the
   * header fall back, and an empty map removes the footer.
   */
  private drawButtons(wanted: PlacedButton[]): Map<number, HTMLElement> {
    const slots = new Map<number, HTMLElement>();
    for (const [slot, name, isWanted, run] of wanted) {
      if (!isWanted) continue;
      const [style, keys] = buttons[name];
      // The glyph beside it would be read out as a letter.
      const button = h(
        'button',
        { type: 'button', class: style, 'aria-label': name, onclick: () => run(button) },
        name,
      );
      // Keys go through the button's click, so a disabled button ignores them too. Cancel and Back
      // share their keys, as do Finish and Done, but the conditions in `drawBars` exclude each
      // other within both pairs.
      this.commands.set(keys, () => button.click());
      if (!slots.has(slot)) slots.set(slot, h('div'));
      slots.get(slot)!.append(button);
    }
    return slots;
  }

  // What the buttons do

  /** Runs one step of the user's, when the page can be left and nothing else is under way. */
  private async go(step: () => Promise<unknown>, wantsCheck = true): Promise<void> {
    // A step must not call `go` itself: the inner call would return here without doing anything.
    // `finish` and `begin` therefore work directly on the session.
    if (this.isMoving) return;
    this.isMoving = true;
    this.notice.remove();
    // What is still being typed counts.
    (document.activeElement as HTMLElement | null)?.blur();
    this.disableOtherButtons();
    try {
      // Comes after the blur, so that work set off by leaving the field is waited for as well.
      await this.current.settled();
      // A viewed page has nothing to check. When the check fails the step is left out, and the
      // user stays on the page.
      if (!wantsCheck || this.current.isReadOnly || this.page?.check()) await step();
    } catch (error) {
      // Failures end here, which is why callers can drop the promise.
      tellFailure(error);
    } finally {
      // Also reached after a failed check or an error, so the buttons do not stay locked.
      this.isMoving = false;
      // Without a network there may be another way on.
      this.drawBars();
      this.enableOtherButtons();
    }
  }

  /**
   * Three outcomes: the success page when there is an id and the object has a message for it, the
   * summary for any other result, and a notice when there is none. In the last case the session
   * stays open for another try.
   */
  private async finish(): Promise<void> {
    const finished = await this.current.finish();
    if (finished?.tranId && this.current.details.object?.successMessage) return showSuccessPage(this, finished);
    if (finished) return showSummary(this, await getAllFormSummaryXsl(this.current.objName, finished));
    this.tell('Not sent. Everything you have entered is still here, and you can finish again.');
  }

  /** Stands over the page until the next step. */
  tell(text: string, isGood = false): void {
    // There is a single notice element, so a new text replaces the one before.
    this.notice.textContent = text;
    this.notice.classList.toggle('good', isGood);
    this.content.element.prepend(this.notice);
  }

  private async cancelRow(): Promise<void> {
    const { current: session } = this;
    const question = 'Do you want to drop what you have changed here?';
    // Asked outside `go`, which would otherwise count as busy until the answer. The check is
    // skipped, since faulty entries are just what may be dropped.
    if (!session.isRowChanged || (await VeltoAlertBox.getInstance().showConfirm(question)))
      await this.go(() => session.cancelRow(), false);
  }

  private async deleteRow(): Promise<void> {
    const { current: session } = this;
    if (await VeltoAlertBox.getInstance().showConfirm('Do you want to delete this?'))
      await this.go(() => session.removeRow(session.place.domId), false);
  }

  /** Actions of the form that the server runs. */
  private offer(actions: ActionInfoBean[], anchor: Element): void {
    // The menu hands back a title only. Of two actions with the same title, the first would run.
    const options = new PopupOptions((title) => {
      options.hide();
      const action = actions.find((other) => other.title === title);
      if (action) void this.go(() => this.run(action));
    });
    options.options = actions.map(({ title }) => title);
    options.updateCont();
    options.showAt(anchor);
  }

  /**
   * Fetches the rows on offer first and sends the chosen ones second. Choosing none ends it
   * without the second call.
   */
  private async run(action: ActionInfoBean): Promise<void> {
    const handler = new ContainerServiceHandler(this.current, action);
    const offered = await handler.getServiceHandlerData();
    if (!offered.length) return VeltoAlertBox.getInstance().showAlert('There is nothing to choose from.');
    const chosen = await chooseRows(action.title, offered, this.current.details);
    if (chosen.length) await handler.setData(chosen);
  }

  // The frame's own buttons

  /** Nothing is lost where nothing was changed. */
  override onHeaderButtonClick(part: Parameters<WallToWallPanel['onHeaderButtonClick']>[0]): void {
    // An unchanged transaction takes the path of a confirmed Abort, without the question.
    if (part !== this.abortButton) super.onHeaderButtonClick(part);
    else if (this.current.isChanged) this.confirmAbort();
    else this.onAbortConfirmed(true);
  }
}

/** What a screen is opened with beside its menu entry. */
export interface EditorArguments {
  mode?: EditorMode;
  /** The record's key, each value followed by ":". */
  keyValues?: string;
  /**
   * Passed on unread to the start of the session, as are `editorId` and `presets`.
   */
  kept?: MVeltoOffline;
  editorId?: string;
  presets?: Record<string, string>;
  /** What is wrong with it so far. */
  notice?: string;
}

/** Opens a new transaction, or the record that has the key: to be viewed, unless the entry's mode says otherwise. */
export function openEditor(
  entry: MenuEntry,
  { mode, keyValues = '', notice = '', ...rest }: EditorArguments = {},
): AppScreen {
  // Drops the last colon only: "SO-1001:" becomes "SO-1001", and "A:1:" becomes "A:1".
  const key = keyValues.replace(/:$/, '');
  const wanted = equalsIgnoreCase(entry.editMode, 'E') ? 'E' : 'V';
  // A mode given by the caller wins. Otherwise a key leads to "E" or "V" by the entry, and no key
  // to a new transaction, "A".
  const start = { entry, mode: mode ?? (key ? wanted : 'A'), key, ...rest };
  const screen = new VeltoEditorContainer(new EditorSession(start), VeltoGlobal.getInstance().currentScreen);
  // The caller gets the screen while it is still opening. The notice waits for `show`, because
  // drawing the page clears the content.
  void screen.show().then(() => notice && screen.tell(notice));
  return screen;
}

/** Opens a transaction again that was not finished when its user had to sign in again. */
export function goOnWith(session: EditorSession): void {
  const screen = new VeltoEditorContainer(session, VeltoGlobal.getInstance().currentScreen);
  // Enters the screen itself, whereas `openEditor` leaves that to its caller.
  screen.enter();
  void screen.show().then(() => screen.tell('You can go on: everything you have entered is still here.', true));
}
