import type { ReportField, ReportSorting, ReportView } from './report.ts';

const isSamePath = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((part, index) => part === other[index]);

/**
 * Opens or closes a single group. Its path begins with the field: `['CITY', 'North', 'Pune']`. `except` lists closed
 * groups of fields that are open, and open groups of fields that are closed.
 */
export function toggleGroup(view: ReportView, path: string[]): ReportView {
  const { fields, except } = view.expands;
  const others = except.filter((one) => !isSamePath(one, path));
  return { ...view, expands: { fields, except: others.length < except.length ? others : [...except, path] } };
}

/** Opens or closes all groups of a field. */
export function expandField(view: ReportView, field: string, isOpen: boolean): ReportView {
  const fields = view.expands.fields.filter((name) => name !== field);
  return {
    ...view,
    expands: {
      fields: isOpen ? [...fields, field] : fields,
      except: view.expands.except.filter(([name]) => name !== field),
    },
  };
}

export function expandAll(view: ReportView, isOpen: boolean): ReportView {
  const fields = isOpen ? [...view.rows, ...view.columns].map(({ uniqueName }) => uniqueName) : [];
  return { ...view, expands: { fields, except: [] } };
}

/**
 * Sorts by a column that was pressed: first in `firstOrder`, after a second press in the other order, then not at all.
 */
export function sortBy(view: ReportView, measure: string, column: string[], firstOrder: 'asc' | 'desc'): ReportView {
  const order = orderOf(view.sorting, measure, column);
  const second = firstOrder === 'asc' ? 'desc' : 'asc';
  const next = order === undefined ? firstOrder : order === firstOrder ? second : null;
  return { ...view, sorting: next && { measure, column, order: next } };
}
/** The order in which the rows are sorted by this column; undefined when they are not. */
export const orderOf = (
  sorting: ReportSorting | null,
  measure: string,
  column: string[],
): 'asc' | 'desc' | undefined =>
  sorting?.measure === measure && isSamePath(sorting.column, column) ? sorting.order : undefined;

/** Lists the rows' members from last to first, or from first to last again. Ends a sorting by figures. */
export function toggleRowOrder(view: ReportView): ReportView {
  const sort = view.rows[0]?.sort === 'desc' || view.sorting ? undefined : 'desc';
  return { ...view, rows: view.rows.map((field): ReportField => ({ ...field, sort })), sorting: null };
}
