import { loadOnce } from './core/load-once.ts';
import type { PluginTable } from './core/plugin-host.ts';
import type { TileTable } from './dashboards/engine/tile-kind.ts';

/** The `contribution.ts` of a feature: components that the page can open by name, and kinds of tile. */
interface Contribution {
  plugins?: PluginTable;
  tiles?: TileTable;
}
const files = import.meta.glob<Contribution>('./{dashboards,features}/**/contribution.ts', { eager: true });

function gather<Entry>(part: keyof Contribution): Record<string, Entry> {
  const table: Record<string, Entry> = {};
  for (const [file, contribution] of Object.entries(files))
    for (const [name, entry] of Object.entries(contribution[part] ?? {})) {
      if (Object.hasOwn(table, name)) throw new Error(`${file} gives the name "${name}" a second time.`);
      table[name] = entry as Entry;
    }
  return table;
}

/** Components that the page can open, by their names. Each loads when it is first opened. */
export const plugins: PluginTable = Object.fromEntries(
  Object.entries(gather<PluginTable[string]>('plugins')).map(([name, load]) => [name, loadOnce(load)]),
);

/** Kinds of tile that dashboards have, by the elements that their metadata name. */
export const tileKinds = gather<TileTable[string]>('tiles');
