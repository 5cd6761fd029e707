import { defineTile, type TileTable } from '../../engine/tile-kind.ts';

/** Tiles about a salesperson's day and about a customer, by their names in the metadata of dashboards. */
export const tiles: TileTable = {
  'summary-timeline': defineTile({
    load: () => import('./summary-timeline.ts').then(({ SummaryTimelineComponent }) => SummaryTimelineComponent),
    inputs: (tile, host) => ({ dashboardData: tile, elWidth: host.width }),
    outputs: { onDrillDown: (host, event) => host.openDrillDown(event) },
  }),
  'user-info': defineTile({
    load: () => import('./user-info.ts').then(({ UserInfoComponent }) => UserInfoComponent),
    inputs: (tile) => ({ dashboardData: tile }),
    outputs: { onRowSelect: (host, record) => host.setSelectedFeed(record) },
  }),
};
