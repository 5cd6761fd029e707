/** Number of rows that are drawn at a time. */
const portionSize = 60;

/** Draws a long list in portions: the next rows follow when the user scrolls near the end. */
export class Portions {
  private target: HTMLElement | null = null;
  private count = 0;
  private drawnCount = 0;
  private draw: (index: number) => Node = () => document.createTextNode('');

  /** `scroller` is the element in which the list scrolls. */
  constructor(private readonly scroller: HTMLElement) {
    scroller.addEventListener('scroll', () => this.addPortionNearEnd(), { passive: true });
  }

  /** Empties the target and draws the first rows into it. `draw` makes the row at an index. */
  start(target: HTMLElement, count: number, draw: (index: number) => Node): void {
    Object.assign(this, { target, count, draw, drawnCount: 0 });
    target.replaceChildren();
    this.scroller.scrollTop = 0;
    this.addPortion();
  }

  private addPortion(): void {
    const end = Math.min(this.count, this.drawnCount + portionSize);
    const rows = Array.from({ length: end - this.drawnCount }, (_, index) => this.draw(this.drawnCount + index));
    this.drawnCount = end;
    this.target?.append(...rows);
  }

  private addPortionNearEnd(): void {
    const { scrollTop, clientHeight, scrollHeight } = this.scroller;
    if (this.drawnCount < this.count && scrollHeight - scrollTop < 3 * clientHeight) this.addPortion();
  }
}
