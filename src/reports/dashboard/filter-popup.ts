import { addMonths } from 'date-fns';
import { formatDate } from '../../base/index.ts';
import type { PophelpRow, ScopeParameter, ScopeType } from '../../contract/index.ts';
import { cacheKey } from '../../objects/index.ts';
import { EntryPopup, FieldValues, getReportPophelp, type InputField } from '../../widgets/index.ts';
import { displayValue, missingOf, type ScopeValues } from '../data/scope.ts';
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

function parameterOf(scope: ScopeParameter): Parameter {
  const { name, description: label, type, required, options, popHelp } = scope;
  return {
    name,
    label,
    required,
    kind: kinds[type] ?? 'text',
    options: type === '6' ? months(scope) : options,
    // A text with commas keeps all that stands between them.
    isMultiple: type === '3',
    list:
      popHelp &&
      (() => getReportPophelp({ ...popHelp, formNo: 1, paramXml: '<Root></Root>' }, cacheKey('REPORT_POPHELP'))),
  };
}

const idOf = (name: string) => `Filter1.1.${name}`;

/** Asks for the values of a report's filters. */
export class VeltoDBRMobFilterCreator extends EntryPopup {
  private readonly values;
  private readonly fields: InputField[];

  constructor(
    private readonly scope: readonly ScopeParameter[],
    values: ScopeValues,
    names: Map<string, string>,
    private readonly finished: (values: ScopeValues) => void,
  ) {
    super('Filter');
    this.values = Object.assign(new FieldValues(scope.map(({ name }) => [idOf(name), values[name] ?? ''])), {
      recordPicked(_: string, record: PophelpRow) {
        const [code = '', text = ''] = Object.values(record);
        names.set(code, text);
      },
    });
    this.fields = scope.map((one) => this.add(createParameterInput(parameterOf(one), idOf(one.name), this.values)));
    this.element.classList.add('report-filter');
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
