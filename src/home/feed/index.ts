import { mdiClose, mdiPlus } from '@mdi/js';
import { getRandomNumber, messageOf, whileBusy, writeLog, type AppScreen, type ShownObject } from '../../base/index.ts';
import type { ActionInfoBean, MenuEntry } from '../../contract/index.ts';
import { h, icon, loadPurifier, VeltoAlertBox, Widget, wordsOf, type Purify } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import {
  findActions,
  getActionKind,
  loadFeedParts,
  objectNews,
  recordActionsOf,
  type FeedHost,
  type FeedPart,
  type FeedQuery,
  type FeedRow,
  type ObjDetails,
  type ObjectStart,
} from '../../objects/index.ts';
import { offlineNews, type WaitingTransaction } from '../../offline/index.ts';
import { compileRowTitle, WallToWallPanel, unreachedReason } from '../../widgets/index.ts';
import { openEditor } from '../object/index.ts';
import { openWaiting } from '../sync/waiting-row.ts';
import { keyOf, type FeedQuestion } from './feed-answer.ts';
import { FeedList } from './feed-list.ts';
import { compileRow } from './feed-row.ts';
import { FeedSearch } from './feed-search.ts';
import './feed.css';
import { mainForm, VeltoHomePage } from './home-page.ts';

const noData = 'No data to display';
/** Milliseconds after the last sent transaction until the list is reloaded. A sync sends many, one after the other. */
const syncPause = 600;

/** A message about the list. */
interface Note {
  text: string;
  detail?: string;
  /** Button beside the text. */
  action?: [name: string, run: () => unknown];
}

/** Returns the message to show above the rows, or in their place. The text is empty if there is none. */
function describeState(page: VeltoHomePage): Note {
  const tryAgain: Note['action'] = ['Try again', () => page.refresh()];
  const { foundRows, isLoading, isOffline, failure, needsSearch, needsInput, question } = page;
  const isEmpty = foundRows.length === 0;
  const nothingFound = question.search ? `Nothing found for “${question.search}”` : '';
  if (failure !== null) return { text: 'This list could not be loaded.', detail: failure, action: tryAgain };
  if (isOffline) {
    const emptyText = nothingFound ? `${nothingFound} on this device.` : 'This list is not on the device yet.';
    return {
      text: `${unreachedReason()} ${isEmpty ? emptyText : 'The list is as you last saw it.'}`,
      action: tryAgain,
    };
  }
  if (!isEmpty && page.isPartlySorted)
    return { text: 'Only the loaded records are sorted.', action: ['Load more', () => page.appendFeedsonReresh()] };
  if (!isEmpty) return { text: '' };
  if (isLoading) return { text: 'Requesting for data...' };
  if (needsInput) return { text: 'Please say first what the list is about.', action: ['Scope', page.askForArgument] };
  return { text: needsSearch ? 'Search for what you need.' : nothingFound || noData };
}

/** The feed page: the list of an object's records, which the user searches, sorts, selects and opens. */
export class VeltoHomePageContainer extends WallToWallPanel implements FeedHost {
  readonly object: ShownObject;
  private readonly page: VeltoHomePage;
  private readonly search: FeedSearch;
  private readonly refreshButton = h('button', { type: 'button', class: 'refreshIcon', 'aria-label': 'Refresh' });
  private readonly addButton = h('button', { type: 'button', class: 'addOverIconContainer', 'aria-label': 'Add' });
  /** The message about the rows. `listEnd` is the one below the last row. */
  private readonly notice = h('div', { role: 'status' });
  private readonly listEnd = h('div', { role: 'status' });
  readonly list: FeedList;
  /** The panel that a part or an action shows beside the list. */
  private panel: Widget | null = null;
  private readonly createFeedParts = loadFeedParts((error) =>
    writeLog(`A part of the feed is missing: ${messageOf(error)}`),
  );
  /** Parts that other features add to the page: filters and links, for instance. */
  private parts: FeedPart[] = [];
  /** Draws a row; null until the object's details are loaded. */
  private drawRow: ((row: FeedRow) => HTMLElement) | null = null;
  /** The question whose rows the list shows. An answer to another question begins at the top. */
  private drawnQuestion: FeedQuestion | null = null;
  private isSelecting = false;
  /** The list must be reloaded when it is shown again. */
  private isStale = false;
  /** Selected rows that are still to be opened, each when the user comes back from the one before. */
  private rowsToOpen: readonly FeedRow[] = [];
  private openMode: 'V' | 'E' = 'V';

