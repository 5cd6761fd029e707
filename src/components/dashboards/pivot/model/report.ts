import type { DashboardRow, SliceField, SliceMeasure } from '../../../../contract/index.ts';

/**
 * A column of the data as a report uses it. The column's different values are its members. Properties that this version
 * doesn't know are kept.
 */
export interface ReportField extends SliceField {
  /** Only rows with these members count; an empty list restricts nothing. */
  filter?: { members?: string[] };
}
export type ReportMeasure = SliceMeasure;

/** The open groups of a report. */
export interface ReportExpands {
  /** All groups of these fields are open, those of other fields are closed. */
  fields: string[];
  /** Single groups for which the opposite holds, each as its field and the path to it: `['CITY', 'North', 'Pune']`. */
  except: string[][];
}
/** The column by whose values the rows are sorted. */
export interface ReportSorting {
  /** Key of the measure in a grouped grid, name of the column in a flat one. */
  measure: string;
  /** Members of the column's group and those above it; empty for the grand total and in a flat grid. */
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
  grid?: { type?: string; [property: string]: unknown };
  chart?: { type?: string; [property: string]: unknown };
  /** "on", "off", "rows" (a column at the end of the rows) or "columns" (a row below the columns). */
  showGrandTotals?: string;
  /** The same for the subtotals of groups. */
  showTotals?: string;
  [property: string]: unknown;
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
  [property: string]: unknown;
}

/** Whether totals show at the end of the rows, and below the columns. */
export interface Totals {
  ofRows: boolean;
  ofColumns: boolean;
}

/** The definition of a report without its data, read from a `PivotReport`. Changes make a new one. */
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
  /** Text for empty members. */
  blankText: string;
  /** Names of fields for the user, by the name of their column in capitals. */
  captions: Record<string, string>;
}

/** Name of a field for the user; a column without one is written as words: "ORDER_NO" is "Order no". */
export function captionOf({ captions }: Pick<ReportView, 'captions'>, { uniqueName, caption }: ReportField): string {
  const ownCaption = caption ?? captions[uniqueName.toUpperCase()];
  if (ownCaption || /[a-z]/.test(uniqueName)) return ownCaption ?? uniqueName;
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
  const fieldsWithCaption = [...listOf(report.columns), ...rows, ...columns, ...measures].filter(
    ({ caption }) => caption,
  );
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
    captions: Object.fromEntries(
      fieldsWithCaption.map(({ uniqueName, caption }) => [uniqueName.toUpperCase(), caption!]),
    ),
  };
}

/** The report with the user's changes. All its other properties stay as they were. */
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

/** The report as it is stored: without its rows and the name of its file, since the tile has new ones each time. */
export function layoutOf(report: PivotReport): PivotReport {
  const { data: _, ...dataSource } = report.dataSource ?? {};
  if (dataSource.dataSourceType === 'csv') dataSource.filename = '';
  return { ...report, dataSource };
}
