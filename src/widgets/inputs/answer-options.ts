/*
 * Lets the user edit the answers to a question, which are stored as a JSON list in a single field
 * value. The field shows only the number of answers, and a tap opens a popup that builds one row
 * per answer from that value. While the popup is open, the rows themselves hold the state: the
 * JSON is read from them afresh for the length display and again on submit. Only a submit that
 * passes the checks hands the new JSON back to the field.
 */
import { h, VeltoAlertBox } from '../../kit/index.ts';
import { EntryPopup } from './entry-popup.ts';
import { InputField, type FieldSettings } from './field.ts';

/** One answer to a question. The value of the field is a JSON list of them. */
interface AnswerOption {
  OPTION: string;
  IS_CORRECT_ANSW?: 'Y';
}

export interface AnswerOptionsSettings extends FieldSettings {
  maxLength: number;
  /** Only one answer is the correct one. */
  single?: boolean;
}

/**
 * Text that is not valid JSON, or JSON that is not a list such as {}, counts as no answers, so the
 * popup then opens with blank rows and the field shows "0 answers".
 */
function readOptions(json: string): AnswerOption[] {
  try {
    const options = JSON.parse(json) as unknown;
    return Array.isArray(options) ? (options as AnswerOption[]) : [];
  } catch {
    return [];
  }
}

const blankRows = 4;

class AnswerOptionsPopup extends EntryPopup {
  private readonly rows = h('div', { class: 'verticalPanelContent' });
  private readonly length = h('span');

  constructor(
    private readonly settings: AnswerOptionsSettings,
    value: string,
    private readonly onDone: (json: string) => void,
  ) {
    super((settings.label ?? '').replaceAll(':', ''));
    const add = () => this.addRow().focus();
    const more = h('button', { type: 'button', class: 'optionAddAnotherIcon icon-addAnother', onclick: add }, 'Add');
    const footer = h('div', { class: 'answerOptionsFooter' }, this.length, more);
    this.element.append(this.rows, ...(settings.readOnly ? [] : [footer]));
    const options = readOptions(value);
    for (const option of options.length ? options : Array<AnswerOption>(blankRows).fill({ OPTION: '' }))
      this.addRow(option);
    // Input events bubble, so this one listener also serves rows that are added later, for typing
    // and ticking alike.
    this.rows.addEventListener('input', () => this.showLength());
    this.showLength();
  }

  private addRow(option: AnswerOption = { OPTION: '' }): HTMLInputElement {
    const at = this.rows.childElementCount + 1;
    const { single, fieldId: name, readOnly } = this.settings;
    // Radio buttons that share a name exclude each other, which keeps a single answer correct
    // without further code.
    const correct = h('input', {
      type: single ? 'radio' : 'checkbox',
      name,
      disabled: readOnly,
      checked: option.IS_CORRECT_ANSW === 'Y',
      'aria-label': `Answer ${at} is correct`,
    });
    const text = h('input', {
      value: option.OPTION,
      readonly: readOnly,
      placeholder: `Answer ${at}`,
      'aria-label': `Answer ${at}`,
    });
    this.rows.append(h('div', { class: 'answerOption' }, correct, text));
    return text;
  }

  private get json(): string {
    const options = [...this.rows.children].flatMap((row): AnswerOption[] => {
      // Relies on the order in which addRow appends the two inputs. A row without text is left
      // out, even if it is ticked.
      const [correct, text] = row.children as unknown as [HTMLInputElement, HTMLInputElement];
      if (!text.value) return [];
      return [correct.checked ? { OPTION: text.value, IS_CORRECT_ANSW: 'Y' } : { OPTION: text.value }];
    });
    return JSON.stringify(options);
  }

  private showLength(): void {
    // Counts the JSON, not just the typed text: a lone answer "Yes" takes 18 characters, or 40
    // when marked correct, and blank rows alone give 2 for "[]".
    const { length } = this.json;
    this.length.textContent = `${length}/${this.settings.maxLength}`;
    this.length.classList.toggle('tooLong', length > this.settings.maxLength);
  }

  /** Returns the error message for the answers, or the empty text if they are valid. */
  private faultOf(json: string): string {
    const { maxLength } = this.settings;
    if (json.length > maxLength) return `Length should be less than ${maxLength}`;
    // A typed answer cannot imitate this marker, because JSON.stringify escapes the quotes inside
    // it.
    return json.includes('"IS_CORRECT_ANSW":"Y"') ? '' : 'Please select atleast one correct answer';
  }

  protected override submit(): boolean {
    // Returns before the checks, so a stored value that would fail them raises no alert when it is
    // only read.
    if (this.settings.readOnly) return true;
    const { json } = this;
    const fault = this.faultOf(json);
    if (fault) void VeltoAlertBox.getInstance().showAlert(fault);
    else this.onDone(json);
    return !fault;
  }
}

/** A field for the answers to a question. It shows their number, and a tap opens them. */
export class AnswerOptionsInput extends InputField<HTMLButtonElement, AnswerOptionsSettings> {
  constructor(settings: AnswerOptionsSettings) {
    super(h('button', { type: 'button' }), settings, 'custom');
    this.control.classList.add('iconPanelView');
    // Answers that cannot be changed can be read.
    this.control.disabled = false;
    this.control.addEventListener('click', () => {
      new AnswerOptionsPopup(settings, this.value, (json) => this.enter(json)).show();
    });
  }

  protected override show(value: string): void {
    this.control.value = value;
    const { length } = readOptions(value);
    const count = length === 1 ? '1 answer' : `${length} answers`;
    this.control.textContent = count;
    this.control.ariaLabel = `${this.settings.label ?? ''} ${count}`;
  }
}
