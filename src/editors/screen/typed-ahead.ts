import { isSomethingInFront } from '../../base/index.ts';
import { doubleTap } from '../../kit/index.ts';
import { pressKey } from './press-key.ts';

const modifiers = ['Control', 'Alt', 'Shift', 'Meta', 'AltGraph'];
/** Keys beside the characters that belong to what is typed. */
const typingKeys = ['Enter', 'Tab', 'Backspace', 'Delete', 'ArrowDown', 'ArrowUp'];

/** The screen whose keys are kept in order. */
interface Typist {
  /** Nothing lies over the screen that the keys could be meant for. */
  isAtHand(): boolean;
  /** Whether keys are a shortcut of the screen, on whichever of its pages. */
  isShortcut(event: KeyboardEvent): boolean;
  /** Whether the page at hand has a button for the shortcut. */
  hasButton(event: KeyboardEvent): boolean;
  /** The user does not want to wait any longer. */
  giveUp(): void;
  /** Keys were dropped. */
  tellDropped(): void;
}

/**
 * Keeps the keys that are pressed while a page opens, and presses them there in order. They are never pressed on
 * another page or on a message that appears instead: then they are dropped, with all that follow without a pause.
 */
export class TypedAhead {
  private waiting: KeyboardEvent[] = [];
  private isHeld = false;
  private isDropping = false;
  private last = { keys: '', time: -Infinity, isKept: false };

  constructor(private readonly typist: Typist) {
    window.addEventListener('keydown', this, true);
  }

  dispose(): void {
    window.removeEventListener('keydown', this, true);
  }

  /** A step begins that may open another page. */
  hold(): void {
    this.isHeld = true;
  }

  /** The step has ended. */
  release(isOpen: boolean): void {
    const { typist, waiting } = this;
    this.isHeld = false;
    let isInOrder = isOpen;
    while (isInOrder && waiting.length && !this.isHeld) {
      const [event] = waiting as [KeyboardEvent];
      const isLost = typist.isShortcut(event) && !typist.hasButton(event);
      isInOrder = !isLost && !isSomethingInFront() && typist.isAtHand();
      if (isInOrder) pressKey(waiting.shift()!);
    }
    if (isInOrder) return;
    this.isDropping = this.last.isKept;
    if (waiting.splice(0).length) typist.tellDropped();
  }

  handleEvent(event: KeyboardEvent): void {
    const { key, repeat, timeStamp } = event;
    const { last, typist } = this;
    if (!event.isTrusted || modifiers.includes(key) || !typist.isAtHand()) return;
    const keys = [event.ctrlKey, event.altKey, event.shiftKey, event.metaKey, key].join();
    const pause = timeStamp - last.time;
    const isShortcut = typist.isShortcut(event);
    // Held down, or pressed twice, they count as one press.
    const isSamePress = isShortcut && (repeat || (keys === last.keys && pause < doubleTap));
    const isText = [...key].length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
    const isTyped = isText || isShortcut || typingKeys.includes(key) || event.getModifierState('AltGraph');
    // A message has come in front while the user typed on.
    if (this.isHeld && last.isKept && isSomethingInFront()) this.isDropping = true;
    this.isDropping &&= pause < doubleTap;
    // Whoever adds a line on the page of another one has not seen that it is still open.
    if (isShortcut && !this.isHeld && !this.isDropping && !isSomethingInFront() && !typist.hasButton(event)) {
      this.isDropping = true;
      typist.tellDropped();
    }
    const isKept = this.isHeld && isTyped && !isSomethingInFront();
    this.last = { keys, time: timeStamp, isKept: isKept || this.isDropping };
    if (this.isHeld && key === 'Escape' && !isSomethingInFront()) {
      this.waiting.length = 0;
      typist.giveUp();
    } else if (this.isDropping || isSamePress || isKept) {
      event.preventDefault();
      event.stopImmediatePropagation();
      if (!this.isDropping && !isSamePress) this.waiting.push(event);
    }
  }
}
