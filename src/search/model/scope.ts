import { formatDate, shownDay } from '../../base/index.ts';
import {
  isPrompt,
  entriesOf,
  promptsOf,
  readExpression,
  readQuery,
  writeQuery,
  type ColumnInfo,
  type FilterCondition,
  type SavedFilter,
  type SearchArgument,
} from '../../contract/index.ts';
import type { FeedQuery, FeedRow, ObjDetails } from '../../objects/index.ts';
import { serverDatePattern, faultOfDay, faultOfRange, userCalendar } from './calendar.ts';
import { currentPeriod, periodKinds, type Period, type PeriodKind } from './periods.ts';
import { compileConditions } from './selection.ts';

/** The form whose rows a feed lists. */
export const mainForm = 1;

/** Returns the name of a saved filter for the user. The name of a filter that asks for a value may end in "?". */
export const shownFilterName = (name: string): string => name.replace(/\?$/, '');

/** Columns that a filter may name. */
export const offeredColumns = (details: ObjDetails): ColumnInfo[] =>
  details.search.columnInfo.filter(({ physicalName }) => physicalName.includes('.'));

export const findColumn = (details: ObjDetails, physicalName: string): ColumnInfo | undefined =>
  details.search.columnInfo.find((column) => column.physicalName.toUpperCase() === physicalName.toUpperCase());

/** The conditions of a filter. Throws when it names a column that the object does not have. */
export function conditionsOf(details: ObjDetails, expression: string): FilterCondition[] {
  const conditions = readExpression(expression);
  const unknown = conditions.find(({ column }) => !findColumn(details, column));
  if (unknown) throw new Error(`${unknown.column} is no column of this list.`);
  return conditions;
}

/** Replaces the prompts in a filter's conditions, each a "?", by the user's answers. */
function fillPrompts(conditions: readonly FilterCondition[], answers: readonly string[]): FilterCondition[] {
  let next = 0;
  return conditions.map((condition) => {
    const read = (answer: string) => (condition.operator === 'IN' ? entriesOf(answer) : [answer]);
    const values = condition.values.flatMap((value) => (isPrompt(value) ? read(answers[next++] ?? '') : [value]));
    return { ...condition, values };
  });
}

/** Returns a test of rows by a query, for use on the device. If the query cannot be read, no row passes. */
export function compileQuery(details: ObjDetails, expression: string): (row: FeedRow) => boolean {
  try {
    const filters = readQuery(expression);
    if (!filters.flat().every(({ column }) => findColumn(details, column))) return () => false;
    const tests = filters.map((filter) => compileConditions(details.search.columnInfo, filter));
    return (row) => tests.every((test) => test(row));
  } catch {
    return () => false;
  }
}

function periodText(from: string, to: string): string {
  if (from && to) return from === to ? from : `${from} – ${to}`;
  return from ? `from ${from}` : to && `until ${to}`;
}

/** The user's choice of the records that a feed requests: by a period, search arguments, and saved filters. */
export class Scope {
  /** Null when the user has chosen no period. */
  period: Period | null = null;
  /** First and last day of the period, in the server's date pattern. */
  from = '';
  to = '';
  /** Date column that the period filters, if the object has no search arguments for it. */
  dateColumn: string;
  /** Values of the other search arguments. */
  values: Record<string, string> = {};
  /** Names of the saved filters that apply. */
  filterNames: string[];
  /** The user's answers to the prompts of saved filters, by the filter's name. */
  answers: Record<string, string[]> = {};
  /** Names of the records that the user has chosen as values, by column and code: "cust_code=C1001". */
  recordNames: Record<string, string> = {};

  constructor(private readonly details: ObjDetails) {
    const { savedFilters } = details.search;
    const canBeUsed = ({ expression }: SavedFilter) => {
      try {
        return conditionsOf(details, expression).length > 0;
      } catch {
        return false;
      }
    };
    this.filterNames = savedFilters.filter((filter) => filter.isDefault && canBeUsed(filter)).map(({ name }) => name);
    this.dateColumn = this.dateColumns[0]?.physicalName ?? '';
    if (!this.hasPeriodArguments) return;
    const kind = (details.object?.periodKind || 'M') as PeriodKind;
    this.setPeriod(currentPeriod(kind in periodKinds ? kind : 'M', userCalendar()));
  }

  /** A copy of this scope, whose changes do not affect this one. */
  copy(): Scope {
    const { details, ...choice } = this;
    return Object.assign(new Scope(details), structuredClone(choice));
  }

  get dateColumns(): ColumnInfo[] {
    return offeredColumns(this.details).filter(({ type }) => type.startsWith('date'));
  }
  /** Whether search arguments take the period. Otherwise it filters a date column. */
  get hasPeriodArguments(): boolean {
    return this.details.search.searchArguments.some(({ period }) => period);
  }
  /** Search arguments that the period does not fill. */
  get otherArguments(): SearchArgument[] {
    return this.details.search.searchArguments.filter(({ period }) => !period);
  }

  setPeriod(period: Period | null): void {
    this.period = period;
    this.from = period ? formatDate(period.from, serverDatePattern()) : '';
    this.to = period ? formatDate(period.to, serverDatePattern()) : '';
  }

  /** The value of a search argument. Some take an end of the period: their `period` is "from" or "to". */
  private valueOf({ name, period }: SearchArgument): string {
    return period === 'from' ? this.from : period === 'to' ? this.to : (this.values[name] ?? '').trim();
  }

  private get filters(): SavedFilter[] {
    return this.details.search.savedFilters.filter(({ name }) => this.filterNames.includes(name));
  }

