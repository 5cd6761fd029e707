import { h, Widget } from '../../kit/index.ts';
import './inputs.css';

/** How many rows are measured. Rows differ in height only by missing values, so the highest one fits all. */
const sampleSize = 10;

/** Draws of a long list only the rows that can be seen. All rows are as high as the highest of the first ones. */
export class VirtualList<T> extends Widget<HTMLDivElement> {
  private shown: readonly T[] = [];
  private readonly rows = h('div');
  private readonly drawn = new Map<number, HTMLElement>();
  private readonly scroller: HTMLElement;
  /** Height of a row, and the number of rows that were measured for it. */
  private height = 0;
  private sample = 0;
  private letterWidth = 0;

  /** The list scrolls by itself, or with something that it stands in. */
  constructor(
    private readonly drawRow: (item: T, index: number) => HTMLElement,
    scroller?: HTMLElement,
  ) {
    super(h('div', { class: scroller ? '' : 'virtualList' }));
    this.scroller = scroller ?? this.element;
    this.element.append(this.rows);
    this.listen(this.scroller, 'scroll', () => this.draw(), { passive: true });
    // Its width follows the text size, so its observer tells when rows must be measured again.
    const letter = h('i', { style: 'position:absolute;width:1rem;height:0' });
    this.element.append(letter);
    const size = new ResizeObserver((changes) => {
      const width = changes.find(({ target }) => target === letter)?.contentRect.width;
      if (width && width !== this.letterWidth) {
        if (this.letterWidth) this.forgetHeight();
        this.letterWidth = width;
      }
      this.draw();
    });
    size.observe(letter);
    // The border box ignores the padding, which changes whenever the bars over the list do.
    size.observe(this.scroller, { box: 'border-box' });
    this.onDispose(() => size.disconnect());
  }

  get items(): readonly T[] {
    return this.shown;
  }

  /** Shows other items, from the top. The list must be in the page, because it measures its rows and its own height. */
  set items(items: readonly T[]) {
    this.shown = items;
    this.scroller.scrollTop = 0;
    this.redraw();
  }

  /** Shows changed or additional items. Unchanged rows keep their elements, and the list does not scroll. */
  update(items: readonly T[]): void {
    this.forget((index) => items[index] !== this.shown[index]);
    this.shown = items;
    this.draw();
  }

  /** Draws all visible rows again. */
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

  private forgetHeight(): void {
    this.height = this.sample = 0;
    this.forget(() => true);
  }

  get rowHeight(): number {
    const count = Math.min(this.shown.length, sampleSize);
    if (count <= this.sample || !this.element.isConnected) return this.height;
    const rows = this.shown.slice(0, count).map((item, index) => this.drawRow(item, index));
    this.rows.append(...rows);
    const height = Math.ceil(Math.max(this.height, ...rows.map((row) => row.getBoundingClientRect().height)));
    for (const row of rows) row.remove();
    // Rows of a hidden list have no height: measure again later.
    if (height) this.sample = count;
    if (height !== this.height) this.forget(() => true);
    return (this.height = height);
  }

  /** How far the list is scrolled past its begin. */
  get top(): number {
    const { element, scroller } = this;
    return scroller.scrollTop - (scroller === element ? 0 : element.offsetTop);
  }

  private draw(): void {
    const { rows, rowHeight, shown, top, drawn } = this;
    // Nothing to show, or nowhere yet.
    if (!rowHeight) return;
    const end = Math.min(shown.length, Math.ceil((top + this.scroller.clientHeight) / rowHeight) + 2);
    const first = Math.max(0, Math.min(end, Math.floor(top / rowHeight) - 2));
    this.forget((index) => index < first || index >= end);
    rows.style.cssText = `box-sizing:border-box;padding-top:${first * rowHeight}px;height:${shown.length * rowHeight}px`;
    let next: HTMLElement | null = null;
    for (let index = end - 1; index >= first; index--) {
      let row = drawn.get(index);
      if (!row) {
        row = this.drawRow(shown[index]!, index);
        row.style.height = `${rowHeight}px`;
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
