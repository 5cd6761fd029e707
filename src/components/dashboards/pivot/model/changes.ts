import type { ReportField, ReportSorting, ReportView } from './report.ts';

const isSame = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((part, place) => part === other[place]);

/** Opens or closes a single group, which is named by its field and members. */
export function toggleGroup(view: ReportView, path: string[]): ReportView {
  const { fields, except } = view.expands;
  const others = except.filter((one) => !isSame(one, path));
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

/** The next order when a column is pressed again: largest first, smallest first, none. */
export function sortBy(view: ReportView, measure: string, column: string[], first: 'asc' | 'desc'): ReportView {
  const order = orderOf(view.sorting, measure, column);
  const second = first === 'asc' ? 'desc' : 'asc';
  const next = order === undefined ? first : order === first ? second : null;
  return { ...view, sorting: next && { measure, column, order: next } };
}
export const orderOf = (
  sorting: ReportSorting | null,
  measure: string,
  column: string[],
): 'asc' | 'desc' | undefined =>
  sorting?.measure === measure && isSame(sorting.column, column) ? sorting.order : undefined;

/** Turns the order of the rows' members; an order by figures ends. */
export function turnRows(view: ReportView): ReportView {
  const sort = view.rows[0]?.sort === 'desc' || view.sorting ? undefined : 'desc';
  return { ...view, rows: view.rows.map((field): ReportField => ({ ...field, sort })), sorting: null };
}
