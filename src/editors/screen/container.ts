import {
  busyStack,
  exportToWindow,
  openScreen,
  removeShortcutHandler,
  screenRegistry,
  setShortcutHandler,
  VeltoGlobal,
  type AppScreen,
  type ShownObject,
} from '../../base/index.ts';
import { h, Panel, VeltoAlertBox, type Choice, type Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { findFormContent, taxForm } from '../../objects/index.ts';
import {
  bringsKeyboard,
  confirmLoss,
  isTablet,
  NavigationGrid,
  offerOptions,
  WallToWallPanel,
} from '../../widgets/index.ts';
import type { EditorScreen, FormPage } from '../interfaces/index.ts';
import { RunningPage, showSummary } from '../flow/index.ts';
import { FreeFormPage, showSuccessPage } from '../freeform/index.ts';
import { LineList } from '../lines/index.ts';
import { openSelection, SelectionList } from '../selection/index.ts';
import {
  findLookupField,
  getAllFormSummaryXsl,
  layAside,
  OpenTransaction,
  type EditorMode,
} from '../transaction/index.ts';
import { Buttons, shortcutOf } from './buttons.ts';
import { ComponentForm } from './component-form.ts';
import { ContentPage } from './content-page.ts';
import './editor.css';
import { FormHeader } from './form-header.ts';
import { FormHistory, isBatchRecord } from './form-history.ts';
import { findChoices } from './choices.ts';
import { createPageFunctions, followPageScripts } from './page-functions.ts';
import { loadScopeScript, removeScopeScript } from './scope-scripts.ts';
import { SubFormLinks } from './sub-form-links.ts';
import { TypedAhead } from './typed-ahead.ts';

/** From this width on, in pixels, a row's page stands beside its list, and a list may be a table. */
const wideContent = 800;

/** Shows that a step waits for an activity. The user can go on without its result, unless it is a scan. */
const showPending = (activity: string, moveOn: () => void): (() => void) =>
  busyStack.begin(
    `Waiting for ${activity} activity to get complete`,
    activity === 'scan' ? undefined : { title: 'Move On', leave: moveOn },
  );

/** The screen of a transaction. It shows one page at a time with the buttons that lead on, and a summary at the end. */
export class VeltoEditorContainer extends WallToWallPanel implements EditorScreen {
  private page: FormPage | null = null;
  private readonly pageButtons = new Buttons();
  /** Scroll positions in which lists were left, in pixels, by form. */
  private readonly scrollPositions = new Map<number, number>();
  private readonly abortButton = this.createHeaderButton('Abort', 'cancelButtonIcon', () => void this.abort());
  private readonly pageFunctions = createPageFunctions(this);
  private readonly notice = h('p', { class: 'editor-notice', role: 'alert' });
  private readonly history: FormHistory | undefined;
  private readonly typedAhead: TypedAhead;
  /** Whether this screen never offers to edit the record, whatever rights the user has. */
  isViewOnly = false;
  opening: Promise<boolean> | null = null;
  private isStepRunning = false;
  private isProcessRunning = false;
  /** Whether the transaction is saved, and the summary or the success page has replaced its pages. */
  private isFinished = false;
  /** Removes the listeners from the transaction at hand. */
  private stopListening = () => {};
  private endPending = () => {};

  constructor(
    private current: OpenTransaction,
    parent: AppScreen | null,
  ) {
    super(current.start.entry.title, parent);
    const stop = VeltoGlobal.getInstance().events.on('sessionChanged', (signedIn) => {
      if (signedIn) this.dispose();
      else if (this.current.isChanged) layAside(this.current);
    });
    // In the wizard of a batch record, the browser's Back leads from form to form.
    if (isBatchRecord(current.objName))
      this.history = new FormHistory(
        this,
        () => this.runStep(() => this.current.mainForms.previous(), false),
        () => this.abort(),
      );
    this.typedAhead = new TypedAhead({
      isInFront: () => this.isInFront,
      isShortcut: (event) => shortcutOf(event) !== '',
      hasButton: (event) => this.current.isReadOnly || this.pageButtons.has(shortcutOf(event)),
      showDropped: () =>
        this.showNotice('This page is still open. What you have typed for the next one was not taken.'),
    });
    const warn = (event: Event) => this.current.isChanged && event.preventDefault();
    window.addEventListener('beforeunload', warn);
    this.onDispose(followPageScripts(this));
    this.onDispose(() => {
      stop();
      window.removeEventListener('beforeunload', warn);
      removeShortcutHandler('editor');
      this.typedAhead.dispose();
      removeScopeScript(this.current.objName);
      this.stopListening();
      this.history?.end();
      this.current.end();
    });
  }

  get transaction(): OpenTransaction {
    return this.current;
  }
  get object(): ShownObject {
    const { objName, start, editorId, mode } = this.current;
    return { objName, objType: start.entry.objType.toUpperCase(), editorId, mode };
  }
  get isUnsaved(): boolean {
    return this.current.isChanged;
  }

  /**
   * Opens the transaction. If that fails, the screen closes, and this resolves to false; a transaction with unsaved
   * changes is laid aside.
   */
  async show(): Promise<boolean> {
    const { objName, offline } = this.current;
    void loadScopeScript(objName, offline !== null);
    this.typedAhead.hold();
    this.opening = this.current.open();
    const isOpen = await this.opening;
    this.opening = null;
    if (this.disposed) return true;
    const { details, start } = this.current;
    if (isOpen && details.object?.component) {
      const isShown = VeltoGlobal.getInstance().currentScreen === this;
      this.typedAhead.release(false);
      this.dispose();
      if (isShown) new ComponentForm(start, details, this.parent, this.isViewOnly).enter();
      return true;
    }
    if (isOpen) {
      this.showTransaction(this.current);
      this.typedAhead.release(true);
      return true;
    }
    if (this.current.isChanged) layAside(this.current);
    this.close();
    return false;
  }

  async begin(mode: EditorMode, key = ''): Promise<boolean> {
    const before = this.current;
    const transaction = new OpenTransaction({ entry: before.start.entry, mode, key });
    if (!(await transaction.open())) {
      transaction.end();
      return false;
    }
    this.stopListening();
    before.end();
    this.showTransaction(transaction);
    return true;
  }

  leave(): void {
    this.close();
  }

  private showTransaction(transaction: OpenTransaction): void {
    this.current = transaction;
    this.isFinished = false;
    const stops = [
      transaction.events.on('page', () => this.draw()),
      transaction.events.on('pending', (activity) => {
        this.endPending();
        this.endPending = activity ? showPending(activity, () => transaction.fields.moveOn()) : () => {};
      }),
      transaction.events.on('running', (isRunning) => this.showRunning(isRunning)),
    ];
    this.stopListening = () => [...stops, this.endPending].forEach((stop) => stop());
    if (!this.title) this.setTitle(transaction.details.object?.title ?? '');
    this.draw();
  }

  /** Whether no other screen lies over this one. */
  private get isInFront(): boolean {
    return VeltoGlobal.getInstance().currentScreen === this;
  }

  override enter(): void {
    super.enter();
    setShortcutHandler('editor', (event) => {
      if (this.isInFront) this.pageButtons.pressByKeys(event);
    });
    exportToWindow(this.pageFunctions);
  }

  // Pages

  private draw(): void {
    const { transaction, content, scrollPositions, page } = this;
    const { formNo, domId } = transaction.pages.current;
    if (page instanceof LineList || page instanceof SelectionList)
      scrollPositions.set(page.formNo, content.element.scrollTop);
    const focusedLine = page instanceof LineList ? page.focusedLine : -1;
    this.clear();
    const header = this.addToContent(new FormHeader(transaction));
    header.enableTip();
    const newPage = (this.page = this.createPage());
    const links = new SubFormLinks(transaction, (formNo) => this.runStep(() => transaction.subForms.open(formNo)));
    if (this.hasRoomForList()) this.addBesideList(newPage, links);
    else for (const part of domId ? [newPage, links] : [newPage]) this.addToContent(part);
    this.drawBars();
    this.history?.follow();
    content.element.scrollTop = domId ? 0 : (scrollPositions.get(formNo) ?? 0);
    if (newPage instanceof LineList && focusedLine >= 0) newPage.focusLine(focusedLine);
    else if (newPage instanceof LineList && newPage.takesScans) newPage.focusFirst();
    // On a phone, a text field with the focus would open the keyboard before the user asks for it.
    else if (bringsKeyboard()) header.heading.focus({ preventScroll: true });
    else if (newPage instanceof LineList && page instanceof FreeFormPage) newPage.focusRow(page.domId);
    else newPage.focusFirst();
  }

  /** Whether the screen is wide enough to show a row's page beside the list that it was opened from. */
  private hasRoomForList(): boolean {
    const { details, pages } = this.current;
    const { domId, formNo } = pages.current;
    // A form of the type "F" has a page of fields and no list.
    return domId > 0 && details.getTabType(formNo) !== 'F' && this.content.element.clientWidth >= wideContent;
  }

  /** Shows a row's page beside its list. The page comes first, so that Tab leads through its fields before the list. */
  private addBesideList(...parts: Widget[]): void {
    const { rows, pages } = this.current;
    const panel = this.addToContent(new Panel(h('div', { class: 'editor-beside' })));
    const column = panel.add(new Panel(h('div')));
    for (const part of parts) column.add(part);
    const list = panel.add(new LineList(this.current, { open: (domId) => this.runStep(() => rows.goTo(domId)) }));
    list.showRow(pages.current.domId);
  }

  private createPage(): FormPage {
    const { transaction } = this;
    const { formNo, domId } = transaction.pages.current;
    const content = findFormContent(transaction.objName, formNo, transaction.details.getForm(formNo)?.title);
    if (content) return new ContentPage(content);
    if (domId) return new FreeFormPage(transaction, formNo, domId);
    if (transaction.selection.isOpen) return new SelectionList(transaction);
    return new LineList(transaction, {
      isWide: this.content.element.clientWidth >= wideContent,
      afterScan: { next: () => this.pageButtons.press('Next'), save: () => this.pageButtons.press('Finish') },
    });
  }

  /** Draws the buttons of the page at hand, each in its slot of the bar: 1 right, 2 left, 3 in the middle. */
  private drawBars(): void {
    const { transaction } = this;
    const { details, isReadOnly, pages } = transaction;
    const { isAtMainForm } = pages;
    const { formNo, domId } = pages.current;
    const isEditedRow = !isAtMainForm && domId > 0 && !isReadOnly;
    const isEditedList = this.page instanceof LineList && !isReadOnly;
    const isSelecting = !isAtMainForm && transaction.selection.isOpen;
    const choices: Choice[] = isSelecting ? [] : findChoices(this);
    // The server decides which taxes there are, so the user can neither add nor delete them.
    const isTax = formNo === taxForm;
    const mayChoose = findLookupField(details, formNo) !== undefined;
    const mayEdit = isAtMainForm && isReadOnly && !this.isViewOnly && details.may('E');
    this.pageButtons.clear();
    const header = this.pageButtons.create([
      [2, 'Cancel', isEditedRow, () => this.cancelRow()],
      [2, 'Cancel', isSelecting, () => this.cancelSelection()],
      [2, 'Back', !isAtMainForm && !isEditedRow && !isSelecting, () => this.leaveList()],
      [1, 'Done', isEditedRow, () => this.runStep(() => transaction.rows.save())],
      [1, 'Done', isSelecting, () => this.runStep(() => transaction.selection.done())],
      [1, 'Edit', mayEdit, () => this.runStep(() => this.begin('E', transaction.key))],
    ]);
    this.setHeaderWidget(header.get(2) ?? (isReadOnly ? this.backButton : this.abortButton), 2);
    this.setHeader(header.get(1) ?? h('span'));

    const hasPrevious = isAtMainForm && details.getPreviousForm(formNo) !== null;
    const hasNext = isAtMainForm && details.getNextForm(formNo) !== null;
    const select = () => openSelection(transaction);
    const drawFooter = (maySelect: boolean, menuChoices: readonly Choice[]) => {
      const menuEntries = menuChoices.map((choice) => ({
        ...choice,
        run: () => this.runStep(async () => choice.run(), false),
      }));
      const footer = this.pageButtons.create([
        [2, 'Previous', hasPrevious, () => this.runStep(() => transaction.mainForms.previous(), false)],
        [2, 'Delete', isEditedRow && !isTax, () => this.deleteRow()],
        [3, 'Add', isEditedList && !isTax, () => this.runStep(() => (this.page as LineList).addLine())],
        [3, 'Select', maySelect, () => this.runStep(select)],
        [3, 'More', menuEntries.length > 0, (button) => offerOptions(button, menuEntries)],
        [1, 'Next', hasNext, () => this.runStep(() => transaction.mainForms.next())],
        [
          1,
          'Finish',
          isAtMainForm && !isReadOnly && transaction.mainForms.canFinish,
          () => this.runStep(() => this.finish()),
        ],
      ]);
      const bar = new NavigationGrid(3);
      for (const [slot, buttons] of footer) bar.setWidget(buttons, slot);
      this.setFooter(footer.size ? bar : null);
      // Five buttons are too many for one row of a small phone.
      if (maySelect && menuChoices.length && bar.isWrapped)
        drawFooter(false, [{ title: 'Select', run: select }, ...menuChoices]);
    };
    drawFooter(isEditedList && mayChoose, choices);
    this.pageButtons.ignoreEarlyTaps(this.abortButton, this.backButton);
  }

  // Actions of the buttons

  /** Runs a step of the user, unless another one is running or the page has missing or wrong values. */
  private async runStep(step: () => Promise<unknown>, needsCheck = true): Promise<void> {
    if (this.isStepRunning) return;
    this.isStepRunning = true;
    this.typedAhead.hold();
    this.notice.remove();
    const { page } = this;
    const focused = document.activeElement as HTMLElement | null;
    let result: unknown = false;
    // Leaving the field commits the text that is still being typed.
    focused?.blur();
    this.disableOtherButtons(this.abortButton);
    try {
      await this.current.fields.waitUntilIdle();
      if (!needsCheck || this.current.isReadOnly || page?.check()) result = await step();
    } catch (error) {
      tellFailure(error);
    } finally {
      this.isStepRunning = false;
      // The buttons may have changed: without a network, some records can end before their last form.
      if (!this.isFinished) this.drawBars();
      this.enableOtherButtons();
      this.focusAgain(page, focused);
      // A message has the focus until it closes.
      void VeltoAlertBox.getInstance()
        .whenAnswered()
        .then(() => this.focusAgain(page, focused));
      // The keys typed meanwhile are for the new page, or for the line that the step has added to this page's table.
      const isDone = result !== false;
      this.typedAhead.release(isDone && (this.page !== page || result === page), !isDone);
    }
  }

  /** Returns the focus to the element that had it before a step, if its page is still open, or to the scan box. */
  private focusAgain(page: FormPage | null, element: HTMLElement | null): void {
    if (this.page !== page || !this.element.isConnected || document.activeElement !== document.body) return;
    if (page instanceof LineList && page.takesScans) page.focusFirst();
    else if (element?.isConnected && !bringsKeyboard()) element.focus({ preventScroll: true });
  }

  /** Returns false if the transaction could not be saved. */
  private async finish(): Promise<boolean> {
    const { transaction } = this;
    const finished = await transaction.finish();
    if (this.disposed || !(await this.returnToScreen(finished !== null))) return true;
    if (!finished) {
      this.showNotice(`${transaction.outcome}. Everything you have entered is still here, and you can finish again.`);
      return false;
    }
    this.isFinished = true;
    this.pageButtons.clear();
    if (finished.tranId && transaction.details.object?.successMessage) showSuccessPage(this, finished);
    else showSummary(this, await getAllFormSummaryXsl(transaction.objName, finished));
    return true;
  }

  // Running processes

  private showRunning(isRunning: boolean): void {
    this.isProcessRunning = isRunning;
    if (!isRunning) return this.draw();
    this.clear();
    this.pageButtons.clear();
    this.addToContent(new RunningPage(this.title, () => this.leaveRunning()));
    this.setHeaderWidget(this.backButton, 2);
    this.setFooter(null);
  }

  /** Leaves the screen while the process runs. The registry keeps the screen under its key. */
  private leaveRunning(): void {
    this.screenKey = `M_Process_${this.current.editorId}`;
    screenRegistry.put(this.screenKey, this);
    this.goBack();
    // If there is no screen to go back to, the home screen opens.
    if (this.element.isConnected) void openScreen('home').then((home) => home.enter());
  }

  /**
   * Asks a user who has left the screen whether to show it again, now that the process has ended. False when he
   * declines.
   */
  private async returnToScreen(isDone: boolean): Promise<boolean> {
    if (!this.screenKey || this.element.isConnected) return true;
    const outcome = this.current.isOutcomeUnknown ? 'may have been carried out.' : 'could not be carried out.';
    const news = `${this.title} ${isDone ? 'has ended.' : outcome}`;
    if (!(await VeltoAlertBox.getInstance().showConfirm(news, '', 'Show', isDone ? 'Close' : 'Discard'))) {
      this.dispose();
      return false;
    }
    this.enter();
    return true;
  }

  /** Shows a notice over the page until the next step. */
  showNotice(text: string, isGood = false): void {
    this.notice.textContent = text;
    this.notice.classList.toggle('good', isGood);
    this.content.element.prepend(this.notice);
  }

  private leaveList(): unknown {
    const { pages, rows } = this.current;
    return rows.unsent.length ? this.runStep(() => rows.leaveList()) : pages.close();
  }

  private async cancelRow(): Promise<void> {
    const { transaction } = this;
    const question = 'Do you want to discard what you have changed here?';
    if (!transaction.rows.isCurrentChanged || (await VeltoAlertBox.getInstance().showConfirm(question)))
      await this.runStep(() => transaction.rows.cancel(), false);
  }

  private async cancelSelection(): Promise<void> {
    const { selection } = this.current;
    const question = 'Do you want to discard what you have changed here?';
    if (!selection.isTouched || (await VeltoAlertBox.getInstance().showConfirm(question)))
      await this.runStep(() => selection.cancel(), false);
  }

  private async deleteRow(): Promise<void> {
    const { transaction } = this;
    if (await VeltoAlertBox.getInstance().showConfirm('Do you want to delete this?'))
      await this.runStep(() => transaction.rows.remove(transaction.pages.current.domId), false);
  }

  /** Closes the transaction. The user must confirm this if he has changed something. */
  private async abort(): Promise<void> {
    if (await confirmLoss(this.current.isChanged)) this.close();
  }

  /** Leads to the list of the object at hand, past what was opened from it. */
  private goToObjectList(): void {
    const list = this.screensBefore.findLast((screen) => screen.isHomePage);
    if (list) list.enter();
    else this.goBack();
  }

  /** On a phone, Back leads from a transaction (type "T") that is only viewed to the list of its object. */
  override onBack(): void {
    if (this.isProcessRunning) return this.leaveRunning();
    const { objType, mode } = this.object;
    if (!isTablet() && objType === 'T' && mode === 'V') this.goToObjectList();
    else super.onBack();
  }
}
