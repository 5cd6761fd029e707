/*
 * Ties the names that the page and the metadata of dashboards use to components and their wiring.
 * The code of a component is imported when its loader is called, not when the page starts. For a
 * tile, `inputs` turns its metadata and answer into what the component takes, and `outputs` passes
 * the component's events on to the tile's host.
 */
import type { PluginTable } from '../core/plugin-host.ts';
import { defineTile, type TileTable } from './engine/tile-kind.ts';
import { rowsOf } from './engine/rows.ts';
import type { CellAction } from './tiles/table/table.ts';

/** Components that the page opens by these names. */
export const plugins: PluginTable = {
  dashboard: () => import('./page/dashboard.ts').then(({ DashboardComponent }) => DashboardComponent),
  'dashboard-filter': () =>
    import('./filters/dashboard-filter.ts').then(({ DashboardFilterComponent }) => DashboardFilterComponent),
};

/** Kinds of tile, by their names in the metadata of dashboards. */
export const tiles: TileTable = {
  'chart-component': defineTile({
    load: () => import('./tiles/chart/chart.ts').then(({ ChartComponent }) => ChartComponent),
    inputs: (tile) => ({ reportData: tile, type: tile.chart_type ?? '' }),
  }),
  'kpi-component': defineTile({
    load: () => import('./tiles/kpi/kpi.ts').then(({ KpiComponent }) => KpiComponent),
    inputs: ({ data }) => ({ data: rowsOf(data) as never }),
  }),
  'qv-table': defineTile({
    load: () => import('./tiles/table/table.ts').then(({ QVTableComponent }) => QVTableComponent),
    // Rows can be selected only where the tile has links to use them: an empty list gives
    // `Boolean(0)`, so false.
    inputs: ({ data, links, table }) => ({
      ELEMENT_DATA: rowsOf(data),
      displayedColumns: table?.columns ?? [],
      groupByRowCol: table?.group_by ?? '',
      _sumofKeys: table?.sum ?? [],
      freezColumns: table?.freeze ?? 0,
      displayPaginator: table?.paginator ?? false,
      isSelectable: Boolean(links?.length),
    }),
    outputs: {
      onRowSelect: (host, row) => host.setSelectedFeed(row),
      // An action in a column without a link ends here.
      onCellAction: (host, { row, column }: CellAction) => column.link && host.invokeLink(column.link, row),
    },
  }),
};