  constructor(
    private readonly entry: MenuEntry,
    /** Values by column, with which the list was opened. It searches for them, and new records begin with them. */
    private readonly presets: Record<string, string>,
    /** The query that the list was opened with. It applies until the user chooses another one. */
    public firstQuery?: FeedQuery,
  ) {
    super(entry.title, null, true);
    const { objName } = entry;
    this.object = { objName, objType: 'T' };
    this.page = new VeltoHomePage(objName);
    this.page.isOpenedBySearch = firstQuery !== undefined;
    this.search = new FeedSearch(this.page);
    this.addSubHeader(this.search);
    this.refreshButton.addEventListener('click', () => void this.page.refresh());
    this.setHeader(this.refreshButton);
    this.addButton.addEventListener('click', () => void this.addRecord(presets));
    this.onDispose(() => this.removeParts());
    this.addButton.append(icon(mdiPlus));
    for (const part of [this.notice, this.addButton]) this.add(new Widget(part));
    this.element.classList.add('feed-frame');
    this.content.element.classList.add('feed-contents');
    this.list = this.addToContent(new FeedList(entry.title, this.content.element, (row) => this.drawRow!(row)));
    this.list.events.on('open', (row) => void this.tapRow(row));
    this.list.events.on('selection', (rows) => this.showSelection(rows));
    this.addToContent(this.listEnd);
    this.listen(this.content.element, 'scroll', () => this.loadAhead(), { passive: true });
    this.listen(window, 'online', () => (this.page.isOffline || this.page.failure !== null) && this.reload());

    const isOurs = (news: { objName: string }) => news.objName === objName;
    this.onDispose(this.page.events.on('change', () => this.draw()));
    this.onDispose(objectNews.on('saved', (saved) => isOurs(saved) && this.reload(saved)));
    let timer = 0;
    this.onDispose(() => clearTimeout(timer));
    const reloadLater = () => {
      clearTimeout(timer);
      timer = window.setTimeout(() => this.reload(), syncPause);
    };
    this.onDispose(offlineNews.on('gone', (transaction) => isOurs(transaction) && reloadLater()));
    // A sync changes a transaction with files shortly before it removes it.
    const onChange = ({ recordKey }: WaitingTransaction) => (recordKey ? reloadLater() : this.reload());
    this.onDispose(offlineNews.on('changed', (transaction) => isOurs(transaction) && onChange(transaction)));
    void this.open();
  }

  private async open(): Promise<void> {
    const { page } = this;
    const purify = loadPurifier().catch(() => wordsOf);
    page.onDetails = async () => this.compileRows(await purify);
    await page.open(() => this.createParts());
    if (!page.details.object) await this.waitForDetails();
    const searchText = Object.values(this.presets).join(' ');
    if (searchText) this.search.searchFor(searchText);
    else if (page.needsInput) page.askForArgument();
    else if (page.needsSearch) this.search.focus();
  }

  /** Prepares the drawing of rows, which the object's details describe. */
  private compileRows(purify: Purify): void {
    const drawRow = compileRow(this.page, purify);
    const isFirst = !this.drawRow;
    this.drawRow = (row) => {
      const element = drawRow(row);
      for (const part of this.parts) part.draw?.(element, row);
      return element;
    };
    if (!isFirst) this.list.redraw();
    this.draw();
  }

  /** Resolves when a later try has loaded the object's details, without which rows would show just their keys. */
  private waitForDetails(): Promise<void> {
    const { page } = this;
    return new Promise((resolve) => {
      this.onDispose(page.events.on('change', () => page.details.object && !page.isLoading && resolve()));
    });
  }

  /** Creates the parts of other features before the first rows are requested, because a part may narrow the request. */
  private async createParts(): Promise<void> {
    this.removeParts();
    this.parts = await this.createFeedParts(this);
    this.search.addTools(
      this.parts.flatMap(({ tools = [] }) => tools),
      this.parts.flatMap(({ line }) => line ?? []),
    );
    this.page.askForArgument = () => this.parts.find(({ needsInput }) => needsInput)?.askUser?.();
    this.page.passesFilters = (row) => this.parts.every((part) => part.keeps?.(row) ?? true);
    this.applyQuery();
  }

