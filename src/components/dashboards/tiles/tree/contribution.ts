import { defineTile, type TileTable } from '../../engine/tile-kind.ts';

export const tiles: TileTable = {
  'tree-component': defineTile({
    load: () => import('./tree.ts').then(({ TreeComponent }) => TreeComponent),
    inputs: (tile, host) => ({ response: tile, compHeight: host.height }),
    isDrawnEmpty: () => true,
  }),
};
