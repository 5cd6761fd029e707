import { messageOf, writeLog } from '../../base/index.ts';
import type { FormField } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { InputField, type FieldSettings } from './field.ts';
import type { Format, FormatView } from './format-registry.ts';

interface FormatSettings extends FieldSettings {
  field: FormField;
  load(): Promise<Format>;
}

/** The text box that stands in for a format whose code could not be loaded. */
class PlainView extends Widget<HTMLInputElement> implements FormatView {
  show(value: string): void {
    this.element.value = value;
  }
}

/** A field that a format draws. The format's code loads with the field. If it cannot be loaded, a text box shows. */
export class FormatInput extends InputField<HTMLDivElement, FormatSettings> {
  // The base class already sets these through `show`. An initial value would remove what they hold then.
  declare private text: string;
  declare private view: FormatView | undefined;

  constructor(settings: FormatSettings) {
    super(h('div', { role: 'group', 'aria-label': settings.label }), settings, 'custom');
    this.element.classList.add('formatField');
    // A group cannot be marked as required, but screen readers read its description.
    this.control.removeAttribute('aria-required');
    if (settings.required) this.control.setAttribute('aria-description', 'Must be filled');
    // The focus goes to the first control of the group.
    this.control.focus = (options) =>
      this.control
        .querySelector<HTMLElement>(':is(input, textarea, select, button, [tabindex="0"]):not(:disabled, [inert] *)')
        ?.focus(options);
    void this.open();
  }

  private async open(): Promise<void> {
    const { field, fieldId, label = '', load } = this.settings;
    const { format, options } = field;
    try {
      const draw = await load();
      if (this.disposed) return;
      const { readOnly } = this;
      const change = (value: string, isTyping?: boolean) => this.enterText(value, isTyping);
      const view = draw({ format, options, fieldId, label, readOnly, change });
      this.onDispose(() => view.dispose());
      this.control.replaceChildren(view.element);
      this.view = view;
      view.show(this.text);
    } catch (error) {
      writeLog(`The format ${format} has not arrived: ${messageOf(error)}`);
      if (!this.disposed) this.drawPlain();
    }
  }

  private drawPlain(): void {
    const { text: value, readOnly } = this;
    const box = h('input', { 'aria-label': this.settings.label, class: 'formatText', value, readonly: readOnly });
    box.addEventListener('input', () => this.enterText(box.value, true));
    box.addEventListener('change', () => this.enterText(box.value));
    const again = () => void this.open();
    const button = h('button', { type: 'button', class: 'formatButton', onclick: again }, 'Try again');
    this.view = new PlainView(box);
    this.control.replaceChildren(
      box,
      h('p', { role: 'status' }, 'This field could not be drawn as it should. ', button),
    );
  }

  private enterText(value: string, isTyping = false): void {
    this.text = value;
    if (isTyping) this.storeValue();
    else this.control.dispatchEvent(new Event('change', { bubbles: true }));
  }

  protected override read(): string {
    return this.text;
  }
  protected override show(value: string): void {
    if (value === this.text) return;
    this.text = value;
    this.view?.show(value);
  }

  protected override faultOf(): string {
    return this.view?.fault ?? '';
  }

  /** Ignores events of the format's controls, which the format handles itself. */
  override handleEvent(event: Event): void {
    if (event.target === this.control) super.handleEvent(event);
  }
}
