import { mdiTagOutline, mdiTuneVariant } from '@mdi/js';
import { messageOf, writeLog } from '../base/index.ts';
import { h, icon } from '../kit/index.ts';
import type { FeedHost, FeedPart, FeedQuery, FeedRow, RowFilter, RowList } from '../objects/index.ts';
import { sheets } from '../styles/index.ts';
import { HomePagePopUpPanel } from './header/scope-sheet.ts';
import { loadTags, tagNews, tagsOf } from './model/record-tags.ts';
import { compileQuery, Scope } from './model/scope.ts';
import { SettingsStore } from './model/settings.ts';
import { createTool, showCount } from './panel/tool.ts';
import './search.css';
import { SmartFilter } from './side-panel/row-filter.ts';
import { TagHandler, tagMark } from './tags/tag-popup.ts';

/**
 * Adds the scope, the smart filter and tags to a feed, the list of an object's records. The scope decides which records
 * the server sends, the smart filter which of them show.
 */
class SearchPart implements FeedPart {
  private readonly store: SettingsStore;
  private readonly filter: SmartFilter;
  private readonly scopeButton = createTool('Scope', mdiTuneVariant, () => this.openScope());
  /** Button above the rows that shows the scope in words. It explains why other records are missing. */
  readonly line = h('button', { type: 'button', class: 'feed-scope', onclick: () => this.openScope() });
  private scope: Scope;
  private isInScope: (row: FeedRow) => boolean = () => true;
  private readonly isInFirstQuery: (row: FeedRow) => boolean;
  /** Button for the selected rows. It is hidden until there are tags, because the rows may be selected before that. */
  private tagButton: HTMLElement | null = null;
  private readonly listeners: (() => void)[] = [];
  private isDisposed = false;

  constructor(private readonly host: FeedHost) {
    this.store = new SettingsStore(host.objName);
    this.filter = new SmartFilter(host, this, this.store, (row) => tagsOf(this.series, host.keyOf(row)));
    this.scope = new Scope(host.details);
    this.isInFirstQuery = compileQuery(host.details, host.firstQuery?.expression ?? '');
    this.setScope(this.scope);
    void this.load();
  }

  /** Loads the quick filters and tags while the rows are shown already. Without a network some may be missing. */
  private async load(): Promise<void> {
    const loaded = await Promise.allSettled([this.store.load(), loadTags(this.series)]);
    for (const result of loaded)
      if (result.status === 'rejected') writeLog(`Filters or tags are missing: ${messageOf(result.reason)}`);
    if (this.isDisposed) return;
    this.refresh();
    this.listeners.push(
      tagNews.on('change', (series) => series === this.series && this.host.redraw()),
      this.store.events.on('change', () => this.refresh()),
    );
  }

  /** Applies the loaded or changed quick filters and tags. */
  private refresh(): void {
    this.filter.refresh();
    if (this.tagButton) this.tagButton.hidden = !this.hasTags;
  }

  private get hasTags(): boolean {
    return this.store.settings.tags.length > 0;
  }

  get tools(): readonly HTMLElement[] {
    return [this.scopeButton, this.filter.button];
  }
  get query(): FeedQuery | undefined {
    return this.scope.query;
  }
  get needsInput(): boolean {
    return this.scope.faults.length > 0;
  }
  askUser(): void {
    this.openScope();
  }

  /**
   * Whether a row passes the smart filter and the scope. The scope is tested only for rows that the server has not
   * filtered by it: those of a copy of all records, and waiting transactions.
   */
  keeps(row: FeedRow): boolean {
    const { host } = this;
    const isInQuery = host.firstQuery ? this.isInFirstQuery : this.isInScope;
    return this.filter.keeps(row) && (!(host.isUnfiltered || row.waiting) || isInQuery(row));
  }

  private get series(): string {
    return this.host.details.object?.refSeries || this.host.objName;
  }

  draw(element: HTMLElement, row: FeedRow): void {
    const ids = tagsOf(this.series, this.host.keyOf(row));
    const tags = this.store.settings.tags.filter(({ id }) => ids.includes(id));
    if (!tags.length) return;
    const names = tags.map(({ description }) => description).join(', ');
    const marks = h('span', { class: 'feed-tags', role: 'img', 'aria-label': `Tags: ${names}` }, ...tags.map(tagMark));
    element.querySelector('.feed-facts')?.append(marks);
  }

  createButtons(rows: readonly FeedRow[]): readonly HTMLElement[] {
    const keys = rows.map((row) => this.host.keyOf(row)).filter(Boolean);
    if (!keys.length) return [];
    const open = () => new TagHandler(this.store, this.series, keys).open();
    const attributes = {
      type: 'button',
      title: 'Tag',
      'aria-label': 'Tag',
      hidden: !this.hasTags,
      onclick: open,
    } as const;
    this.tagButton = h('button', attributes, icon(mdiTagOutline));
    return [this.tagButton];
  }

  onRowsChange(): void {
    this.filter.onRowsChange();
    this.drawLine();
  }

  /** Shows the scope in words, unless the list was opened with a query of its own. */
  private drawLine(): void {
    const { summary } = this.scope;
    this.line.textContent = summary;
    this.line.hidden = !summary || Boolean(this.host.firstQuery);
  }

  private setScope(scope: Scope): void {
    this.scope = scope;
    this.isInScope = scope.compile();
    showCount(this.scopeButton, 'Scope', scope.count);
    this.drawLine();
  }

  private openScope(): void {
    const { host, scope } = this;
    const queryBefore = this.needsInput ? 'nothing was asked yet' : JSON.stringify(scope.query);
    const closed = (chosen: Scope | null) => {
      host.showPanel(null);
      this.scopeButton.focus();
      // A filter without its value would find nothing. Removed filters no longer apply, even after Cancel.
      if (!chosen) scope.dropUnanswered();
      this.setScope(chosen ?? scope);
      if (chosen || JSON.stringify(scope.query) !== queryBefore) void host.ask();
    };
    const panel = new HomePagePopUpPanel({ host, scope, closed });
    host.showPanel(panel);
    panel.focus();
  }

  dispose(): void {
    this.isDisposed = true;
    for (const end of this.listeners) end();
  }
}

/** Returns the function that creates the part, once the sheet has loaded. The feed loads its object meanwhile. */
export async function loadSearchPart(): Promise<(host: FeedHost) => FeedPart> {
  await sheets.BoxedFieldsSheet.ensureInjected();
  return (host) => new SearchPart(host);
}

/** Creates the smart filter for the rows of an editor's form, which have no tags. */
export function createSmartFilter(list: RowList, owner: object): RowFilter {
  const store = new SettingsStore(list.details.objName);
  const filter = new SmartFilter(list, owner, store);
  void sheets.BoxedFieldsSheet.ensureInjected();
  store.load().then(
    () => filter.refresh(),
    (error) => writeLog(`Filters are missing: ${messageOf(error)}`),
  );
  return filter;
}
