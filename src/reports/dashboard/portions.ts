/** Number of rows that are drawn at a time. */
const portion = 60;

/** Draws a long list in portions: the next rows follow when the user scrolls near the end. */
export class Portions {
  private target: HTMLElement | null = null;
  private count = 0;
  private drawn = 0;
  private draw: (index: number) => Node = () => document.createTextNode('');

  /** `place` is the element that scrolls. */
  constructor(private readonly place: HTMLElement) {
    place.addEventListener('scroll', () => this.goOn(), { passive: true });
  }

  start(target: HTMLElement, count: number, draw: (index: number) => Node): void {
    Object.assign(this, { target, count, draw, drawn: 0 });
    target.replaceChildren();
    this.place.scrollTop = 0;
    this.add();
  }

  private add(): void {
    const end = Math.min(this.count, this.drawn + portion);
    const rows = Array.from({ length: end - this.drawn }, (_, index) => this.draw(this.drawn + index));
    this.drawn = end;
    this.target?.append(...rows);
  }

  private goOn(): void {
    const { scrollTop, clientHeight, scrollHeight } = this.place;
    if (this.drawn < this.count && scrollHeight - scrollTop < 3 * clientHeight) this.add();
  }
}
