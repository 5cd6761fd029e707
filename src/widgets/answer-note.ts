import { h, Widget } from '../kit/index.ts';
import { failureText, isOffline } from '../net/index.ts';
import type { SuiteAnswer } from '../objects/index.ts';
import './answer-note.css';

export type NoteParts = (string | HTMLElement)[];

interface AnswerWords<Value> {
  /** Subject of the note's sentences, "The inbox" for instance. */
  name: string;
  /** Describes a loaded value, for instance that it is empty. */
  describe?(value: Value): NoteParts;
}

/** Returns a sentence with the reason why the server has not answered, as far as the device knows it. */
export const unreachedReason = (): string => (isOffline() ? 'You are offline.' : 'The server cannot be reached.');

const toElements = (parts: NoteParts) => parts.map((part) => (typeof part === 'string' ? h('span', {}, part) : part));

const failureParts = (words: string, detail: string, reload: () => unknown): NoteParts => [
  words,
  ...(detail ? [h('small', {}, detail)] : []),
  tryAgain(reload),
];

const tryAgain = (reload: () => unknown) => h('button', { type: 'button', onclick: () => void reload() }, 'Try again');

/**
 * Creates a note in place of something that could not be loaded, with the reason and a button that tries again. It also
 * tries again when the network returns. Give null for `error` if the user knows the reason already.
 */
export function failureNote(words: string, error: unknown, reload: () => unknown): HTMLElement {
  const parts = toElements(failureParts(words, error ? failureText(error) : '', reload));
  const note = h('div', { class: 'answer-note', role: 'alert' }, ...parts);
  window.addEventListener('online', () => void (note.isConnected && reload()), { once: true });
  return note;
}

/** Says that an answer is loading, failed, out of date or empty. When the network returns, it reloads the answer. */
export class AnswerNote<Value> extends Widget {
  private text = '';

  constructor(
    private readonly answer: SuiteAnswer<Value>,
    private readonly words: AnswerWords<Value>,
  ) {
    super(h('div', { class: 'answer-note', role: 'status', hidden: true }));
    this.onDispose(answer.events.on('change', () => this.draw()));
    this.listen(window, 'online', () => answer.isOffline && void answer.reload());
    this.draw();
  }

  /** Draws the note. Call it when something else that `describe` reads has changed. */
  draw(): void {
    const parts = toElements(this.createParts());
    const text = parts.map(({ textContent }) => textContent).join('\n');
    // Screen readers would repeat an unchanged text, and its button would lose the focus.
    if (text === this.text) return;
    this.text = text;
    // Over a list the note takes little room.
    this.element.classList.toggle('answer-note-short', this.answer.value !== undefined);
    this.element.hidden = !parts.length;
    this.element.replaceChildren(...parts);
  }

  private createParts(): NoteParts {
    const { value, isLoading, failure } = this.answer;
    const { name, describe } = this.words;
    const reload = () => this.answer.reload();
    const oldValueNote = value !== undefined ? ' This is what you last saw.' : '';
    if (this.answer.isOffline) return [unreachedReason() + oldValueNote, tryAgain(reload)];
    if (failure !== null) return failureParts(`${name} could not be loaded.${oldValueNote}`, failure, reload);
    if (value !== undefined) return describe?.(value) ?? [];
    return isLoading ? ['Loading'] : [];
  }
}
