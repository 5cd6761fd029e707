import { onPointer, type Drag, type Touched } from './pointer.ts';
import { Widget, widgetOf, type WidgetLike } from './widget.ts';

/** Owner of a strip of pages. It is called when a swipe leads to another page, and shows that page by `goToPage`. */
export interface SwipeOwner {
  navigate(page: number): void;
}

export interface SwipeSettings {
  /** Whether a swipe may start at this place; by default it starts at the sides of the window. */
  startsAt?(touched: Touched): boolean;
  /** Pixels that a swipe must cover to lead on; by default a fifth of the page. */
  threshold?: number;
}

/** Part of the window at either side in which a swipe may start; the middle belongs to the page itself. */
const edgeZone = 0.25;
const isAtSide = ({ x }: Touched): boolean => {
  const zone = window.innerWidth * edgeZone;
  return x < zone || x > window.innerWidth - zone;
};
/** Part of a page's width that a swipe must cover to lead on. */
const farEnough = 0.2;
/** A swipe that is pulled back by this many pixels is cancelled. */
const steady = 10;
const maximalDrift = 45;

/** Swipes sideways through a strip of pages inside a container, with a finger, pen or mouse. */
export class SwipeNavigate extends Widget {
  owner: SwipeOwner | null = null;
  private readonly strip: HTMLElement;
  private page = 1;

  constructor(
    container: WidgetLike,
    strip: WidgetLike,
    private readonly settings: SwipeSettings = {},
  ) {
    super(widgetOf(container).element);
    this.strip = widgetOf(strip).element;
    const startsAt = settings.startsAt ?? isAtSide;
    onPointer(this, { pull: (touched, isSideways) => (isSideways && startsAt(touched) ? this.swipe() : null) });
  }

  get currentPage(): number {
    return this.page;
  }

  goToPage(page: number, isAnimated = false): void {
    if (!this.has(page)) return;
    this.page = page;
    this.place(0, isAnimated ? 0.3 : 0);
  }

  /** Shows by a small movement that there is no further page: 1 forward, -1 backward. */
  bounce(way: number): void {
    this.place(50 * way, 0.1);
    setTimeout(() => this.place(0, 0.1), 100);
  }

  /** Call it after the size of the container has changed. */
  refresh(): void {
    this.place();
  }

  /** Whether the strip has this page. A hidden strip has no width to count its pages by, so that any page counts. */
  private has(page: number): boolean {
    const { clientWidth } = this.element;
    return page >= 1 && (!clientWidth || page <= Math.max(1, Math.floor(this.strip.clientWidth / clientWidth)));
  }

  private place(pulled = 0, seconds = 0): void {
    this.strip.style.transition = `transform ${seconds}s`;
    this.strip.style.transform = `translate3d(${(1 - this.page) * this.element.clientWidth - pulled}px, 0, 0)`;
  }

  private swipe(): Drag {
    /** Direction of the swipe: 1 forward, -1 backward. */
    let way = 0;
    /** Longest distance that the strip was pulled in this direction. */
    let far = 0;
    let isOver = false;
    const cancel = () => {
      if (!isOver) this.place();
      isOver = true;
    };
    return {
      move: ({ right, down }) => {
        if (isOver) return;
        way ||= -Math.sign(right);
        const now = -right * way;
        if (Math.abs(down) > maximalDrift || now < far - steady) return cancel();
        far = Math.max(far, now);
        if (this.has(this.page + way)) this.place(-right);
      },
      drop: () => {
        if (isOver) return;
        const next = this.page + way;
        const { threshold = this.element.clientWidth * farEnough } = this.settings;
        const leadsOn = far > threshold && this.has(next);
        if (leadsOn && this.owner) this.owner.navigate(next);
        else this.place(0, 0.3);
      },
      cancel,
    };
  }
}
