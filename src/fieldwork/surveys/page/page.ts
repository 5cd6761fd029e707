import type { SurveyAnswer } from '../../../contract/index.ts';
import { givenName, h, ServedPage, type PageFunction } from '../../../kit/index.ts';

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** Marks of the suite's markup that are no HTML. */
const marks = [
  ...['isreq', 'errmsg', 'validname', 'offlinekey', 'contextname', 'restype', 'resformat', 'idnum', 'minval', 'maxval'],
  ...['defval', 'interval', 'minlengthauto', 'helpoption', 'popupparameters'],
];

const isChoice = (field: Field): field is HTMLInputElement => ['radio', 'checkbox'].includes(field.type);

/** An answer that is missing, and where. */
export interface Missing {
  field: HTMLElement;
  /** The message for the user; empty if the field already shows one. */
  message: string;
}

/** A page of the suite that the user fills in. Its own functions make controls of its fields. */
export class SuitePage extends ServedPage<HTMLFormElement> {
  constructor(style: string) {
    super(h('form', { class: style, novalidate: true, autocomplete: 'off' }), marks);
    this.element.addEventListener('submit', (event) => event.preventDefault());
  }

  protected override prepare(body: HTMLElement): void {
    super.prepare(body);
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
    return super.find<E>(id) ?? (this.named(id)[0] as unknown as E) ?? null;
  }

  private named(name: string): Field[] {
    return this.fields.filter((field) => givenName(field.name) === name);
  }
  private get fields(): Field[] {
    return this.findAll<HTMLInputElement>('input[name], select[name], textarea[name]');
  }

  /** The answers on the page. A group of options has one answer: the chosen option. */
  get answers(): SurveyAnswer[] {
    const told = new Set<string>();
    return this.fields.flatMap((field) => {
      const name = givenName(field.name);
      if (told.has(name)) return [];
      if (isChoice(field)) told.add(name);
      return [{ name, value: this.readField(field), contextName: field.dataset.contextname }];
    });
  }

  private readField(field: Field): string {
    const { offlinekey } = field.dataset;
    if (offlinekey) return this.getContextValue(offlinekey);
    if (!isChoice(field)) return field.value;
    const chosen = this.named(givenName(field.name)).filter((option) => (option as HTMLInputElement).checked);
    return chosen.map(({ value }) => value).join(',');
  }

  /** The value of the field that tells the survey's context under this key. */
  private getContextValue(key: string): string {
    const isMeant = ({ name, dataset }: Field) => dataset.contextname === 'context_code' && name.endsWith(key);
    return this.fields.find(isMeant)?.value ?? '';
  }

  private fill(values: Map<string, string>): void {
    for (const field of this.fields) {
      const value = values.get(givenName(field.name));
      if (value === undefined) continue;
      // Options may hold commas themselves.
      if (field.type === 'checkbox') (field as HTMLInputElement).checked = `,${value},`.includes(`,${field.value},`);
      else if (isChoice(field)) field.checked = value === field.value;
      else field.value = value;
    }
  }

  /**
   * Required fields without a value and fields with a wrong one, in the order of the page. A group is answered when one
   * of its options is chosen.
   */
  get missing(): Missing[] {
    const told = new Set<string>();
    return this.fields.flatMap((field) => {
      if (field.dataset.fault) return [{ field, message: '' }];
      if (field.dataset.isreq !== 'true' || told.has(field.name)) return [];
      if (isChoice(field)) told.add(field.name);
      return this.readField(field).trim() ? [] : [{ field, message: handleMandatory(field) }];
    });
  }
}

function handleMandatory({ name, dataset }: Field): string {
  const { errmsg = '', validname = '' } = dataset;
  const column = name.slice(name.lastIndexOf('.') + 1);
  if (errmsg.trim()) return errmsg;
  const shown = validname.trim();
  if (shown.length < 2) return `Please Enter ${column}.`;
  return column === 'result' ? `Please Enter Result for ${shown}.` : `Please Enter ${shown}.`;
}
