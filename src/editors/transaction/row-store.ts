import { splitKey, type TransactionRow } from '../../contract/index.ts';
import { isOwn, isRemoved, taxForm } from '../../objects/index.ts';
import { createRowOnDevice } from './device.ts';
import type { Fields } from './fields.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { Taxes } from './taxes.ts';

/**
 * The rows of the list at hand, and the requests that add them to the server's transaction or remove them. Its methods
 * run within a step.
 */
export class RowStore {
  constructor(
    private readonly transaction: TransactionState,
    private readonly server: ServerSide,
    private readonly taxes: Taxes,
    private readonly fields: Fields,
  ) {}

  list(): TransactionRow[] {
    const { data, details, pages } = this.transaction;
    const { formNo, above } = pages.current;
    const { parentKeyCol = '' } = details.getForm(formNo) ?? {};
    const rows = above ? data.getSubRows(formNo, parentKeyCol, above.key) : data.getRows(formNo);
    // A transaction that is only viewed shows no offered rows, because none can be chosen.
    return rows.filter((row) => !isRemoved(row) && (isOwn(row) || !this.transaction.isReadOnly));
  }

  /** The row whose page is open. */
  get current(): TransactionRow | undefined {
    const { formNo, domId } = this.transaction.pages.current;
    return this.transaction.data.getRow(formNo, domId);
  }

  /** Asks the server for a new row of the list at hand. The caller adds it to the list. */
  async askForNewRow(isQuiet = false): Promise<TransactionRow> {
    const { data, details, pages } = this.transaction;
    const { formNo, above } = pages.current;
    const parameters = {
      FORM_TYPE: details.getForm(formNo)?.formType ?? '',
      LAST_DOM_ID: String(data.getNextDomId(formNo)),
      ...(above && { PK_COL_VAL: above.key }),
    };
    const { rows } = await this.server.ask({
      action: 'BLANK_DOM_FOR_ADD',
      formNo,
      parameters,
      above: above?.row,
      isQuiet,
    });
    const newRow = rows.find((row) => row.formNo === formNo && !data.getRow(formNo, row.domId));
    return newRow ?? this.createRow(formNo, above?.row);
  }

  /** Creates a new row without the server. A row of a sub-form gets the key of the row above. */
  async createRow(formNo: number, above?: TransactionRow): Promise<TransactionRow> {
    const { data, details } = this.transaction;
    const row = await createRowOnDevice(details, formNo, data.getNextDomId(formNo));
    for (const column of splitKey(details.getForm(formNo)?.parentKeyCol ?? ''))
      row.values[column] = above?.values[column] ?? '';
    return row;
  }

  /** Sends the row at hand to the server, which checks it and takes it into its transaction. */
  async validate(): Promise<void> {
    const { data, pages } = this.transaction;
    const { formNo } = pages.current;
    const row = this.current;
    if (formNo === taxForm) return this.taxes.send();
    if (row) data.load(formNo, (await this.server.ask({ action: 'VALIDATE', formNo, detail: [row] })).rows);
  }

  /** Removes rows, which may belong to several forms, from the transaction: all of them, or none. */
  async remove(rows: TransactionRow[]): Promise<void> {
    const { data } = this.transaction;
    const restore = data.rememberRows();
    const formNos = [...new Set(rows.map((row) => row.formNo))];
    for (const formNo of formNos) {
      const removed = rows.filter((row) => row.formNo === formNo);
      const answer = await this.server.ask({ action: 'DESELECT', formNo, detail: removed }).catch((error) => {
        // The server has removed the rows of earlier forms. With the next step it gets all rows at hand again.
        if (formNo !== formNos[0]) this.server.isBehind = true;
        restore();
        throw error;
      });
      for (const row of removed) {
        data.removeRow(row);
        this.fields.forgetChanges(row);
      }
      const isRemovedRow = (row: TransactionRow) =>
        removed.some(({ domId }) => row.formNo === formNo && row.domId === domId);
      const others = answer.rows.filter((row) => !isRemovedRow(row));
      data.load(formNo, others);
    }
    this.markChanged(rows[0]!);
  }

  /** Marks the transaction as changed after this row was added or removed. */
  markChanged(row: TransactionRow): void {
    this.transaction.isChanged = true;
    if (this.server.isBypassed) this.fields.clearWorth(row);
  }
}
