/*
 * Maps a plugin name to a function that imports its component when called.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'vxq-assistant': () => import('./assistant.ts').then(({ VXQAssistantComponent }) => VXQAssistantComponent),
};
