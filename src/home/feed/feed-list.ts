import { Events } from '../../base/index.ts';
import { h, onLongPress, Widget } from '../../kit/index.ts';
import { VirtualList } from '../../widgets/index.ts';
import { keyOf } from './feed-answer.ts';
import type { FeedRow } from '../../objects/index.ts';

const idOf = (row: FeedRow): string => (row.kept ? `kept ${row.kept.place}` : keyOf(row));

/** Rows of a feed, to open or to choose. Only those near the screen have elements. */
export class FeedList extends Widget {
  readonly events = new Events<{
    open: FeedRow;
    /** The chosen rows; null when the selection has ended, and a tap opens a row again. */
    selection: readonly FeedRow[] | null;
  }>();
  private readonly list: VirtualList<FeedRow>;
  /** A tap chooses a row instead of opening it. */
  private isSelecting = false;
  /** The chosen rows by id. A search may have hidden some of them. */
  private readonly chosen = new Map<string, FeedRow>();
  /** Id of the row that the keyboard acts on. */
  private current = '';

  /** The scroller must stand in the page. */
  constructor(
    title: string,
    private readonly scroller: HTMLElement,
    private readonly drawRow: (row: FeedRow) => HTMLElement,
  ) {
    super(h('div', { class: 'feed-list', role: 'listbox', tabindex: 0, 'aria-label': title }));
    this.list = new VirtualList<FeedRow>((row, index) => this.draw(row, index), scroller);
    this.element.append(this.list.element);
    // Keys begin with the first row in sight.
    this.listen(
      this.element,
      'focus',
      () => this.current || this.pointAt(Math.ceil(this.list.top / this.list.rowHeight)),
    );
    this.listen(this.element, 'click', (event) => this.onTap(event));
    this.listen(this.element, 'keydown', (event) => this.onKey(event));
    onLongPress(this, ({ target }) => this.addFeedSelection(this.rowAt(target)));
    this.onDispose(() => this.list.dispose());
  }

  /** Shows other rows and scrolls to the top. */
  show(rows: readonly FeedRow[]): void {
    this.current = '';
    this.list.items = rows;
  }

  /** Shows changed rows without moving what the user is looking at. */
  update(rows: readonly FeedRow[]): void {
    const { items, top, rowHeight } = this.list;
    const at = Math.floor(top / rowHeight);
    const first = at > 0 ? items[at] : undefined;
    this.list.update(rows);
    if (!first || first === rows[at]) return;
    const now = rows.findIndex((row) => idOf(row) === idOf(first));
    if (now >= 0) this.scroller.scrollTop += (now - at) * rowHeight;
  }

  private draw(row: FeedRow, index: number): HTMLElement {
    const element = this.drawRow(row);
    element.role = 'option';
    element.id = `feed-row-${index}`;
    element.ariaPosInSet = String(index + 1);
    element.ariaSetSize = '-1';
    this.mark(element, row);
    return element;
  }

  private mark(element: HTMLElement, row: FeedRow): void {
    const isChosen = this.chosen.has(idOf(row));
    element.classList.toggle('selected-feed', isChosen);
    element.classList.toggle('feed-current', idOf(row) === this.current);
    element.ariaSelected = String(isChosen);
  }

  private markAll(): void {
    for (const element of this.element.querySelectorAll<HTMLElement>('[role=option]'))
      this.mark(element, this.rowAt(element)!);
  }

  /** Draws the visible rows again. */
  redraw(): void {
    this.list.redraw();
  }

  get selection(): readonly FeedRow[] {
    return [...this.chosen.values()];
  }

  rowAt(target: EventTarget | null): FeedRow | undefined {
    const element = (target as Element).closest('[role=option]');
    return element ? this.list.items[Number(element.ariaPosInSet) - 1] : undefined;
  }

  private onTap(event: Event): void {
    const row = this.rowAt(event.target);
    if (!row) return;
    event.preventDefault();
    this.current = idOf(row);
    if (this.isSelecting) this.choose(row);
    else this.events.emit('open', row);
    this.markAll();
  }

  private onKey(event: KeyboardEvent): void {
    const { items } = this.list;
    const at = items.findIndex((row) => idOf(row) === this.current);
    const page = Math.max(1, Math.floor(this.scroller.clientHeight / this.list.rowHeight) - 2);
    const steps: Record<string, number> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      Home: -items.length,
      End: items.length,
    };
    const row = items[at];
    if (event.key in steps) this.goTo(at + steps[event.key]!);
    else if (event.key === 'Enter' && row) this.events.emit('open', row);
    else if (event.key === ' ' && row) this.choose(row);
    else if (event.key === 'Escape' && this.isSelecting) this.clearFeedSelection();
    else return;
    event.preventDefault();
  }

  private goTo(wanted: number): void {
    const index = Math.max(0, Math.min(this.list.items.length - 1, wanted));
    this.list.scrollTo(index);
    this.pointAt(index);
    // The bars of the frame may cover the row.
    this.element.querySelector('.feed-current')?.scrollIntoView({ block: 'nearest' });
  }

  private pointAt(index: number): void {
    const row = this.list.items[index];
    if (!row) return;
    this.current = idOf(row);
    this.markAll();
    this.element.setAttribute('aria-activedescendant', `feed-row-${index}`);
  }

  /** Begins a selection with the pressed row, or ends the current selection. */
  private addFeedSelection(row: FeedRow | undefined): void {
    if (this.isSelecting && this.chosen.size) this.clearFeedSelection();
    else if (row) this.choose(row);
  }

  /** Adds a row to the selection, or removes it. Transactions that wait on the device can only be opened. */
  private choose(row: FeedRow): void {
    if (row.kept) return;
    const id = idOf(row);
    if (!this.chosen.delete(id)) this.chosen.set(id, row);
    this.isSelecting = true;
    this.tell();
  }

  select(rows: readonly FeedRow[]): void {
    for (const row of rows) this.chosen.set(idOf(row), row);
    this.isSelecting = true;
    this.tell();
  }

  clearFeedSelection(): void {
    this.chosen.clear();
    this.isSelecting = false;
    this.tell();
  }

  private tell(): void {
    this.element.classList.toggle('feed-selecting', this.isSelecting);
    this.element.ariaMultiSelectable = String(this.isSelecting);
    this.markAll();
    this.events.emit('selection', this.isSelecting ? this.selection : null);
  }
}
