import type { PophelpRow } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import './inputs.css';
import { Tokens } from './tokens.ts';

/** The editor of a form, as its inputs use it. A field id is "Detail1.3.qty": form, row and name of the field. */
export interface FieldHost {
  getValue(fieldId: string): string;
  /** Stores a value. Called with every typed letter, so that nothing is lost when the form is left. */
  setValue(fieldId: string, value: string): void;
  /** Called when the user has left a field whose value he has changed. */
  itemChange(fieldName: string, rowId: string): Promise<void>;
  /** Called when a record was chosen for the field. */
  recordPicked?(fieldId: string, record: PophelpRow): void;
  /** Called for each value that the field gets from a look-up, with the record that it stands for. */
  recordNamed?(value: string, record: PophelpRow): void;
  /** Called with an error message for a field that the user has left. */
  setFault?(fieldId: string, message: string): void;
  /**
   * Called with a message about a text that the field does not know, although the server may accept it. The form shows
   * the message, and stops there once. Without this method, the field refuses such a text.
   */
  warn?(fieldId: string, message: string): void;
  /**
   * Called when the user has left a field whose text may stand for a record. `find` replaces the text with the record's
   * value, or resolves to false if it is no value. The host runs it, and the item change after it, before the form is
   * left. Without this method, a typed text is the value.
   */
  findRecord?(fieldName: string, rowId: string, find: (signal: AbortSignal) => Promise<boolean>): void;
  /**
   * Whether the host runs a search again that has got no answer: `find` then rejects. Otherwise the typed text counts
   * as a code.
   */
  repeatsSearches?: boolean;
}

export interface FieldSettings {
  fieldId: string;
  host: FieldHost;
  label?: string;
  /** Text under the field, which screen readers read with it. */
  description?: string;
  required?: boolean;
  readOnly?: boolean;
  /** Text between the values of a field that holds several. */
  separator?: string;
}

/** Style classes of a field and its label. */
const fieldStyles = {
  text: ['uiTextFieldEditor fontstylewidget', 'uiLabelflickerEditor fontstylewidget'],
  date: ['uiDateFieldEditor fontstylewidget', 'uiLabelflickerEditor uiDateLabelflickerEditor'],
  list: ['materializedListBoxEditor fontstylewidget', 'uiLabelflickerEditor fontstylewidget'],
  custom: ['fontstylewidget', 'fontstylewidget'],
  multiInput: ['multiInputTextBox uiTextFieldEditor fontstylewidget', 'multiInputLabel uiLabelflickerEditor'],
} as const;
export type FieldStyle = keyof typeof fieldStyles;

const describe = (control: HTMLElement, id: string, on: boolean) => {
  const others = (control.getAttribute('aria-describedby') ?? '').split(' ').filter((other) => other && other !== id);
  control.setAttribute('aria-describedby', (on ? [...others, id] : others).join(' '));
};

/** Shows a fault under its field. It is created on first use, because most fields never have one. */
export class FormFieldErrorDecorator {
  private readonly tooltip: HTMLElement;
  private readonly mark: HTMLElement;

  constructor(
    private readonly field: HTMLElement,
    private readonly control: HTMLElement,
    fieldKey: string,
  ) {
    this.tooltip = h('span', { id: `tooltipFieldMessage_${fieldKey}`, class: 'fieldErrTooltiptext', role: 'alert' });
    const image = h('span', { id: `isErrorField_${fieldKey}`, class: 'isErrorFormField', 'aria-hidden': 'true' }, '!');
    this.mark = h('span', { id: `lblFormFieldFlwPnl_${fieldKey}`, class: 'fieldError' }, image, this.tooltip);
    field.append(this.mark);
  }

  /** Shows an error message. The empty text removes it. */
  show(message: string): void {
    const wrong = message !== '';
    this.mark.hidden = !wrong;
    this.tooltip.textContent = message;
    this.field.classList.toggle('wrongField', wrong);
    this.control.setAttribute('aria-invalid', String(wrong));
    describe(this.control, this.tooltip.id, wrong);
  }
}

/**
 * A control with its floating label. It creates few elements at first, because a form builds dozens of fields at once.
 * `show` and `read` run before the fields of a subclass exist, so they can use only the settings.
 */
export class InputField<
  C extends HTMLElement = HTMLElement,
  S extends FieldSettings = FieldSettings,