  /** Entered dates other than the period: those of search arguments and answers. */
  private get otherDays(): string[] {
    const isDay = ({ type }: { type: string }) => type.startsWith('date');
    const answers = this.filters.flatMap(({ name, expression }) =>
      promptsOf(conditionsOf(this.details, expression)).map(({ column }, index) =>
        isDay(findColumn(this.details, column)!) ? (this.answers[name]?.[index]?.trim() ?? '') : '',
      ),
    );
    const argumentDays = this.otherArguments.filter(isDay).map((argument) => this.valueOf(argument));
    return [...argumentDays, ...answers].filter(Boolean);
  }

  private get periodFault(): string {
    const { from, to } = this;
    const fault = [from, to].filter(Boolean).map(faultOfDay).find(Boolean);
    return fault ?? faultOfRange('date', [from, to]);
  }

  /** The conditions of a filter that ask the user for a value, with his answers. */
  private askingConditions({ name, expression }: SavedFilter): FilterCondition[] {
    const conditions = conditionsOf(this.details, expression);
    const answered = fillPrompts(conditions, this.answers[name] ?? []);
    return answered.filter((_, index) => conditions[index]!.values.some(isPrompt));
  }

  /** Messages for ranges whose end the user has entered before their beginning. */
  private get rangeFaults(): string[] {
    return this.filters.flatMap((filter) =>
      this.askingConditions(filter)
        .filter(({ operator }) => operator === 'BETWEEN')
        .map(({ column, values }) => faultOfRange(findColumn(this.details, column)!.type, values))
        .filter(Boolean)
        .map((fault) => `${shownFilterName(filter.name)}: ${fault}`),
    );
  }

  /** The filters in use whose prompts are not all answered. */
  private get unanswered(): SavedFilter[] {
    return this.filters.filter(({ name, expression }) => {
      const answers = (this.answers[name] ?? []).filter((answer) => answer.trim());
      return answers.length < promptsOf(conditionsOf(this.details, expression)).length;
    });
  }

  /** Messages about missing and invalid entries. */
  get faults(): string[] {
    const blank = this.details.search.searchArguments.filter(
      (argument) => argument.required === 'Y' && !this.valueOf(argument),
    );
    return [
      ...[this.periodFault, ...this.otherDays.map(faultOfDay)].filter(Boolean),
      ...blank.map(({ label, name }) => `Please enter value for ${label || name} field.`),
      ...this.unanswered.map(({ name }) => `Please enter value for ${shownFilterName(name)} field.`),
      ...this.rangeFaults,
    ];
  }

  /** The condition of the period, if it filters a date column. No `joint` (AND, OR) connects it to another one. */
  private get periodCondition(): FilterCondition | null {
    const { from, to, dateColumn: column } = this;
    if (this.hasPeriodArguments || !column || !(from || to)) return null;
    if (from && to) return { column, operator: 'BETWEEN', values: [from, to], joint: '' };
    return { column, operator: from ? '>=' : '<=', values: [from || to], joint: '' };
  }

  /** The conditions of the period, and of each filter with the user's answers. */
  private get conditions(): FilterCondition[][] {
    const { periodCondition } = this;
    const saved = this.filters.map(({ name, expression }) =>
      fillPrompts(conditionsOf(this.details, expression), this.answers[name] ?? []),
    );
    return periodCondition ? [[periodCondition], ...saved] : saved;
  }

  /** The query for the server; undefined for all records. */
  get query(): FeedQuery | undefined {
    const expression = this.getAdvQuery();
    const feedArguments = this.details.search.searchArguments.map((argument) => {
      return { name: argument.name, type: argument.type, value: this.valueOf(argument) };
    });
    return expression || feedArguments.length ? { expression, feedArguments } : undefined;
  }

  getAdvQuery(): string {
    return writeQuery(this.conditions);
  }

  /** Returns a test of rows by the scope, for those that the server has not filtered. */
  compile(): (row: FeedRow) => boolean {
    const tests = this.conditions.map((one) => compileConditions(this.details.search.columnInfo, one));
    return (row) => tests.every((test) => test(row));
  }

  /** The scope in words; empty for all records. */
  get summary(): string {
    const values = this.otherArguments.map((argument) =>
      this.nameOf(argument.name, argument.type, this.valueOf(argument)),
    );
    const filters = this.filters.map((filter) => {
      const answers = this.askingConditions(filter).map(({ column, operator, values: answered }) => {
        const { logicalName, type } = findColumn(this.details, column)!;
        const names = answered.map((answer) => this.nameOf(logicalName, type, answer.trim()));
        return names.filter(Boolean).join(operator === 'BETWEEN' ? ' – ' : ', ');
      });
      return [shownFilterName(filter.name), answers.filter(Boolean).join(', ')].filter(Boolean).join(': ');
    });
    return [periodText(shownDay(this.from), shownDay(this.to)), ...values, ...filters].filter(Boolean).join(' · ');
  }

  /** A column's value as the user reads it: texts of options and names of chosen records in place of their codes. */
  private nameOf(column: string, type: string, value: string): string {
    if (type.startsWith('date')) return shownDay(value);
    const options = this.details.getOptions(mainForm, column);
    const names = value.split(',').map((code) => options?.get(code) ?? this.recordNames[`${column}=${code}`]);
    return names.some(Boolean)
      ? value
          .split(',')
          .map((code, at) => names[at] ?? code)
          .join(', ')
      : value;
  }

  /** Removes the filters whose prompts the user has not answered. */
  dropUnanswered(): void {
    const unansweredNames = this.unanswered.map(({ name }) => name);
    this.filterNames = this.filterNames.filter((name) => !unansweredNames.includes(name));
  }

  /** Number of filters, search values and dates that narrow the list. */
  get count(): number {
    const isOwnPeriod = !this.hasPeriodArguments && Boolean(this.from || this.to);
    return this.filters.length + Number(isOwnPeriod) + Object.values(this.values).filter(Boolean).length;
  }
}
