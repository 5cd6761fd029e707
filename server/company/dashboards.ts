import type { DashboardRow } from '../../src/contract/index.ts';
import { gather } from '../gather.ts';
import type { DashboardArea } from './dashboard-parts.ts';

const files = import.meta.glob<{ area: DashboardArea }>('./dashboards/*.ts', { eager: true });
const areas = gather(files, 'area');

export const dashboards = areas.flatMap((area) => area.dashboards ?? []);
/** Data sources of all dashboards, by name. */
export const sources = Object.assign({}, ...areas.map((area) => area.sources)) as Required<DashboardArea>['sources'];
/** Sources that compute figures from the rows of another source, by name. */
export const summaries = Object.assign(
  {},
  ...areas.map((area) => area.summaries),
) as Required<DashboardArea>['summaries'];

/**
 * Whether a row passes a filter: "North,East" allows these values, "S001~S004" the sites with codes from S001 to S004.
 * An empty filter, and one for a column that the row does not have, lets all rows pass.
 */
export function matchesFilter(row: DashboardRow, column: string, filter: string): boolean {
  const value = String(row[column.toUpperCase()] ?? '');
  if (!filter || !(column.toUpperCase() in row)) return true;
  if (filter.includes('~')) {
    const [from = '', to = ''] = filter.split('~');
    return from <= value && value <= to;
  }
  return filter.split(',').includes(value);
}
