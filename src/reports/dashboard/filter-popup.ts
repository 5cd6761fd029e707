import { addMonths } from 'date-fns';
import { formatDate } from '../../base/index.ts';
import type { PophelpAnswer, ScopeParameter, ScopeType } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { cacheKey } from '../../objects/index.ts';
import {
  EntryPopup,
  FieldValues,
  getReportPophelp,
  tellingColumns,
  valueOfRow,
  type InputField,
} from '../../widgets/index.ts';
import { codeOf, displayValue, missingOf, type ScopeValues } from '../data/scope.ts';
import { createParameterInput, type Parameter } from '../inputs/parameter-input.ts';

const kinds: Record<ScopeType, Parameter['kind']> = {
  1: 'text',
  2: 'list',
  3: 'lookup',
  4: 'date',
  5: 'lookup',
  6: 'list',
};

/** Months that may be chosen: this one, and two years back. */
const months = (parameter: ScopeParameter): [string, string][] =>
  Array.from({ length: 25 }, (_, back) => formatDate(addMonths(new Date(), -back), 'yyyyMM')).map((value) => [
    value,
    displayValue(parameter, value),
  ]);

async function listOf({ type, linkName, popHelp }: ScopeParameter, names: Map<string, string>): Promise<PophelpAnswer> {
  const request = { ...popHelp!, formNo: 1, paramXml: '<Root></Root>' };
  const answer = await getReportPophelp(request, cacheKey('REPORT_POPHELP'));
  const [name = ''] = tellingColumns(answer);
  for (const row of answer.rows) names.set(codeOf(linkName, valueOfRow(row, answer)), row[name] ?? '');
  return { ...answer, multiple: type === '3' };
}

function parameterOf(scope: ScopeParameter, names: Map<string, string>): Parameter {
  const { name, description: label, type, required, options, popHelp } = scope;
  return {
    name,
    label,
    required,
    kind: kinds[type] ?? 'text',
    options: type === '6' ? months(scope) : options,
    // A text with commas keeps all that stands between them.
    isMultiple: type === '3',
    list: popHelp && (() => listOf(scope, names)),
    isListSearched: Boolean(popHelp),
  };
}

const idOf = (name: string) => `Filter1.1.${name}`;

/** Asks for the values of a report's filters. */
export class VeltoDBRMobFilterCreator extends EntryPopup {
  private readonly values;
  private readonly fields: InputField[];
  /** Under each look-up: what the codes in it stand for. */
  private readonly notes: [ScopeParameter, HTMLElement][];

  constructor(
    private readonly scope: readonly ScopeParameter[],
    values: ScopeValues,
    private readonly names: Map<string, string>,
    private readonly finished: (values: ScopeValues) => void,
  ) {
    super('Filter');
    const entries = scope.map(({ name }): [string, string] => [idOf(name), values[name] ?? '']);
    this.values = new FieldValues(entries, () => this.tellNames());
    this.fields = scope.map((one) =>
      this.add(createParameterInput(parameterOf(one, names), idOf(one.name), this.values)),
    );
    this.notes = scope.flatMap((one, index) => {
      if (!one.popHelp) return [];
      const note = h('span', { class: 'uiPopUpTxtLabel', role: 'status' });
      this.fields[index]!.element.append(note);
      return [[one, note]];
    });
    this.tellNames();
    this.element.classList.add('report-filter');
  }

  private tellNames(): void {
    for (const [one, note] of this.notes) {
      const value = this.values.getValue(idOf(one.name));
      const text = displayValue(one, value, this.names);
      note.textContent = text === value.replaceAll(',', ', ') ? '' : text;
    }
  }

  protected override take(): boolean {
    for (const field of this.fields) field.commit();
    const entered = Object.fromEntries(this.scope.map(({ name }) => [name, this.values.getValue(idOf(name))]));
    for (const { name, description } of missingOf(this.scope, entered))
      this.fields.find(({ fieldId }) => fieldId === idOf(name))!.error = `Please enter value for ${description} field.`;
    const wrong = this.fields.find(({ error }) => error);
    wrong?.control.focus();
    if (!wrong) this.finished(entered);
    return !wrong;
  }
}
