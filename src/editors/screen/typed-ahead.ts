import { isSomethingInFront } from '../../base/index.ts';
import { doubleTap } from '../../kit/index.ts';
import { pressKey } from './press-key.ts';

const modifiers = ['Control', 'Alt', 'Shift', 'Meta', 'AltGraph'];
/** Keys that belong to typing, beside the characters. */
const typingKeys = ['Enter', 'Tab', 'Backspace', 'Delete', 'ArrowDown', 'ArrowUp'];

/** Resolves when the effects of the last key are done, as between two keys that a user presses. */
const nextTask = () =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(null);
  });

/** The screen that the keys are meant for. */
interface KeyScreen {
  /** Whether no other screen lies over this one. */
  isInFront(): boolean;
  /** Whether the keys are a shortcut on any page of the screen. */
  isShortcut(event: KeyboardEvent): boolean;
  /** Whether the page at hand has a button for the shortcut. */
  hasButton(event: KeyboardEvent): boolean;
  /** Tells the user that keys were dropped. */
  showDropped(): void;
}

/** A character, a shortcut or another key that belongs to typing. */
const isTyped = (event: KeyboardEvent, isShortcut: boolean): boolean => {
  const isCharacter = [...event.key].length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
  return isCharacter || isShortcut || typingKeys.includes(event.key) || event.getModifierState('AltGraph');
};

/** Where a pressed key goes: to the page at hand, to the page that is about to open, or nowhere. */
type Destination = 'page' | 'next page' | 'nowhere';

/**
 * Collects the keys that are pressed while a page opens, and presses them there in order. If a message or another page
 * appears instead, the keys are dropped, and also those that follow without a pause.
 */
export class TypedAhead {
  /** Keys for the next page. */
  private readonly collected: KeyboardEvent[] = [];
  /** Whether a step runs that may open another page. */
  private isStepRunning = false;
  private isPressing = false;
  /** Whether a shortcut is being handled, which may begin a step. */
  private isShortcutPressed = false;
  /** Whether a shortcut has begun the step: its user may be typing without looking. */
  private isBegunByShortcut = false;
  /** Whether the user has to be told that keys are dropped. */
  private isDropUntold = false;
  private last = { keys: '', time: -Infinity, destination: 'page' as Destination };

  constructor(private readonly screen: KeyScreen) {
    window.addEventListener('keydown', this, true);
  }

  dispose(): void {
    window.removeEventListener('keydown', this, true);
  }

  /** Collects keys from now on, because a step begins that may open another page. */
  hold(): void {
    // A key that was collected during an earlier step does not count as typed ahead of this one.
    if (this.last.destination === 'next page') this.last.destination = 'page';
    this.isStepRunning = true;
    this.isBegunByShortcut = this.isShortcutPressed || this.isPressing;
  }

  /**
   * Ends the step. The collected keys are pressed if the page has opened, and dropped if not. After a failed step that
   * a shortcut has begun, the next keys are dropped, too, if they come without a pause.
   */
  release(isOpen: boolean, hasFailed = false): void {
    this.isStepRunning = false;
    if (!isOpen) this.drop(hasFailed && this.isBegunByShortcut);
    else if (!this.isPressing) void this.pressCollected();
  }

  private async pressCollected(): Promise<void> {
    const { screen, collected } = this;
    this.isPressing = true;
    while (collected.length && !this.isStepRunning) {
      const [event] = collected as [KeyboardEvent];
      const hasNoButton = screen.isShortcut(event) && !screen.hasButton(event);
      if (hasNoButton || isSomethingInFront() || !screen.isInFront()) {
        this.drop();
        break;
      }
      pressKey(collected.shift()!);
      await nextTask();
    }
    this.isPressing = false;
  }

  /** Drops the collected keys, and those that the user still types behind them. */
  private drop(isTypedOn = false): void {
    if (this.last.destination === 'next page') this.last.destination = 'nowhere';
    const wereCollected = this.collected.splice(0).length > 0;
    if (!wereCollected && !isTypedOn) return;
    // A key that follows at once is meant for the next page, too: the user cannot have seen yet that it did not open.
    this.last = { ...this.last, time: performance.now(), destination: 'nowhere' };
    this.isDropUntold = !wereCollected;
    if (wereCollected) this.screen.showDropped();
  }

  handleEvent(event: KeyboardEvent): void {
    const { key, repeat, timeStamp: time } = event;
    if (!event.isTrusted || modifiers.includes(key) || !this.screen.isInFront()) return;
    // A step may wait for a scale, and the user types the weight in its place.
    if ((event.target as Element).closest('.scanWeighing')) return;
    const { last } = this;
    const keys = [event.ctrlKey, event.altKey, event.shiftKey, event.metaKey, key].join();
    const isWithoutPause = time - last.time < doubleTap;
    const isShortcut = this.screen.isShortcut(event);
    const destination = this.findDestination(event, isShortcut, isWithoutPause);
    if (destination === 'nowhere' && this.isDropUntold) this.screen.showDropped();
    this.isDropUntold = false;
    this.last = { keys, time, destination };
    // A shortcut that is held down or pressed twice counts once.
    const isSamePress = isShortcut && (repeat || (keys === last.keys && isWithoutPause));
    if (destination === 'page' && !isSamePress) {
      this.isShortcutPressed = isShortcut;
      // The step begins while the browser reports the key.
      if (isShortcut) setTimeout(() => (this.isShortcutPressed = false));
      return;
    }
    event.preventDefault();
    event.stopImmediatePropagation();
    if (destination === 'next page' && !isSamePress) this.collected.push(event);
  }

  private findDestination(event: KeyboardEvent, isShortcut: boolean, isWithoutPause: boolean): Destination {
    const { last, screen } = this;
    const isPageOpening = this.isStepRunning || this.isPressing;
    if (isWithoutPause && last.destination === 'nowhere') return 'nowhere';
    if (isSomethingInFront()) {
      // The keys of a user who types on are not meant for a message that appears meanwhile.
      const isTypedOn = isPageOpening && isWithoutPause && last.destination === 'next page';
      return isTypedOn ? 'nowhere' : 'page';
    }
    if (isPageOpening) return isTyped(event, isShortcut) ? 'next page' : 'page';
    // On the page of a line there is no button to add another one: the user has not seen that the page is still open.
    if (!isShortcut || event.key !== 'Insert' || screen.hasButton(event)) return 'page';
    screen.showDropped();
    return 'nowhere';
  }
}
