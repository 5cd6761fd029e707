import type { Widget } from './widget.ts';

/** Where a finger, pen or mouse went down. */
export interface Touched {
  readonly target: Element;
  readonly x: number;
  readonly y: number;
  readonly byMouse: boolean;
}

/** Distance of a pointer from the place where it went down, and its speed to the right in pixels a millisecond. */
export interface Pulled {
  right: number;
  down: number;
  speed: number;
}

/** Callbacks that follow a pointer from the moment a widget takes it until it is let go. */
export interface Drag {
  move(pulled: Pulled): void;
  drop(pulled: Pulled): void;
  /** Undoes the drag, because the browser took the pointer away or the user pressed Escape. */
  cancel(): void;
}

/** Callbacks by which a widget answers a pointer. A tap is not among them: it stays the browser's own "click". */
export interface PointerHand {
  /** The pointer rests in its place. The device's own long press and the menu key count too. */
  press?(event: Event): void;
  /**
   * Called before `press`. Returns a drag if a long press picks something up: it then follows the pointer, and the page
   * does not scroll.
   */
  lift?(touched: Touched): Drag | null;
  /**
   * Called when the pointer moves away before it has rested. Null leaves the pointer to the page or an outer widget.
   */
  pull?(touched: Touched, isSideways: boolean, pulled: Readonly<Pulled>): Drag | null;
  /** How long a pointer rests before it counts as a press, in milliseconds. */
  delay?: number;
  /** The widget is asked before those inside it. */
  isFirst?: boolean;
}

/** A pointer that has moved by fewer pixels than this counts as resting. */
const steady = 10;
/** Milliseconds over which the speed of a pointer is measured. */
const stretch = 50;

/**
 * Ignores the click that follows when the pointer is let go, as a long press may have opened another screen under it.
 * The next press counts again.
 */
function hushRelease(): void {
  const over = new AbortController();
  const options = { capture: true, signal: over.signal };
  const hush = (event: MouseEvent) => {
    // A click by the keyboard has no `detail`, and counts.
    if (!event.detail) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('mousedown', hush, options);
  window.addEventListener('click', hush, options);
  window.addEventListener('pointerdown', () => over.abort(), options);
}

/** Pointer moves that a widget has taken. Other widgets ignore them. */
const taken = new WeakSet<Event>();

/** One pointer on its way over a widget. */
class Follower {
  private touched: Touched | null = null;
  private pointerId = 0;
  private pulled: Pulled = { right: 0, down: 0, speed: 0 };
  private mark = { right: 0, time: 0 };
  private drag: Drag | null = null;
  private timer = 0;
  /** The pointer has already caused a press or a drag. */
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

  /** Called when the pointer has rested long enough, or when the device reports a long press earlier. */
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

  /** Gives the widget every further move of the pointer, also when the touched part is removed from the page. */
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
