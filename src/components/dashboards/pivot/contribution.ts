import { defineTile, type TileData, type TileTable } from '../engine/tile-kind.ts';

/** Whether the report reads its rows from a file of the suite's server. The tile's own data are empty then. */
const readsFile = ({ filename }: TileData): boolean => Boolean(filename);

/**
 * Tiles that show pivot reports, by their names in the metadata of dashboards: a report that the user can change and
 * store, two charts, and three grids.
 */
export const tiles: TileTable = {
  'fm-component': defineTile({
    load: () => import('./tiles/fm-component.ts').then(({ FmComponent }) => FmComponent),
    inputs: (tile, host) => ({
      reportData: tile,
      elWidth: host.width,
      tileStates: host.tileStates,
      reportName: tile.reportName || `${host.dashboardName}_${tile.id}`,
    }),
    isDrawnEmpty: readsFile,
  }),
  'fm-chart': defineTile({
    load: () => import('./tiles/fm-chart.ts').then(({ FmChartComponent }) => FmChartComponent),
    inputs: (tile, host) => ({ dashboardData: tile, elWidth: host.width }),
    outputs: {
      onDrillDown: (host, event) => host.openDrillDown(event),
      onGetData: (host, total) => host.setTotal(total),
    },
  }),
  'bar-line-chart': defineTile({
    load: () => import('./tiles/bar-line-chart.ts').then(({ BarLineChartComponent }) => BarLineChartComponent),
    inputs: (tile, host) => ({ reportData: tile, elWidth: host.width }),
  }),
  'pivot-grid': defineTile({
    load: () => import('./tiles/pivot-grid.ts').then(({ PivotGridComponent }) => PivotGridComponent),
    inputs: (tile, host) => ({ reportData: tile, elWidth: host.width, tileStates: host.tileStates }),
    outputs: {
      onDrillDown: (host, event) => host.openDrillDown(event),
      onRowSelect: (host, row) => host.setSelectedFeed(row),
    },
    isDrawnEmpty: readsFile,
  }),
  'simple-grid': defineTile({
    load: () => import('./tiles/simple-grid.ts').then(({ SimpleGridComponent }) => SimpleGridComponent),
    inputs: (tile, host) => ({ dashboardData: tile, elWidth: host.width, tileStates: host.tileStates }),
    outputs: {
      onDrillDown: (host, event) => host.openDrillDown(event),
      onRowSelect: (host, row) => host.setSelectedFeed(row),
    },
    isDrawnEmpty: readsFile,
  }),
  'wbr-simple-grid': defineTile({
    load: () => import('./tiles/wbr-simple-grid.ts').then(({ WbrSimpleGridComponent }) => WbrSimpleGridComponent),
    inputs: (tile, host) => ({ reportData: tile, elWidth: host.width, tileStates: host.tileStates }),
    isDrawnEmpty: readsFile,
  }),
};
