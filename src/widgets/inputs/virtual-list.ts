import { h, Widget } from '../../kit/index.ts';
import './inputs.css';

/** Draws of a long list only the rows that can be seen. All rows are equally high. */
export class VirtualList<T> extends Widget<HTMLDivElement> {
  private shown: readonly T[] = [];
  private readonly rows = h('div');
  private readonly drawn = new Map<number, HTMLElement>();
  private readonly scroller: HTMLElement;

  /** The list scrolls by itself, or with something that it stands in. */
  constructor(
    private readonly rowHeight: number,
    private readonly drawRow: (item: T, index: number) => HTMLElement,
    scroller?: HTMLElement,
  ) {
    super(h('div', { class: scroller ? '' : 'virtualList' }));
    this.scroller = scroller ?? this.element;
    this.element.append(this.rows);
    this.listen(this.scroller, 'scroll', () => this.draw(), { passive: true });
    const size = new ResizeObserver(() => this.draw());
    size.observe(this.scroller);
    this.onDispose(() => size.disconnect());
  }

  get items(): readonly T[] {
    return this.shown;
  }

  /** The list must stand in the page by then: its height tells how many rows there is room for. */
  set items(items: readonly T[]) {
    this.shown = items;
    this.scroller.scrollTop = 0;
    this.redraw();
  }

  /** Some items are others now, or more: what has not changed stays as it is, and so does the place in the list. */
  update(items: readonly T[]): void {
    this.forget((index) => items[index] !== this.shown[index]);
    this.shown = items;
    this.draw();
  }

  /** Rows look different now. */
  redraw(): void {
    this.forget(() => true);
    this.draw();
  }

  private forget(isGone: (index: number) => boolean): void {
    for (const [index, row] of this.drawn) {
      if (!isGone(index)) continue;
      row.remove();
      this.drawn.delete(index);
    }
  }

  /** How far the list is scrolled past its begin. */
  get top(): number {
    const { element, scroller } = this;
    return scroller.scrollTop - (scroller === element ? 0 : element.offsetTop);
  }

  private draw(): void {
    const { rows, rowHeight, shown, top, drawn } = this;
    const end = Math.min(shown.length, Math.ceil((top + this.scroller.clientHeight) / rowHeight) + 2);
    const first = Math.max(0, Math.min(end, Math.floor(top / rowHeight) - 2));
    this.forget((index) => index < first || index >= end);
    rows.style.cssText = `box-sizing:border-box;padding-top:${first * rowHeight}px;height:${shown.length * rowHeight}px`;
    let next: HTMLElement | null = null;
    for (let index = end - 1; index >= first; index--) {
      let row = drawn.get(index);
      if (!row) {
        row = this.drawRow(shown[index]!, index);
        drawn.set(index, row);
        rows.insertBefore(row, next);
      }
      next = row;
    }
  }

  scrollTo(index: number): void {
    const { scroller, rowHeight } = this;
    const top = index * rowHeight;
    if (top < this.top) scroller.scrollTop += top - this.top;
    else if (top + rowHeight > this.top + scroller.clientHeight)
      scroller.scrollTop += top + rowHeight - scroller.clientHeight - this.top;
    this.draw();
  }
}
