/*
 * Tells the plugin host how to load the search menu on demand.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'search-menu': () => import('./search-menu.ts').then(({ AppSearchMenuComponent }) => AppSearchMenuComponent),
};
