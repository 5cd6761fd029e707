import { addDays, addMonths } from 'date-fns';
import { formatDate, VeltoConstants } from '../../base/index.ts';
import type { ScopeParameter } from '../../contract/index.ts';

/** Values of a report's filters, by their names in requests. */
export type ScopeValues = Record<string, string>;

const datePattern = () => VeltoConstants.displayDateFormat || VeltoConstants.applDateFormat;

function firstValueOf({ type, value = '' }: ScopeParameter): string {
  if (!/^-?\d{1,4}$/.test(value)) return value;
  if (type === '4') return formatDate(addDays(new Date(), Number(value)), datePattern());
  return type === '6' ? formatDate(addMonths(new Date(), Number(value)), 'yyyyMM') : value;
}

/** What the filters begin with. Another report that leads here fills those that it has values for. */
export const firstValues = (scope: readonly ScopeParameter[], linked: Record<string, string> = {}): ScopeValues =>
  Object.fromEntries(scope.map((one) => [one.name, linked[one.linkName] ?? firstValueOf(one)]));

/** Filters that must be set before anything is asked. */
export const missingOf = (scope: readonly ScopeParameter[], values: ScopeValues): ScopeParameter[] =>
  scope.filter(({ name, required }) => required && !values[name]?.trim());

const isPeriod = ({ type, column }: ScopeParameter) => type === '6' || /prd|period|mon/i.test(column);

/** What codes stand for, as far as the user has met them. */
export type Names = ReadonlyMap<string, string>;

/** A value as the user reads it: the text of a code, "2019 - Mar" for a period. */
export function displayValue(parameter: ScopeParameter, value: string, names?: Names): string {
  const [, year, month] = /^(\d{4})(0[1-9]|1[0-2])$/.exec(value) ?? [];
  if (year && isPeriod(parameter)) return `${year} - ${formatDate(new Date(2000, Number(month) - 1), 'MMM')}`;
  return parameter.options?.find(([code]) => code === value)?.[1] ?? names?.get(value) ?? value;
}

/** What the figures are about, for the report's heading. */
export const setTitleOnFilterSubmit = (scope: readonly ScopeParameter[], values: ScopeValues, names?: Names): string =>
  scope
    .filter(({ name, showOnTitle }) => showOnTitle === '1' && values[name])
    .map((parameter) => `${parameter.description.trim()}: ${displayValue(parameter, values[parameter.name]!, names)}`)
    .join(' · ');
