import { doubleTap, h, keepFingersOff } from '../../kit/index.ts';

/** Style and keys of the buttons in an editor's header and footer. */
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
      // The glyph beside it would be read out as a letter.
      const button = h(
        'button',
        { type: 'button', class: style, 'aria-label': name, onclick: () => run(button) },
        name,
      );
      this.commands.set(keys, button);
      if (!slots.has(slot)) slots.set(slot, h('div'));
      slots.get(slot)!.append(button);
    }
    return slots;
  }

  /** Runs when all bars are drawn. `others` are buttons that stand there beside its own. */
  settle(...others: HTMLElement[]): void {
    const buttons = [...this.commands.values(), ...others];
    const shown = buttons.map(({ ariaLabel }) => ariaLabel).join();
    if (this.shown && this.shown !== shown) this.changedAt = performance.now();
    this.shown = shown;
    // The same ones may be drawn once more when the step ends.
    const left = this.changedAt + doubleTap - performance.now();
    if (left > 0) keepFingersOff(buttons, left);
  }

  /** Presses the button that the keys stand for. */
  answer(event: KeyboardEvent): void {
    const keys = `${event.ctrlKey ? 'Control+' : ''}${event.altKey ? 'Alt+' : ''}${event.key}`;
    const button = this.commands.get(keys);
    if (!button) return;
    event.preventDefault();
    button.click();
  }
}
