import type { MenuEntry } from '../../contract/index.ts';
import { VeltoMobFvrtGridGen } from './favourites.ts';
import { MenuRows } from './menu-rows.ts';

/** The user's favourites, in a screen of their own and in the slide menu. */
export class FavouritesList extends MenuRows {
  private shown: MenuEntry[] | null = null;

  constructor(title: string) {
    super(title);
    this.onDispose(VeltoMobFvrtGridGen.getInstance().events.on('change', ({ value }) => value && this.draw(value)));
  }

  /** Loads the favourites and returns their number; 0 also when they could not be loaded. */
  async refresh(): Promise<number> {
    if (!this.children.length) this.say(`Loading ${this.title} Menu...`);
    try {
      const entries = await VeltoMobFvrtGridGen.getInstance().get();
      this.draw(entries);
      return entries.length;
    } catch (error) {
      this.shown = null;
      this.sayFailure('Configuration is not available', error);
      return 0;
    }
  }

  private draw(entries: MenuEntry[]): void {
    if (entries === this.shown) return;
    this.shown = entries;
    this.clear();
    for (const entry of entries) this.addRow(entry);
    if (!entries.length)
      this.say('You have no favourites yet. Rest your finger on an entry of the explorer to add it.');
  }
}
