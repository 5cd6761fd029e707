import { h, keepFingersOff } from '../../kit/index.ts';

interface TokenSettings {
  label?: string;
  readOnly?: boolean;
  separator: string;
  /** Returns the label of a text. */
  labelOf(text: string): string;
  /** Draws a text with more than its label. `replace` sets another text in its place. */
  draw?(text: string, replace: (text: string) => void): Node[];
  /** Called when the user has removed or changed a text. */
  onChange(): void;
}

/** Shows the values of a field that holds several, each with a button that removes it. */
export class Tokens {
  /** The texts by their position. Blank ones stay, so that the rest of the value is stored as it came. */
  private texts: string[] = [];
  private readonly list: HTMLUListElement;

  constructor(
    field: HTMLElement,
    private readonly settings: TokenSettings,
  ) {
    this.list = h('ul', { class: 'token-input-list', 'aria-label': settings.label });
    field.append(this.list);
  }

  get value(): string {
    return this.texts.join(this.settings.separator);
  }
  set value(value: string) {
    this.texts = value.trim() ? value.split(this.settings.separator).map((text) => text.trim()) : [];
    this.draw();
  }

  get labels(): string[] {
    return this.texts.filter(Boolean).map((text) => this.settings.labelOf(text));
  }

  /** Adds one text, or several with separators. Texts that are there already are not added again. */
  add(text: string): void {
    const added = text.split(this.settings.separator).map((part) => part.trim());
    for (const addedText of added) {
      const lowerCase = addedText.toLowerCase();
      if (addedText && !this.texts.some((other) => other.toLowerCase() === lowerCase)) this.texts.push(addedText);
    }
    this.draw();
  }

  private draw(): void {
    const tokens = this.texts.map((text, at) => (text ? [this.drawToken(text, at)] : []));
    this.list.replaceChildren(...tokens.flat());
  }

  private drawToken(text: string, at: number): HTMLElement {
    const { labelOf, draw, readOnly, onChange } = this.settings;
    const label = labelOf(text);
    const put = (other: string) => {
      this.texts[at] = other;
      onChange();
    };
    const token = h('li', { class: 'token-input-token' }, ...(draw?.(text, put) ?? [h('p', {}, label)]));
    if (!draw) token.addEventListener('click', () => token.classList.toggle('token-input-selected-token'));
    if (readOnly) return token;
    const remove = () => {
      const position = [...this.list.children].indexOf(token);
      this.texts.splice(at, 1);
      this.draw();
      onChange();
      // The focus moves to the next token instead of getting lost.
      const buttons = [...this.list.querySelectorAll<HTMLElement>('li > button')];
      (buttons[position] ?? buttons[position - 1])?.focus();
      keepFingersOff(buttons);
    };
    token.append(h('button', { type: 'button', 'aria-label': `Remove ${label}`, onclick: remove }, '×'));
    return token;
  }
}

/** Replaces the line breaks of a pasted text with the separator. The text box would join the lines into one value. */
export function splitPastedLines(box: HTMLInputElement | HTMLTextAreaElement, separator: string): void {
  (box as HTMLElement).addEventListener('paste', (event) => {
    const text = event.clipboardData?.getData('text') ?? '';
    const lines = text.split(/[\r\n\t]+/).filter((line) => line.trim());
    if (lines.length < 2) return;
    event.preventDefault();
    box.setRangeText(lines.join(separator), box.selectionStart ?? 0, box.selectionEnd ?? 0, 'end');
    box.dispatchEvent(new Event('input', { bubbles: true }));
  });
}
