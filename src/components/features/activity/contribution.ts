/*
 * Registers the user list as a plugin and the graph as a tile, each behind a dynamic import that
 * runs when its loader is called.
 */
import type { PluginTable } from '../../core/plugin-host.ts';
import { defineTile, type TileTable } from '../../dashboards/engine/tile-kind.ts';

export const plugins: PluginTable = {
  'account-activity': () =>
    import('./account-activity.ts').then(({ AccountActivityComponent }) => AccountActivityComponent),
};

export const tiles: TileTable = {
  'account-activity-graph': defineTile({
    load: () =>
      import('./activity-graph.ts').then(({ AccountActivityGraphComponent }) => AccountActivityGraphComponent),
    // The whole tile is passed on, because `readUsers` takes the `data` property off it itself.
    inputs: (tile) => ({ response: tile }),
    isDrawnEmpty: () => true,
  }),
};
