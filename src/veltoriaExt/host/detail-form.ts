/*
 * Builds text inputs that edit an `EnteredDetails` object in place. The constructor passes each
 * input to `bind`, which copies typing straight into that object. Nothing flows back by itself, so
 * after other code changes the object, `refresh` must run to update the inputs.
 */
import { h, Panel } from '../../kit/index.ts';
import type { DetailForm, EnteredDetails, DetailFormSettings } from '../../plugins/core/index.ts';
import { fieldsOf } from '../../plugins/documents/index.ts';

const longestDescription = 60;

/** Plain inputs of the browser for the user's entries about one document. */
export class PlainDetailForm extends Panel implements DetailForm {
  /**
   * Holds one function per bound input, so `isEmpty` can also tell from it whether the form has
   * any inputs.
   */
  private readonly refreshInputs: (() => void)[] = [];

  constructor(details: EnteredDetails, { id, type, hasDescription, readOnly }: DetailFormSettings) {
    super(h('div', { class: 'customizedFeed' }));
    if (hasDescription) {
      const text = h('textarea', {
        class: 'comment-text-area descriptionTextArea',
        id: `DESCR_${id}`,
        'data-id': id,
        rows: 1,
        maxlength: longestDescription,
        placeholder: 'Add Description',
        'aria-label': 'Description',
        dir: 'auto',
      });
      this.bind(text, readOnly, {
        get: () => details.description,
        set: (value) => (details.description = value),
      });
      this.element.append(h('div', { class: 'refDescriptionPanel' }, text));
    }
    for (const { name, label } of fieldsOf(type)) {
      const input = h('input', { type: 'text', dir: 'auto' });
      this.bind(input, readOnly, {
        // A missing field shows as empty text, but its key is only created in `details.fields`
        // once the user types.
        get: () => details.fields[name] ?? '',
        set: (value) => (details.fields[name] = value),
      });
      this.element.append(h('label', { class: 'documentField' }, label, input));
    }
  }

  private bind(
    input: HTMLInputElement | HTMLTextAreaElement,
    readOnly = false,
    { get, set }: { get(): string; set(value: string): void },
  ): void {
    input.readOnly = readOnly;
    // Setting `value` from script fires no `input` event, so showing a value never writes it back.
    const show = () => (input.value = get());
    this.refreshInputs.push(show);
    this.listen(input, 'input', () => void set(input.value));
    show();
  }

  refresh(): void {
    for (const show of this.refreshInputs) show();
  }

  get isEmpty(): boolean {
    return !this.refreshInputs.length;
  }
}
