import { Directive, output } from '@angular/core';

/** A finger that moves further than this many pixels scrolls. */
const maxTapMovement = 10;
/** Milliseconds within which a second tap belongs to the first one. */
const doubleTapTime = 350;

type Point = Pick<Touch, 'clientX' | 'clientY'>;
const distanceBetween = (one: Point, other: Point): number =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);

/** Ignores the second tap of a double tap if the first tap has brought another element under the finger. */
function ignoreSecondTap(element: Element, firstTap: Point): void {
  const listeners = new AbortController();
  setTimeout(() => listeners.abort(), doubleTapTime);
  const swallow = (event: Event) => {
    const point = 'changedTouches' in event ? (event as TouchEvent).changedTouches[0]! : (event as MouseEvent);
    if (element.contains(event.target as Node) || distanceBetween(point, firstTap) > 2 * maxTapMovement) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const options = { capture: true, passive: false, signal: listeners.signal };
  for (const name of ['pointerdown', 'mousedown', 'touchstart', 'touchend', 'click'])
    window.addEventListener(name, swallow, options);
}

/**
 * Emits taps by finger, mouse or key. A finger does not move the focus, so that the keyboard on the screen stays open:
 * `<button touch-click (onTouchClick)="send()">`
 */
@Directive({
  selector: '[touch-click]',
  host: {
    '(touchstart)': 'begin($event)',
    '(touchmove)': 'move($event)',
    '(touchend)': 'end($event)',
    '(click)': 'click($event)',
  },
})
export class TouchClickDirective {
  readonly onTouchClick = output<void>();
  private start: Touch | null = null;

  protected begin({ touches }: TouchEvent): void {
    this.start = touches.length === 1 ? touches[0]! : null;
  }
  protected move({ touches: [touch] }: TouchEvent): void {
    if (this.start && touch && distanceBetween(touch, this.start) > maxTapMovement) this.start = null;
  }
  protected end(event: TouchEvent): void {
    const { start } = this;
    this.start = null;
    const button = event.currentTarget as HTMLButtonElement;
    if (!start || button.disabled) return;
    // This keeps the browser from sending a click as well.
    event.preventDefault();
    ignoreSecondTap(button, start);
    this.onTouchClick.emit();
  }
  protected click(event: MouseEvent): void {
    // `detail` is 0 for a press by key, which has no position.
    if (event.detail > 0) ignoreSecondTap(event.currentTarget as Element, event);
    this.onTouchClick.emit();
  }
}
