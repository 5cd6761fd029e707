import { h, Widget } from '../../kit/index.ts';
import './inputs.css';

/** Number of rows that are measured before the first of them shows. */
const sampleSize = 10;

/**
 * A long list that draws only its visible rows. All rows are as high as the highest of the first ones. When a later row
 * needs more lines, all of them grow.
 */
export class VirtualList<T> extends Widget<HTMLDivElement> {
  private allItems: readonly T[] = [];
  private readonly rows = h('div');
  private readonly drawn = new Map<number, HTMLElement>();
  private readonly scroller: HTMLElement;
  /** Height of a row, and the number of rows that were measured for it. */
  private height = 0;
  private measuredRows = 0;
  /** Widths of the list and of a letter, for which the rows were measured. */
  private widths = '';

  /** `scroller` is the element around the list that scrolls it. By default, the list scrolls by itself. */
  constructor(
    private readonly drawRow: (item: T, index: number) => HTMLElement,
    scroller?: HTMLElement,
  ) {
    super(h('div', { class: scroller ? '' : 'virtualList' }));
    this.scroller = scroller ?? this.element;
    this.element.append(this.rows);
    this.listen(this.scroller, 'scroll', () => this.draw(), { passive: true });
    // The width of this element follows the text size.
    const letter = h('i', { style: 'position:absolute;width:1rem;height:0' });
    this.element.append(letter);
    const size = new ResizeObserver(() => {
      const { offsetWidth } = this.scroller;
      const widths = `${offsetWidth} ${letter.getBoundingClientRect().width}`;
      const isChanged = offsetWidth > 0 && this.widths !== '' && widths !== this.widths;
      if (offsetWidth) this.widths = widths;
      if (isChanged) this.changeHeight(0);
      else this.draw();
    });
    size.observe(letter);
    // The border box ignores the padding, which changes whenever the bars over the list do.
    size.observe(this.scroller, { box: 'border-box' });
    this.onDispose(() => size.disconnect());
  }

  get items(): readonly T[] {
    return this.allItems;
  }

  /** Shows other items, from the top. The list must be in the page, because it measures its rows and its own height. */
  set items(items: readonly T[]) {
    this.allItems = items;
    this.scroller.scrollTop = 0;
    this.redraw();
  }

  /** Shows changed or additional items. Unchanged rows keep their elements, and the list does not scroll. */
  update(items: readonly T[]): void {
    this.removeRows((index) => items[index] !== this.allItems[index]);
    this.allItems = items;
    this.draw();
  }

  /** Draws all visible rows again. */
  redraw(): void {
    this.removeRows(() => true);
    this.draw();
  }

  private removeRows(isGone: (index: number) => boolean): void {
    for (const [index, row] of this.drawn) {
      if (!isGone(index)) continue;
      row.remove();
      this.drawn.delete(index);
    }
  }

  /** Draws the rows with another height, or measures them if it is 0. The row at the top of the screen stays there. */
  private changeHeight(height: number): void {
    const { top, scroller } = this;
    const above = scroller.scrollTop - top;
    const rowsAbove = this.height ? Math.max(0, top) / this.height : 0;
    this.height = height;
    if (!height) this.measuredRows = 0;
    this.removeRows(() => true);
    this.rows.style.height = `${this.allItems.length * this.rowHeight}px`;
    if (rowsAbove) scroller.scrollTop = above + rowsAbove * this.rowHeight;
    this.draw();
  }

  get rowHeight(): number {
    const count = Math.min(this.allItems.length, sampleSize);
    if (count <= this.measuredRows || !this.element.isConnected) return this.height;
    const rows = this.allItems.slice(0, count).map((item, index) => this.drawRow(item, index));
    this.rows.append(...rows);
    const height = Math.ceil(Math.max(this.height, ...rows.map((row) => row.getBoundingClientRect().height)));
    for (const row of rows) row.remove();
    // Rows of a hidden list have no height: measure again later.
    if (height) this.measuredRows = count;
    if (height !== this.height) this.removeRows(() => true);
    return (this.height = height);
  }

  /** Number of pixels by which the list is scrolled. */
  get top(): number {
    const { element, scroller } = this;
    return scroller.scrollTop - (scroller === element ? 0 : element.offsetTop);
  }

  private draw(): void {
    const { rows, rowHeight, allItems, top, drawn } = this;
    // The list is empty, or not in the page yet.
    if (!rowHeight) return;
    const end = Math.min(allItems.length, Math.ceil((top + this.scroller.clientHeight) / rowHeight) + 2);
    const first = Math.max(0, Math.min(end, Math.floor(top / rowHeight) - 2));
    this.removeRows((index) => index < first || index >= end);
    rows.style.cssText = `box-sizing:border-box;padding-top:${first * rowHeight}px;height:${allItems.length * rowHeight}px`;
    const added: HTMLElement[] = [];
    let next: HTMLElement | null = null;
    for (let index = end - 1; index >= first; index--) {
      let row = drawn.get(index);
      if (!row) {
        row = this.drawRow(allItems[index]!, index);
        Object.assign(row.style, { boxSizing: 'border-box', minHeight: `${rowHeight}px` });
        drawn.set(index, row);
        rows.insertBefore(row, next);
        added.push(row);
      }
      next = row;
    }
    const height = Math.max(0, ...added.map((one) => one.offsetHeight));
    if (height > rowHeight) this.changeHeight(height);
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
