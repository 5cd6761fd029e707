import { Widget, widgetOf, type WidgetLike } from './widget.ts';

/** Told when a swipe leads to another page, which it then shows by `goToPage`. */
export interface SwipeOwner {
  navigate(page: number): void;
}

/** Part of the window at either side in which a swipe may start; the middle belongs to the page itself. */
const edgeZone = 0.25;
/** Part of a page's width that a swipe must cover to lead on. */
const farEnough = 0.2;
const steady = 10;
const maximalDrift = 45;

/** Swipes sideways through a strip of pages inside a container, with a finger, pen or mouse. */
export class SwipeNavigate extends Widget {
  owner: SwipeOwner | null = null;
  private readonly strip: HTMLElement;
  private page = 1;
  /** `way` is 1 forward and -1 backward, 0 before the first move; `far` is how far the strip was pulled that way. */
  private swipe: { x: number; y: number; way: number; far: number } | null = null;

  constructor(container: WidgetLike, strip: WidgetLike) {
    super(widgetOf(container).element);
    this.strip = widgetOf(strip).element;
    this.element.style.touchAction = 'pan-y';
    this.listen(this.element, 'pointerdown', (event) => this.begin(event));
    this.listen(this.element, 'pointermove', (event) => this.move(event));
    this.listen(this.element, 'pointerup', () => this.finish());
    this.listen(this.element, 'pointercancel', () => this.snapBack());
    this.listen(this.element, 'dragstart', (event) => event.preventDefault());
  }

  get currentPage(): number {
    return this.page;
  }

  goToPage(page: number): void {
    if (!this.has(page)) return;
    this.page = page;
    this.place();
  }

  /** After the container has got another size. */
  refresh(): void {
    this.place();
  }

  private has(page: number): boolean {
    return page >= 1 && page <= Math.max(1, Math.floor(this.strip.clientWidth / this.element.clientWidth));
  }

  private place(pulled = 0, seconds = 0): void {
    this.strip.style.transition = `transform ${seconds}s`;
    this.strip.style.transform = `translate3d(${(1 - this.page) * this.element.clientWidth - pulled}px, 0, 0)`;
  }

  private begin({ clientX: x, clientY: y, isPrimary, button }: PointerEvent): void {
    const zone = window.innerWidth * edgeZone;
    const startsAtEdge = x < zone || x > window.innerWidth - zone;
    this.swipe = isPrimary && button === 0 && startsAtEdge ? { x, y, way: 0, far: 0 } : null;
  }

  private move({ clientX, clientY, pointerId }: PointerEvent): void {
    const { swipe } = this;
    if (!swipe) return;
    const pulled = swipe.x - clientX;
    if (Math.abs(clientY - swipe.y) > maximalDrift) return this.snapBack();
    if (!swipe.way) {
      if (Math.abs(pulled) < steady) return;
      swipe.way = Math.sign(pulled);
      this.element.setPointerCapture(pointerId);
    }
    const far = pulled * swipe.way;
    if (far < swipe.far - steady) return this.snapBack();
    swipe.far = Math.max(swipe.far, far);
    if (this.has(this.page + swipe.way)) this.place(pulled);
  }

  private finish(): void {
    const { swipe } = this;
    if (!swipe) return;
    this.swipe = null;
    const next = this.page + swipe.way;
    const leadsOn = swipe.far > this.element.clientWidth * farEnough && this.has(next);
    if (leadsOn && this.owner) this.owner.navigate(next);
    else this.place(0, 0.3);
  }

  private snapBack(): void {
    if (this.swipe) this.place();
    this.swipe = null;
  }
}
