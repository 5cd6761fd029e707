import { failureText } from '../../net/index.ts';
import './write-box.css';
import { h, keepFingersOff, Panel } from '../../kit/index.ts';

interface WriteBoxSettings {
  placeholder: string;
  button: string;
  style: string;
  /** Resolves when the server has the text. */
  send(text: string): Promise<void>;
}

/** A box for a text that is sent to others. It is emptied when the server has the text. An error shows below it. */
export class WriteBox extends Panel<HTMLFormElement> {
  readonly text = h('textarea', { class: 'write-text', rows: 1, dir: 'auto' });
  readonly tools = h('div', { class: 'write-tools' });
  private readonly fault = h('p', { class: 'write-fault', role: 'alert' });
  private readonly button = h('button', { type: 'submit', class: 'socialPostButton' });
  private isSending = false;

  constructor(private readonly settings: WriteBoxSettings) {
    super(h('form', { class: `write-box ${settings.style}` }));
    this.text.placeholder = this.text.ariaLabel = settings.placeholder;
    this.button.textContent = settings.button;
    this.tools.append(this.button);
    this.element.append(this.text, this.fault, this.tools);
    this.element.addEventListener('submit', (event) => {
      event.preventDefault();
      void this.send();
    });
    // An error message is about the text as it was sent.
    this.text.addEventListener('input', () => this.showError(''));
    // The message may have said that there is no network.
    this.listen(window, 'online', () => this.showError(''));
  }

  /** Empties the box, also of the message about its text. */
  empty(): void {
    this.text.value = '';
    this.showError('');
  }

  showError(words: string): void {
    this.fault.textContent = words;
  }

  private async send(): Promise<void> {
    if (this.isSending) return;
    this.isSending = this.text.readOnly = true;
    this.button.ariaBusy = 'true';
    this.showError('');
    try {
      await this.settings.send(this.text.value);
      this.empty();
      // The second tap of a double tap would post an empty text.
      keepFingersOff([this.button]);
    } catch (error) {
      this.showError(failureText(error));
      this.text.focus();
    } finally {
      this.isSending = this.text.readOnly = false;
      this.button.ariaBusy = null;
    }
  }
}
