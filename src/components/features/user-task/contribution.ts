/*
 * Loads the code of the `user-task` plugin on demand.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'user-task': () => import('./user-task.ts').then(({ UserTaskComponent }) => UserTaskComponent),
};
