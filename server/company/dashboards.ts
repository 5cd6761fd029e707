import type { DashboardRow } from '../../src/contract/index.ts';
import { gather } from '../gather.ts';
import type { DashboardArea } from './dashboard-parts.ts';

const files = import.meta.glob<{ area: DashboardArea }>('./dashboards/*.ts', { eager: true });
const areas = gather(files, 'area');

export const dashboards = areas.flatMap((area) => area.dashboards ?? []);
/** Data sources by the name under which they answer. */
export const sources = Object.assign({}, ...areas.map((area) => area.sources)) as Required<DashboardArea>['sources'];
export const summaries = Object.assign(
  {},
  ...areas.map((area) => area.summaries),
) as Required<DashboardArea>['summaries'];

/**
 * Whether a row belongs to what a filter asks for; several values are separated by commas, the ends of a range by "~".
 */
export function isWanted(row: DashboardRow, column: string, wanted: string): boolean {
  const value = String(row[column.toUpperCase()] ?? '');
  if (!wanted || !(column.toUpperCase() in row)) return true;
  if (wanted.includes('~')) {
    const [from = '', to = ''] = wanted.split('~');
    return from <= value && value <= to;
  }
  return wanted.split(',').includes(value);
}
