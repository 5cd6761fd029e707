import { h } from '../../kit/index.ts';
import { InputField, yesNoRow, type FieldSettings } from '../../widgets/index.ts';

interface SwitchesSettings extends FieldSettings {
  /** Text of each question, by its code. */
  questions: ReadonlyMap<string, string>;
}

/** Several questions, each answered with Yes or No. The value is a JSON object of the answers by their codes. */
export class SwitchesField extends InputField<HTMLDivElement, SwitchesSettings> {
  /** By the codes of the questions. Only declared, because `show` sets it before this class's own fields exist. */
  declare private answers: Map<string, string>;

  constructor(settings: SwitchesSettings) {
    super(h('div', { role: 'group', 'aria-label': settings.label }), settings, 'custom');
    this.control.addEventListener('click', () => this.commit());
    // Each answer begins as Yes. It is stored at once, so that an untouched field is saved as it shows.
    const { host, readOnly } = settings;
    if (!readOnly && !host.getValue(this.fieldId)) host.setValue(this.fieldId, this.read());
  }

  protected override read(): string {
    return this.answers.size ? JSON.stringify(Object.fromEntries(this.answers)) : '';
  }

  protected override show(value: string): void {
    const { questions, readOnly } = this.settings;
    this.answers = readAnswers(value);
    const owner = { editing: value !== '', values: this.answers };
    const rows = Array.from(questions, ([code, text]) =>
      readOnly && !this.answers.has(code) ? unansweredRow(text) : yesNoRow(owner, text, code, h('div')),
    );
    this.control.replaceChildren(...rows);
    this.control.inert = readOnly ?? false;
  }
}

const unansweredRow = (text: string) =>
  h('div', { class: 'outertglHzPnl' }, h('span', { class: 'togglePnlName' }, text), 'Not answered');

function readAnswers(value: string): Map<string, string> {
  try {
    return new Map(Object.entries(JSON.parse(value) as Record<string, string>));
  } catch {
    return new Map();
  }
}
