import { Events } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { h, Panel, Widget } from '../../kit/index.ts';
import { failureNote, VeltoParentSplitPanel } from '../../widgets/index.ts';
import { MenuRow } from './menu-row.ts';
import './menu.css';
import { isForAdding } from './menu.ts';
import { openMenuEntry } from './open-entry.ts';

interface MenuNews {
  /** The folder that is shown now; null for the top level. Its rows are new, so the focus may be lost. */
  folder: MenuEntry | null;
  /** The user has chosen an entry, which opens now. */
  open: MenuEntry;
}

/** A list of menu entries, or a message in their place. */
export abstract class MenuRows extends Panel {
  readonly events = new Events<MenuNews>();

  private readonly pages = VeltoParentSplitPanel.getInstance();

  constructor(protected readonly title: string) {
    super(h('ul', { class: 'menu-rows' }));
    this.onDispose(this.pages.events.on('page', () => this.markOpen()));
  }

  /** Loads and shows the entries, unless they show already. */
  abstract refresh(): Promise<unknown>;

  protected addRow(entry: MenuEntry): MenuRow {
    const row = this.add(new MenuRow(entry, this.title, () => this.choose(entry)));
    this.markOpen();
    return row;
  }

  /**
   * Marks the entry whose object is open beside the menu. If the object has an entry for adding, a new transaction
   * marks that one.
   */
  private markOpen(): void {
    const { openObject } = this.pages;
    const rows = this.children.filter((row) => row instanceof MenuRow);
    const ofObject = rows.filter((row) => row.isOfObject(openObject));
    const exact = ofObject.filter(({ entry }) => isForAdding(entry) === (openObject?.mode === 'A'));
    for (const row of rows) row.mark((exact.length ? exact : ofObject).includes(row));
  }

  protected choose(entry: MenuEntry): void {
    this.events.emit('open', entry);
    void openMenuEntry(entry);
  }

  /** Shows a text or an element in place of the entries. */
  protected showMessage(message: string | HTMLElement): void {
    this.clear();
    this.add(new Widget(h('li', { class: 'menu-message', role: 'status' }, message)));
  }

  protected showFailure(message: string, error: unknown): void {
    this.showMessage(failureNote(message, error, () => this.refresh()));
  }
}
