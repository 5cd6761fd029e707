import { Events } from '../../base/index.ts';
import { h, onLongPress, Widget } from '../../kit/index.ts';
import { VirtualList } from '../../widgets/index.ts';
import { keyOf } from './feed-answer.ts';
import type { FeedRow } from '../../objects/index.ts';

/** Id of a row within the list. A new transaction that waits on the device has no key yet. */
const idOf = (row: FeedRow): string => (row.waiting ? `kept ${row.waiting.place}` : keyOf(row));

/** Milliseconds that a user needs to see that the rows have moved. A touch before that is meant for the old places. */
const reactionTime = 400;
/** Pixels that a finger may move between its touch and the click. */
const clickSlop = 10;

/** Where the rows stood before a change. */
interface Standing {
  /** Time of the change. */
  end: number;
  items: readonly FeedRow[];
  /** Place of the first row on the screen, as if the list was not scrolled. Scrolling is no surprise for the user. */
  start: number;
  rowHeight: number;
}

/** List of a feed's rows, which the user opens or selects. Only visible rows have elements. */
export class FeedList extends Widget {
  readonly events = new Events<{
    open: FeedRow;
    /** The selected rows. Null when the selection has ended, so that a tap opens a row again. */
    selection: readonly FeedRow[] | null;
  }>();
  private readonly list: VirtualList<FeedRow>;
  /** A tap selects a row instead of opening it. */
  private isSelecting = false;
  /** The selected rows by id. A search may have hidden some of them. */
  private readonly chosen = new Map<string, FeedRow>();
  /** Id of the row that the keyboard acts on. */
  private currentId = '';
  /** Where the rows stood before the latest changes, the earliest first. */
  private standings: Standing[] = [];
  /** The row for which the latest touch is meant, the element that was touched, and its height on the screen. */
  private touched: { row: FeedRow | undefined; element: Element | null; y: number } | null = null;

  /** `scroller` is the element around the list that scrolls it. */
  constructor(
    title: string,
    private readonly scroller: HTMLElement,
    private readonly drawRow: (row: FeedRow) => HTMLElement,
  ) {
    super(h('div', { class: 'feed-list', role: 'listbox', tabindex: 0, 'aria-label': title }));
    this.list = new VirtualList<FeedRow>((row, index) => this.draw(row, index), scroller);
    this.element.append(this.list.element);
    // The arrow keys begin at the first visible row.
    this.listen(
      this.element,
      'focus',
      () => this.currentId || this.setCurrent(Math.ceil(this.list.top / this.list.rowHeight)),
    );
    this.listen(this.element, 'pointerdown', (event) => this.onTouch(event), { capture: true });
    this.listen(this.element, 'click', (event) => this.onTap(event));
    this.listen(this.element, 'keydown', (event) => this.onKey(event));
    onLongPress(this, ({ target }) => this.addFeedSelection(this.rowAt(target)));
    this.onDispose(() => this.list.dispose());
  }

  /** Call it before the rows change or move: a touch that follows at once is still meant for their old places. */
  rememberPlaces(): void {
    const now = performance.now();
    const { items, rowHeight, element } = this.list;
    this.standings = this.standings.filter(({ end }) => end > now - reactionTime);
    const start = element.getBoundingClientRect().top + this.scroller.scrollTop;
    this.standings.push({ end: now, items, start, rowHeight });
  }

  private onTouch({ target, clientY }: PointerEvent): void {
    const element = (target as Element).closest('[role=option]');
    const seenRows = this.standings
      .filter(({ end }) => end > performance.now() - reactionTime)
      .map(({ items, start, rowHeight }) => items[Math.floor((clientY + this.scroller.scrollTop - start) / rowHeight)]);
    this.touched = { row: seenRows.find(Boolean) ?? this.rowOf(element), element, y: clientY };
  }

  /** Shows other rows and scrolls to the top. */
  show(rows: readonly FeedRow[]): void {
    this.currentId = '';
    this.scroll(() => (this.list.items = rows));
  }

  /** Scrolls without the user. For his next touch, the rows stand where he has seen them on the screen. */
  private scroll(change: () => unknown): void {
    const before = this.scroller.scrollTop;
    change();
    for (const standing of this.standings) standing.start += this.scroller.scrollTop - before;
  }

