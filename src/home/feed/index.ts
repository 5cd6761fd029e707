import { mdiClose, mdiPlus } from '@mdi/js';
import { getRandomNumber, messageOf, whileBusy, writeLog, type AppScreen, type ShownObject } from '../../base/index.ts';
import type { ActionInfoBean, MenuEntry } from '../../contract/index.ts';
import { h, icon, loadPurifier, VeltoAlertBox, Widget, wordsOf } from '../../kit/index.ts';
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
import { offlineNews } from '../../offline/index.ts';
import { compileRowTitle, WallToWallPanel, whyUnreached } from '../../widgets/index.ts';
import { openEditor } from '../object/index.ts';
import { openKept } from '../sync/kept-row.ts';
import { keyOf, type FeedQuestion } from './feed-answer.ts';
import { FeedList } from './feed-list.ts';
import { compileRow } from './feed-row.ts';
import { FeedSearch } from './feed-search.ts';
import './feed.css';
import { mainForm, VeltoHomePage } from './home-page.ts';

const noData = 'No data to display';
/** When no further order was sent for this long, the list shows what the server has made of them. In milliseconds. */
const syncPause = 600;

interface Note {
  text: string;
  detail?: string;
  /** Button beside the text. */
  action?: [name: string, run: () => unknown];
}

/** The message beside the rows, or in their place. */
function describeState(page: VeltoHomePage): Note {
  const again: Note['action'] = ['Try again', () => page.refresh()];
  const { found, isLoading, isOffline, failure, asksFirst, isWaiting, question } = page;
  const isEmpty = found.length === 0;
  const nothing = question.search ? `Nothing found for “${question.search}”` : '';
  if (failure !== null) return { text: 'This list could not be loaded.', detail: failure, action: again };
  if (isOffline) {
    const place = nothing ? `${nothing} on this device.` : 'This list is not on the device yet.';
    return { text: `${whyUnreached()} ${isEmpty ? place : 'The list is as you last saw it.'}`, action: again };
  }
  if (!isEmpty) return { text: '' };
  if (isLoading) return { text: 'Requesting for data...' };
  if (isWaiting) return { text: 'Please say first what the list is about.', action: ['Scope', page.askForArgument] };
  return { text: asksFirst ? 'Search for what you need.' : nothing || noData };
}

/** The home of an object: its records, to find, sort, choose and open. */
export class VeltoHomePageContainer extends WallToWallPanel implements FeedHost {
  readonly object: ShownObject;
  private readonly page: VeltoHomePage;
  private readonly search: FeedSearch;
  private readonly refreshButton = h('button', { type: 'button', class: 'refreshIcon', 'aria-label': 'Refresh' });
  private readonly addButton = h('button', { type: 'button', class: 'addOverIconContainer', 'aria-label': 'Add' });
  /** The message about the rows. `end` stands below the last row. */
  private readonly notice = h('div', { role: 'status' });
  private readonly end = h('div', { role: 'status' });
  readonly list: FeedList;
  private panel: Widget | null = null;
  private readonly createFeedParts = loadFeedParts((error) =>
    writeLog(`A part of the feed is missing: ${messageOf(error)}`),
  );
  private parts: FeedPart[] = [];
  /** Draws a row; null until the object's details are loaded. */
  private drawRow: ((row: FeedRow) => HTMLElement) | null = null;
  /** The question that the rows in the list answer. */
  private shown: FeedQuestion | null = null;
  private isSelecting = false;
  /** A record was saved while the list was out of sight. */
  private isStale = false;
  /** Chosen rows that open as soon as the user comes back from the one before. */
  private next: readonly FeedRow[] = [];
  private nextMode: 'V' | 'E' = 'V';

