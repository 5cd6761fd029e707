import { addMonths } from 'date-fns';
import { debugLog, formatDate, messageOf, whileBusy } from '../../base/index.ts';
import type { PophelpAnswer, ScopeParameter, ScopeType } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { cacheKey } from '../../objects/index.ts';
import {
  EntryPopup,
  FieldValues,
  getReportPophelp,
  unreachedListText,
  recordsNamedBy,
  suggestionsOf,
  shownColumnsOf,
  valueOfRow,
  type InputField,
} from '../../widgets/index.ts';
import { nameKeyOf, displayValue, endsBeforeBeginning, missingOf, type ScopeValues } from '../data/scope.ts';
import { createParameterInput, type Parameter } from '../inputs/parameter-input.ts';

/** Inputs by the type of the filter. */
const inputKinds: Record<ScopeType, Parameter['kind']> = {
  1: 'text',
  2: 'list',
  3: 'lookup', // of one or several records
  4: 'date',
  5: 'lookup', // of one record
  6: 'list', // of months
};

/** Whether a filter takes several records. Their codes are joined by commas. In other filters a comma is only text. */
const takesSeveral = ({ type }: ScopeParameter): boolean => type === '3';

/** Months that may be chosen: this one, and two years back. */
const monthOptions = (parameter: ScopeParameter): [string, string][] =>
  Array.from({ length: 25 }, (_, back) => formatDate(addMonths(new Date(), -back), 'yyyyMM')).map((value) => [
    value,
    displayValue(parameter, value),
  ]);

/** Loads the records of a lookup filter, and adds their names to `names`. */
async function loadRecords(scope: ScopeParameter, names: Map<string, string>): Promise<PophelpAnswer> {
  const request = { ...scope.popHelp!, formNo: 1, paramXml: '<Root></Root>' };
  const answer = await getReportPophelp(request, cacheKey('REPORT_POPHELP'));
  const [name = ''] = shownColumnsOf(answer);
  for (const row of answer.rows) names.set(nameKeyOf(scope.linkName, valueOfRow(row, answer)), row[name] ?? '');
  return { ...answer, multiple: takesSeveral(scope) };
}

/** The code of the record that fits a typed text; the text itself if no record fits, null if several do. */
function codeNamedBy(list: PophelpAnswer, typed: string): string | null {
  const matches = recordsNamedBy(suggestionsOf(list, typed), typed);
  const [code = typed, ...others] = new Set(matches.map((row) => valueOfRow(row, list)));
  return others.length ? null : code;
}

function parameterOf(scope: ScopeParameter, names: Map<string, string>): Parameter {
  const { name, description: label, type, required, options, popHelp } = scope;
  return {
    name,
    label,
    required,
    kind: inputKinds[type] ?? 'text',
    options: type === '6' ? monthOptions(scope) : options,
    isMultiple: takesSeveral(scope),
    list: popHelp && (() => loadRecords(scope, names)),
    isListSearched: Boolean(popHelp),
  };
}

/** The entries of a lookup field: codes, or names that the user has typed. */
const entriesOf = (scope: ScopeParameter, value: string): string[] =>
  (takesSeveral(scope) ? value.split(',') : [value]).filter(Boolean);

const idOf = (name: string) => `Filter1.1.${name}`;

/** Asks for the values of a report's filters. */
export class VeltoDBRMobFilterCreator extends EntryPopup {
  private readonly values;
  private readonly fields: InputField[];
  /** Notes below the lookup fields, with the names for their codes. */
  private readonly notes: [ScopeParameter, HTMLElement][];

  constructor(
    private readonly scope: readonly ScopeParameter[],
    private readonly initialValues: ScopeValues,
    private readonly names: Map<string, string>,
    private readonly onFinish: (values: ScopeValues) => void,
  ) {
    super('Filter');
    const entries = scope.map(({ name }): [string, string] => [idOf(name), initialValues[name] ?? '']);
    this.values = new FieldValues(entries, () => this.showNames());
    this.fields = scope.map((one) =>
      this.add(createParameterInput(parameterOf(one, names), idOf(one.name), this.values)),
    );
    this.notes = scope.flatMap((one, index) => {
      if (!one.popHelp) return [];
      const note = h('span', { class: 'uiPopUpTxtLabel', role: 'status' });
      this.fields[index]!.element.append(note);
      return [[one, note]];
    });
    this.showNames();
    this.element.classList.add('report-filter');
  }

  private showNames(): void {
    for (const [one, note] of this.notes) {
      const value = this.values.getValue(idOf(one.name));
      const text = displayValue(one, value, this.names);
      // A note that only repeats the codes stays empty.
      note.textContent = text === value.replaceAll(',', ', ') ? '' : text;
    }
  }

  /**
   * Replaces typed names by the codes of their records. If several records match a name, or the list cannot be loaded,
   * the field shows the fault, and the result is false.
   */
  private async replaceNamesByCodes(parameter: ScopeParameter): Promise<boolean> {
    const field = this.fields.find(({ fieldId }) => fieldId === idOf(parameter.name))!;
    try {
      const list = await loadRecords(parameter, this.names);
      const texts = entriesOf(parameter, field.value);
      const codes = texts.map((text) => codeNamedBy(list, text));
      const unclear = texts[codes.indexOf(null)];
      if (unclear) field.shownFault = `Several records match "${unclear}". Please choose from the list.`;
      else {
        this.values.setValue(field.fieldId, [...new Set(codes)].join());
        field.refresh();
      }
    } catch (error) {
      debugLog(`${parameter.name}: ${messageOf(error)}`);
      field.shownFault = unreachedListText(field.value);
    }
    return !field.shownFault;
  }

  /** Replaces names that the user has typed by codes, then submits the values. */
  protected override async finish(): Promise<void> {
    for (const field of this.fields) field.commit();
    const hasUnknownEntries = (one: ScopeParameter) => {
      const value = this.values.getValue(idOf(one.name));
      const isKnown = (text: string) => this.names.has(nameKeyOf(one.linkName, text));
      return value !== this.initialValues[one.name] && !entriesOf(one, value).every(isKnown);
    };
    const unresolved = this.notes.map(([one]) => one).filter(hasUnknownEntries);
    const areResolved = unresolved.length
      ? await whileBusy(() => Promise.all(unresolved.map((one) => this.replaceNamesByCodes(one))))
      : [];
    if (!this.disposed && areResolved.every(Boolean)) super.finish();
  }

  protected override submit(): boolean {
    const entered = Object.fromEntries(this.scope.map(({ name }) => [name, this.values.getValue(idOf(name))]));
    const fieldOf = ({ name }: ScopeParameter) => this.fields.find(({ fieldId }) => fieldId === idOf(name))!;
    for (const one of missingOf(this.scope, entered))
      fieldOf(one).shownFault = `Please enter value for ${one.description} field.`;
    for (const end of endsBeforeBeginning(this.scope, entered))
      fieldOf(end).shownFault = `The last ${end.type === '6' ? 'month' : 'day'} lies before the first one.`;
    const wrong = this.fields.find(({ shownFault }) => shownFault);
    wrong?.control.focus();
    if (!wrong) this.onFinish(entered);
    return !wrong;
  }
}
