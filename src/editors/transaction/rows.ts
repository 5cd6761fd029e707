import { readTransaction, type TransactionRow } from '../../contract/index.ts';
import { isOwn, taxForm } from '../../objects/index.ts';
import type { RowStore } from './row-store.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';
import type { SubForms } from './sub-forms.ts';
import type { Taxes } from './taxes.ts';

/** Rows of the list at hand, one of which may be open on a page of its own. */
export class Rows {
  constructor(
    private readonly state: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly taxes: Taxes,
    private readonly store: RowStore,
    private readonly subForms: SubForms,
  ) {}

  list(): TransactionRow[] {
    return this.store.list();
  }

  /** Whether the row whose page is open is another than when it opened. */
  get isCurrentChanged(): boolean {
    return JSON.stringify(this.store.current) !== JSON.stringify(this.state.way.place.earlier[0]);
  }

  /** Opens the page of a row. One that was only offered becomes part of the transaction by it. */
  open(domId: number): Promise<boolean> {
    return this.lock.do('openRow', () => this.enter(domId));
  }

  /** Saves the row at hand, and opens the page of another one. */
  goTo(domId: number): Promise<boolean> {
    const { lock, subForms } = this;
    const { isReadOnly, way } = this.state;
    return lock.do('goToRow', async () => {
      if (domId === way.place.domId) return;
      if (!isReadOnly) await this.store.validate();
      await subForms.removeOrphans(way.place);
      way.drop();
      try {
        await this.enter(domId);
      } catch (error) {
        way.arrive();
        throw error;
      }
    });
  }

  /** Opens the page of a new row. */
  add(): Promise<boolean> {
    const { lock } = this;
    const { data, way } = this.state;
    return lock.do('addRow', async () => {
      const { formNo, above } = way.place;
      const row = await this.store.askNew();
      data.putRow(row);
      this.store.note(row);
      way.enter({ formNo, domId: row.domId, above, isNew: true });
    });
  }

  /** Adds a new row to the list, without a page of its own. Gives its number. */
  append(): Promise<number | null> {
    const { data, events } = this.state;
    return this.lock.run('appendRow', async () => {
      const row = await this.store.askNew();
      data.putRow(row);
      this.store.note(row);
      events.emit('fields', []);
      return row.domId;
    });
  }

  /** Done: the server takes the row in, and its page closes. */
  save(): Promise<boolean> {
    const { lock, subForms } = this;
    const { way } = this.state;
    return lock.do('saveRow', async () => {
      subForms.checkRequired();
      await this.store.validate();
      await subForms.removeOrphans(way.place);
      way.leave();
    });
  }

  /** Closes the row's page and leaves the row as it was before; a new one goes. */
  cancel(): Promise<boolean> {
    const { lock, subForms } = this;
    const { data, way } = this.state;
    return lock.do('cancelRow', async () => {
      const { isNew, earlier } = way.place;
      const row = this.store.current;
      const [before] = earlier;
      if (isNew && row) await this.store.takeOut([row, ...subForms.getRowsUnder(row)]);
      else if (before && this.isCurrentChanged) {
        data.putRow(before);
        try {
          // The server has already worked with the typed values, so it gets the earlier ones again.
          if (before.selected !== 'N') await this.store.validate();
        } catch (error) {
          data.putRow(row!);
          throw error;
        }
        await subForms.removeOrphans(way.place);
      }
      way.leave();
    });
  }

  remove(domId: number): Promise<boolean> {
    const { lock, subForms } = this;
    const { data, way } = this.state;
    return lock.do('removeRow', async () => {
      const row = data.getRow(way.place.formNo, domId);
      if (!row) return;
      await this.store.takeOut([row, ...subForms.getRowsUnder(row)]);
      if (way.place.domId) way.leave();
      else way.arrive();
    });
  }

  /** Has the server take in rows of a form that were put together elsewhere. */
  take(formNo: number, xml: string): Promise<boolean> {
    const { server, lock } = this;
    return lock.do('takeRows', async () => {
      const detail = readTransaction(xml).rows.filter((row) => row.formNo === formNo);
      this.replace((await server.ask({ action: 'VALIDATE', formNo, detail })).rows, formNo);
    });
  }

  /** Takes in a form as the server has changed it. */
  replace(rows: TransactionRow[], formNo = this.state.way.place.formNo): void {
    const { data, way } = this.state;
    data.load(formNo, rows);
    this.state.isChanged = true;
    way.arrive();
  }

  // Called only within a step

  private async enter(domId: number): Promise<void> {
    const { server, taxes } = this;
    const { data, isReadOnly, way } = this.state;
    const { formNo, above } = way.place;
    const row = data.getRow(formNo, domId);
    if (!row) throw new Error('This line is no longer there.');
    const isOffered = !isOwn(row) && !isReadOnly;
    if (formNo === taxForm) await taxes.describe(row);
    if (isOffered) {
      const answer = await server.ask({ action: 'ONCLICK', formNo, detail: [row] });
      const clicked = answer.rows.find((told) => told.formNo === formNo && told.domId === domId);
      data.putRow({ ...(clicked ?? row), selected: 'Y' });
    }
    way.enter({ formNo, domId, above });
    // Cancel restores the row as it was offered.
    if (isOffered) way.place.earlier = [structuredClone(row)];
  }
}
