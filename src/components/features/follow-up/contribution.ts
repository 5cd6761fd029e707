/*
 * Maps a plugin name to a loader that imports its component on demand.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'follow-up-actions': () => import('./follow-up.ts').then(({ FollowUpActionsComponent }) => FollowUpActionsComponent),
};
