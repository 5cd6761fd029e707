import { doubleTap, h, keepFingersOff } from '../../kit/index.ts';

/** Style and shortcut of the buttons in an editor's header and footer. The README lists the shortcuts. */
const buttonTypes = {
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

const shortcuts = new Set<string>(Object.values(buttonTypes).map(([, keys]) => keys));

/** Whether the keys edit a text, and so are no shortcut: on a Mac, Alt with these keys deletes a word. */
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

/** A button with its slot in the bar: 1 right, 2 left, 3 in the middle. */
export type PlacedButton = [
  slot: number,
  name: keyof typeof buttonTypes,
  isShown: boolean,
  run: (button: HTMLElement) => unknown,
];

/** The buttons of the page at hand, which can also be pressed by shortcuts. */
export class Buttons {
  private readonly buttonsByKeys = new Map<string, HTMLElement>();
  private shownLabels = '';
  private changedAt = -Infinity;

  clear(): void {
    this.buttonsByKeys.clear();
  }

  /** Creates the buttons of a bar that are to be shown, and returns them by slot. */
  create(buttons: PlacedButton[]): Map<number, HTMLElement> {
    const slots = new Map<number, HTMLElement>();
    for (const [slot, name, isShown, run] of buttons) {
      if (!isShown) continue;
      const [style, keys] = buttonTypes[name];
      // Without this label, a screen reader would read the icon's glyph as a letter.
      const attributes = { 'aria-label': name, 'aria-keyshortcuts': keys, title: `${name} (${nameOfKeys(keys)})` };
      const button = h('button', { type: 'button', class: style, ...attributes, onclick: () => run(button) }, name);
      this.buttonsByKeys.set(keys, button);
      if (!slots.has(slot)) slots.set(slot, h('div'));
      slots.get(slot)!.append(button);
    }
    return slots;
  }

  /**
   * Ignores taps for a moment after the buttons have changed, because the second tap of a double tap would press a new
   * one. To be called when all bars are drawn; `others` are further buttons there.
   */
  ignoreEarlyTaps(...others: HTMLElement[]): void {
    const buttons = [...this.buttonsByKeys.values(), ...others];
    const labels = buttons.map(({ ariaLabel }) => ariaLabel).join();
    if (this.shownLabels && this.shownLabels !== labels) this.changedAt = performance.now();
    this.shownLabels = labels;
    // The same buttons may be drawn again when the step ends. That does not make the time longer.
    const remaining = this.changedAt + doubleTap - performance.now();
    if (remaining > 0) keepFingersOff(buttons, remaining);
  }

  has(keys: string): boolean {
    return this.buttonsByKeys.has(keys);
  }

  press(name: keyof typeof buttonTypes): void {
    this.buttonsByKeys.get(buttonTypes[name][1])?.click();
  }

  /** Presses the button that has the pressed keys as its shortcut. */
  pressByKeys(event: KeyboardEvent): void {
    const button = this.buttonsByKeys.get(shortcutOf(event));
    if (!button) return;
    event.preventDefault();
    button.click();
  }
}
