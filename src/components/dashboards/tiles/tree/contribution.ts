import { defineTile, type TileTable } from '../../engine/tile-kind.ts';

/** The tile that shows its rows as a tree, under its name in the metadata of dashboards. */
export const tiles: TileTable = {
  'tree-component': defineTile({
    load: () => import('./tree.ts').then(({ TreeComponent }) => TreeComponent),
    inputs: (tile, host) => ({ response: tile, compHeight: host.height }),
    isDrawnEmpty: () => true,
  }),
};
