import { formatDate } from '../../src/base/index.ts';

/**
 * Element of a list at an index, which may lie behind the end. Sample data uses it in place of chance, so that only
 * dates differ from one start to the next.
 */
export const pick = <T>(list: T[], index: number): T => list[index % list.length]!;

/** Pattern in which the suite writes dates. */
export const datePattern = 'dd/MM/yyyy';

export function dayFromToday(days: number): string {
  const day = new Date();
  day.setDate(day.getDate() + days);
  return formatDate(day, datePattern);
}