  constructor(
    private readonly entry: MenuEntry,
    private readonly presets: Record<string, string>,
    /** The query that the list was opened with. It applies until the user chooses another one. */
    public firstQuery?: FeedQuery,
  ) {
    super(entry.title, null, true);
    const { objName } = entry;
    this.object = { objName, objType: 'T' };
    this.page = new VeltoHomePage(objName);
    this.page.isSearched = firstQuery !== undefined;
    this.search = new FeedSearch(this.page);
    this.addSubHeader(this.search);
    this.refreshButton.addEventListener('click', () => void this.page.refresh());
    this.setHeader(this.refreshButton);
    this.addButton.addEventListener('click', () => void this.openEditor({ mode: 'A', presets }));
    this.addButton.append(icon(mdiPlus));
    for (const part of [this.notice, this.addButton]) this.add(new Widget(part));
    this.content.element.classList.add('feed-contents');
    this.list = this.addToContent(new FeedList(entry.title, this.content.element, (row) => this.drawRow!(row)));
    this.list.events.on('open', (row) => void this.tapRow(row));
    this.list.events.on('selection', (rows) => this.showSelection(rows));
    this.addToContent(this.end);
    this.listen(this.content.element, 'scroll', () => this.loadAhead(), { passive: true });
    this.listen(window, 'online', () => this.page.isOffline && this.follow());

    const isOurs = (news: { objName: string }) => news.objName === objName;
    this.onDispose(this.page.events.on('change', () => this.draw()));
    this.onDispose(objectNews.on('saved', (saved) => isOurs(saved) && this.follow(saved)));
    this.onDispose(offlineNews.on('kept', (kept) => isOurs(kept) && this.follow()));
    // A sync sends many one after the other: the list is asked for once, after the last one.
    let timer = 0;
    this.onDispose(() => clearTimeout(timer));
    const followLast = () => {
      clearTimeout(timer);
      timer = window.setTimeout(() => this.follow(), syncPause);
    };
    this.onDispose(offlineNews.on('gone', (kept) => isOurs(kept) && followLast()));
    void this.open();
  }

  private async open(): Promise<void> {
    const { page } = this;
    const purify = await loadPurifier().catch(() => wordsOf);
    await page.open(() => this.createParts());
    const drawRow = compileRow(page, purify);
    this.drawRow = (row) => {
      const element = drawRow(row);
      for (const part of this.parts) part.draw?.(element, row);
      return element;
    };
    this.draw();
    const wanted = Object.values(this.presets).join(' ');
    if (wanted) this.search.searchFor(wanted);
    else if (page.isWaiting) page.askForArgument();
    else if (page.asksFirst) this.search.focus();
  }

  /** Other features add their parts before the first rows are requested, because a part may narrow the request. */
  private async createParts(): Promise<void> {
    this.parts = await this.createFeedParts(this);
    this.onDispose(() => this.parts.forEach((part) => part.dispose?.()));
    this.search.addTools(
      this.parts.flatMap(({ tools = [] }) => tools),
      this.parts.flatMap(({ line }) => line ?? []),
    );
    this.page.askForArgument = () => this.parts.find(({ isWaiting }) => isWaiting)?.askUser?.();
    this.page.keeps = (row) => this.parts.every((part) => part.keeps?.(row) ?? true);
    this.takeQuery();
  }

  private takeQuery(): void {
    this.page.isWaiting = !this.firstQuery && this.parts.some(({ isWaiting }) => isWaiting);
    const own = this.page.isWaiting ? undefined : this.parts.find(({ query }) => query)?.query;
    this.page.setQuery(this.firstQuery ?? own);
  }

  readonly formNo = mainForm;
  get objName(): string {
    return this.page.objName;
  }
  get details(): ObjDetails {
    return this.page.details;
  }
  get rows(): readonly FeedRow[] {
    return this.page.found;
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
    this.takeQuery();
    await this.page.viewData(this.page.question);
  }
  showPanel(panel: Widget | null): void {
    this.setSidePanel(panel);
    this.panel?.dispose();
    this.panel = panel;
  }

  /** Where a panel lies over the list, Back leads to the list. */
  override onBack(): void {
    if (this.isSidePanelOverContent) this.showPanel(null);
    else super.onBack();
  }

  override enter(): void {
    super.enter();
    this.draw();
    if (this.isStale || this.page.isOffline) this.follow();
    if (this.next.length) void this.openRows(this.next, this.nextMode);
  }

  /** Shows a saved record at once, and reloads the list as soon as it is in sight. */
  private follow(saved?: { key: string; rows: FeedRow[] }): void {
    if (saved) this.page.takeSaved(saved.key, saved.rows);
    this.isStale = !this.element.isConnected;
    if (!this.isStale) void this.page.refresh();
  }