  private removeParts(): void {
    for (const { tools = [], line } of this.parts) for (const element of [...tools, line]) element?.remove();
    for (const part of this.parts) part.dispose?.();
    this.parts = [];
  }

  /** Uses the query that the list was opened with, or else that of a part. */
  private applyQuery(): void {
    this.page.needsInput = !this.firstQuery && this.parts.some(({ needsInput }) => needsInput);
    const partQuery = this.page.needsInput ? undefined : this.parts.find(({ query }) => query)?.query;
    this.page.setQuery(this.firstQuery ?? partQuery);
  }

  // The members up to `showPanel` are for the parts: see `FeedHost`.
  readonly formNo = mainForm;
  get objName(): string {
    return this.page.objName;
  }
  get details(): ObjDetails {
    return this.page.details;
  }
  get rows(): readonly FeedRow[] {
    return this.page.foundRows;
  }
  get chosen(): readonly FeedRow[] {
    return this.list.selection;
  }
  choose(row: FeedRow): void {
    this.list.clearFeedSelection();
    this.list.select([row]);
  }
  get isOffline(): boolean {
    return this.page.isOffline;
  }
  get isUnfiltered(): boolean {
    return this.page.isUnfiltered;
  }
  readonly keyOf = keyOf;
  rowAt(target: EventTarget | null): FeedRow | undefined {
    return this.list.rowAt(target);
  }
  redraw(): void {
    this.list.redraw();
    this.page.arrange();
  }
  async ask(): Promise<void> {
    this.firstQuery = undefined;
    this.applyQuery();
    await this.page.viewData(this.page.question);
  }
  showPanel(panel: Widget | null): void {
    this.setSidePanel(panel);
    this.panel?.dispose();
    this.panel = panel;
  }

  /** If a panel covers the list, Back closes the panel. */
  override onBack(): void {
    if (this.isSidePanelOverContent) this.showPanel(null);
    else super.onBack();
  }

  override enter(): void {
    super.enter();
    this.draw();
    if (this.isStale || this.page.isOffline) this.reload();
    if (this.rowsToOpen.length) void this.openRows(this.rowsToOpen, this.openMode);
  }

  /** Reloads the list, at once or when it is shown again. A saved record is shown until then. */
  private reload(saved?: { key: string; rows: FeedRow[] }): void {
    if (saved) this.page.showSaved(saved.key, saved.rows);
    this.isStale = !this.element.isConnected;
    if (!this.isStale) void this.page.refresh();
  }

  private draw(): void {
    const { page } = this;
    if (!this.element.isConnected || !this.drawRow) return this.drawNotes();
    this.list.rememberPlaces();
    if (this.drawnQuestion === page.shownQuestion) this.list.update(page.rows);
    else this.list.show(page.rows);
    this.drawnQuestion = page.shownQuestion;
    for (const part of this.parts) part.onRowsChange?.();
    this.refreshButton.classList.toggle('feed-turning', page.isLoading);
    this.addButton.hidden = this.isSelecting || !this.mayAdd;
    this.drawNotes();
    this.loadAhead();
  }

  /** Whether the user may add records. Either letter gives this right. */
  private get mayAdd(): boolean {
    return this.page.details.may('A', 'I');
  }

  /** Shows the messages above and below the rows. */
  private drawNotes(): void {
    const { page, notice } = this;
    const state = describeState(page);
    const showsSearchNote = this.firstQuery !== undefined && (!state.text || state.text === noData);
    const noteText = page.foundRows.length ? 'These are search results only.' : 'Nothing matches your search.';
    const searchNote: Note = { text: noteText, action: ['Show all', () => this.ask()] };
    const { text, detail = '', action } = showsSearchNote ? searchNote : state;
    notice.className = page.foundRows.length ? 'feed-notice' : 'feed-empty';
    notice.hidden = !text;
    // Screen readers would repeat an unchanged text with every page that loads.
    if (notice.firstChild?.textContent !== text) {
      const button = action && h('button', { type: 'button', onclick: () => void action[1]() }, action[0]);
      notice.replaceChildren(h('span', {}, text), h('small', {}, detail), ...(button ? [button] : []));
    }
    this.showFeedLoadingPanel(page.isLoading && page.foundRows.length > 0);
  }

