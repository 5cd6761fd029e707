import { Directive, output } from '@angular/core';

/** A finger that goes further than this many pixels scrolls. */
const slack = 10;
/** Milliseconds within which a second tap belongs to the first one. */
const doubleTap = 350;

type Place = Pick<Touch, 'clientX' | 'clientY'>;
const wayBetween = (one: Place, other: Place): number =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);

/** Ignores the second half of a double tap when another element has come under the finger. */
function keepSecondTap(element: Element, at: Place): void {
  const ending = new AbortController();
  setTimeout(() => ending.abort(), doubleTap);
  const swallow = (event: Event) => {
    const place = 'changedTouches' in event ? (event as TouchEvent).changedTouches[0]! : (event as MouseEvent);
    if (element.contains(event.target as Node) || wayBetween(place, at) > 2 * slack) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const options = { capture: true, passive: false, signal: ending.signal };
  for (const name of ['pointerdown', 'mousedown', 'touchstart', 'touchend', 'click'])
    window.addEventListener(name, swallow, options);
}

/**
 * A tap, by finger, mouse or key. A finger leaves the focus where it is, so that the keyboard on the screen stays:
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
    if (this.start && touch && wayBetween(touch, this.start) > slack) this.start = null;
  }
  protected end(event: TouchEvent): void {
    const { start } = this;
    this.start = null;
    const button = event.currentTarget as HTMLButtonElement;
    if (!start || button.disabled) return;
    // This keeps the browser from sending a click as well.
    event.preventDefault();
    keepSecondTap(button, start);
    this.onTouchClick.emit();
  }
  protected click(event: MouseEvent): void {
    // A press by key has no place, and `detail` is 0.
    if (event.detail > 0) keepSecondTap(event.currentTarget as Element, event);
    this.onTouchClick.emit();
  }
}
