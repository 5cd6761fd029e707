import { isSomethingInFront } from './front.ts';

/** Parts of the screen that can have shortcuts, each by one handler. */
type Slot = 'editor' | 'footer' | 'home' | 'screen';
type KeyHandler = (event: KeyboardEvent) => void;

const handlers = new Map<Slot, KeyHandler>();

/**
 * Sets the keyboard shortcuts of a slot, in place of its earlier ones. They do nothing while something stands in front
 * of the page.
 */
export function setShortcutHandler(slot: Slot, handler: KeyHandler): void {
  removeShortcutHandler(slot);
  const listener = (event: KeyboardEvent) => {
    if (!isSomethingInFront()) handler(event);
  };
  handlers.set(slot, listener);
  document.addEventListener('keydown', listener);
}

export function removeShortcutHandler(slot: Slot): void {
  const listener = handlers.get(slot);
  if (listener) document.removeEventListener('keydown', listener);
  handlers.delete(slot);
}
