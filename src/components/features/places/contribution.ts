/*
 * Ties the plugin's name to a loader that imports the component on call.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'place-time-entity': () => import('./places.ts').then(({ PlaceTimeEntityComponent }) => PlaceTimeEntityComponent),
};
