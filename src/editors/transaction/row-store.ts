import { splitKey, type TransactionRow } from '../../contract/index.ts';
import { isOwn, isRemoved, taxForm } from '../../objects/index.ts';
import { beginRow } from './device.ts';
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
    private readonly state: TransactionState,
    private readonly server: ServerSide,
    private readonly taxes: Taxes,
    private readonly fields: Fields,
  ) {}

  list(): TransactionRow[] {
    const { data, details, way } = this.state;
    const { formNo, above } = way.place;
    const { parentKeyCol = '' } = details.getForm(formNo) ?? {};
    const rows = above ? data.getSubRows(formNo, parentKeyCol, above.key) : data.getRows(formNo);
    // A transaction that is only viewed shows no offered rows, because none can be chosen.
    return rows.filter((row) => !isRemoved(row) && (isOwn(row) || !this.state.isReadOnly));
  }

  /** The row whose page is open. */
  get current(): TransactionRow | undefined {
    const { formNo, domId } = this.state.way.place;
    return this.state.data.getRow(formNo, domId);
  }

  /** Asks the server for a new row of the list at hand. The caller adds it to the list. */
  async askNew(isQuiet = false): Promise<TransactionRow> {
    const { data, details, way } = this.state;
    const { formNo, above } = way.place;
    const parameters = {
      FORM_TYPE: details.getForm(formNo)?.formType ?? '',
      LAST_DOM_ID: String(data.getNextDomId(formNo)),
      ...(above && { PK_COL_VAL: above.key }),
    };
    const { rows } = await this.server.ask({ action: 'BLANK_DOM_FOR_ADD', formNo, parameters, isQuiet });
    const given = rows.find((row) => row.formNo === formNo && !data.getRow(formNo, row.domId));
    return given ?? this.begin(formNo, above?.row);
  }

  /** A new row as the device begins it. */
  async begin(formNo: number, above?: TransactionRow): Promise<TransactionRow> {
    const { data, details } = this.state;
    const row = await beginRow(details, formNo, data.getNextDomId(formNo));
    for (const column of splitKey(details.getForm(formNo)?.parentKeyCol ?? ''))
      row.values[column] = above?.values[column] ?? '';
    return row;
  }

  /** The server takes in the row at hand. */
  async validate(): Promise<void> {
    const { data, way } = this.state;
    const { formNo } = way.place;
    const row = this.current;
    if (formNo === taxForm) return this.taxes.send();
    if (row) data.load(formNo, (await this.server.ask({ action: 'VALIDATE', formNo, detail: [row] })).rows);
  }

  /** Takes rows of one or more forms out of the transaction. */
  async takeOut(rows: TransactionRow[]): Promise<void> {
    const { data } = this.state;
    for (const formNo of new Set(rows.map((row) => row.formNo))) {
      const gone = rows.filter((row) => row.formNo === formNo);
      const answer = await this.server.ask({ action: 'DESELECT', formNo, detail: gone });
      for (const row of gone) data.removeRow(row);
      const isGone = (row: TransactionRow) => gone.some(({ domId }) => row.formNo === formNo && row.domId === domId);
      const left = answer.rows.filter((row) => !isGone(row));
      data.load(formNo, left);
    }
    this.note(rows[0]!);
  }

  /** Notes that a row was added or removed. */
  note(row: TransactionRow): void {
    this.state.isChanged = true;
    if (this.server.isAlone) this.fields.forgetWorth(row);
  }
}