  /** Shows below the rows that more are loading, how many a filter hides, or that there are no more. */
  private showFeedLoadingPanel(isLoadingMore: boolean): void {
    const { nextRows, endsEmpty } = this.page;
    const parts: HTMLElement[] = [];
    if (isLoadingMore && nextRows) {
      const text = `Loading feeds between ${nextRows.join(' - ')}`;
      parts.push(
        h(
          'div',
          { class: 'feed-loading-panel' },
          h('div', { class: 'loading-effect' }),
          h('div', { id: 'loadingTextElem', class: 'loading-text' }, text),
        ),
      );
    } else if (this.isFiltered) parts.push(this.drawFiltered());
    else if (endsEmpty) parts.push(h('div', { class: 'allDataLoadedPanel' }, 'No more records'));
    this.listEnd.replaceChildren(...parts);
  }

  private get isFiltered(): boolean {
    return this.page.rows.length < this.page.foundRows.length;
  }

  /**
   * Tells how many rows pass the filter, with a button that loads more. Filters only test loaded rows, and loading all
   * pages could take long, so the user decides.
   */
  private drawFiltered(): HTMLElement {
    const { rows, foundRows, nextRows } = this.page;
    const more = () => void this.page.appendFeedsonReresh();
    const button = h('button', { type: 'button', onclick: more }, 'Load more');
    return h(
      'div',
      { class: 'feed-filtered' },
      `${rows.length} of ${foundRows.length} loaded`,
      ...(nextRows ? [button] : []),
    );
  }

  /** Loads the next rows when less than one screen of rows is left. */
  private loadAhead(): void {
    const { scrollHeight, scrollTop, clientHeight } = this.content.element;
    const below = scrollHeight - scrollTop - clientHeight;
    if (this.page.foundRows.length && !this.isFiltered && below < clientHeight) void this.page.appendFeedsonReresh();
  }

  private showSelection(rows: readonly FeedRow[] | null): void {
    this.isSelecting = rows !== null;
    this.addButton.hidden = this.isSelecting || !this.mayAdd;
    if (!rows) return this.setFooter(null);
    const button = (name: string, style: string, run: () => unknown) =>
      h('button', { type: 'button', class: style, onclick: run as EventListener }, name);
    const endSelection = () => this.list.clearFeedSelection();
    const actions = findActions(
      this.page.details,
      rows.map(({ values }) => values),
    )
      .filter((action) => getActionKind(action) === 'call')
      .map((action) => button(action.title, 'doneButtonIcon', () => this.performAction(action, rows)));
    const bar = h(
      'div',
      { class: 'feed-selection' },
      // This button has a cross and no text, because an action of the object may be called "Cancel".
      h('button', { type: 'button', 'aria-label': 'End selection', onclick: endSelection }, icon(mdiClose)),
      h('span', { role: 'status' }, `${rows.length} selected`),
      ...actions,
      ...this.createRecordActions(rows),
      ...this.parts.flatMap((part) => part.createButtons?.(rows) ?? []),
      button('Open', 'nextButtonIcon', () => this.openRows(rows)),
    );
    this.setFooter(bar);
  }

  /** Buttons for a single selected record, for instance to open its documents. */
  private createRecordActions([row, ...others]: readonly FeedRow[]): HTMLElement[] {
    if (!row || row.waiting || others.length) return [];
    const showPanel = (panel: Widget | null) => this.showPanel(panel);
    const record = { objName: this.page.objName, key: keyOf(row), showPanel };
    return recordActionsOf(this.page.details)
      .filter(({ isFurther }) => !isFurther)
      .map(({ title, picture, run }) =>
        h('button', { type: 'button', title, 'aria-label': title, onclick: () => run(record) }, icon(picture)),
      );
  }

  /** Name and key of a record: "Albion Stores (SO-1140)". */
  private async describeRow(row: FeedRow): Promise<string> {
    const draw = (purify: Purify) => compileRowTitle(this.page.details, mainForm, purify)(row.values).element;
    const name = draw(await loadPurifier().catch(() => wordsOf)).querySelector('b') ?? draw(wordsOf);
    const key = keyOf(row).split(':').filter(Boolean).join(', ');
    return `${name.textContent} (${key})`;
  }

