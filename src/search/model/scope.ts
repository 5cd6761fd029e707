import { formatDate, parseDate, shownDay } from '../../base/index.ts';
import {
  asks,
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
import { datePattern, faultOfDay, userCalendar } from './calendar.ts';
import { currentPeriod, periodKinds, type Period, type PeriodKind } from './periods.ts';
import { compileConditions } from './selection.ts';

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

function fillPrompts(conditions: readonly FilterCondition[], answers: readonly string[]): FilterCondition[] {
  let next = 0;
  return conditions.map((condition) => {
    const read = (answer: string) => (condition.operator === 'IN' ? entriesOf(answer) : [answer]);
    const values = condition.values.flatMap((value) => (asks(value) ? read(answers[next++] ?? '') : [value]));
    return { ...condition, values };
  });
}

/** Tests rows on the device by a query. One that cannot be read here finds none of them. */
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

/** Which of an object's records its feed is about: a period, search arguments, and saved filters. */
export class Scope {
  /** Null when the user has chosen no period. */
  period: Period | null = null;
  /** First and last day, as the server is asked for them. */
  from = '';
  to = '';
  /** The day that the period is about, where the object has no arguments for it. */
  dateColumn: string;
  /** Values of the other search arguments. */
  values: Record<string, string> = {};
  /** Names of saved filters. */
  inUse: string[];
  /** Values that the user has entered for the filters that ask for some. */
  answers: Record<string, string[]> = {};

  constructor(private readonly details: ObjDetails) {
    const { savedFilters } = details.search;
    const canBeUsed = ({ expression }: SavedFilter) => {
      try {
        return conditionsOf(details, expression).length > 0;
      } catch {
        return false;
      }
    };
    this.inUse = savedFilters.filter((filter) => filter.isDefault && canBeUsed(filter)).map(({ name }) => name);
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
  get hasPeriodArguments(): boolean {
    return this.details.search.searchArguments.some(({ period }) => period);
  }
  /** Search arguments that no period fills. */
  get otherArguments(): SearchArgument[] {
    return this.details.search.searchArguments.filter(({ period }) => !period);
  }

  setPeriod(period: Period | null): void {
    this.period = period;
    this.from = period ? formatDate(period.from, datePattern()) : '';
    this.to = period ? formatDate(period.to, datePattern()) : '';
  }

  private valueOf({ name, period }: SearchArgument): string {
    return period === 'from' ? this.from : period === 'to' ? this.to : (this.values[name] ?? '').trim();
  }

  private get filters(): SavedFilter[] {
    return this.details.search.savedFilters.filter(({ name }) => this.inUse.includes(name));
  }

  /** Days that are entered beside the period, as arguments and as answers to filters. */
  private get otherDays(): string[] {
    const isDay = ({ type }: { type: string }) => type.startsWith('date');
    const answers = this.filters.flatMap(({ name, expression }) =>
      promptsOf(conditionsOf(this.details, expression)).map(({ column }, at) =>
        isDay(findColumn(this.details, column)!) ? (this.answers[name]?.[at]?.trim() ?? '') : '',
      ),
    );
    const given = this.otherArguments.filter(isDay).map((argument) => this.valueOf(argument));
    return [...given, ...answers].filter(Boolean);
  }

  private get periodFault(): string {
    const { from, to } = this;
    const fault = [from, to].filter(Boolean).map(faultOfDay).find(Boolean);
    if (fault || !from || !to) return fault ?? '';
    return parseDate(from, datePattern()) > parseDate(to, datePattern())
      ? 'The last day lies before the first one.'
      : '';
  }

  private get unanswered(): SavedFilter[] {
    return this.filters.filter(({ name, expression }) => {
      const answers = (this.answers[name] ?? []).filter((answer) => answer.trim());
      return answers.length < promptsOf(conditionsOf(this.details, expression)).length;
    });
  }

  /** Messages for the user about missing and wrong entries. */
  get missing(): string[] {
    const blank = this.details.search.searchArguments.filter(
      (argument) => argument.required === 'Y' && !this.valueOf(argument),
    );
    return [
      ...[this.periodFault, ...this.otherDays.map(faultOfDay)].filter(Boolean),
      ...blank.map(({ label, name }) => `Please enter value for ${label || name} field.`),
      ...this.unanswered.map(({ name }) => `Please enter value for ${name.replace(/\?$/, '')} field.`),
    ];
  }

  /** The conditions of the period and of every filter in use, with the entered values. */
  private get conditions(): FilterCondition[][] {
    const { from, to, dateColumn: column } = this;
    const ends: FilterCondition[] =
      this.hasPeriodArguments || !column
        ? []
        : from && to
          ? [{ column, operator: 'BETWEEN', values: [from, to], joint: '' }]
          : from || to
            ? [{ column, operator: from ? '>=' : '<=', values: [from || to], joint: '' }]
            : [];
    const saved = this.filters.map(({ name, expression }) =>
      fillPrompts(conditionsOf(this.details, expression), this.answers[name] ?? []),
    );
    return ends.length ? [ends, ...saved] : saved;
  }

  /** Undefined when all records are wanted. */
  get query(): FeedQuery | undefined {
    const expression = this.getAdvQuery();
    const given = this.details.search.searchArguments.map((argument) => {
      return { name: argument.name, type: argument.type, value: this.valueOf(argument) };
    });
    return expression || given.length ? { expression, given } : undefined;
  }

  getAdvQuery(): string {
    return writeQuery(this.conditions);
  }

  /** Tests rows by the scope on the device, for rows that the server has not filtered. */
  compile(): (row: FeedRow) => boolean {
    const tests = this.conditions.map((one) => compileConditions(this.details.search.columnInfo, one));
    return (row) => tests.every((test) => test(row));
  }

  /** The scope in words; empty for all records. */
  get summary(): string {
    const [from, to] = [this.from, this.to].map(shownDay) as [string, string];
    const days =
      from && to && from !== to ? `${from} – ${to}` : from && to ? from : from ? `from ${from}` : to && `until ${to}`;
    const values = this.otherArguments.map((argument) =>
      argument.type.startsWith('date') ? shownDay(this.valueOf(argument)) : this.valueOf(argument),
    );
    return [days, ...values, ...this.filters.map(({ name }) => name.replace(/\?$/, ''))].filter(Boolean).join(' · ');
  }

  /** Leaves out the filters that ask for a value which the user has not entered. */
  dropUnanswered(): void {
    const open = this.unanswered.map(({ name }) => name);
    this.inUse = this.inUse.filter((name) => !open.includes(name));
  }

  /** Number of filters, search values and dates that narrow the list. */
  get count(): number {
    const isOwnPeriod = !this.hasPeriodArguments && Boolean(this.from || this.to);
    return this.filters.length + Number(isOwnPeriod) + Object.values(this.values).filter(Boolean).length;
  }
}
