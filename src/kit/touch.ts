import { h } from './elements.ts';
import { Widget, widgetOf, type WidgetLike } from './widget.ts';

/**
 * Makes a plain element a button: the keyboard reaches it, Enter and Space click it, and screen readers call it one.
 * Real buttons, links and fields stay as they are.
 */
export function actAsButton(element: HTMLElement | SVGElement): void {
  if (element.matches('a[href], button, input, select, textarea, label')) return;
  element.role ??= 'button';
  if (!element.hasAttribute('tabindex')) element.tabIndex = 0;
  element.addEventListener('keydown', (event) => {
    const { altKey, ctrlKey, key, metaKey, target } = event as KeyboardEvent;
    if (target !== element || (key !== 'Enter' && key !== ' ')) return;
    // A key with a modifier is a shortcut of the page.
    if (altKey || ctrlKey || metaKey) return;
    event.preventDefault();
    element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
  });
}

/** A touch that moves no further than this is a click for every browser. */
const steady = 8;

/** Whether something around the element scrolls along with a finger that has gone this way. */
function scrollsAlong(element: Element | null, right: number, down: number): boolean {
  if (!element) return false;
  const { overflowX, overflowY } = getComputedStyle(element);
  const scrolls = (way: number, overflow: string, length: number, room: number) =>
    Math.abs(way) > steady && /auto|scroll/.test(overflow) && length > room;
  return (
    scrolls(right, overflowX, element.scrollWidth, element.clientWidth) ||
    scrolls(down, overflowY, element.scrollHeight, element.clientHeight) ||
    scrollsAlong(element.parentElement, right, down)
  );
}

/** Touches whose end a widget has answered; those around it leave them alone. */
const answered = new WeakSet<Event>();

/**
 * A touch clicks until the finger leaves, also when it wanders too far for the browser's own click. Mouse, pen and keys
 * click as ever, so listeners need "click" only.
 */
function keepTaps(element: HTMLElement, leaves: (touch: Touch, start: Touch) => boolean): void {
  let start: Touch | null = null;
  const press = (touch: Touch | null) => {
    start = touch;
    element.classList.toggle('pressed', Boolean(touch));
  };
  const passive = { passive: true };
  element.addEventListener('touchstart', ({ touches }) => press(touches.length === 1 ? touches[0]! : null), passive);
  element.addEventListener('touchmove', ({ touches }) => start && leaves(touches[0]!, start) && press(null), passive);
  element.addEventListener('touchcancel', () => press(null), passive);
  element.addEventListener('touchend', (event) => {
    const from = start;
    press(null);
    const [touch] = event.changedTouches;
    if (!touch || event.defaultPrevented || answered.has(event)) return;
    const [right, down] = from ? [touch.clientX - from.clientX, touch.clientY - from.clientY] : [0, 0];
    if (from && Math.hypot(right, down) <= steady) return;
    answered.add(event);
    // Once the browser takes the touch for a scrolling one, its end can't be cancelled, and no click follows.
    if (event.cancelable) event.preventDefault();
    else if (scrollsAlong(element, right, down)) return;
    if (!from) return;
    // The focused field must report its change before the click is answered.
    (document.activeElement as HTMLElement | null)?.blur();
    const target = event.target as HTMLElement;
    target.focus({ preventScroll: true });
    target.click();
  });
}

/** Base of widgets that add behaviour to the element of another widget. */
abstract class Wrapper extends Widget {
  constructor(part: WidgetLike) {
    const widget = widgetOf(part);
    super(widget.element);
    this.onDispose(() => widget.dispose());
  }
}

/** A row or label that answers taps; a finger that moves on to scroll does not tap it. */
export class TouchWidget extends Wrapper {
  constructor(part: WidgetLike | string, onTap?: (event: MouseEvent) => void) {
    super(typeof part === 'string' ? h('div', {}, part) : part);
    if (!onTap) return;
    actAsButton(this.element);
    this.element.addEventListener('click', onTap);
    keepTaps(this.element, (touch, start) =>
      [touch.clientX - start.clientX, touch.clientY - start.clientY].some((way) => Math.abs(way) > 25),
    );
  }
}

/** A button of a bar: a tap counts while the finger stays on it. Listen to its element's "click". */
export class TouchWrapper extends Wrapper {
  constructor(part: WidgetLike) {
    super(part);
    actAsButton(this.element);
    keepTaps(this.element, ({ clientX, clientY }) => {
      const box = this.element.getBoundingClientRect();
      // The finger's middle lies a little above and before the place that it covers.
      const [x, y] = [clientX + 10, clientY + 10];
      return x < box.left || x > box.right || y < box.top || y > box.bottom;
    });
  }
}
