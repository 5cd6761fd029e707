import { Events } from '../base/index.ts';
import { h, Widget } from '../kit/index.ts';
import './zoom.css';

/** Largest factor. The smallest is 1: the content is as wide as the area. */
const maxFactor = 5;
/** Factor to which a double tap enlarges. */
const doubleTapFactor = 2.5;
/** Factor by which the keys "+" and "-" change the size. */
const keyStep = 1.25;

interface Point {
  clientX: number;
  clientY: number;
}
const middleOf = (one: Point, other: Point): Point => ({
  clientX: (one.clientX + other.clientX) / 2,
  clientY: (one.clientY + other.clientY) / 2,
});
const distance = (one: Point, other: Point) =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) || 1;

/**
 * An area whose content the user enlarges with two fingers, a double tap, the wheel and Ctrl, or the keys "+", "-" and
 * "0". The factor is in the style property `--zoom`: the content's style sheet makes it as many times as wide as the
 * area.
 */
export class ZoomArea extends Widget {
  readonly events = new Events<{ zoom: number }>();
  private factor = 1;
  private pinch: { length: number; factor: number } | null = null;

  constructor(readonly content: HTMLElement) {
    super(h('div', { class: 'zoom-area', tabindex: 0 }, content));
    const { element } = this;
    // Only listeners that are not passive may prevent the browser's own zoom.
    const notPassive = { passive: false };
    this.listen(element, 'touchstart', (event) => this.beginPinch(event), notPassive);
    this.listen(element, 'touchmove', (event) => this.followPinch(event), notPassive);
    this.listen(element, 'touchend', () => (this.pinch = null));
    this.listen(element, 'touchcancel', () => (this.pinch = null));
    this.listen(element, 'dblclick', (event) => {
      // A double click on a selectable text selects a word instead.
      if (!(event.target as Element).closest('.pdf-text > span'))
        this.zoomTo(this.factor > 1 ? 1 : doubleTapFactor, event);
    });
    this.listen(element, 'wheel', (event) => this.onWheel(event), notPassive);
    this.listen(element, 'keydown', (event) => this.onKey(event));
  }

  get zoom(): number {
    return this.factor;
  }

  /** Zooms to a factor. The given point of the window, or else the middle, stays in its place. */
  zoomTo(factor: number, point?: Point): void {
    const { element, content } = this;
    const next = Math.min(maxFactor, Math.max(1, factor));
    if (next === this.factor) return;
    const box = element.getBoundingClientRect();
    const [x, y] = point
      ? [point.clientX - box.left, point.clientY - box.top]
      : [element.clientWidth / 2, element.clientHeight / 2];
    const [shareX, shareY] = [
      (element.scrollLeft + x) / content.offsetWidth,
      (element.scrollTop + y) / content.offsetHeight,
    ];
    this.factor = next;
    element.style.setProperty('--zoom', String(next));
    element.classList.toggle('zoomed', next > 1);
    element.scrollTo({
      left: shareX * content.offsetWidth - x,
      top: shareY * content.offsetHeight - y,
      behavior: 'instant',
    });
    this.events.emit('zoom', next);
  }

  private beginPinch(event: TouchEvent): void {
    const [one, other] = event.touches;
    this.pinch = one && other ? { length: distance(one, other), factor: this.factor } : null;
    if (this.pinch) event.preventDefault();
  }

  private followPinch(event: TouchEvent): void {
    const [one, other] = event.touches;
    if (!this.pinch || !one || !other) return;
    event.preventDefault();
    this.zoomTo((this.pinch.factor * distance(one, other)) / this.pinch.length, middleOf(one, other));
  }

  private onWheel(event: WheelEvent): void {
    if (!event.ctrlKey) return;
    event.preventDefault();
    this.zoomTo(this.factor * Math.exp(-event.deltaY / 200), event);
  }

  private onKey(event: KeyboardEvent): void {
    const factors: Record<string, number> = { '+': this.factor * keyStep, '-': this.factor / keyStep, 0: 1 };
    const factor = factors[event.key];
    if (!factor || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    this.zoomTo(factor);
  }
}
