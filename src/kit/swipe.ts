import { onPointer, type Drag, type PressPoint } from './pointer.ts';
import { Widget, widgetOf, type WidgetLike } from './widget.ts';

/** Owner of a strip of pages. `navigate` is called when a swipe leads to another page, which it shows by `goToPage`. */
export interface SwipeOwner {
  navigate(page: number): void;
}

export interface SwipeSettings {
  /** Whether a swipe may start at this place; by default it starts at the sides of the window. */
  startsAt?(point: PressPoint): boolean;
  /** Pixels that a swipe must cover to lead on; by default a fifth of the page. */
  threshold?: number;
  /** Whether the strip also follows a finger that pulls it past its first or last page. */
  isElastic?: boolean;
}

/** Part of the window at either side in which a swipe may start; the middle belongs to the page itself. */
const edgeZone = 0.25;
const isAtSide = ({ x }: PressPoint): boolean => {
  const zone = window.innerWidth * edgeZone;
  return x < zone || x > window.innerWidth - zone;
};
/** Part of a page's width that a swipe must cover to lead on. */
const minimalShare = 0.2;
/** A swipe that is pulled back by this many pixels is cancelled. */
const pullBackTolerance = 10;
/** A swipe that drifts further up or down than this many pixels is cancelled. */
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
    onPointer(this, { pull: (point, isSideways) => (isSideways && startsAt(point) ? this.swipe() : null) });
  }

  get currentPage(): number {
    return this.page;
  }

  goToPage(page: number, isAnimated = false): void {
    if (!this.hasPage(page)) return;
    this.page = page;
    this.moveStrip(0, isAnimated ? 0.3 : 0);
  }

  /** Shows by a small movement that there is no further page: 1 forward, -1 backward. */
  bounce(direction: number): void {
    this.moveStrip(50 * direction, 0.1);
    setTimeout(() => this.moveStrip(0, 0.1), 100);
  }

  /** Call it after the size of the container has changed. */
  refresh(): void {
    this.moveStrip();
  }

  /** Whether the strip has this page. A hidden strip has no width to count its pages by, so that any page counts. */
  private hasPage(page: number): boolean {
    const { clientWidth } = this.element;
    return page >= 1 && (!clientWidth || page <= Math.max(1, Math.floor(this.strip.clientWidth / clientWidth)));
  }

  private moveStrip(pulled = 0, seconds = 0): void {
    this.strip.style.transition = `transform ${seconds}s`;
    this.strip.style.transform = `translate3d(${(1 - this.page) * this.element.clientWidth - pulled}px, 0, 0)`;
  }

  private swipe(): Drag {
    /** Direction of the swipe: 1 forward, -1 backward. */
    let direction = 0;
    /** Longest distance that the strip was pulled in this direction, in pixels. */
    let longestPull = 0;
    let isOver = false;
    const cancel = () => {
      if (!isOver) this.moveStrip();
      isOver = true;
    };
    return {
      move: ({ right, down }) => {
        if (isOver) return;
        direction ||= -Math.sign(right);
        const pull = -right * direction;
        if (Math.abs(down) > maximalDrift || pull < longestPull - pullBackTolerance) return cancel();
        longestPull = Math.max(longestPull, pull);
        if (this.settings.isElastic || this.hasPage(this.page + direction)) this.moveStrip(-right);
      },
      drop: () => {
        if (isOver) return;
        const next = this.page + direction;
        const { threshold = this.element.clientWidth * minimalShare } = this.settings;
        const leadsOn = longestPull > threshold && this.hasPage(next);
        if (leadsOn && this.owner) this.owner.navigate(next);
        else this.moveStrip(0, 0.3);
      },
      cancel,
    };
  }
}
