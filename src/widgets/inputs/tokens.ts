import { h } from '../../kit/index.ts';

interface TokenSettings {
  label?: string;
  readOnly?: boolean;
  separator: string;
  /** What is shown of a text. */
  labelOf(text: string): string;
  removed(): void;
}

/** The values of a field that holds several, each with a button that takes it away. */
export class Tokens {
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
    this.texts = this.split(value);
    this.draw();
  }

  private split(text: string): string[] {
    return text
      .split(this.settings.separator)
      .map((part) => part.trim())
      .filter(Boolean);
  }

  /** One text, or several of them. Those that are there already do not join again. */
  add(text: string): void {
    for (const added of this.split(text)) {
      const known = added.toLowerCase();
      if (!this.texts.some((other) => other.toLowerCase() === known)) this.texts.push(added);
    }
    this.draw();
  }

  private draw(): void {
    this.list.replaceChildren(...this.texts.map((text) => this.drawToken(text)));
  }

  private drawToken(text: string): HTMLElement {
    const label = this.settings.labelOf(text);
    const token = h('li', { class: 'token-input-token' }, h('p', {}, label));
    token.addEventListener('click', () => token.classList.toggle('token-input-selected-token'));
    if (this.settings.readOnly) return token;
    const remove = () => {
      const at = this.texts.indexOf(text);
      this.texts.splice(at, 1);
      this.draw();
      this.settings.removed();
      // Keys go on where they were.
      const buttons = this.list.querySelectorAll('button');
      (buttons[at] ?? buttons[at - 1])?.focus();
    };
    token.append(h('button', { type: 'button', 'aria-label': `Remove ${label}`, onclick: remove }, '×'));
    return token;
  }
}