  /** Runs an action on records. Those that the server refuses stay selected, and the user sees the reasons. */
  async performAction(action: ActionInfoBean, givenRows: readonly FeedRow[]): Promise<void> {
    const { page, list } = this;
    const kind = getActionKind(action);
    // An old copy may show a state that the record no longer has.
    if (kind !== 'view') await whileBusy(() => page.waitForRenewal(true));
    const rows = givenRows.map((row) => page.findCurrent(row));
    if (kind === 'begin') return this.openEditor({ mode: 'A' });
    if (kind === 'open' || kind === 'view') return this.openRows(rows, kind === 'open' ? 'E' : 'V');
    const box = VeltoAlertBox.getInstance();
    const subject = rows.length === 1 ? await this.describeRow(rows[0]!) : `${rows.length} records`;
    if (kind !== 'download' && !(await box.showConfirm(`${action.title} ${subject}?`, '', action.title, 'Back')))
      return;
    const refused = await whileBusy(() => page.performActionOnSelection(action, rows));
    list.clearFeedSelection();
    if (!refused.length) return;
    list.select(refused.map(({ row }) => row));
    const nameOf = compileRowTitle(page.details, mainForm, wordsOf);
    const reasons = refused.map(({ row, reason }) => `${nameOf(row.values).element.textContent}\n${reason}`);
    const done = rows.length - refused.length;
    await box.showAlert([`${done || 'None'} of ${rows.length} done.`, ...reasons].join('\n\n'), action.title);
  }

  /** A tap runs the object's key action (K), or else its view action (V). Without them it opens the row to view it. */
  private async tapRow(row: FeedRow): Promise<void> {
    const actions = this.page.details.getActions(mainForm);
    const [tapAction] = ['K', 'V'].flatMap(
      (letter) => actions.find(({ id }) => id.trim().toUpperCase() === letter) ?? [],
    );
    if (row.waiting || !tapAction || getActionKind(tapAction) === 'view') await this.openRows([row]);
    else await this.performAction(tapAction, [row]);
  }

  /** Opens the first row to view (V) or edit (E) it. The others follow, each when the user comes back. */
  private async openRows([first, ...others]: readonly FeedRow[], mode: 'V' | 'E' = 'V'): Promise<void> {
    if (!first) return VeltoAlertBox.getInstance().showAlert('No Row Selected');
    this.list.clearFeedSelection();
    this.rowsToOpen = others;
    this.openMode = mode;
    await this.openRow(first, mode);
  }

  async openRow(row: FeedRow, mode: 'V' | 'E' = 'V'): Promise<void> {
    if (row.waiting && !row.waiting.recordKey) return openWaiting(row.waiting);
    if (mode === 'E') await whileBusy(() => this.page.waitForRenewal());
    await this.openEditor({ mode, keyValues: `${keyOf(row)}:` });
  }

  private async addRecord(presets: Record<string, string>): Promise<void> {
    await whileBusy(() => this.page.waitForRenewal());
    if (this.mayAdd) await this.openEditor({ mode: 'A', presets });
    else await VeltoAlertBox.getInstance().showAlert('You are not authorized user to add transaction.');
  }

  private async openEditor(start: ObjectStart): Promise<void> {
    // Entries that do not come from a menu have ids of this form.
    const entry = { ...this.entry, title: this.title, objType: 'T', id: `ID001~${getRandomNumber()}` };
    try {
      await openEditor(entry, start);
    } catch (error) {
      this.rowsToOpen = [];
      tellFailure(error);
    }
  }
}

/**
 * Selects the record of a card that the server has drawn, so that the feed's links apply to it. `text` is a JSON object
 * with the record's values by column.
 */
export function selectCardRecord(text: string, screen: AppScreen | null): void {
  const record = JSON.parse(text) as Record<string, unknown>;
  const values = new Map(Object.entries(record).map(([column, value]) => [column.toLowerCase(), String(value ?? '')]));
  if (!(screen instanceof VeltoHomePageContainer)) throw new Error('No list shows.');
  const isCardRecord = (row: FeedRow) =>
    screen.details.getKeyColumns(mainForm).every((column) => values.get(column.toLowerCase()) === row.values[column]);
  const row = screen.rows.find(isCardRecord);
  if (!row) throw new Error('The list does not hold this record.');
  screen.choose(row);
}

export const openFeed = (entry: MenuEntry, { presets = {}, query }: ObjectStart = {}): AppScreen =>
  new VeltoHomePageContainer(entry, presets, query);
