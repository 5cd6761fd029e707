type Slot = 'editor' | 'footer' | 'home' | 'screen';
type KeyHandler = (event: KeyboardEvent) => void;

const handlers = new Map<Slot, KeyHandler>();

/** Keyboard shortcuts of the screen at hand: one handler a slot, a new one takes the old one's place. */
export function setShortcutHandler(slot: Slot, handler: KeyHandler): void {
  removeShortcutHandler(slot);
  handlers.set(slot, handler);
  document.addEventListener('keydown', handler);
}

export function removeShortcutHandler(slot: Slot): void {
  const handler = handlers.get(slot);
  if (handler) document.removeEventListener('keydown', handler);
  handlers.delete(slot);
}
