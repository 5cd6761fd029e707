import type { Widget } from './widget.ts';

/** Where a finger, pen or mouse went down. */
export interface PressPoint {
  readonly target: Element;
  readonly x: number;
  readonly y: number;
  readonly byMouse: boolean;
}

/** Distance of a pointer from the place where it went down, and its speed to the right in pixels a millisecond. */
export interface PointerMotion {
  right: number;
  down: number;
  speed: number;
}

/** Callbacks that follow a pointer from the moment a widget takes it until it is let go. */
export interface Drag {
  move(motion: PointerMotion): void;
  drop(motion: PointerMotion): void;
  /** Undoes the drag, because the browser took the pointer away or the user pressed Escape. */
  cancel(): void;
}

/** Functions of a widget that run when a pointer rests or moves on it. For taps, listen to "click". */
export interface PointerHandlers {
  /** The pointer rests in its place. The device's own long press and the menu key count too. */
  press?(event: Event): void;
  /**
   * Called before `press`. Returns a drag if a long press picks something up: it then follows the pointer, and the page
   * does not scroll.
   */
  lift?(point: PressPoint): Drag | null;
  /**
   * Called when the pointer moves away before it has rested. Null leaves the pointer to the page or an outer widget.
   */
  pull?(point: PressPoint, isSideways: boolean, motion: Readonly<PointerMotion>): Drag | null;
  /** How long a pointer rests before it counts as a press, in milliseconds. */
  delay?: number;
  /** Offers the pointer to this widget before the widgets inside it. */
  isFirst?: boolean;
}

/** A pointer that has moved by fewer pixels than this counts as resting. */
const restingDistance = 10;
/** Milliseconds over which the speed of a pointer is measured. */
const speedPeriod = 50;

/**
 * Ignores the click that follows when the pointer is let go, because a long press may have opened another screen under
 * it. The next press counts again.
 */
function ignoreRelease(): void {
  const over = new AbortController();
  const options = { capture: true, signal: over.signal };
  const ignore = (event: MouseEvent) => {
    // A click by the keyboard has no `detail`, and counts.
    if (!event.detail) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('mousedown', ignore, options);
  window.addEventListener('click', ignore, options);
  window.addEventListener('pointerdown', () => over.abort(), options);
}

/** Events "pointermove" with which a widget has started a drag. Other widgets ignore them. */
const handledMoves = new WeakSet<Event>();

/** Follows the pointer that is pressed on a widget, and calls the widget's handlers. */
class Follower {
  private pressPoint: PressPoint | null = null;
  private pointerId = 0;
  private motion: PointerMotion = { right: 0, down: 0, speed: 0 };
  /** Where and when the measuring of the speed began. */
  private speedStart = { right: 0, time: 0 };
  private drag: Drag | null = null;
  private timer = 0;
  /** The pointer has already caused a press or a drag. */
  private isHandled = false;

  constructor(
    private readonly element: HTMLElement,
    private readonly handlers: PointerHandlers,
  ) {}

  begin(event: PointerEvent): void {
    // A second finger ends what the first one does.
    this.end('cancel');
    this.isHandled = false;
    if (event.isPrimary === false || event.button > 0) return;
    const { clientX: x, clientY: y, pointerType } = event;
    this.pointerId = event.pointerId;
    this.pressPoint = { target: event.target as Element, x, y, byMouse: pointerType === 'mouse' };
    this.motion = { right: 0, down: 0, speed: 0 };
    this.speedStart = { right: 0, time: event.timeStamp };
    const { press, lift, delay = 350 } = this.handlers;
    if (press || lift) this.timer = window.setTimeout(() => this.onRest(event), delay);
  }

  /** Called when the pointer has rested long enough, or when the device reports a long press earlier. */
  onRest(event: Event): void {
    clearTimeout(this.timer);
    if (this.isHandled) return;
    this.markHandled();
    if (!this.startDrag(this.pressPoint && this.handlers.lift?.(this.pressPoint))) this.handlers.press?.(event);
  }

  private markHandled(): void {
    this.isHandled = true;
    ignoreRelease();
  }

  /** Starts a drag, if there is one. It follows the pointer also when the touched part is removed from the page. */
  private startDrag(drag: Drag | null | undefined): boolean {
    if (!drag) return false;
    this.drag = drag;
    if (!this.isHandled) this.markHandled();
    this.element.setPointerCapture(this.pointerId);
    return true;
  }

  move(event: PointerEvent): void {
    const { pressPoint: start, motion, speedStart } = this;
    if (!start) return;
    const { clientX, clientY, timeStamp } = event;
    motion.right = clientX - start.x;
    motion.down = clientY - start.y;
    if (timeStamp - speedStart.time >= speedPeriod) {
      motion.speed = (motion.right - speedStart.right) / (timeStamp - speedStart.time);
      this.speedStart = { right: motion.right, time: timeStamp };
    }
    if (this.drag) return this.drag.move(motion);
    if (this.isHandled || Math.hypot(motion.right, motion.down) < restingDistance) return;
    clearTimeout(this.timer);
    const isFree = !handledMoves.has(event);
    if (isFree && this.startDrag(this.handlers.pull?.(start, Math.abs(motion.right) > Math.abs(motion.down), motion))) {
      handledMoves.add(event);
      this.move(event);
    } else this.pressPoint = null;
  }

  end(how: 'drop' | 'cancel'): void {
    clearTimeout(this.timer);
    const { drag, motion } = this;
    this.pressPoint = this.drag = null;
    if (performance.now() - this.speedStart.time > 2 * speedPeriod) motion.speed = 0;
    drag?.[how](motion);
  }

  get isDragging(): boolean {
    return this.drag !== null;
  }

  /** The next press of the menu key counts again. */
  acceptNextPress(): void {
    this.isHandled = false;
  }
}

/** Follows a finger, pen or mouse on a widget, for long presses, swipes and things that are dragged. */
export function onPointer(widget: Widget, handlers: PointerHandlers): void {
  const { element } = widget;
  const follower = new Follower(element, handlers);
  const capture = Boolean(handlers.isFirst);
  widget.listen(element, 'pointerdown', (event) => follower.begin(event), { capture });
  widget.listen(element, 'pointermove', (event) => follower.move(event), { capture });
  widget.listen(element, 'pointerup', () => follower.end('drop'));
  widget.listen(element, 'pointercancel', () => follower.end('cancel'));
  widget.listen(element, 'pointerleave', () => follower.isDragging || follower.end('cancel'));
  widget.onDispose(() => follower.end('cancel'));
  if (handlers.press || handlers.lift) {
    widget.listen(element, 'keydown', () => follower.acceptNextPress());
    widget.listen(element, 'contextmenu', (event) => {
      event.preventDefault();
      follower.onRest(event);
    });
  }
  if (!handlers.lift && !handlers.pull) return;
  widget.listen(element, 'dragstart', (event) => event.preventDefault());
  widget.listen(window, 'keydown', (event) => {
    if (event.key !== 'Escape' || !follower.isDragging) return;
    event.preventDefault();
    follower.end('cancel');
  });
  // The browser scrolls up and down by itself, until something has been picked up.
  if (handlers.pull) element.style.touchAction = 'pan-y';
  if (handlers.lift)
    widget.listen(element, 'touchmove', (event) => follower.isDragging && event.preventDefault(), { passive: false });
}

/** Runs when a finger, pen or mouse rests on the widget; the device's own long press and the menu key count too. */
export const onLongPress = (widget: Widget, run: (event: Event) => void, delay = 500): void =>
  onPointer(widget, { press: run, delay });
