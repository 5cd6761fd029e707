import { readTransaction, type TransactionRow } from '../../contract/index.ts';
import { isOwn, taxForm } from '../../objects/index.ts';
import { completeParentKeys } from './parent-keys.ts';
import type { Fields } from './fields.ts';
import type { RowStore } from './row-store.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';
import type { SubForms } from './sub-forms.ts';
import type { Taxes } from './taxes.ts';

/** The user's steps with the rows of the list at hand, one of which may be open on a page of its own. */
export class Rows {
  constructor(
    private readonly transaction: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly taxes: Taxes,
    private readonly fields: Fields,
    private readonly store: RowStore,
    private readonly subForms: SubForms,
  ) {}

  list(): TransactionRow[] {
    return this.store.list();
  }

  /** Whether the row at hand has changed since its page was opened. */
  get isCurrentChanged(): boolean {
    return JSON.stringify(this.store.current) !== JSON.stringify(this.transaction.pages.current.earlierRows[0]);
  }

  /** Opens the page of a row. This also chooses a row that was only offered. */
  open(domId: number): Promise<boolean> {
    return this.lock.do('openRow', () => this.openPage(domId));
  }

  /** Saves the row at hand, and opens the page of another one. */
  goTo(domId: number): Promise<boolean> {
    const { isReadOnly, pages } = this.transaction;
    return this.lock.do('goToRow', async () => {
      if (domId === pages.current.domId) return;
      if (!isReadOnly) await this.completeCurrent();
      pages.closeWithoutDrawing();
      try {
        await this.openPage(domId);
      } catch (error) {
        pages.redraw();
        throw error;
      }
    });
  }

  /** Opens the page of a new row. */
  add(): Promise<boolean> {
    const { lock } = this;
    const { data, pages } = this.transaction;
    return lock.do('addRow', async () => {
      const { formNo, above } = pages.current;
      const row = await this.store.askForNewRow();
      data.addRow(row);
      this.store.markChanged(row);
      pages.open({ formNo, domId: row.domId, above, isNew: true });
    });
  }

  /** Adds a new row to the list, without opening its page. Returns its number, or null after a failure. */
  append(): Promise<number | null> {
    const { data, events } = this.transaction;
    return this.lock.run('appendRow', async () => {
      const row = await this.store.askForNewRow();
      data.addRow(row);
      this.store.markChanged(row);
      events.emit('fields', []);
      return row.domId;
    });
  }

  /** Saves the row at hand to the server's transaction, and closes its page. */
  save(): Promise<boolean> {
    return this.lock.do('saveRow', async () => {
      await this.completeCurrent();
      this.transaction.pages.close();
    });
  }

  /** Closes the row's page and restores the row as it was before. A new row is removed. */
  cancel(): Promise<boolean> {
    const { lock, subForms } = this;
    const { data, pages } = this.transaction;
    return lock.do('cancelRow', async () => {
      const { isNew, earlierRows } = pages.current;
      const row = this.store.current;
      const [earlierRow] = earlierRows;
      if (isNew && row) await this.store.remove([row, ...subForms.getRowsUnder(row)]);
      else if (earlierRow && this.isCurrentChanged) {
        data.putRow(earlierRow);
        try {
          // The server may have received the typed values with an item change, so the earlier ones are sent again.
          if (earlierRow.selected !== 'N') await this.store.validate();
        } catch (error) {
          data.putRow(row!);
          throw error;
        }
        this.fields.forgetChanges(earlierRow, earlierRow);
        await subForms.removeOrphans(pages.current);
      }
      pages.close();
    });
  }

  /** Rows of the list at hand with entries that were typed into its table, and that the server has not got yet. */
  get unsent(): TransactionRow[] {
    const { data, isReadOnly, pages } = this.transaction;
    const { formNo } = pages.current;
    return isReadOnly || formNo === taxForm ? [] : data.getUnsentRows(formNo);
  }

  /** Sends the entries of a sub-form's table, and closes its list. */
  leaveList(): Promise<boolean> {
    const { data, pages } = this.transaction;
    const { formNo } = pages.current;
    return this.lock.do('leaveList', async () => {
      const { rows } = await this.server.ask({ action: 'VALIDATE', formNo, detail: this.unsent });
      data.load(formNo, rows);
      pages.close();
    });
  }

  remove(domId: number): Promise<boolean> {
    const { lock, subForms } = this;
    const { data, pages } = this.transaction;
    return lock.do('removeRow', async () => {
      const row = data.getRow(pages.current.formNo, domId);
      if (!row) return;
      await this.store.remove([row, ...subForms.getRowsUnder(row)]);
      if (pages.current.domId) pages.close();
      else pages.redraw();
    });
  }

  /** Adds rows that another page has put together for a form, as XML. */
  paste(formNo: number, xml: string): Promise<boolean> {
    const { server, lock } = this;
    return lock.do('pasteRows', async () => {
      const detail = readTransaction(xml).rows.filter((row) => row.formNo === formNo);
      this.replace((await server.ask({ action: 'VALIDATE', formNo, detail })).rows, formNo);
    });
  }

  /** Replaces the rows of a form by those that the server has changed. */
  replace(rows: TransactionRow[], formNo = this.transaction.pages.current.formNo): void {
    const { data, pages } = this.transaction;
    completeParentKeys(this.transaction, rows, formNo, pages.current.above?.row);
    data.load(formNo, rows);
    this.transaction.isChanged = true;
    pages.redraw();
  }

  // Called only within a step

  private async completeCurrent(): Promise<void> {
    this.subForms.checkRequired();
    await this.subForms.confirmOrphans(this.transaction.pages.current);
    await this.store.validate();
    await this.subForms.removeOrphans(this.transaction.pages.current);
  }

  private async openPage(domId: number): Promise<void> {
    const { server, taxes } = this;
    const { data, isReadOnly, pages } = this.transaction;
    const { formNo, above } = pages.current;
    const row = data.getRow(formNo, domId);
    if (!row) throw new Error('This line is no longer there.');
    const isOffered = !isOwn(row) && !isReadOnly;
    if (formNo === taxForm) await taxes.loadDescription(row);
    if (isOffered) {
      const answer = await server.ask({ action: 'ONCLICK', formNo, detail: [row] });
      const clicked = answer.rows.find((answered) => answered.formNo === formNo && answered.domId === domId);
      data.putRow({ ...(clicked ?? row), selected: 'Y' });
    }
    pages.open({ formNo, domId, above });
    // Cancel restores the row as it was offered.
    if (isOffered) pages.current.earlierRows = [structuredClone(row)];
  }
}
