import { addDays, addMonths } from 'date-fns';
import { formatDate, parseDate, shownDay, VeltoConstants } from '../../base/index.ts';
import type { ScopeParameter } from '../../contract/index.ts';

/** Values of a report's filters, by their names in requests. */
export type ScopeValues = Record<string, string>;

/** A date (type "4") or a month (type "6") may begin with a number of days or months from now: "-30". */
function firstValueOf({ type, value = '' }: ScopeParameter): string {
  if (!/^-?\d{1,4}$/.test(value)) return value;
  if (type === '4') return formatDate(addDays(new Date(), Number(value)), VeltoConstants.applDateFormat);
  return type === '6' ? formatDate(addMonths(new Date(), Number(value)), 'yyyyMM') : value;
}

/**
 * First values of the filters. A report that opens this one passes the values of its own filters as `linked`. A filter
 * that is empty there stays empty, unless it must be set.
 */
export const firstValues = (scope: readonly ScopeParameter[], linked: Record<string, string> = {}): ScopeValues =>
  Object.fromEntries(
    scope.map((one) => {
      const linkedValue = linked[one.linkName];
      return [one.name, linkedValue || (linkedValue === undefined || one.required ? firstValueOf(one) : '')];
    }),
  );

/** Names of the filters whose first value is a current day or month, and changes with time. */
export const timeDependentFilters = (scope: readonly ScopeParameter[], linked: Record<string, string> = {}): string[] =>
  scope.filter((one) => !(one.linkName in linked) && firstValueOf(one) !== (one.value ?? '')).map(({ name }) => name);

/** Filters that must be set before the first request. */
export const missingOf = (scope: readonly ScopeParameter[], values: ScopeValues): ScopeParameter[] =>
  scope.filter(({ name, required }) => required && !values[name]?.trim());

/** Returns the filters for the end of a period that lies before its beginning: "to_date" after "from_date". */
export function endsBeforeBeginning(scope: readonly ScopeParameter[], values: ScopeValues): ScopeParameter[] {
  const sizeOf = ({ name, type }: ScopeParameter): number => {
    const value = values[name]?.trim() ?? '';
    try {
      return type === '4'
        ? parseDate(value, VeltoConstants.applDateFormat).getTime()
        : type === '6'
          ? Number(value)
          : NaN;
    } catch {
      return NaN;
    }
  };
  return scope.flatMap((begin) => {
    const endName = begin.name.toLowerCase().replace('from', 'to');
    const end = scope.find((one) => one !== begin && one.name.toLowerCase() === endName);
    return end?.type === begin.type && values[end.name] && sizeOf(end) < sizeOf(begin) ? [end] : [];
  });
}

const isPeriod = ({ type, column }: ScopeParameter) => type === '6' || /prd|period|mon/i.test(column);

/** Names for the codes in filters, by `nameKeyOf`. A filter has the same link name in all reports. */
export type Names = ReadonlyMap<string, string>;
export const nameKeyOf = (linkName: string, code: string): string => `${linkName}=${code}`;

/** A value as the user reads it: the texts of its codes, "2019 - Mar" for a period. */
export function displayValue(parameter: ScopeParameter, value: string, names?: Names): string {
  const [, year, month] = /^(\d{4})(0[1-9]|1[0-2])$/.exec(value) ?? [];
  if (year && isPeriod(parameter)) return `${year} - ${formatDate(new Date(2000, Number(month) - 1), 'MMM')}`;
  const { type, linkName, options } = parameter;
  if (type === '4') return shownDay(value);
  const nameOf = (code: string) =>
    options?.find(([optionCode]) => optionCode === code)?.[1] || names?.get(nameKeyOf(linkName, code)) || code;
  // Only a filter of the type "3" takes several records.
  return type === '3' ? value.split(',').map(nameOf).join(', ') : nameOf(value);
}

/** The values of the filters as a text for the report's heading. */
export const setTitleOnFilterSubmit = (scope: readonly ScopeParameter[], values: ScopeValues, names?: Names): string =>
  scope
    .filter(({ name, showOnTitle }) => showOnTitle === '1' && values[name])
    .map((parameter) => `${parameter.description.trim()}: ${displayValue(parameter, values[parameter.name]!, names)}`)
    .join(' · ');
