/*
 * Maps the names of the planning forms and the performance tile to loaders. Each loader imports
 * its component dynamically when called, and the tile passes on its data and the filter parameter.
 */
import type { PluginTable } from '../../core/plugin-host.ts';
import { defineTile, type TileTable } from '../../dashboards/engine/tile-kind.ts';

export const plugins: PluginTable = {
  sell_planning: () => import('./sales-planning.ts').then(({ SalesPlanningComponent }) => SalesPlanningComponent),
  stk_sell_in_out: () => import('./stock-sell.ts').then(({ StockSellComponent }) => StockSellComponent),
};

export const tiles: TileTable = {
  'sell-performance': defineTile({
    load: () => import('./sell-performance.ts').then(({ SellPerformanceComponent }) => SellPerformanceComponent),
    inputs: (tile, { filterParameter }) => ({ dashboardData: tile.data, filterParameter }),
  }),
};
