import type { DashboardRow, SliceField, SliceMeasure } from '../../../../contract/index.ts';

/** A column of the data as a report uses it. Members that this version doesn't know stay as they are. */
export interface ReportField extends SliceField {
  /** Only rows with these members count; an empty list restricts nothing. */
  filter?: { members?: string[] };
}
export type ReportMeasure = SliceMeasure;

/** The groups that are open: all of some fields, but for single ones, which are named by their field and members. */
export interface ReportExpands {
  fields: string[];
  except: string[][];
}
/** Orders the rows by the figures of a column, which is named by its measure and members. */
export interface ReportSorting {
  measure: string;
  column: string[];
  order: 'asc' | 'desc';
}

export interface ReportSlice {
  rows?: ReportField[];
  columns?: ReportField[];
  measures?: ReportMeasure[];
  /** Filters of fields that stand neither in the rows nor in the columns. */
  reportFilters?: ReportField[];
  expands?: ReportExpands;
  sorting?: ReportSorting;
}

export interface ReportSource {
  /** "json" for rows that come along, "csv" for a file of the suite's server. */
  dataSourceType?: string;
  data?: readonly DashboardRow[];
  filename?: string;
}

export interface ReportOptions {
  /** "charts", or else a grid. */
  viewType?: string;
  /** "flat" is a plain table; every other type groups. */
  grid?: { type?: string; [member: string]: unknown };
  chart?: { type?: string; [member: string]: unknown };
  /** "on", "off", "rows" (a column at the end of the rows) or "columns" (a row below the columns). */
  showGrandTotals?: string;
  showTotals?: string;
  [member: string]: unknown;
}

/**
 * A report as tiles make it and the server stores it. Grids have their fields at the top level, charts in `slice`;
 * there the columns at the top level are only definitions.
 */
export interface PivotReport extends ReportSlice {
  dataSource?: ReportSource;
  options?: ReportOptions;
  slice?: ReportSlice;
  localization?: { grid?: { blankMember?: string; dateInvalidCaption?: string } };
  [member: string]: unknown;
}

/** Which totals show: at the end of rows, and below columns. */
export interface Totals {
  ofRows: boolean;
  ofColumns: boolean;
}

/** The definition of a report, without its data. */
export interface ReportView {
  viewType: 'grid' | 'charts';
  gridType: string;
  chartType: string;
  rows: ReportField[];
  columns: ReportField[];
  measures: ReportMeasure[];
  filters: ReportField[];
  expands: ReportExpands;
  sorting: ReportSorting | null;
  grandTotals: Totals;
  subTotals: Totals;
  /** Text for members without a text of their own. */
  blankText: string;
  /** Names of fields, by the columns that they are of, in capitals. */
  captions: Record<string, string>;
}

/** Name of a field for the user; a column without one is written as words: "ORDER_NO" is "Order no". */
export function captionOf({ captions }: Pick<ReportView, 'captions'>, { uniqueName, caption }: ReportField): string {
  const known = caption ?? captions[uniqueName.toUpperCase()];
  if (known || /[a-z]/.test(uniqueName)) return known ?? uniqueName;
  return uniqueName.charAt(0) + uniqueName.slice(1).toLowerCase().replaceAll('_', ' ');
}

/** Stands for the measures among the fields of an axis. They always follow the columns. */
const measuresField = '[Measures]';

const totalsOf = (value = 'on'): Totals => ({
  ofRows: value === 'on' || value === 'rows',
  ofColumns: value === 'on' || value === 'columns',
});

/** The valid entries of a list. Stored reports may hold anything. */
const listOf = <Entry extends { uniqueName: string }>(value: Entry[] | undefined): Entry[] =>
  (Array.isArray(value) ? value : []).filter(
    (entry) => typeof entry?.uniqueName === 'string' && entry.uniqueName !== measuresField,
  );

const hasFields = (slice: ReportSlice | undefined): slice is ReportSlice =>
  Boolean(slice && (slice.rows ?? slice.columns ?? slice.measures));

export function readReport(report: PivotReport): ReportView {
  const { options = {}, slice } = report;
  const fields = hasFields(slice) ? slice : report;
  const [rows, columns, measures] = [listOf(fields.rows), listOf(fields.columns), listOf(fields.measures)];
  const named = [...listOf(report.columns), ...rows, ...columns, ...measures].filter(({ caption }) => caption);
  const { expands, sorting } = fields;
  return {
    viewType: options.viewType === 'charts' ? 'charts' : 'grid',
    gridType: options.grid?.type || 'flat',
    chartType: options.chart?.type || 'bar',
    rows,
    columns,
    measures,
    filters: listOf(fields.reportFilters),
    expands: { fields: expands?.fields ?? [], except: expands?.except ?? [] },
    sorting: Array.isArray(sorting?.column) ? sorting : null,
    grandTotals: totalsOf(options.showGrandTotals),
    subTotals: totalsOf(options.showTotals),
    blankText: report.localization?.grid?.blankMember ?? '',
    captions: Object.fromEntries(named.map(({ uniqueName, caption }) => [uniqueName.toUpperCase(), caption!])),
  };
}

/** The report with the user's changes. All other members stay as they were. */
export function writeReport(report: PivotReport, view: ReportView): PivotReport {
  const { rows, columns, measures, filters, expands, sorting } = view;
  const isSliced = hasFields(report.slice);
  const fields: ReportSlice = {
    rows,
    columns: isSliced ? [...columns, { uniqueName: measuresField }] : columns,
    measures,
    reportFilters: filters,
    expands,
    sorting: sorting ?? undefined,
  };
  const { options } = report;
  return {
    ...report,
    ...(isSliced ? { slice: { ...report.slice, ...fields } } : fields),
    options: {
      ...options,
      viewType: view.viewType,
      grid: { ...options?.grid, type: view.gridType },
      chart: { ...options?.chart, type: view.chartType },
    },
  };
}

/** The report as it is stored. Its rows come anew each time, and so does the name of its file. */
export function layoutOf(report: PivotReport): PivotReport {
  const { data: _, ...dataSource } = report.dataSource ?? {};
  if (dataSource.dataSourceType === 'csv') dataSource.filename = '';
  return { ...report, dataSource };
}