  /** Shows changed rows. The row at the top of the screen stays there. */
  update(rows: readonly FeedRow[]): void {
    const { items, top, rowHeight } = this.list;
    const topIndex = Math.floor(top / rowHeight);
    const topRow = topIndex > 0 ? items[topIndex] : undefined;
    this.list.update(rows);
    if (!topRow || topRow === rows[topIndex]) return;
    const newIndex = rows.findIndex((row) => idOf(row) === idOf(topRow));
    const distance = (newIndex - topIndex) * this.list.rowHeight;
    if (newIndex >= 0) this.scroll(() => (this.scroller.scrollTop += distance));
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
    element.classList.toggle('feed-current', idOf(row) === this.currentId);
    element.ariaSelected = String(isChosen);
  }

  private markAll(): void {
    for (const element of this.element.querySelectorAll<HTMLElement>('[role=option]'))
      this.mark(element, this.rowOf(element)!);
  }

  /** Draws the visible rows again. */
  redraw(): void {
    this.list.redraw();
  }

  get selection(): readonly FeedRow[] {
    return [...this.chosen.values()];
  }

  private rowOf(element: Element | null): FeedRow | undefined {
    return element ? this.list.items[Number(element.ariaPosInSet) - 1] : undefined;
  }

  /** The row for which a touch is meant, whatever has moved since. */
  rowAt(target: EventTarget | null): FeedRow | undefined {
    const element = (target as Element).closest('[role=option]');
    return element && element === this.touched?.element ? this.touched.row : this.rowOf(element);
  }

  private onTap(event: MouseEvent): void {
    const { touched } = this;
    // The touched element may be gone, and then the list itself is clicked.
    const isOfTouch = event.detail > 0 && touched !== null && Math.abs(event.clientY - touched.y) < clickSlop;
    const row = isOfTouch ? touched.row : this.rowAt(event.target);
    this.touched = null;
    if (!row) return;
    event.preventDefault();
    this.currentId = idOf(row);
    if (this.isSelecting) this.choose(row);
    else this.events.emit('open', row);
    this.markAll();
  }

  private onKey(event: KeyboardEvent): void {
    const { items } = this.list;
    const index = items.findIndex((row) => idOf(row) === this.currentId);
    const page = Math.max(1, Math.floor(this.scroller.clientHeight / this.list.rowHeight) - 2);
    const steps: Record<string, number> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      Home: -items.length,
      End: items.length,
    };
    const row = items[index];
    if (event.key in steps) this.goTo(index + steps[event.key]!);
    else if (event.key === 'Enter' && row) this.events.emit('open', row);
    else if (event.key === ' ' && row) this.choose(row);
    else if (event.key === 'Escape' && this.isSelecting) this.clearFeedSelection();
    else return;
    event.preventDefault();
  }

  private goTo(requestedIndex: number): void {
    const index = Math.max(0, Math.min(this.list.items.length - 1, requestedIndex));
    this.list.scrollTo(index);
    this.setCurrent(index);
    // The bars of the frame may cover the row.
    this.element.querySelector('.feed-current')?.scrollIntoView({ block: 'nearest' });
  }

  private setCurrent(index: number): void {
    const row = this.list.items[index];
    if (!row) return;
    this.currentId = idOf(row);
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
    if (row.waiting) return;
    const id = idOf(row);
    if (!this.chosen.delete(id)) this.chosen.set(id, row);
    this.isSelecting = true;
    this.showSelection();
  }

  select(rows: readonly FeedRow[]): void {
    for (const row of rows) this.chosen.set(idOf(row), row);
    this.isSelecting = true;
    this.showSelection();
  }

  clearFeedSelection(): void {
    this.chosen.clear();
    this.isSelecting = false;
    this.showSelection();
  }

  /** Marks the selected rows, and tells listeners about them. */
  private showSelection(): void {
    this.element.classList.toggle('feed-selecting', this.isSelecting);
    this.element.ariaMultiSelectable = String(this.isSelecting);
    this.markAll();
    this.events.emit('selection', this.isSelecting ? this.selection : null);
  }
}
