import { doubleTap, h, keepFingersOff } from '../../kit/index.ts';

/** Style and keys of the buttons in an editor's header and footer. The README lists the keys. */
const known = {
  Previous: ['prevButtonIcon icon-back', 'Alt+PageUp'],
  Next: ['nextButtonIcon icon-next', 'Alt+PageDown'],
  Finish: ['finishButtonIcon icon-finish', 'Control+Enter'],
  Done: ['doneButtonIcon icon-tick', 'Control+Enter'],
  Cancel: ['cancelButtonIcon icon-cancel', 'Alt+Backspace'],
  Back: ['backButton icon-back', 'Alt+Backspace'],
  Add: ['addIcon icon-add', 'Alt+Insert'],
  Select: ['plusButton', 'Alt+Enter'],
  Delete: ['deleteIcon icon-delete', 'Alt+Delete'],
  Edit: ['editButtonIcon', 'Alt+Enter'],
  More: ['plusButton', 'Alt+ContextMenu'],
} as const;

const shortcuts = new Set<string>(Object.values(known).map(([, keys]) => keys));

/** Whether the key deletes a word. It does so in a text on a Mac. */
const editsText = ({ key, target }: KeyboardEvent): boolean =>
  /^(Backspace|Delete)$/.test(key) &&
  navigator.platform.startsWith('Mac') &&
  (target as Element).matches('input, textarea');

/** The keys of a shortcut as buttons name them, "Control+Enter" for instance; empty for other keys. */
export function shortcutOf(event: KeyboardEvent): string {
  const { altKey, ctrlKey, key } = event;
  const keys = `${ctrlKey ? 'Control+' : ''}${altKey ? 'Alt+' : ''}${key}`;
  return shortcuts.has(keys) && !editsText(event) ? keys : '';
}

/** The keys of a shortcut as keyboards print them. */
const nameOfKeys = (keys: string) =>
  keys
    .replace('Control', 'Ctrl')
    .replace(/Page(Up|Down)/, 'Page $1')
    .replace('ContextMenu', 'Menu');

/** Slots of a bar: 1 right, 2 left, 3 in the middle. */
export type PlacedButton = [
  slot: number,
  name: keyof typeof known,
  isWanted: boolean,
  run: (button: HTMLElement) => unknown,
];

/** The buttons at hand, which fingers and keys press. */
export class Buttons {
  private readonly commands = new Map<string, HTMLElement>();
  private shown = '';
  private changedAt = -Infinity;

  clear(): void {
    this.commands.clear();
  }

  /** Makes the wanted buttons of a bar, and gives them by slot. */
  create(wanted: PlacedButton[]): Map<number, HTMLElement> {
    const slots = new Map<number, HTMLElement>();
    for (const [slot, name, isWanted, run] of wanted) {
      if (!isWanted) continue;
      const [style, keys] = known[name];
      // Without this label, a screen reader would read the icon's glyph as a letter.
      const told = { 'aria-label': name, 'aria-keyshortcuts': keys, title: `${name} (${nameOfKeys(keys)})` };
      const button = h('button', { type: 'button', class: style, ...told, onclick: () => run(button) }, name);
      this.commands.set(keys, button);
      if (!slots.has(slot)) slots.set(slot, h('div'));
      slots.get(slot)!.append(button);
    }
    return slots;
  }

  /**
   * Ignores taps for a moment after the buttons have changed. Call this when all bars are drawn; `others` are further
   * buttons there.
   */
  settle(...others: HTMLElement[]): void {
    const buttons = [...this.commands.values(), ...others];
    const shown = buttons.map(({ ariaLabel }) => ariaLabel).join();
    if (this.shown && this.shown !== shown) this.changedAt = performance.now();
    this.shown = shown;
    // The same buttons may be drawn again when the step ends: then only the rest of the time counts.
    const left = this.changedAt + doubleTap - performance.now();
    if (left > 0) keepFingersOff(buttons, left);
  }

  has(keys: string): boolean {
    return this.commands.has(keys);
  }

  press(name: keyof typeof known): void {
    this.commands.get(known[name][1])?.click();
  }

  /** Presses the button that the keys stand for. */
  answer(event: KeyboardEvent): void {
    const button = this.commands.get(shortcutOf(event));
    if (!button) return;
    event.preventDefault();
    button.click();
  }
}
