/*
 * Loads the presentation manager's code only when its entry is called.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'presentation-manager': () =>
    import('./presentation-manager.ts').then(({ PresentationManagerComponent }) => PresentationManagerComponent),
};
