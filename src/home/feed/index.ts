import { mdiPlus } from '@mdi/js';
import { getRandomNumber, type AppScreen } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { h, icon, loadPurifier, VeltoAlertBox, Widget, wordsOf, type Purify } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { objectNews } from '../../objects/index.ts';
import { offlineNews } from '../../offline/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { openEditor } from '../object/index.ts';
import { openKept } from '../sync/kept-row.ts';
import { keyOf, type FeedQuestion } from './feed-answer.ts';
import { FeedList } from './feed-list.ts';
import { compileRow } from './feed-row.ts';
import { FeedSearch } from './feed-search.ts';
import './feed.css';
import { mainForm, VeltoHomePage, type FeedRow } from './home-page.ts';

const noData = 'No data to display';

interface Note {
  text: string;
  detail?: string;
  /** Asking again may bring more. */
  mayHelp?: boolean;
}

/** What there is to say of the rows, or in their place. */
function describeState({ rows, isLoading, isOffline, failure, asksFirst, question }: VeltoHomePage): Note {
  const isEmpty = rows.length === 0;
  const nothing = question.search ? `Nothing found for “${question.search}”` : '';
  if (failure !== null) return { text: 'This list could not be loaded.', detail: failure, mayHelp: true };
  if (isOffline) {
    const place = nothing ? `${nothing} on this device.` : 'This list is not on the device yet.';
    return { text: `You are offline. ${isEmpty ? place : 'The list is as you last saw it.'}`, mayHelp: true };
  }
  if (!isEmpty) return { text: '' };
  if (isLoading) return { text: 'Requesting for data...' };
  return { text: asksFirst ? 'Search for what you need.' : nothing || noData };
}

/** The home of an object: its records, to find, sort, choose and open. */
export class VeltoHomePageContainer extends WallToWallPanel {
  private readonly page: VeltoHomePage;
  private readonly search: FeedSearch;
  private readonly refreshButton = h('button', { type: 'button', class: 'refreshIcon', 'aria-label': 'Refresh' });
  private readonly addButton = h('button', { type: 'button', class: 'addOverIconContainer', 'aria-label': 'Add' });
  /** What there is to say of the rows, and what stands below them. */
  private readonly notice = h('div', { role: 'status' });
  private readonly end = h('div', { role: 'status' });
  private list: FeedList | null = null;
  private purify: Purify | null = null;
  /** What the rows in the list answer. */
  private shown: FeedQuestion | null = null;
  private isSelecting = false;
  /** Something was saved while nobody saw the rows. */
  private isStale = false;
  /** Chosen rows that open as soon as the user comes back from the one before. */
  private next: FeedRow[] = [];

  constructor(private readonly entry: MenuEntry) {
    super(entry.title, null, true);
    const { objName } = entry;
    this.page = new VeltoHomePage(objName);
    this.search = new FeedSearch(this.page);
    this.addSubHeader(this.search);
    this.refreshButton.addEventListener('click', () => void this.page.refresh());
    this.setHeader(this.refreshButton);
    this.addButton.addEventListener('click', () => void this.openEditor({ mode: 'A' }));
    this.addButton.append(icon(mdiPlus));
    for (const part of [this.notice, this.addButton]) this.add(new Widget(part));
    this.content.element.classList.add('feed-contents');
    this.addToContent(this.end);
    this.listen(this.content.element, 'scroll', () => this.loadAhead(), { passive: true });
    this.listen(window, 'online', () => this.page.isOffline && this.follow());

    const isOurs = (news: { objName: string }) => news.objName === objName;
    this.onDispose(this.page.events.on('change', () => this.draw()));
    this.onDispose(objectNews.on('saved', (saved) => isOurs(saved) && this.follow(saved)));
    for (const name of ['kept', 'gone'] as const)
      this.onDispose(offlineNews.on(name, (kept) => isOurs(kept) && this.follow()));
    void this.open();
  }

  private async open(): Promise<void> {
    this.purify = await loadPurifier().catch(() => wordsOf);
    await this.page.open();
    if (this.page.asksFirst) this.search.focus();
  }

  override enter(): void {
    super.enter();
    this.draw();
    if (this.isStale || this.page.isOffline) this.follow();
    if (this.next.length) void this.openRows(this.next);
  }