> extends Widget<HTMLDivElement> {
  declare protected tokens: Tokens | undefined;
  private decorator: FormFieldErrorDecorator | undefined;
  /** The last value that was set or committed. */
  protected committed: string;
  private message = '';

  constructor(
    readonly control: C,
    protected settings: S,
    style: FieldStyle = 'text',
  ) {
    super(document.createElement('div'));
    const { fieldId, label, description, required, readOnly } = settings;
    const [controlClass, labelClass] = fieldStyles[style];
    this.element.className = `inputField ${style}Field veltoCustomInputPanel${label ? '' : '-noLabel'}`;
    control.id = fieldId;
    control.className = controlClass;
    control.setAttribute('fieldId', fieldId);
    this.element.append(control);
    if (label) {
      const text = document.createElement('label');
      text.className = labelClass;
      text.htmlFor = fieldId;
      text.textContent = label;
      this.element.append(text);
    }
    if (description) this.describe(description);
    if (required) control.setAttribute('aria-required', 'true');
    if (readOnly) this.readOnly = true;
    control.addEventListener('input', this);
    control.addEventListener('change', this);
    this.refresh();
    this.committed = this.value;
  }

  get fieldId(): string {
    return this.settings.fieldId;
  }

  /** The value as the editor stores it. Setting it does not notify the editor. */
  get value(): string {
    return this.tokens ? this.tokens.value : this.read();
  }
  set value(value: string) {
    const { separator } = this.settings;
    if (separator) {
      const labelOf = (text: string) => this.labelOf(text);
      this.tokens ??= new Tokens(this.element, { ...this.settings, separator, labelOf, onChange: () => this.commit() });
      this.tokens.value = value;
    } else this.show(value);
    this.committed = this.value;
  }

  /** Reads the value of the control. */
  protected read(): string {
    return (this.control as unknown as HTMLInputElement).value;
  }
  protected show(value: string): void {
    const control = this.control as unknown as HTMLInputElement;
    if (control.value !== value) control.value = value;
  }

  /** Text that shows one of several values. */
  protected labelOf(value: string): string {
    return value;
  }

  /** Shows the editor's current value. */
  refresh(): void {
    this.value = this.settings.host.getValue(this.fieldId);
  }

  /** Returns the error message for the text of the control, or the empty text if it is valid. */
  protected faultOf(): string {
    return '';
  }

  /** The fault in the current text, also before the user has left the field. */
  get fault(): string {
    return this.faultOf();
  }

  /** The fault that shows under the field. It may come from the server. The empty text removes it. */
  get shownFault(): string {
    return this.message;
  }
  set shownFault(message: string) {
    if (message === this.message) return;
    this.message = message;
    this.decorator ??= new FormFieldErrorDecorator(this.element, this.control, this.fieldId);
    this.decorator.show(message);
  }

  get readOnly(): boolean {
    return this.element.classList.contains('readOnlyField');
  }
  set readOnly(readOnly: boolean) {
    // A read-only text can be selected and copied; other controls can only be disabled.
    const isText = this.control.matches('input:not([type]), input[type=text], textarea');
    this.control.toggleAttribute(isText ? 'readonly' : 'disabled', readOnly);
    this.element.classList.toggle('readOnlyField', readOnly);
  }

  private describe(text: string): void {
    const description = h('span', { id: `${this.fieldId}.description`, class: 'uiPopUpTxtLabel' }, text);
    this.element.append(description);
    describe(this.control, description.id, true);
  }

  handleEvent(event: Event): void {
    // Browsers fire "change" when a focused control is removed from the page.
    if (this.disposed) return;
    const { separator } = this.settings;
    // The separator ends one of several values as soon as it is typed.
    if (event.type === 'change' || (separator && this.read().includes(separator))) this.commit();
    else if (event.type === 'input') this.storeValue(event);
  }

  /** Passes the field's value to the editor. */
  protected storeValue(_event?: Event): void {
    this.shownFault = '';
    this.settings.host.setValue(this.fieldId, this.value);
  }

  /** Runs when the user leaves the field. Checks the text, and starts the item change if the value has changed. */
  commit(): void {
    const fault = this.faultOf();
    if (this.tokens && !fault) {
      this.tokens.add(this.read());
      this.show('');
    }
    this.storeValue();
    this.shownFault = fault;
    const { value } = this;
    if (this.shownFault || value === this.committed) return;
    this.committed = value;
    this.reportChange();
  }

  /**
   * Brings an earlier value back, in the control and in the editor. If the editor has worked out other fields for a
   * value in between, it does so again.
   */
  restore(value: string): void {
    const isCommitted = this.committed === value;
    // An unreadable text stands for no value, and would stay.
    if (this.fault) (this.control as unknown as HTMLInputElement).value = '';
    this.value = value;
    this.shownFault = '';
    this.settings.host.setValue(this.fieldId, value);
    if (!isCommitted) this.reportChange();
  }

  private reportChange(): void {
    const [, rowId = '', name = ''] = this.fieldId.split('.');
    void this.settings.host.itemChange(name, rowId);
  }

  /** Sets a value that was chosen in a picker or scanned, as if the user had typed it. */
  enter(value: string): void {
    this.show(value);
    this.control.dispatchEvent(new Event('change', { bubbles: true }));
  }
}

/** The host of inputs outside an editor. It only holds their values, by field id. */
export class FieldValues extends Map<string, string> implements FieldHost {
  constructor(
    values: Iterable<[string, string]> = [],
    private readonly changed: (fieldId: string) => void = () => {},
  ) {
    super(values);
  }
  getValue(fieldId: string): string {
    return this.get(fieldId) ?? '';
  }
  setValue(fieldId: string, value: string): void {
    this.set(fieldId, value);
    this.changed(fieldId);
  }
  async itemChange(): Promise<void> {}
}
