import { defineTile, type TileTable } from '../engine/tile-kind.ts';

export const tiles: TileTable = {
  'fm-component': defineTile({
    load: () => import('./tiles/fm-component.ts').then(({ FmComponent }) => FmComponent),
    inputs: (tile, host) => ({
      reportData: tile,
      elWidth: host.width,
      keptReports: host.tileStates,
      reportName: tile.reportName || `${host.dashboardName}_${tile.id}`,
    }),
    isDrawnEmpty: ({ filename }) => Boolean(filename),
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
    inputs: (tile, host) => ({ reportData: tile, elWidth: host.width, keptReports: host.tileStates }),
    outputs: {
      onDrillDown: (host, event) => host.openDrillDown(event),
      onRowSelect: (host, row) => host.setSelectedFeed(row),
    },
    isDrawnEmpty: ({ filename }) => Boolean(filename),
  }),
  'simple-grid': defineTile({
    load: () => import('./tiles/simple-grid.ts').then(({ SimpleGridComponent }) => SimpleGridComponent),
    inputs: (tile, host) => ({ dashboardData: tile, elWidth: host.width, keptReports: host.tileStates }),
    outputs: {
      onDrillDown: (host, event) => host.openDrillDown(event),
      onRowSelect: (host, row) => host.setSelectedFeed(row),
    },
    isDrawnEmpty: ({ filename }) => Boolean(filename),
  }),
  'wbr-simple-grid': defineTile({
    load: () => import('./tiles/wbr-simple-grid.ts').then(({ WbrSimpleGridComponent }) => WbrSimpleGridComponent),
    inputs: (tile, host) => ({ reportData: tile, elWidth: host.width, keptReports: host.tileStates }),
    isDrawnEmpty: ({ filename }) => Boolean(filename),
  }),
};
