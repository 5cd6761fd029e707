import { computed, signal } from '@angular/core';
import { getRandomNumber, messageOf, writeLog } from '../../../base/index.ts';
import type { DashboardRow, Figures, PlanningGrid } from '../../../contract/index.ts';
import { page } from '../../core/page.ts';

/** Figures of one grid that the server does not have yet. */
export interface UnsavedSheet {
  /** Title of the grid in the form. */
  title: string;
  /** Criteria that the grid was loaded with. */
  criteria: Record<string, string>;
  figures: Figures;
}

/** Whether all figures stand in the rows. An empty cell counts as 0. */
const hasFigures = (rows: readonly DashboardRow[], figures: Figures): boolean => {
  const byId = new Map(rows.map((row) => [String(row.ROW_ID), row]));
  return Object.entries(figures).every(([id, columns]) =>
    Object.entries(columns).every(([column, value]) => Number(byId.get(id)?.[column] ?? 0) === Number(value)),
  );
};

/**
 * The grid of a form, and the figures that the user types into it. These are kept on the device until the server has
 * them: neither a lost network nor a page that ends takes them away.
 */
export class FigureSheet<Grid extends PlanningGrid> {
  readonly grid = signal<Grid | null>(null);
  /** Unsaved figures by the key of their grid, also those of earlier pages. */
  readonly unsaved = signal<Record<string, UnsavedSheet>>({});
  /** False when the device has no room for the figures: then they are lost with the form. */
  readonly isKept = signal(true);
  readonly hasUnsaved = computed(() => this.key() in this.unsaved());
  private readonly key = signal('');
  /** Title and criteria of the open grid. */
  private about: Omit<UnsavedSheet, 'figures'> = { title: '', criteria: {} };
  /** Reference of the save. It stays until the server has accepted the save. */
  private reference = String(getRandomNumber());
  private readonly changedKeys = new Set<string>();
  private isWriting = false;

  /** The device keeps the figures of the form under `name`. */
  constructor(private readonly name: string) {}

  /** Reads the figures of earlier pages, once. */
  load(): Promise<void> {
    return (this.loaded ??= this.read());
  }
  private loaded: Promise<void> | undefined;
  private async read(): Promise<void> {
    try {
      const storedSheets = await page.findWork<Record<string, UnsavedSheet>>(this.name);
      this.unsaved.update((own) => ({ ...storedSheets, ...own }));
    } catch (error) {
      writeLog(`Figures on the device cannot be read: ${messageOf(error)}`);
    }
  }

  /**
   * Shows a grid with the figures that the server does not have yet. False when the server no longer takes such
   * figures, because the grid is closed.
   */
  open(key: string, about: Omit<UnsavedSheet, 'figures'>, grid: Grid, isClosed: boolean): boolean {
    this.key.set(key);
    this.about = about;
    this.reference = String(getRandomNumber());
    const figures = this.unsaved()[key]?.figures ?? {};
    const isSaved = hasFigures(grid.rows, figures);
    // The server has the figures already, but its answer was lost.
    if (isSaved && key in this.unsaved()) this.drop(key);
    const rows = isClosed ? grid.rows : grid.rows.map((row) => ({ ...row, ...figures[String(row.ROW_ID)] }));
    this.grid.set({ ...grid, rows });
    return isSaved || !isClosed;
  }

  /** Stores a figure that the user has typed. */
  enter({ row, column }: { row: DashboardRow; column: string }): void {
    const key = this.key();
    const id = String(row.ROW_ID);
    const figures = this.unsaved()[key]?.figures ?? {};
    const changed = { ...figures, [id]: { ...figures[id], [column]: String(row[column]) } };
    this.unsaved.update((sheets) => ({ ...sheets, [key]: { ...this.about, figures: changed } }));
    this.write(key);
  }

  /** Saves the figures. Those that are typed meanwhile stay unsaved. */
  async save<Answer>(send: (figures: Figures, reference: string) => Promise<Answer>): Promise<Answer> {
    const key = this.key();
    const sent = this.unsaved()[key]?.figures ?? {};
    const answer = await send(sent, this.reference);
    this.reference = String(getRandomNumber());
    const remaining: Figures = {};
    for (const [id, columns] of Object.entries(this.unsaved()[key]?.figures ?? {})) {
      const typed = Object.entries(columns).filter(([column, value]) => sent[id]?.[column] !== value);
      if (typed.length) remaining[id] = Object.fromEntries(typed);
    }
    if (!Object.keys(remaining).length) this.drop(key);
    else {
      this.unsaved.update((sheets) => ({ ...sheets, [key]: { ...sheets[key]!, figures: remaining } }));
      this.write(key);
    }
    return answer;
  }

  drop(key: string): void {
    this.unsaved.update((sheets) => Object.fromEntries(Object.entries(sheets).filter(([name]) => name !== key)));
    this.write(key);
  }

  /**
   * Writes the figures of a grid to the device. Changes during a write are written together after it. Other pages may
   * have other grids open.
   */
  private write(changed: string): void {
    this.changedKeys.add(changed);
    if (this.isWriting) return;
    this.isWriting = true;
    void this.writeChanges().finally(() => (this.isWriting = false));
  }

  private async writeChanges(): Promise<void> {
    while (this.changedKeys.size) {
      const keys = [...this.changedKeys];
      this.changedKeys.clear();
      try {
        const storedSheets = (await page.findWork<Record<string, UnsavedSheet>>(this.name)) ?? {};
        for (const key of keys) {
          const sheet = this.unsaved()[key];
          if (sheet) storedSheets[key] = sheet;
          else delete storedSheets[key];
        }
        await (Object.keys(storedSheets).length ? page.keepWork(this.name, storedSheets) : page.dropWork(this.name));
        this.isKept.set(true);
      } catch (error) {
        // The next change tries again.
        for (const key of keys) this.changedKeys.add(key);
        this.isKept.set(false);
        writeLog(`Figures are not kept on the device: ${messageOf(error)}`);
        return;
      }
    }
  }
}
