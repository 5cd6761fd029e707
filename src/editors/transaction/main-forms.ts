import { writeFieldId, type TransactionAnswer } from '../../contract/index.ts';
import { isFromDocument } from './association.ts';
import type { Fields } from './fields.ts';
import type { RowStore } from './row-store.ts';
import type { Selection } from './selection.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';
import type { SubForms } from './sub-forms.ts';

/** The user's steps from one main form to another. */
export class MainForms {
  constructor(
    private readonly transaction: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly fields: Fields,
    private readonly store: RowStore,
    private readonly selection: Selection,
    private readonly subForms: SubForms,
  ) {}

  /**
   * Whether the transaction can be finished on this form: it is the last one, or the server is missing and the device
   * does not have the saved record's other forms.
   */
  get canFinish(): boolean {
    const { details, isInDatabase, pages } = this.transaction;
    return !details.getNextForm(pages.current.formNo) || (this.server.isBypassed && isInDatabase);
  }

  next(): Promise<boolean> {
    const { details, pages } = this.transaction;
    return this.leaveFor('next', details.getNextForm(pages.current.formNo));
  }
  previous(): Promise<boolean> {
    const { details, pages } = this.transaction;
    return this.leaveFor('previous', details.getPreviousForm(pages.current.formNo));
  }
  private leaveFor(action: string, formNo: number | null): Promise<boolean> {
    const { data, pages } = this.transaction;
    return this.lock.do(action, async () => {
      if (!formNo) return;
      await this.subForms.confirmOrphans(pages.current);
      await this.subForms.removeOrphans(pages.current);
      await this.selection.dropUnchosen(pages.current.formNo);
      await this.show(formNo, await this.server.ask({ action, formNo, fields: data.getOwnRows(pages.current.formNo) }));
    });
  }

  /** Shows a main form with the rows that were answered for it. */
  async show(formNo: number, { rows }: TransactionAnswer): Promise<void> {
    const { data, details, key, start, pages } = this.transaction;
    const isFreeForm = details.getTabType(formNo) === 'F';
    // Without rows, a blank page would look like the record, and entries there would be saved as another one.
    if (isFreeForm && formNo === 1 && key && !rows.length)
      throw new Error('The server has sent nothing of this record. Please try again.');
    let [row] = data.load(formNo, rows);
    if (isFreeForm && !row) data.putRow((row = await this.store.createRow(formNo)));
    const presets = row && formNo === 1 ? Object.entries(start.presets ?? {}) : [];
    // A document may bring values that the form has no field for.
    const isField = (name: string) => !isFromDocument(start) || details.getField(formNo, name) !== undefined;
    const applied = presets.filter(([name, value]) => value && isField(name) && !row!.values[name]);
    Object.assign(row?.values ?? {}, Object.fromEntries(applied));
    pages.openMainForm({ formNo, domId: isFreeForm ? row!.domId : 0 });
    // The values cause item changes, as if the user had typed them: a customer's code brings his name.
    for (const [name] of applied) void this.fields.itemChange(writeFieldId({ formNo, domId: row!.domId, name }));
  }
}
