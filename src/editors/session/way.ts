import { writeFieldId, type TransactionAnswer, type TransactionRow } from '../../contract/index.ts';
import type { EditorSession } from './session.ts';

/** Where the user is in the transaction. */
export interface Place {
  formNo: number;
  /** Row whose page is open; 0 where the form's list shows. */
  domId: number;
  /** For a sub-form, the row above and the key by which its rows are found. */
  above?: { row: TransactionRow; key: string };
  /** The row as it was when its page opened, and then whenever one of its sub-forms did. */
  earlier: TransactionRow[];
  isNew?: boolean;
  /** The list of what a lookup offers, over the form's own. */
  isSelection?: boolean;
}

/** The page at hand, and the way from one main form to the next. */
export class Way {
  /** From a main form to a row, its sub-form, and a row of that. */
  private places: Place[] = [{ formNo: 1, domId: 0, earlier: [] }];

  constructor(private readonly session: EditorSession) {}

  get place(): Place {
    return this.places.at(-1)!;
  }
  /** A main form is at hand: the way leads on to others, and to the finish. */
  get isAtMainForm(): boolean {
    return this.places.length === 1;
  }
  /** The last form ends the transaction. A record whose other forms the device does not know can end before. */
  get canFinish(): boolean {
    const { details, isRecord, server } = this.session;
    return !details.getNextForm(this.place.formNo) || (server.isAlone && isRecord);
  }

  next(): Promise<boolean> {
    return this.leaveFor('next', this.session.details.getNextForm(this.place.formNo));
  }
  previous(): Promise<boolean> {
    return this.leaveFor('previous', this.session.details.getPreviousForm(this.place.formNo));
  }
  private leaveFor(action: string, formNo: number | null): Promise<boolean> {
    const { data, selection, server, steps, subForms } = this.session;
    return steps.do(action, async () => {
      if (!formNo) return;
      await subForms.removeOrphans(this.place);
      await selection.dropUnchosen(this.place.formNo);
      await this.show(formNo, await server.ask({ action, formNo, fields: data.getOwnRows(this.place.formNo) }));
    });
  }

  /** Shows a main form that was asked for. */
  async show(formNo: number, { rows }: TransactionAnswer): Promise<void> {
    const { data, details, fields, key, rows: list, start } = this.session;
    const isFree = details.getTabType(formNo) === 'F';
    // A blank page would pass for the record, and what is entered there would be saved as another one.
    if (isFree && formNo === 1 && key && !rows.length)
      throw new Error('The server has sent nothing of this record. Please try again.');
    let [row] = data.load(formNo, rows);
    if (isFree && !row) data.putRow((row = await list.begin(formNo)));
    const presets = row && formNo === 1 ? Object.entries(start.presets ?? {}) : [];
    const given = presets.filter(([name, value]) => value && !row!.values[name]);
    Object.assign(row?.values ?? {}, Object.fromEntries(given));
    this.places = [];
    this.enter({ formNo, domId: isFree ? row!.domId : 0 });
    // As if the user had typed them: a customer's code brings his name.
    for (const [name] of given) void fields.itemChange(writeFieldId({ formNo, domId: row!.domId, name }));
  }

  /** Opens a page over the one at hand. */
  enter(place: Omit<Place, 'earlier'>): void {
    const row = this.session.data.getRow(place.formNo, place.domId);
    this.places.push({ ...place, earlier: row ? [structuredClone(row)] : [] });
    this.arrive();
  }
  /** Back to the page below: from a row to its list, from a sub-form to the row above. */
  leave(): void {
    this.drop();
    this.arrive();
  }
  /** Takes the page away, where another one comes at once. */
  drop(): void {
    if (this.places.length > 1) this.places.pop();
  }
  /** The page at hand is drawn anew. */
  arrive(): void {
    this.session.events.emit('page', this.session);
  }
}
