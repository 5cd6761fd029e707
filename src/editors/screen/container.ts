import {
  equalsIgnoreCase,
  exportToWindow,
  openScreen,
  removeShortcutHandler,
  screenRegistry,
  setShortcutHandler,
  VeltoGlobal,
  type AppScreen,
  type ShownObject,
} from '../../base/index.ts';
import { h, Panel, VeltoAlertBox, VeltoLoadingPanel, type Choice, type Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { findFormContent, taxForm } from '../../objects/index.ts';
import { isTablet, NavigationGrid, offerOptions, WallToWallPanel } from '../../widgets/index.ts';
import type { EditorScreen, FormPage } from '../faces/index.ts';
import { RunningPage, showSummary } from '../flow/index.ts';
import { FreeFormPage, showSuccessPage } from '../freeform/index.ts';
import { LineList } from '../lines/index.ts';
import { openSelection, SelectionList } from '../selection/index.ts';
import { findSource, getAllFormSummaryXsl, layAside, OpenTransaction, type EditorMode } from '../transaction/index.ts';
import { Buttons } from './buttons.ts';
import { ContentPage } from './content-page.ts';
import './editor.css';
import { FormHeader } from './form-header.ts';
import { FormHistory, isBatchRecord } from './form-history.ts';
import { findChoices } from './more.ts';
import { createPageFunctions } from './page-functions.ts';
import { loadScopeScript, removeScopeScript } from './scope-scripts.ts';
import { SubFormLinks } from './sub-form-links.ts';

/** Shows how long a step waits, and lets the user go on without it. */
function showPending(activity: string | null, moveOn: () => void): void {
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
  private readonly commands = new Buttons();
  /** Where lists were left, by form. */
  private readonly scrolled = new Map<number, number>();
  private readonly abortButton = this.createHeaderButton('Abort', 'cancelButtonIcon', () => void this.abort());
  private readonly pageFunctions = createPageFunctions(this);
  private readonly notice = h('p', { class: 'editor-notice', role: 'alert' });
  private readonly history: FormHistory | undefined;
  /** The record stays as it is, whatever the user may do with others. */
  isViewOnly = false;
  private isMoving = false;
  private isRunning = false;
  /** The transaction is saved, and what follows has taken the place of its pages. */
  private isFinished = false;
  /** Ends the listening to the transaction at hand. */
  private leaveTransaction = () => {};

  constructor(
    private current: OpenTransaction,
    parent: AppScreen | null,
  ) {
    super(current.start.entry.title, parent);
    const stop = VeltoGlobal.getInstance().events.on('signedIn', (signedIn) => {
      if (signedIn) this.dispose();
      else if (this.current.isChanged) layAside(this.current);
    });
    if (isBatchRecord(current.objName))
      this.history = new FormHistory(
        this,
        () => this.go(() => this.current.mainForms.previous(), false),
        () => this.abort(),
      );
    const warn = (event: Event) => this.current.isChanged && event.preventDefault();
    window.addEventListener('beforeunload', warn);
    this.onDispose(() => {
      stop();
      window.removeEventListener('beforeunload', warn);
      removeShortcutHandler('editor');
      removeScopeScript(this.current.objName);
      this.leaveTransaction();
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

  /** Starts the first call. A transaction that does not open leaves no empty screen, and what was typed is kept. */
  async show(): Promise<void> {
    const { objName, offline } = this.current;
    void loadScopeScript(objName, offline !== null);
    const isOpen = await this.current.open();
    if (this.disposed) return;
    if (isOpen) return this.follow(this.current);
    if (this.current.isChanged) layAside(this.current);
    this.close();
  }

  async begin(mode: EditorMode, key = ''): Promise<boolean> {
    const before = this.current;
    const transaction = new OpenTransaction({ entry: before.start.entry, mode, key });
    if (!(await transaction.open())) {
      transaction.end();
      return false;
    }
    this.leaveTransaction();
    before.end();
    this.follow(transaction);
    return true;
  }

  leave(): void {
    this.close();
  }

  private follow(transaction: OpenTransaction): void {
    this.current = transaction;
    this.isFinished = false;
    const stops = [
      transaction.events.on('page', () => this.draw()),
      transaction.events.on('pending', (activity) => showPending(activity, () => transaction.fields.moveOn())),
      transaction.events.on('running', (isRunning) => this.showRunning(isRunning)),
    ];
    this.leaveTransaction = () => stops.forEach((stop) => stop());
    if (!this.title) this.setTitle(transaction.details.object?.title ?? '');
    this.draw();
  }

  override enter(): void {
    super.enter();
    setShortcutHandler('editor', (event) => {
      if (VeltoGlobal.getInstance().currentScreen === this) this.commands.answer(event);
    });
    exportToWindow(this.pageFunctions);
  }

  // Pages

  private draw(): void {
    const { current: transaction, content, scrolled, page } = this;
    const { place } = transaction.way;
    if (page instanceof LineList || page instanceof SelectionList) scrolled.set(page.formNo, content.element.scrollTop);
    this.clear();
    const header = this.addToContent(new FormHeader(transaction));
    header.enableTip();
    const shown = (this.page = this.createPage());
    const links = new SubFormLinks(transaction, (formNo) => this.go(() => transaction.subForms.open(formNo)));
    if (this.hasRoomForList()) this.addBesideList(shown, links);
    else for (const part of place.domId ? [shown, links] : [shown]) this.addToContent(part);
    this.drawBars();
    this.history?.follow();
    content.element.scrollTop = place.domId ? 0 : (scrolled.get(place.formNo) ?? 0);
    // On a phone the keyboard waits until it is asked for.
    if (equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'BROWSER')) shown.focusFirst();
    else header.heading.focus({ preventScroll: true });
  }

  /** On a wide screen a row's page stands beside the list that it was opened from. */
  private hasRoomForList(): boolean {
    const { details, way } = this.current;
    const { domId, formNo } = way.place;
    return domId > 0 && details.getTabType(formNo) !== 'F' && this.content.element.clientWidth >= 800;
  }

  private addBesideList(...parts: Widget[]): void {
    const { rows } = this.current;
    const panel = this.addToContent(new Panel(h('div', { class: 'editor-beside' })));
    panel.add(new LineList(this.current, (domId) => this.go(() => rows.goTo(domId))));
    const column = panel.add(new Panel(h('div')));
    for (const part of parts) column.add(part);
  }

  private createPage(): FormPage {
    const { current: transaction } = this;
    const { formNo, domId } = transaction.way.place;
    const content = findFormContent(transaction.objName, formNo, transaction.details.getForm(formNo)?.title);
    if (content) return new ContentPage(content);
    if (domId) return new FreeFormPage(transaction, formNo, domId);
    return transaction.selection.isOpen ? new SelectionList(transaction) : new LineList(transaction);
  }

  /** The buttons of the place at hand, each in its slot of the bar: 1 right, 2 left, 3 in the middle. */
  private drawBars(): void {
    const { current: transaction } = this;
    const { details, isReadOnly, way } = transaction;
    const { isAtMainForm, place } = way;
    const isOwnRow = !isAtMainForm && place.domId > 0 && !isReadOnly;
    const isOwnList = this.page instanceof LineList && !isReadOnly;
    const isSelecting = !isAtMainForm && transaction.selection.isOpen;
    const choices: Choice[] = isSelecting ? [] : findChoices(this);
    // Which taxes there are the server knows.
    const isTax = place.formNo === taxForm;
    const mayChoose = findSource(details, place.formNo) !== undefined;
    const mayEdit = isAtMainForm && isReadOnly && !this.isViewOnly && details.may('E');
    this.commands.clear();
    const header = this.commands.create([
      [2, 'Cancel', isOwnRow, () => this.cancelRow()],
      [2, 'Cancel', isSelecting, () => this.cancelSelection()],
      [2, 'Back', !isAtMainForm && !isOwnRow && !isSelecting, () => transaction.way.leave()],
      [1, 'Done', isOwnRow, () => this.go(() => transaction.rows.save())],
      [1, 'Done', isSelecting, () => this.go(() => transaction.selection.done())],
      [1, 'Edit', mayEdit, () => this.go(() => this.begin('E', transaction.key))],
    ]);
    this.setHeaderWidget(header.get(2) ?? (isReadOnly ? this.backButton : this.abortButton), 2);
    this.setHeader(header.get(1) ?? h('span'));

    const hasPrevious = isAtMainForm && details.getPreviousForm(place.formNo) !== null;
    const hasNext = isAtMainForm && details.getNextForm(place.formNo) !== null;
    const select = () => openSelection(transaction);
    const drawFooter = (maySelect: boolean, more: readonly Choice[]) => {
      const steps = more.map((choice) => ({ ...choice, run: () => this.go(async () => choice.run(), false) }));
      const footer = this.commands.create([
        [2, 'Previous', hasPrevious, () => this.go(() => transaction.mainForms.previous(), false)],
        [2, 'Delete', isOwnRow && !isTax, () => this.deleteRow()],
        [3, 'Add', isOwnList && !isTax, () => this.go(() => transaction.rows.add())],
        [3, 'Select', maySelect, () => this.go(select)],
        [3, 'More', steps.length > 0, (button) => offerOptions(button, steps)],
        [1, 'Next', hasNext, () => this.go(() => transaction.mainForms.next())],
        [
          1,
          'Finish',
          isAtMainForm && !isReadOnly && transaction.mainForms.canFinish,
          () => this.go(() => this.finish()),
        ],
      ]);
      const bar = new NavigationGrid(3);
      for (const [slot, buttons] of footer) bar.setWidget(buttons, slot);
      this.setFooter(footer.size ? bar : null);
      // Five buttons are too many for one row of a small phone.
      if (maySelect && more.length && bar.isWrapped) drawFooter(false, [{ title: 'Select', run: select }, ...more]);
    };
    drawFooter(isOwnList && mayChoose, choices);
    this.commands.settle(this.abortButton, this.backButton);
  }

  // What the buttons do

  /** Runs one step of the user's, when the page can be left and nothing else is under way. */
  private async go(step: () => Promise<unknown>, wantsCheck = true): Promise<void> {
    if (this.isMoving) return;
    this.isMoving = true;
    this.notice.remove();
    // What is still being typed counts.
    (document.activeElement as HTMLElement | null)?.blur();
    this.disableOtherButtons(this.abortButton);
    try {
      await this.current.fields.settle();
      if (!wantsCheck || this.current.isReadOnly || this.page?.check()) await step();
    } catch (error) {
      tellFailure(error);
    } finally {
      this.isMoving = false;
      // Without a network there may be another way on.
      if (!this.isFinished) this.drawBars();
      this.enableOtherButtons();
    }
  }

  private async finish(): Promise<void> {
    const { current: transaction } = this;
    const finished = await transaction.finish();
    if (this.disposed || !(await this.comeBack(finished !== null))) return;
    if (!finished)
      return this.tell(`${transaction.outcome}. Everything you have entered is still here, and you can finish again.`);
    this.isFinished = true;
    this.commands.clear();
    if (finished.tranId && transaction.details.object?.successMessage) return showSuccessPage(this, finished);
    showSummary(this, await getAllFormSummaryXsl(transaction.objName, finished));
  }

  // A process runs on the server for as long as it takes

  private showRunning(isRunning: boolean): void {
    this.isRunning = isRunning;
    if (!isRunning) return this.draw();
    this.clear();
    this.commands.clear();
    this.addToContent(new RunningPage(this.title, () => this.goOnWorking()));
    this.setHeaderWidget(this.backButton, 2);
    this.setFooter(null);
  }

  /** The screen waits out of sight, where its key keeps it alive. */
  private goOnWorking(): void {
    this.screenKey = `M_Process_${this.current.editorId}`;
    screenRegistry.put(this.screenKey, this);
    this.goBack();
    // Without a way back there is a home.
    if (this.element.isConnected) void openScreen('home').then((home) => home.enter());
  }

  /** Whoever is at something else by now decides whether he wants to see how it has ended. */
  private async comeBack(isDone: boolean): Promise<boolean> {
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

  /** Stands over the page until the next step. */
  tell(text: string, isGood = false): void {
    this.notice.textContent = text;
    this.notice.classList.toggle('good', isGood);
    this.content.element.prepend(this.notice);
  }

  private async cancelRow(): Promise<void> {
    const { current: transaction } = this;
    const question = 'Do you want to drop what you have changed here?';
    if (!transaction.rows.isCurrentChanged || (await VeltoAlertBox.getInstance().showConfirm(question)))
      await this.go(() => transaction.rows.cancel(), false);
  }

  private async cancelSelection(): Promise<void> {
    const { selection } = this.current;
    const question = 'Do you want to drop what you have changed here?';
    if (!selection.isTouched || (await VeltoAlertBox.getInstance().showConfirm(question)))
      await this.go(() => selection.cancel(), false);
  }

  private async deleteRow(): Promise<void> {
    const { current: transaction } = this;
    if (await VeltoAlertBox.getInstance().showConfirm('Do you want to delete this?'))
      await this.go(() => transaction.rows.remove(transaction.way.place.domId), false);
  }

  /** Nothing is lost where nothing was changed. */
  private async abort(): Promise<void> {
    // The suite's own spelling
    const question = 'Message : Are you sure? You will loose the changes you have made in this entry.';
    this.onAbortConfirmed(
      !this.current.isChanged || (await VeltoAlertBox.getInstance().showConfirm(question, 'Warning')),
    );
  }

  /** On a phone the way back from a record that is only viewed leads to the list of its object. */
  override onBack(): void {
    if (this.isRunning) return this.goOnWorking();
    const { objType, mode } = this.object;
    if (!isTablet() && objType === 'T' && mode === 'V') this.goToObjectList();
    else super.onBack();
  }
}
