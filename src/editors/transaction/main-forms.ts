import { writeFieldId, type TransactionAnswer } from '../../contract/index.ts';
import { isFromDocument } from './association.ts';
import type { Fields } from './fields.ts';
import type { RowStore } from './row-store.ts';
import type { Selection } from './selection.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';
import type { SubForms } from './sub-forms.ts';

/** Leads from one main form to the next. */
export class MainForms {
  constructor(
    private readonly state: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly fields: Fields,
    private readonly store: RowStore,
    private readonly selection: Selection,
    private readonly subForms: SubForms,
  ) {}

  /**
   * Whether the transaction can end with this form: it is the last one, or the device does not know the record's other
   * forms.
   */
  get canFinish(): boolean {
    const { details, isRecord, way } = this.state;
    return !details.getNextForm(way.place.formNo) || (this.server.isAlone && isRecord);
  }

  next(): Promise<boolean> {
    const { details, way } = this.state;
    return this.leaveFor('next', details.getNextForm(way.place.formNo));
  }
  previous(): Promise<boolean> {
    const { details, way } = this.state;
    return this.leaveFor('previous', details.getPreviousForm(way.place.formNo));
  }
  private leaveFor(action: string, formNo: number | null): Promise<boolean> {
    const { data, way } = this.state;
    return this.lock.do(action, async () => {
      if (!formNo) return;
      await this.subForms.removeOrphans(way.place);
      await this.selection.dropUnchosen(way.place.formNo);
      await this.show(formNo, await this.server.ask({ action, formNo, fields: data.getOwnRows(way.place.formNo) }));
    });
  }

  /** Shows a main form that was asked for. */
  async show(formNo: number, { rows }: TransactionAnswer): Promise<void> {
    const { data, details, key, start, way } = this.state;
    const isFree = details.getTabType(formNo) === 'F';
    // Without rows, a blank page would look like the record, and entries there would be saved as another one.
    if (isFree && formNo === 1 && key && !rows.length)
      throw new Error('The server has sent nothing of this record. Please try again.');
    let [row] = data.load(formNo, rows);
    if (isFree && !row) data.putRow((row = await this.store.begin(formNo)));
    const presets = row && formNo === 1 ? Object.entries(start.presets ?? {}) : [];
    // A document may bring values that the form has no field for.
    const isField = (name: string) => !isFromDocument(start) || details.getField(formNo, name) !== undefined;
    const given = presets.filter(([name, value]) => value && isField(name) && !row!.values[name]);
    Object.assign(row?.values ?? {}, Object.fromEntries(given));
    way.begin({ formNo, domId: isFree ? row!.domId : 0 });
    // The values cause item changes, as if the user had typed them: a customer's code brings his name.
    for (const [name] of given) void this.fields.itemChange(writeFieldId({ formNo, domId: row!.domId, name }));
  }
}