  private draw(): void {
    const { page } = this;
    if (!this.element.isConnected || !this.drawRow) return this.drawNotes();
    if (this.shown === page.answered) this.list.update(page.rows);
    else this.list.show(page.rows);
    this.shown = page.answered;
    for (const part of this.parts) part.follow?.();
    this.refreshButton.classList.toggle('feed-turning', page.isLoading);
    this.addButton.hidden = this.isSelecting || !page.details.may('A');
    this.drawNotes();
    this.loadAhead();
  }

  private drawNotes(): void {
    const { page, notice } = this;
    const state = describeState(page);
    const isNarrowed = this.firstQuery !== undefined && (!state.text || state.text === noData);
    const words = page.found.length ? 'Only what you searched for.' : 'Nothing fits what you searched for.';
    const narrowed: Note = { text: words, action: ['Show all', () => this.ask()] };
    const { text, detail = '', action } = isNarrowed ? narrowed : state;
    notice.className = page.found.length ? 'feed-notice' : 'feed-empty';
    notice.hidden = !text;
    // Screen readers would repeat an unchanged text with every page that loads.
    if (notice.firstChild?.textContent !== text) {
      const button = action && h('button', { type: 'button', onclick: () => void action[1]() }, action[0]);
      notice.replaceChildren(h('span', {}, text), h('small', {}, detail), ...(button ? [button] : []));
    }
    this.showFeedLoadingPanel(page.isLoading && page.found.length > 0);
  }

