import { isSomethingInFront } from '../../base/index.ts';
import { doubleTap } from '../../kit/index.ts';
import { pressKey } from './press-key.ts';

const modifiers = ['Control', 'Alt', 'Shift', 'Meta', 'AltGraph'];
/** Keys beside the characters that belong to what is typed. */
const typingKeys = ['Enter', 'Tab', 'Backspace', 'Delete', 'ArrowDown', 'ArrowUp'];

/** Resolves when the effects of the last key are done, as between two keys that a user presses. */
const nextTask = () =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(null);
  });

/** The screen whose keys are kept in order. */
interface Typist {
  /** Whether the screen is in front, so that keys are meant for it. */
  isAtHand(): boolean;
  /** Whether keys are a shortcut of the screen, on whichever of its pages. */
  isShortcut(event: KeyboardEvent): boolean;
  /** Whether the page at hand has a button for the shortcut. */
  hasButton(event: KeyboardEvent): boolean;
  /** Tells the user that keys were dropped. */
  tellDropped(): void;
}

/**
 * Keeps the keys that are pressed while a page opens, and presses them there in order. They are never pressed on
 * another page or on a message that appears instead: then they are dropped, with all that follow without a pause.
 */
export class TypedAhead {
  private waiting: KeyboardEvent[] = [];
  private isHeld = false;
  private isPressing = false;
  private isDropping = false;
  private last = { keys: '', time: -Infinity, isKept: false };

  constructor(private readonly typist: Typist) {
    window.addEventListener('keydown', this, true);
  }

  dispose(): void {
    window.removeEventListener('keydown', this, true);
  }

  /** Keeps keys from now on, because a step begins that may open another page. */
  hold(): void {
    this.last.isKept = false;
    this.isHeld = true;
  }

  /** Ends the step. The kept keys are pressed if the page has opened, and dropped if not. */
  release(isOpen: boolean): void {
    this.isHeld = false;
    if (!isOpen) this.drop();
    else if (!this.isPressing) void this.pressWaiting();
  }

  private async pressWaiting(): Promise<void> {
    const { typist, waiting } = this;
    this.isPressing = true;
    while (waiting.length && !this.isHeld) {
      const [event] = waiting as [KeyboardEvent];
      const isLost = typist.isShortcut(event) && !typist.hasButton(event);
      if (isLost || isSomethingInFront() || !typist.isAtHand()) {
        this.drop();
        break;
      }
      pressKey(waiting.shift()!);
      await nextTask();
    }
    this.isPressing = false;
  }

  private drop(): void {
    this.isDropping = this.last.isKept;
    if (this.waiting.splice(0).length) this.typist.tellDropped();
  }

  handleEvent(event: KeyboardEvent): void {
    const { key, repeat, timeStamp } = event;
    const { last, typist } = this;
    if (!event.isTrusted || modifiers.includes(key) || !typist.isAtHand()) return;
    const keys = [event.ctrlKey, event.altKey, event.shiftKey, event.metaKey, key].join();
    const pause = timeStamp - last.time;
    const isShortcut = typist.isShortcut(event);
    // A shortcut that is held down or pressed twice counts once.
    const isSamePress = isShortcut && (repeat || (keys === last.keys && pause < doubleTap));
    const isText = [...key].length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
    const isTyped = isText || isShortcut || typingKeys.includes(key) || event.getModifierState('AltGraph');
    // A message that comes in front while the user types is not what the keys were meant for.
    const isWaiting = this.isHeld || this.isPressing;
    if (isWaiting && last.isKept && isSomethingInFront()) this.isDropping = true;
    this.isDropping &&= pause < doubleTap;
    // On the page of a line there is no button to add another one: the user has not seen that the page is still open.
    const isLost = isShortcut && key === 'Insert' && !typist.hasButton(event);
    if (isLost && !isWaiting && !this.isDropping && !isSomethingInFront()) {
      this.isDropping = true;
      typist.tellDropped();
    }
    const isKept = isWaiting && isTyped && !isSomethingInFront();
    this.last = { keys, time: timeStamp, isKept: isKept || this.isDropping };
    if (this.isDropping || isSamePress || isKept) {
      event.preventDefault();
      event.stopImmediatePropagation();
      if (!this.isDropping && !isSamePress) this.waiting.push(event);
    }
  }
}