  /** Shows what was saved at once, and asks the server for the rest as soon as somebody sees it. */
  private follow(saved?: { key: string; rows: FeedRow[] }): void {
    if (saved) this.page.takeSaved(saved.key, saved.rows);
    this.isStale = !this.element.isConnected;
    if (!this.isStale) void this.page.refresh();
  }

  private draw(): void {
    const { page, purify } = this;
    if (!this.element.isConnected || !purify) return;
    if (page.rows.length && !this.list?.hasRoomFor(page.rows)) this.list = this.createList(purify);
    if (this.shown === page.answered) this.list?.update(page.rows);
    else this.list?.show(page.rows);
    this.shown = page.answered;
    this.refreshButton.classList.toggle('feed-turning', page.isLoading);
    this.addButton.hidden = this.isSelecting || !page.details.may('A');
    this.drawNotes();
    this.loadAhead();
  }

  private createList(purify: Purify): FeedList {
    this.list?.clearFeedSelection();
    this.list?.dispose();
    const list = new FeedList(this.title, this.page.rows, this.content.element, compileRow(this.page, purify));
    this.content.insert(list, 0);
    list.events.on('open', (row) => void this.openRows([row]));
    list.events.on('selection', (rows) => this.showSelection(rows));
    return list;
  }

  private drawNotes(): void {
    const { page, notice } = this;
    const { text, detail = '', mayHelp } = describeState(page);
    notice.className = page.rows.length ? 'feed-notice' : 'feed-empty';
    notice.hidden = !text;
    // Said once, not with every row that comes.
    if (notice.firstChild?.textContent !== text) {
      const again = h('button', { type: 'button', onclick: () => void page.refresh() }, 'Try again');
      notice.replaceChildren(h('span', {}, text), h('small', {}, detail), ...(mayHelp ? [again] : []));
    }
    this.showFeedLoadingPanel(page.isLoading && page.rows.length > 0);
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
    } else if (endsEmpty) parts.push(h('div', { class: 'allDataLoadedPanel' }, noData));
    this.end.replaceChildren(...parts);
  }

  /** The next rows are on their way when one screen of them is left. */
  private loadAhead(): void {
    const { scrollHeight, scrollTop, clientHeight } = this.content.element;
    const below = scrollHeight - scrollTop - clientHeight;
    if (this.list && below < clientHeight) void this.page.appendFeedsonReresh();
  }

  private showSelection(rows: FeedRow[] | null): void {
    this.isSelecting = rows !== null;
    this.addButton.hidden = this.isSelecting || !this.page.details.may('A');
    if (!rows) return this.setFooter(null);
    const button = (name: string, style: string, run: () => unknown) =>
      h('button', { type: 'button', class: style, onclick: run as EventListener }, name);
    const actions = this.page.details
      .getActions(mainForm)
      .filter(({ serviceHandler }) => serviceHandler === '2')
      .map((action) =>
        button(action.title, 'doneButtonIcon', async () => {
          await this.page.performActionOnSelection(action, rows);
          this.list?.clearFeedSelection();
        }),
      );
    const bar = h(
      'div',
      { class: 'feed-selection' },
      button('Cancel', 'cancelButtonIcon', () => this.list?.clearFeedSelection()),
      h('span', { role: 'status' }, `${rows.length} selected`),
      ...actions,
      button('Open', 'nextButtonIcon', () => this.openRows(rows)),
    );
    this.setFooter(bar);
  }

  /** What waits on the device goes on where it was left; a record opens to be looked at. */
  private async openRows([first, ...others]: FeedRow[]): Promise<void> {
    if (!first) return VeltoAlertBox.getInstance().showAlert('No Row Selected');
    this.list?.clearFeedSelection();
    this.next = others;
    if (first.kept) return openKept(first.kept);
    await this.openEditor({ mode: 'V', keyValues: `${keyOf(first)}:` });
  }

  private async openEditor(start: { mode: string; keyValues?: string }): Promise<void> {
    const entry = { ...this.entry, title: this.title, objType: 'T', id: `ID001~${getRandomNumber()}` };
    try {
      await openEditor(entry, start);
    } catch (error) {
      this.next = [];
      tellFailure(error);
    }
  }
}

export const openFeed = (entry: MenuEntry): AppScreen => new VeltoHomePageContainer(entry);
