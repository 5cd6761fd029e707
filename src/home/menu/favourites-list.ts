import type { MenuEntry } from '../../contract/index.ts';
import { VeltoMobFvrtGridGen } from './favourites.ts';
import { MenuRows } from './menu-rows.ts';

/** The user's favourites, in a screen of their own and in the slide menu. */
export class FavouritesList extends MenuRows {
  /** The entries that the rows show; null while there is only a message. */
  private drawnEntries: MenuEntry[] | null = null;

  constructor(title: string) {
    super(title);
    // There is no value until the favourites are loaded once.
    this.onDispose(VeltoMobFvrtGridGen.getInstance().events.on('change', ({ value }) => value && this.draw(value)));
  }

  /** Loads the favourites and returns their number; 0 even when they could not be loaded. */
  async refresh(): Promise<number> {
    if (!this.children.length) this.showMessage(`Loading ${this.title} Menu...`);
    try {
      const entries = await VeltoMobFvrtGridGen.getInstance().get();
      this.draw(entries);
      return entries.length;
    } catch (error) {
      this.drawnEntries = null;
      this.showFailure('Configuration is not available', error);
      return 0;
    }
  }

  private draw(entries: MenuEntry[]): void {
    if (entries === this.drawnEntries) return;
    this.drawnEntries = entries;
    this.clear();
    for (const entry of entries) this.addRow(entry);
    if (!entries.length)
      this.showMessage('You have no favourites yet. Rest your finger on an entry of the explorer to add it.');
  }
}
