import { columnGroups, type TileColumn } from '../../../../contract/index.ts';
import { rowsOf, valueIn } from '../../engine/rows.ts';
import type { DrillDownEvent, TileData } from '../../engine/tile-kind.ts';
import type { PivotReport, ReportField, ReportSource } from '../model/report.ts';

/** A filter that narrows a tile to the value that was tapped in another one. */
export interface ReportFilter {
  uniqueName: string;
  filter: { members: string[] };
}

/** The source of a report: the tile's rows, or the name of a file that the component reads. */
export const getCurrentDataSource = (tile: TileData): ReportSource =>
  tile.filename ? { filename: tile.filename } : { dataSourceType: 'json', data: rowsOf(tile.data) };

const fieldOf = ({ id, value }: TileColumn): ReportField => ({ uniqueName: id, ...(value && { caption: value }) });
const measureOf = (column: TileColumn) => ({ ...fieldOf(column), aggregation: column.aggregation });

/** Columns of a plain table whose metadata lists them in column groups only. */
function groupedColumns(tile: TileData): Pick<PivotReport, 'columns' | 'measures'> {
  const columns = columnGroups(tile).flatMap((group) => group.columns);
  return {
    columns: columns.filter(({ aggregation }) => !aggregation).map(fieldOf),
    measures: columns.filter(({ aggregation }) => aggregation).map(measureOf),
  };
}

/** The report of a tile that shows a grid. */
export function initGridReport(tile: TileData): PivotReport {
  const { slice, columnsList } = tile;
  const type = tile.type || 'flat';
  const isNamed = Boolean(slice?.rows ?? slice?.measures ?? columnsList);
  const columns = type === 'flat' && !isNamed ? groupedColumns(tile) : {};
  return {
    dataSource: getCurrentDataSource(tile),
    options: {
      viewType: 'grid',
      grid: { type },
      configuratorButton: false,
      // Reports without a slice have always had the odd value "of", which shows no totals.
      showGrandTotals: slice ? slice.showGrandTotals : 'of',
      showTotals: slice ? slice.showTotals : 'of',
      showCalculatedValuesButton: false,
      showDrillThroughConfigurator: false,
    },
    rows: slice?.rows ?? [],
    columns: columnsList ?? columns.columns ?? [],
    measures: slice?.measures ?? columns.measures ?? [],
    width: '100%',
    height: '100%',
    localization: { grid: { blankMember: '', dateInvalidCaption: '' } },
  };
}

export const axisOf = (tile: TileData, id: 'x-axis' | 'y-axis'): TileColumn[] =>
  columnGroups(tile)
    .filter((group) => group.id === id)
    .flatMap(({ columns }) => columns);

/** A chart of the first column of each axis; some tiles draw all columns of the y axis. */
export function initChartReport(tile: TileData, measures = axisOf(tile, 'y-axis').slice(0, 1)): PivotReport {
  return {
    dataSource: { dataSourceType: 'json', data: rowsOf(tile.data) },
    options: {
      viewType: 'charts',
      chart: { type: tile.type || 'bar', autoRange: false, showFilter: false, showMeasures: false },
      configuratorActive: false,
      configuratorButton: false,
      drillThrough: false,
      showCalculatedValuesButton: false,
      showDrillThroughConfigurator: false,
    },
    columns: tile.columnsList ?? [],
    slice: {
      rows: axisOf(tile, 'x-axis')
        .slice(0, 1)
        .map((column) => ({ ...fieldOf(column), sortOrder: column.sortOrder.length ? column.sortOrder : '' })),
      columns: [{ uniqueName: '[Measures]' }],
      measures: measures.map(measureOf),
    },
    width: '100%',
    height: '100%',
  };
}

/** Members that a tapped value selects. The list is empty, and restricts nothing, when the row has no such column. */
const getColumnVals = (value: unknown): string[] => (value === null || value === undefined ? [] : [String(value)]);

export const getColumnFilter = (uniqueName: string, value: unknown): ReportFilter => ({
  uniqueName,
  filter: { members: getColumnVals(value) },
});

/**
 * Filters of a tile that a tap has opened: one for the tapped value, then two for each column of the row that narrows
 * the tile too, since data sources write the names of columns in capitals or not.
 */
export function getReportFilters(event: DrillDownEvent | undefined): ReportFilter[] {
  if (!event) return [];
  const { column, value, link_columns, rowData } = event;
  const names = link_columns && rowData ? link_columns.split(',') : [];
  return [
    getColumnFilter(column, value),
    ...names.flatMap((name) => {
      const other = valueIn(rowData!, name.trim());
      return [getColumnFilter(name.trim(), other), getColumnFilter(name.trim().toLowerCase(), other)];
    }),
  ];
}
