import { Directive, output } from '@angular/core';

/** A finger that goes further than this many pixels scrolls. */
const slack = 10;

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
    '(click)': 'onTouchClick.emit()',
  },
})
export class TouchClickDirective {
  readonly onTouchClick = output<void>();
  private start: Touch | null = null;

  protected begin({ touches }: TouchEvent): void {
    this.start = touches.length === 1 ? touches[0]! : null;
  }
  protected move({ touches: [touch] }: TouchEvent): void {
    if (!this.start || !touch) return;
    const way = Math.hypot(touch.clientX - this.start.clientX, touch.clientY - this.start.clientY);
    if (way > slack) this.start = null;
  }
  protected end(event: TouchEvent): void {
    const isTap = this.start !== null && !(event.currentTarget as HTMLButtonElement).disabled;
    this.start = null;
    if (!isTap) return;
    // No click follows.
    event.preventDefault();
    this.onTouchClick.emit();
  }
}
