import type { SurveyAnswer } from '../../../contract/index.ts';
import { originalName, h, ServedPage, type PageFunction } from '../../../kit/index.ts';

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** Attributes that only the suite's markup has. `ServedPage` turns them into data attributes. */
const suiteAttributes = [
  ...['isreq', 'errmsg', 'validname', 'offlinekey', 'contextname', 'restype', 'resformat', 'idnum', 'minval', 'maxval'],
  ...['defval', 'interval', 'minlengthauto', 'helpoption', 'popupparameters'],
];

const isChoice = (field: Field): field is HTMLInputElement => ['radio', 'checkbox'].includes(field.type);

/** A field whose answer is missing or wrong. */
export interface MissingAnswer {
  field: HTMLElement;
  /** The message for the user; empty if the field already shows one. */
  message: string;
}

/** A page of the suite that the user fills in. Its own functions make controls of its fields. */
export class SurveyPage extends ServedPage<HTMLFormElement> {
  constructor(style: string) {
    super(h('form', { class: style, novalidate: true, autocomplete: 'off' }), suiteAttributes);
    this.element.addEventListener('submit', (event) => event.preventDefault());
  }

  protected override prepare(body: HTMLElement): void {
    super.prepare(body);
    // Only the first form of a page is the survey.
    for (const form of [...body.querySelectorAll('form')].slice(1))
      for (const field of form.querySelectorAll('input, select, textarea')) field.setAttribute('data-other-form', '');
    // The browser throws away dates that are not in its own form.
    for (const field of body.querySelectorAll('input[type=date]')) {
      field.setAttribute('type', 'text');
      field.setAttribute('data-date', '');
    }
  }

  /** Puts the markup into the page, with values that the user has entered before. */
  override async show(
    markup: string,
    functions: Record<string, PageFunction>,
    values?: Map<string, string>,
  ): Promise<void> {
    await super.show(markup, functions);
    if (values) this.fill(values);
  }

  override find<E extends HTMLElement = HTMLInputElement>(id: string): E | null {
    return super.find<E>(id) ?? (this.fieldsNamed(id)[0] as unknown as E) ?? null;
  }

  private fieldsNamed(name: string): Field[] {
    return this.fields.filter((field) => originalName(field.name) === name);
  }
  private get fields(): Field[] {
    return this.findAll<HTMLInputElement>(':is(input, select, textarea)[name]:not([data-other-form])');
  }

  /** The answers on the page. A group of options has one answer: the chosen option. */
  get answers(): SurveyAnswer[] {
    const answeredGroups = new Set<string>();
    return this.fields.flatMap((field) => {
      const name = originalName(field.name);
      if (answeredGroups.has(name)) return [];
      if (isChoice(field)) answeredGroups.add(name);
      return [{ name, value: this.readField(field), contextName: field.dataset.contextname }];
    });
  }

  private readField(field: Field): string {
    const { offlinekey } = field.dataset;
    if (offlinekey) return this.getContextValue(offlinekey);
    if (!isChoice(field)) return field.value;
    const chosen = this.fieldsNamed(originalName(field.name)).filter((option) => (option as HTMLInputElement).checked);
    return chosen.map(({ value }) => value).join(',');
  }

  /** The value of the field that holds the survey's context for a key. */
  private getContextValue(key: string): string {
    const isContextField = ({ name, dataset }: Field) => dataset.contextname === 'context_code' && name.endsWith(key);
    return this.fields.find(isContextField)?.value ?? '';
  }

  private fill(values: Map<string, string>): void {
    for (const field of this.fields) {
      const value = values.get(originalName(field.name));
      if (value === undefined) continue;
      // The value is not split at its commas, because options may contain commas.
      if (field.type === 'checkbox') (field as HTMLInputElement).checked = `,${value},`.includes(`,${field.value},`);
      else if (isChoice(field)) field.checked = value === field.value;
      else field.value = value;
    }
  }

  /**
   * Required fields without a value and fields with a wrong one, in the order of the page. A group of options is
   * answered when one of them is chosen.
   */
  get missing(): MissingAnswer[] {
    const checkedGroups = new Set<string>();
    return this.fields.flatMap((field) => {
      if (field.dataset.fault) return [{ field, message: '' }];
      if (field.dataset.isreq !== 'true' || checkedGroups.has(field.name)) return [];
      if (isChoice(field)) checkedGroups.add(field.name);
      return this.readField(field).trim() ? [] : [{ field, message: handleMandatory(field) }];
    });
  }
}

function handleMandatory({ name, dataset }: Field): string {
  const { errmsg = '', validname = '' } = dataset;
  const column = originalName(name).replace(/^.*\./, '');
  if (errmsg.trim()) return errmsg;
  const questionName = validname.trim();
  if (questionName.length < 2) return `Please Enter ${column}.`;
  return column === 'result' ? `Please Enter Result for ${questionName}.` : `Please Enter ${questionName}.`;
}
