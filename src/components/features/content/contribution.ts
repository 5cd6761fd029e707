/*
 * Registers the content library under one name, as a plugin and as a dashboard tile. Both use the
 * same loader, whose dynamic import defers the library's code until the loader is called.
 */
import type { ContentAnswer } from '../../../contract/index.ts';
import type { PluginTable } from '../../core/plugin-host.ts';
import { defineTile, type TileTable } from '../../dashboards/engine/tile-kind.ts';

const load = () => import('./library.ts').then(({ ContentLibraryComponent }) => ContentLibraryComponent);

export const plugins: PluginTable = { 'content-library': load };

export const tiles: TileTable = {
  'content-library': defineTile({
    load,
    // The tile is copied whole, so its other fields travel with the data.
    inputs: (tile) => ({ response: { ...tile, data: tile.data as ContentAnswer } }),
    outputs: {
      onContentAttached: (host) => host.reload(),
      onLinksCreation: (host, links) => host.setLinks(links),
      onFilePreview: (host, link) => host.performAction(link),
    },
  }),
};
