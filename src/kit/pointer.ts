import type { Widget } from './widget.ts';

/** Where a finger, pen or mouse went down. */
export interface Touched {
  readonly target: Element;
  readonly x: number;
  readonly y: number;
  readonly byMouse: boolean;
}

/** How far it has come since, and how fast it goes on to the right, in pixels a millisecond. */
export interface Pulled {
  right: number;
  down: number;
  speed: number;
}

/** What follows a pointer until it is let go. */
export interface Drag {
  move(pulled: Pulled): void;
  drop(pulled: Pulled): void;
  /** The browser took the pointer away, or the user pressed Escape: all is as it was before. */
  cancel(): void;
}

/** What a widget does with a pointer. A tap is no part of it: it stays the browser's own "click". */
export interface PointerHand {
  /** The pointer rests in its place. The device's own long press and the menu key count too. */
  press?(event: Event): void;
  /** Asked before `press`: what is picked up by resting on it follows the pointer, and the page does not scroll. */
  lift?(touched: Touched): Drag | null;
  /** Asked when the pointer leaves its place before it has rested. Null leaves it to the page, or to what is around. */
  pull?(touched: Touched, isSideways: boolean, pulled: Readonly<Pulled>): Drag | null;
  /** How long a pointer rests before it counts as a press, in milliseconds. */
  delay?: number;
  /** The widget is asked before those inside it. */
  isFirst?: boolean;
}

/** So far a pointer may wander in its place. */
const steady = 10;
/** The speed is that of the last stretch which took so many milliseconds. */
const stretch = 50;

/**
 * Letting go presses nothing, not even what has come under the pointer meanwhile: a long press may have opened another
 * screen. What is pressed next counts again.
 */
function hushRelease(): void {
  const over = new AbortController();
  const options = { capture: true, signal: over.signal };
  const hush = (event: MouseEvent) => {
    // Keys click too.
    if (!event.detail) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('mousedown', hush, options);
  window.addEventListener('click', hush, options);
  window.addEventListener('pointerdown', () => over.abort(), options);
}

/** Moves with which a widget has taken the pointer: the others leave it alone. */
const taken = new WeakSet<Event>();

/** One pointer on its way over a widget. */
class Follower {
  private touched: Touched | null = null;
  private pointerId = 0;
  private pulled: Pulled = { right: 0, down: 0, speed: 0 };
  private mark = { right: 0, time: 0 };
  private drag: Drag | null = null;
  private timer = 0;
  /** The pointer has done something already. */
  private isSpent = false;

  constructor(
    private readonly element: HTMLElement,
    private readonly hand: PointerHand,
  ) {}

  begin(event: PointerEvent): void {
    // A second finger ends what the first one does.
    this.end('cancel');
    this.isSpent = false;
    if (event.isPrimary === false || event.button > 0) return;
    const { clientX: x, clientY: y, pointerType } = event;
    this.pointerId = event.pointerId;
    this.touched = { target: event.target as Element, x, y, byMouse: pointerType === 'mouse' };
    this.pulled = { right: 0, down: 0, speed: 0 };
    this.mark = { right: 0, time: event.timeStamp };
    const { press, lift, delay = 350 } = this.hand;
    if (press || lift) this.timer = window.setTimeout(() => this.rest(event), delay);
  }

  /** The pointer has rested, or the device says so before our own time is up. */
  rest(event: Event): void {
    clearTimeout(this.timer);
    if (this.isSpent) return;
    this.spend();
    if (!this.take(this.touched && this.hand.lift?.(this.touched))) this.hand.press?.(event);
  }

  private spend(): void {
    this.isSpent = true;
    hushRelease();
  }

  /** From now on the widget gets every move, also where the touched part leaves the page. */
  private take(drag: Drag | null | undefined): boolean {
    if (!drag) return false;
    this.drag = drag;
    if (!this.isSpent) this.spend();
    this.element.setPointerCapture(this.pointerId);
    return true;
  }

  move(event: PointerEvent): void {
    const { touched, pulled, mark } = this;
    if (!touched) return;
    const { clientX, clientY, timeStamp } = event;
    pulled.right = clientX - touched.x;
    pulled.down = clientY - touched.y;
    if (timeStamp - mark.time >= stretch) {
      pulled.speed = (pulled.right - mark.right) / (timeStamp - mark.time);
      this.mark = { right: pulled.right, time: timeStamp };
    }
    if (this.drag) return this.drag.move(pulled);
    if (this.isSpent || Math.hypot(pulled.right, pulled.down) < steady) return;
    clearTimeout(this.timer);
    const isFree = !taken.has(event);
    if (isFree && this.take(this.hand.pull?.(touched, Math.abs(pulled.right) > Math.abs(pulled.down), pulled))) {
      taken.add(event);
      this.move(event);
    } else this.touched = null;
  }

  end(how: 'drop' | 'cancel'): void {
    clearTimeout(this.timer);
    const { drag, pulled } = this;
    this.touched = this.drag = null;
    if (performance.now() - this.mark.time > 2 * stretch) pulled.speed = 0;
    drag?.[how](pulled);
  }

  get isDragging(): boolean {
    return this.drag !== null;
  }

  /** The next press of the menu key counts again. */
  forget(): void {
    this.isSpent = false;
  }
}

/**
 * The one way to follow a finger, pen or mouse on a widget: long presses, rows that are swiped, things that are moved.
 */
export function onPointer(widget: Widget, hand: PointerHand): void {
  const { element } = widget;
  const follower = new Follower(element, hand);
  const capture = Boolean(hand.isFirst);
  widget.listen(element, 'pointerdown', (event) => follower.begin(event), { capture });
  widget.listen(element, 'pointermove', (event) => follower.move(event), { capture });
  widget.listen(element, 'pointerup', () => follower.end('drop'));
  widget.listen(element, 'pointercancel', () => follower.end('cancel'));
  widget.listen(element, 'pointerleave', () => follower.isDragging || follower.end('cancel'));
  widget.onDispose(() => follower.end('cancel'));
  if (hand.press || hand.lift) {
    widget.listen(element, 'keydown', () => follower.forget());
    widget.listen(element, 'contextmenu', (event) => {
      event.preventDefault();
      follower.rest(event);
    });
  }
  if (!hand.lift && !hand.pull) return;
  widget.listen(element, 'dragstart', (event) => event.preventDefault());
  widget.listen(window, 'keydown', (event) => {
    if (event.key !== 'Escape' || !follower.isDragging) return;
    event.preventDefault();
    follower.end('cancel');
  });
  // The browser scrolls up and down by itself, until something has been picked up.
  if (hand.pull) element.style.touchAction = 'pan-y';
  if (hand.lift)
    widget.listen(element, 'touchmove', (event) => follower.isDragging && event.preventDefault(), { passive: false });
}

/** Runs when a finger, pen or mouse rests on the widget; the device's own long press and the menu key count too. */
export const onLongPress = (widget: Widget, run: (event: Event) => void, delay = 500): void =>
  onPointer(widget, { press: run, delay });
