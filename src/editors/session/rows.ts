import { equalsIgnoreCase } from '../../base/index.ts';
import { readTransaction, splitKey, type TransactionRow } from '../../contract/index.ts';
import { isOwn, isRemoved, taxForm } from '../../objects/index.ts';
import { beginRow } from './device.ts';
import type { EditorSession } from './session.ts';

/** Rows of the list at hand, one of which may be open on a page of its own. */
export class Rows {
  constructor(private readonly session: EditorSession) {}

  list(): TransactionRow[] {
    const { data, details, way } = this.session;
    const { formNo, above } = way.place;
    const { parentKeyCol = '' } = details.getForm(formNo) ?? {};
    const rows = above ? data.getSubRows(formNo, parentKeyCol, above.key) : data.getRows(formNo);
    // Nothing can be chosen from what is only viewed.
    return rows.filter((row) => !isRemoved(row) && (isOwn(row) || !this.session.isReadOnly));
  }

  /** The row whose page is open. */
  get current(): TransactionRow | undefined {
    const { formNo, domId } = this.session.way.place;
    return this.session.data.getRow(formNo, domId);
  }
  /** Whether it is another than when its page opened. */
  get isCurrentChanged(): boolean {
    return JSON.stringify(this.current) !== JSON.stringify(this.session.way.place.earlier[0]);
  }

  /** Opens the page of a row. One that was only offered becomes part of the transaction by it. */
  open(domId: number): Promise<boolean> {
    return this.session.steps.do('openRow', () => this.enter(domId));
  }

  /** Done with the row at hand, and on to the page of another one. */
  goTo(domId: number): Promise<boolean> {
    const { isReadOnly, steps, subForms, way } = this.session;
    return steps.do('goToRow', async () => {
      if (domId === way.place.domId) return;
      if (!isReadOnly) await this.validate();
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
    const { data, steps, way } = this.session;
    return steps.do('addRow', async () => {
      const { formNo, above } = way.place;
      const row = await this.askNew();
      data.putRow(row);
      this.note(row);
      way.enter({ formNo, domId: row.domId, above, isNew: true });
    });
  }

  /** Adds a row that has all its values already, without a page of its own. Names count in any letter case. */
  enterWhole(values: ReadonlyMap<string, string>): Promise<boolean> {
    const { data, details, events, server, steps, way } = this.session;
    return steps.do('enterRow', async () => {
      const { formNo } = way.place;
      const row = await this.askNew();
      for (const [name, value] of values) {
        const field = details.getLayout(formNo)?.fields.find((known) => equalsIgnoreCase(known.name, name));
        if (field) row.values[field.name] = value;
      }
      data.putRow(row);
      try {
        data.load(formNo, (await server.ask({ action: 'VALIDATE', formNo, detail: [row] })).rows);
        this.note(row);
      } catch (error) {
        data.removeRow(row);
        throw error;
      } finally {
        events.emit('fields', []);
      }
    });
  }

  /** A new row for the list at hand, as the server begins it. It is in the list when it is put there. */
  async askNew(): Promise<TransactionRow> {
    const { data, details, server, way } = this.session;
    const { formNo, above } = way.place;
    const parameters = {
      FORM_TYPE: details.getForm(formNo)?.formType ?? '',
      LAST_DOM_ID: String(data.getNextDomId(formNo)),
      ...(above && { PK_COL_VAL: above.key }),
    };
    const { rows } = await server.ask({ action: 'BLANK_DOM_FOR_ADD', formNo, parameters });
    const given = rows.find((row) => row.formNo === formNo && !data.getRow(formNo, row.domId));
    return given ?? this.begin(formNo, above?.row);
  }

  /** A new row as the device begins it. */
  async begin(formNo: number, above?: TransactionRow): Promise<TransactionRow> {
    const { data, details } = this.session;
    const row = await beginRow(details, formNo, data.getNextDomId(formNo));
    for (const column of splitKey(details.getForm(formNo)?.parentKeyCol ?? ''))
      row.values[column] = above?.values[column] ?? '';
    return row;
  }

  /** Done: the server takes the row in, and its page closes. */
  save(): Promise<boolean> {
    const { steps, subForms, way } = this.session;
    return steps.do('saveRow', async () => {
      subForms.checkRequired();
      await this.validate();
      await subForms.removeOrphans(way.place);
      way.leave();
    });
  }

  /** Closes the row's page and leaves the row as it was before; a new one goes. */
  cancel(): Promise<boolean> {
    const { data, steps, subForms, way } = this.session;
    return steps.do('cancelRow', async () => {
      const { isNew, earlier } = way.place;
      const row = this.current;
      const [before] = earlier;
      if (isNew && row) await this.takeOut([row, ...subForms.getRowsUnder(row)]);
      else if (before && this.isCurrentChanged) {
        data.putRow(before);
        try {
          // The server has worked with what was typed.
          if (before.selected !== 'N') await this.validate();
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
    const { data, steps, subForms, way } = this.session;
    return steps.do('removeRow', async () => {
      const row = data.getRow(way.place.formNo, domId);
      if (!row) return;
      await this.takeOut([row, ...subForms.getRowsUnder(row)]);
      if (way.place.domId) way.leave();
      else way.arrive();
    });
  }

  /** Has the server take in rows of a form that were put together elsewhere. */
  take(formNo: number, xml: string): Promise<boolean> {
    const { server, steps } = this.session;
    return steps.do('takeRows', async () => {
      const detail = readTransaction(xml).rows.filter((row) => row.formNo === formNo);
      this.replace((await server.ask({ action: 'VALIDATE', formNo, detail })).rows, formNo);
    });
  }

  /** Takes in a form as the server has changed it. */
  replace(rows: TransactionRow[], formNo = this.session.way.place.formNo): void {
    const { data, way } = this.session;
    data.load(formNo, rows);
    this.session.isChanged = true;
    way.arrive();
  }

  // Within a step

  private async enter(domId: number): Promise<void> {
    const { data, isReadOnly, server, taxes, way } = this.session;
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
    // Cancel gives it back to those that are only offered.
    if (isOffered) way.place.earlier = [structuredClone(row)];
  }

  /** The server takes in the row at hand. */
  async validate(): Promise<void> {
    const { data, server, taxes, way } = this.session;
    const { formNo } = way.place;
    const row = this.current;
    if (formNo === taxForm) return taxes.send();
    if (row) data.load(formNo, (await server.ask({ action: 'VALIDATE', formNo, detail: [row] })).rows);
  }

  /** Takes rows of one or more forms out of the transaction. */
  async takeOut(rows: TransactionRow[]): Promise<void> {
    const { data, server } = this.session;
    for (const formNo of new Set(rows.map((row) => row.formNo))) {
      const gone = rows.filter((row) => row.formNo === formNo);
      const answer = await server.ask({ action: 'DESELECT', formNo, detail: gone });
      for (const row of gone) data.removeRow(row);
      const isGone = (row: TransactionRow) => gone.some(({ domId }) => row.formNo === formNo && row.domId === domId);
      const left = answer.rows.filter((row) => !isGone(row));
      data.load(formNo, left);
    }
    this.note(rows[0]!);
  }

  private note(row: TransactionRow): void {
    this.session.isChanged = true;
    if (this.session.server.isAlone) this.session.fields.forgetWorth(row);
  }
}
