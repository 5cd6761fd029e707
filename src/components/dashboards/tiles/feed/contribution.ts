import { defineTile, type TileTable } from '../../engine/tile-kind.ts';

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