  private showFeedLoadingPanel(shown: boolean): void {
    const { nextRows, endsEmpty } = this.page;
    const parts: HTMLElement[] = [];
    if (shown && nextRows) {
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
    else if (endsEmpty) parts.push(h('div', { class: 'allDataLoadedPanel' }, noData));
    this.end.replaceChildren(...parts);
  }

  private get isFiltered(): boolean {
    return this.page.rows.length < this.page.found.length;
  }

  /** A filter sees only loaded rows. Loading all pages for it could take long, so the user decides. */
  private drawFiltered(): HTMLElement {
    const { rows, found, nextRows } = this.page;
    const more = () => void this.page.appendFeedsonReresh();
    const button = h('button', { type: 'button', onclick: more }, 'Load more');
    return h(
      'div',
      { class: 'feed-filtered' },
      `${rows.length} of ${found.length} loaded`,
      ...(nextRows ? [button] : []),
    );
  }

  /** Loads the next rows when less than one screen of rows is left. */
  private loadAhead(): void {
    const { scrollHeight, scrollTop, clientHeight } = this.content.element;
    const below = scrollHeight - scrollTop - clientHeight;
    if (this.page.found.length && !this.isFiltered && below < clientHeight) void this.page.appendFeedsonReresh();
  }

  private showSelection(rows: readonly FeedRow[] | null): void {
    this.isSelecting = rows !== null;
    this.addButton.hidden = this.isSelecting || !this.page.details.may('A');
    if (!rows) return this.setFooter(null);
    const button = (name: string, style: string, run: () => unknown) =>
      h('button', { type: 'button', class: style, onclick: run as EventListener }, name);
    const end = () => this.list.clearFeedSelection();
    const actions = findActions(
      this.page.details,
      rows.map(({ values }) => values),
    )
      .filter((action) => getActionKind(action) === 'call')
      .map((action) => button(action.title, 'doneButtonIcon', () => this.performAction(action, rows)));
    const bar = h(
      'div',
      { class: 'feed-selection' },
      // An action of the object may be called "Cancel".
      h('button', { type: 'button', 'aria-label': 'End selection', onclick: end }, icon(mdiClose)),
      h('span', { role: 'status' }, `${rows.length} selected`),
      ...actions,
      ...this.createRecordActions(rows),
      ...this.parts.flatMap((part) => part.offer?.(rows) ?? []),
      button('Open', 'nextButtonIcon', () => this.openRows(rows)),
    );
    this.setFooter(bar);
  }

  /** Buttons for what belongs to a single record: its documents, for instance. */
  private createRecordActions([row, ...others]: readonly FeedRow[]): HTMLElement[] {
    if (!row || row.kept || others.length) return [];
    const showPanel = (panel: Widget | null) => this.showPanel(panel);
    const record = { objName: this.page.objName, key: keyOf(row), showPanel };
    return recordActionsOf(this.page.details)
      .filter(({ isFurther }) => !isFurther)
      .map(({ title, picture, run }) =>
        h('button', { type: 'button', title, 'aria-label': title, onclick: () => run(record) }, icon(picture)),
      );
  }

  /** Name and key of a record: "Albion Stores (SO-1140)". */
  private describeRow(row: FeedRow, nameOf: ReturnType<typeof compileRowTitle>): string {
    const title = nameOf(row.values).element;
    const key = keyOf(row).split(':').filter(Boolean).join(', ');
    return `${(title.querySelector('b') ?? title).textContent} (${key})`;
  }

  /** Records that the server refuses stay selected, and the user is told the reasons. */
  async performAction(action: ActionInfoBean, rows: readonly FeedRow[]): Promise<void> {
    const { page, list } = this;
    const kind = getActionKind(action);
    if (kind === 'begin') return this.openEditor({ mode: 'A' });
    if (kind === 'open' || kind === 'view') return this.openRows(rows, kind === 'open' ? 'E' : 'V');
    const box = VeltoAlertBox.getInstance();
    const nameOf = compileRowTitle(page.details, mainForm, wordsOf);
    const subject = rows.length === 1 ? this.describeRow(rows[0]!, nameOf) : `${rows.length} records`;
    if (kind !== 'download' && !(await box.showConfirm(`${action.title} ${subject}?`, '', action.title, 'Back')))
      return;
    const refused = await whileBusy(() => page.performActionOnSelection(action, rows));
    list.clearFeedSelection();
    if (!refused.length) return;
    list.select(refused.map(({ row }) => row));
    const reasons = refused.map(({ row, reason }) => `${nameOf(row.values).element.textContent}\n${reason}`);
    const done = rows.length - refused.length;
    await box.showAlert([`${done || 'None'} of ${rows.length} done.`, ...reasons].join('\n\n'), action.title);
  }

  /** A tap runs the key action of the object's records, where it has one of its own. Others open to be looked at. */
  private async tapRow(row: FeedRow): Promise<void> {
    const actions = this.page.details.getActions(mainForm);
    const [key] = ['K', 'V'].flatMap((letter) => actions.find(({ id }) => id.trim().toUpperCase() === letter) ?? []);
    if (row.kept || !key || getActionKind(key) === 'view') await this.openRows([row]);
    else await this.performAction(key, [row]);
  }

  /** Opens the first row. The others follow, each when the user comes back from the one before. */
  private async openRows([first, ...others]: readonly FeedRow[], mode: 'V' | 'E' = 'V'): Promise<void> {
    if (!first) return VeltoAlertBox.getInstance().showAlert('No Row Selected');
    this.list.clearFeedSelection();
    this.next = others;
    this.nextMode = mode;
    await this.openRow(first, mode);
  }

  async openRow(row: FeedRow, mode: 'V' | 'E' = 'V'): Promise<void> {
    if (row.kept) return openKept(row.kept);
    await this.openEditor({ mode, keyValues: `${keyOf(row)}:` });
  }

  private async openEditor(start: ObjectStart): Promise<void> {
    const entry = { ...this.entry, title: this.title, objType: 'T', id: `ID001~${getRandomNumber()}` };
    try {
      await openEditor(entry, start);
    } catch (error) {
      this.next = [];
      tellFailure(error);
    }
  }
}

/**
 * Selects the record of a card that the server has drawn, so that the feed's links are about it. The text is the card's
 * record as JSON, by column.
 */
export function selectCardRecord(text: string, screen: AppScreen | null): void {
  const told = JSON.parse(text) as Record<string, unknown>;
  const values = new Map(Object.entries(told).map(([column, value]) => [column.toLowerCase(), String(value ?? '')]));
  if (!(screen instanceof VeltoHomePageContainer)) throw new Error('No list shows.');
  const isMeant = (row: FeedRow) =>
    screen.details.getKeyColumns(mainForm).every((column) => values.get(column.toLowerCase()) === row.values[column]);
  const row = screen.rows.find(isMeant);
  if (!row) throw new Error('The list does not hold this record.');
  screen.choose(row);
}

export const openFeed = (entry: MenuEntry, { presets = {}, query }: ObjectStart = {}): AppScreen =>
  new VeltoHomePageContainer(entry, presets, query);
