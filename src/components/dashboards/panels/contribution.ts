import { defineTile, type TileTable } from '../engine/tile-kind.ts';

/** The tile of several panels, which is called a board here and a composite in the metadata of dashboards. */
export const tiles: TileTable = {
  'dashboard-composite': defineTile({
    load: () => import('./board.ts').then(({ BoardComponent }) => BoardComponent),
    inputs: (tile, host) => ({ reportData: tile, openedPanels: host.tileStates }),
    outputs: {
      onDrillDown: (host, event) => host.openCompositeDrillDown(event),
      onPerformAction: (host, link) => host.performAction(link),
    },
  }),
};
