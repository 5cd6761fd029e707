import { addMonths } from 'date-fns';
import { debugLog, formatDate, messageOf, whileBusy } from '../../base/index.ts';
import type { PophelpAnswer, ScopeParameter, ScopeType } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { cacheKey } from '../../objects/index.ts';
import {
  EntryPopup,
  FieldValues,
  getReportPophelp,
  recordsMeant,
  suggestionsOf,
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

/** The code of the record that a typed text names: the text itself if no record fits, null if several do. */
function codeMeant(list: PophelpAnswer, typed: string): string | null {
  const meant = recordsMeant(suggestionsOf(list, typed), typed);
  const [code = typed, ...others] = new Set(meant.map((row) => valueOfRow(row, list)));
  return others.length ? null : code;
}

function parameterOf(scope: ScopeParameter, names: Map<string, string>): Parameter {
  const { name, description: label, type, required, options, popHelp } = scope;
  return {
    name,
    label,
    required,
    kind: kinds[type] ?? 'text',
    options: type === '6' ? months(scope) : options,
    // Only this type has several values. In other fields a comma is part of the text.
    isMultiple: type === '3',
    list: popHelp && (() => listOf(scope, names)),
    isListSearched: Boolean(popHelp),
  };
}

/** The entries of a lookup field: codes, or names that the user has typed. */
const textsIn = ({ type }: ScopeParameter, value: string): string[] =>
  (type === '3' ? value.split(',') : [value]).filter(Boolean);

const idOf = (name: string) => `Filter1.1.${name}`;

/** Asks for the values of a report's filters. */
export class VeltoDBRMobFilterCreator extends EntryPopup {
  private readonly values;
  private readonly fields: InputField[];
  /** Notes below the lookup fields, with the names for their codes. */
  private readonly notes: [ScopeParameter, HTMLElement][];

  constructor(
    private readonly scope: readonly ScopeParameter[],
    private readonly before: ScopeValues,
    private readonly names: Map<string, string>,
    private readonly finished: (values: ScopeValues) => void,
  ) {
    super('Filter');
    const entries = scope.map(({ name }): [string, string] => [idOf(name), before[name] ?? '']);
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

  /** Replaces typed names by the codes of their records. False if several records have a name. */
  private async findRecords(one: ScopeParameter): Promise<boolean> {
    const field = this.fields.find(({ fieldId }) => fieldId === idOf(one.name))!;
    try {
      const list = await listOf(one, this.names);
      const texts = textsIn(one, field.value);
      const codes = texts.map((text) => codeMeant(list, text));
      const unclear = texts[codes.indexOf(null)];
      if (unclear) field.error = `Several records match "${unclear}". Please choose from the list.`;
      else {
        this.values.setValue(field.fieldId, [...new Set(codes)].join());
        field.refresh();
      }
    } catch (error) {
      // The text may be a code all the same.
      debugLog(`${one.name}: ${messageOf(error)}`);
    }
    return !field.error;
  }

  protected override async finish(): Promise<void> {
    for (const field of this.fields) field.commit();
    const isUnknown = (one: ScopeParameter) => {
      const value = this.values.getValue(idOf(one.name));
      const isKnown = (text: string) => this.names.has(codeOf(one.linkName, text));
      return value !== this.before[one.name] && !textsIn(one, value).every(isKnown);
    };
    const named = this.notes.map(([one]) => one).filter(isUnknown);
    const found = named.length ? await whileBusy(() => Promise.all(named.map((one) => this.findRecords(one)))) : [];
    if (!this.disposed && found.every(Boolean)) super.finish();
  }

  protected override take(): boolean {
    const entered = Object.fromEntries(this.scope.map(({ name }) => [name, this.values.getValue(idOf(name))]));
    for (const { name, description } of missingOf(this.scope, entered))
      this.fields.find(({ fieldId }) => fieldId === idOf(name))!.error = `Please enter value for ${description} field.`;
    const wrong = this.fields.find(({ error }) => error);
    wrong?.control.focus();
    if (!wrong) this.finished(entered);
    return !wrong;
  }
}
