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

/** All browsers click after a touch that has moved by no more than this many pixels. */
const clickDistance = 8;

/** Whether the element, or one around it, scrolls with a finger that has moved by these distances. */
function scrollsAlong(element: Element | null, right: number, down: number): boolean {
  if (!element) return false;
  const { overflowX, overflowY } = getComputedStyle(element);
  const scrolls = (distance: number, overflow: string, length: number, room: number) =>
    Math.abs(distance) > clickDistance && /auto|scroll/.test(overflow) && length > room;
  return (
    scrolls(right, overflowX, element.scrollWidth, element.clientWidth) ||
    scrolls(down, overflowY, element.scrollHeight, element.clientHeight) ||
    scrollsAlong(element.parentElement, right, down)
  );
}

/** "touchend" events that a widget has handled. The widgets around it ignore them. */
const answeredTouches = new WeakSet<Event>();

/**
 * Clicks the element after a touch, even when the finger has moved too far for the browser's own click. A touch for
 * which `isLeaving` was true does not click. Listeners need "click" only, as mouse, pen and keys click by themselves.
 */
function clickByTouch(element: HTMLElement, isLeaving: (touch: Touch, start: Touch) => boolean): void {
  let start: Touch | null = null;
  const press = (touch: Touch | null) => {
    start = touch;
    element.classList.toggle('pressed', Boolean(touch));
  };
  const passive = { passive: true };
  element.addEventListener('touchstart', ({ touches }) => press(touches.length === 1 ? touches[0]! : null), passive);
  element.addEventListener(
    'touchmove',
    ({ touches }) => start && isLeaving(touches[0]!, start) && press(null),
    passive,
  );
  element.addEventListener('touchcancel', () => press(null), passive);
  element.addEventListener('touchend', (event) => {
    const from = start;
    press(null);
    const [touch] = event.changedTouches;
    if (!touch || event.defaultPrevented || answeredTouches.has(event)) return;
    const [right, down] = from ? [touch.clientX - from.clientX, touch.clientY - from.clientY] : [0, 0];
    if (from && Math.hypot(right, down) <= clickDistance) return;
    answeredTouches.add(event);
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

/** A row or label that can be tapped. A finger that moves on to scroll does not tap it. */
export class TouchWidget extends Wrapper {
  constructor(part: WidgetLike | string, onTap?: (event: MouseEvent) => void) {
    super(typeof part === 'string' ? h('div', {}, part) : part);
    if (!onTap) return;
    actAsButton(this.element);
    this.element.addEventListener('click', onTap);
    clickByTouch(this.element, (touch, start) =>
      [touch.clientX - start.clientX, touch.clientY - start.clientY].some((distance) => Math.abs(distance) > 25),
    );
  }
}

/** A button of a bar. A touch counts as a tap if the finger stays on it. Listen to its element's "click". */
export class TouchWrapper extends Wrapper {
  constructor(part: WidgetLike) {
    super(part);
    actAsButton(this.element);
    clickByTouch(this.element, ({ clientX, clientY }) => {
      const box = this.element.getBoundingClientRect();
      // The browser reports a point a little above and left of the one that the user aims at.
      const [x, y] = [clientX + 10, clientY + 10];
      return x < box.left || x > box.right || y < box.top || y > box.bottom;
    });
  }
}
