import { defineTile, type TileTable } from '../../engine/tile-kind.ts';

/** The tile that draws its rows by the server's markup, under its name in the metadata of dashboards. */
export const tiles: TileTable = {
  'feed-component': defineTile({
    load: () => import('./feed.ts').then(({ FeedComponent }) => FeedComponent),
    inputs: (tile) => ({ reportData: tile }),
    outputs: {
      onDrillDown: (host, event) => host.openDrillDown(event),
      onPerformAction: (host, link) => host.performAction(link),
    },
  }),
};
