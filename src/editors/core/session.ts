import {
  Events,
  getRandomNumber,
  getValueByTagName,
  messageOf,
  parseXml,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
} from '../../base/index.ts';
import {
  readFieldId,
  readFinishAnswer,
  readTransaction,
  splitKey,
  writeFieldId,
  writeTransaction,
  type FieldId,
  type PophelpRow,
  type TransactionRow,
} from '../../contract/index.ts';
import { RequestStopped, type TakeError } from '../../net/index.ts';
import {
  createNewWizardObjDetails,
  FormDataMap,
  ObjDetails,
  objectNews,
  type EditorKind,
} from '../../objects/index.ts';
import { isOffline, offlineStates, type MVeltoOffline } from '../../offline/index.ts';
import type { FieldHost } from '../../widgets/index.ts';
import { beginRow, deliver, keepBeginning, openState } from './device.ts';
import type { EditorMode, EditorStart, Finished } from './faces.ts';
import { readFault } from './faults.ts';
import { ItemChangeQueue, sendItemChange } from './item-changes.ts';
import { ask, createWizardStatefulObject, populateAttachmentData, type Step } from './requests.ts';
import { getSubForms, type SubForm } from './sub-forms.ts';

export type * from './faces.ts';

export interface SessionNews {
  /** Another page is at hand, or the rows of its form were replaced: it is drawn anew. */
  page: EditorSession;
  /** Fields, by id, that got another value than the user has typed: their inputs refresh. */
  fields: string[];
  /** Faults have come or gone. */
  faults: EditorSession;
  /** A step waits for the activity of that name; null when it goes on. */
  pending: string | null;
}

/** Where the user is in the transaction. */
export interface Place {
  formNo: number;
  /** Row whose page is open; 0 where the form's list shows. */
  domId: number;
  /** For a sub-form, the row above and the key by which its rows are found. */
  above?: { row: TransactionRow; key: string };
  /** The row as it was when its page opened. The page of a main form has none. */
  before?: TransactionRow;
  isNew?: boolean;
}

const kinds: Record<string, EditorKind> = { T: 'trans', P: 'process' };

const isRemoved = ({ state }: TransactionRow) => state?.updateFlag === 'D';

/**
 * One open transaction, without a screen: mode, key, editor id, rows with the values that the user sees, and what is
 * asked of the server for it. Pages draw from it and listen to its events.
 *
 * Steps resolve to false when they did not succeed. The user has been told why, and what he has typed is still there.
 */
export class EditorSession {
  readonly events = new Events<SessionNews>();
  readonly objName: string;
  readonly kind: EditorKind;
  readonly mode: EditorMode;
  /** Sent with every request; each open editor has its own. */
  readonly editorId: string;
  /** Rows of all forms. Pages read them; they set values through `setValue` or a form's host. */
  readonly data = new FormDataMap();
  /** What the device holds of the transaction; null for one that is worked on with the server alone. */
  readonly offline: MVeltoOffline | null;
  /** The record's key, its values joined by ":"; empty until a new one is saved. */
  key: string;
  /** Something was typed that is not saved. */
  isChanged = false;

  private readonly state: MVeltoOffline | null;
  private readonly faultTexts = new Map<string, string>();
  private readonly changes = new ItemChangeQueue();
  /** What fields held before the change that the server has not heard of. */
  private readonly earlier = new Map<string, string>();
  private places: Place[] = [{ formNo: 1, domId: 0 }];
  /** Forms whose rows the server has told. */
  private readonly told = new Set<number>();
  /** Removed rows that the database still has. */
  private readonly removed: TransactionRow[] = [];
  /** The session in which the server knew the transaction has ended. */
  private isForgotten = false;
  private running: { name: string; ending: Promise<unknown> } | null = null;

  constructor(readonly start: EditorStart) {
    const { entry, mode, key = '', editorId } = start;
    this.objName = entry.objName;
    this.kind = kinds[entry.objType.trim().toUpperCase()] ?? 'wizard';
    this.mode = mode;
    this.key = key;
    this.editorId = editorId || `${VeltoConstants.userId}${getRandomNumber()}`;
    this.state = start.kept ?? openState(entry);
    this.offline = this.isReadOnly ? null : this.state;
  }

  /** Forms, layouts, lookups, actions and links of the object. */
  get details(): ObjDetails {
    return ObjDetails.of(this.objName);
  }
  /** Nothing can be changed. */
  get isReadOnly(): boolean {
    return this.mode === 'V';
  }
  get place(): Place {
    return this.places.at(-1)!;
  }
  /** A main form is at hand: the way leads on to others, and to the finish. */
  get isAtMainForm(): boolean {
    return this.places.length === 1;
  }
  /** The last form ends the transaction. A record whose other forms the device does not know can end before. */
  get canFinish(): boolean {
    return !this.details.getNextForm(this.place.formNo) || (this.isAlone && this.isRecord);
  }
  /** The database has it. */
  private get isRecord(): boolean {
    return this.key !== '' || Boolean(this.data.getRows(1)[0]?.dbId);
  }

  // Values

  getValue(fieldId: string): string {
    return this.data.getValue(fieldId) ?? '';
  }

  /** Keeps what the user types. */
  setValue(fieldId: string, value: string): void {
    const before = this.getValue(fieldId);
    if (this.isReadOnly || before === value) return;
    if (!this.earlier.has(fieldId)) this.earlier.set(fieldId, before);
    this.data.setValue(fieldId, value);
    this.isChanged = true;
    this.setFault(fieldId, '');
  }

  /** Gives fields values that the user has not typed into them. */
  fill(values: Record<string, string>): void {
    for (const [fieldId, value] of Object.entries(values)) this.setValue(fieldId, value);
    this.events.emit('fields', Object.keys(values));
  }

  /** What the inputs of a form's page get as their host. */
  hostOf(formNo: number): FieldHost {
    return {
      getValue: (fieldId) => this.getValue(fieldId),
      setValue: (fieldId, value) => this.setValue(fieldId, value),
      itemChange: (name, rowId) => this.itemChange(writeFieldId({ formNo, domId: parseInt(rowId, 10), name })),
      recordPicked: (fieldId, record) => this.isAlone && this.fillFrom(readFieldId(fieldId)!, record),
    };
  }

  /** Nobody but the device answers. */
  get isAlone(): boolean {
    return this.isForgotten || (this.offline !== null && (this.offline.hasLeftServer || isOffline()));
  }

  /** What the server would fill in comes from the record that was chosen, as far as it has it. */
  private fillFrom({ formNo, domId }: FieldId, record: PophelpRow): void {
    const fields = (this.details.getLayout(formNo)?.fields ?? []).filter(
      ({ name, readOnly }) => readOnly && name in record,
    );
    this.fill(Object.fromEntries(fields.map(({ name }) => [writeFieldId({ formNo, domId, name }), record[name]!])));
  }

  /** What is wrong with fields, by field id, as the server or a page has found it. */
  get faults(): ReadonlyMap<string, string> {
    return this.faultTexts;
  }
  /** The empty text takes a fault back. */
  setFault(fieldId: string, message: string): void {
    if ((this.faultTexts.get(fieldId) ?? '') === message) return;
    if (message) this.faultTexts.set(fieldId, message);
    else this.faultTexts.delete(fieldId);
    this.events.emit('faults', this);
  }

  /** Shows what the server finds wrong at the field that it is about. */
  readonly takeError: TakeError = (error) => {
    const fault = readFault(this, error);
    if (fault) this.setFault(fault.fieldId, fault.message);
    return fault !== null && fault.isInView;
  };

  // Item change

  /**
   * The user is done with a field that he has changed. Where the server wants to hear of it, the change joins the queue;
   * this resolves when its answer is in the fields, or the change has failed.
   */
  async itemChange(fieldId: string): Promise<void> {
    const field = readFieldId(fieldId);
    const before = this.earlier.get(fieldId) ?? '';
    this.earlier.delete(fieldId);
    if (!field || this.isReadOnly) return;
    try {
      const orphans = this.getOrphans(field, before);
      if (orphans.length) await this.changes.add(() => this.sendRemoval(orphans));
      if (this.details.hasItemChange(field.formNo, field.name))
        await this.changes.add((signal) => sendItemChange(this, field, before, signal));
    } catch (error) {
      if (!(error instanceof RequestStopped)) plainAlert(`ParentUtils : performItemChange :${messageOf(error)}`);
    }
  }

  /** Rows of sub-forms that hang on a key which their row no longer has. */
  private getOrphans({ formNo, domId, name }: FieldId, before: string): TransactionRow[] {
    const row = this.data.getRow(formNo, domId);
    return row && before ? this.getSubRows({ ...row, values: { ...row.values, [name]: before } }, name) : [];
  }

  private getSubRows(row: TransactionRow, keyColumn?: string): TransactionRow[] {
    return getSubForms(this.details, this.data, row).flatMap(({ formNo, parentKey }) => {
      const { parentKeyCol = '' } = this.details.getForm(formNo) ?? {};
      const counts = keyColumn ? splitKey(parentKeyCol).includes(keyColumn) : parentKeyCol !== '';
      return counts ? this.data.getSubRows(formNo, parentKeyCol, parentKey) : [];
    });
  }

  /** Resolves when no item change is under way. */
  async settled(): Promise<void> {
    if (!this.changes.isBusy) return;
    this.events.emit('pending', 'item change');
    await this.changes.settle();
    this.events.emit('pending', null);
  }
  /** "Move On": the step that waits goes on at once, and the server works out the rest with it. */
  moveOn(): void {
    this.changes.skip();
  }

  // Steps

  /** Gets the object's metadata, and the first form where none is at hand yet. */
  open(): Promise<boolean> {
    return this.step('open', async () => {
      const { objName, kind, mode, key, start } = this;
      const owner = { objName, objType: start.entry.objType, editor: kind, keyValue: key, editFlag: mode };
      // The user has been told.
      if (!(await createNewWizardObjDetails(owner))) throw new RequestStopped('errors');
      if (this.isForgotten) {
        await this.catchUp();
        return this.arrive();
      }
      const formNo = this.takeStartForm();
      const parameters = { EDIT_FLAG: mode, PKVLAUE: key && `${key}:` };
      await this.show(formNo, await this.ask({ action: 'FIRST_CALL', formNo, parameters }));
      const lock = mode === 'E' && this.details.getLockMessage(this.data.getRows(1)[0]?.values ?? {});
      if (lock) throw new Error(lock);
      if (mode === 'E' && !isOffline()) void populateAttachmentData(this, formNo);
    });
  }

  /** A wizard that was opened from outside may begin elsewhere. */
  private takeStartForm(): number {
    const state = VeltoGlobal.getInstance();
    const { startForm = '', alternativeStartForm = '' } = this.details.object ?? {};
    const parameters = this.kind === 'trans' ? '' : state.wizardParameters;
    if (!parameters) return Number(startForm) || 1;
    state.wizardParameters = '';
    const named = /<startForm\b/.test(parameters) ? getValueByTagName(parseXml(parameters), 'startForm') : '';
    return Number(named) || Number(alternativeStartForm) || Number(startForm) || 1;
  }

  next(): Promise<boolean> {
    return this.leaveFor('next', this.details.getNextForm(this.place.formNo));
  }
  previous(): Promise<boolean> {
    return this.leaveFor('previous', this.details.getPreviousForm(this.place.formNo));
  }
  private leaveFor(action: string, formNo: number | null): Promise<boolean> {
    return this.step(action, async () => {
      if (!formNo) return;
      await this.show(formNo, await this.ask({ action, formNo, fields: this.data.getRows(this.place.formNo) }));
    });
  }

  /** Ends the transaction. Null when it was not sent: everything stays as it is, and it can be finished again. */
  finish(): Promise<Finished | null> {
    return this.run('finish', async () => {
      const { formNo } = this.place;
      const kept = this.getAllRows();
      const answer = readFinishAnswer(await this.ask({ action: 'finish', formNo, fields: this.data.getRows(formNo), kept })); // prettier-ignore
      const finished = answer.tranId || !this.offline ? { ...answer, isWaiting: false } : await this.deliver(this.offline, kept); // prettier-ignore
      this.key = finished.tranId;
      this.isChanged = false;
      objectNews.emit('saved', { objName: this.objName, key: this.key, rows: finished.rows });
      return finished;
    });
  }

  /** The device has it; the server may take it from there. */
  private async deliver(offline: MVeltoOffline, kept: TransactionRow[]): Promise<Finished> {
    const key = await deliver(offline, kept, this.start.entry.title, this.takeError);
    const rows = kept.filter((row) => !isRemoved(row));
    const answer = { editFlag: this.mode, tranId: key ?? '', rows };
    const [keyColumn] = this.details.getKeyColumns(1);
    for (const { formNo, values } of rows) if (formNo === 1 && keyColumn) values[keyColumn] ||= answer.tranId;
    return {
      ...answer,
      dataXml: writeTransaction(answer),
      isWaiting: key === null,
      isPartial: key !== null && offline.hasLeftServer,
    };
  }

  // Rows of lists and sub-forms

  /** Rows of the list at hand. */
  getListRows(): TransactionRow[] {
    const { formNo, above } = this.place;
    const { parentKeyCol = '' } = this.details.getForm(formNo) ?? {};
    const rows = above ? this.data.getSubRows(formNo, parentKeyCol, above.key) : this.data.getRows(formNo);
    return rows.filter((row) => !isRemoved(row));
  }

  /** Opens the page of a row. One that was only offered becomes part of the transaction by it. */
  openRow(domId: number): Promise<boolean> {
    return this.step('openRow', async () => {
      const { formNo, above } = this.place;
      const row = this.data.getRow(formNo, domId);
      if (!row) return;
      const before = structuredClone(row);
      if (row.selected === 'N' && !this.isReadOnly) {
        const answer = await this.ask({ action: 'ONCLICK', formNo, detail: [row] });
        const clicked = readTransaction(answer).rows.find((told) => told.formNo === formNo && told.domId === domId);
        this.data.putRow({ ...(clicked ?? row), selected: 'Y' });
      }
      this.enter({ formNo, domId, above, before });
    });
  }

  /** Opens the page of a new row. */
  addRow(): Promise<boolean> {
    return this.step('addRow', async () => {
      const { formNo, above } = this.place;
      const last = this.data.getNextDomId(formNo);
      const parameters = {
        FORM_TYPE: this.details.getForm(formNo)?.formType ?? '',
        LAST_DOM_ID: String(last),
        ...(above && { PK_COL_VAL: above.key }),
      };
      const { rows } = readTransaction(await this.ask({ action: 'BLANK_DOM_FOR_ADD', formNo, parameters }));
      const given = rows.find((row) => row.formNo === formNo && !this.data.getRow(formNo, row.domId));
      if (given) await this.remember(given);
      const row = given ?? (await this.beginAlone(formNo, last, above?.row));
      this.data.putRow(row);
      this.isChanged = true;
      this.enter({ formNo, domId: row.domId, above, before: structuredClone(row), isNew: true });
    });
  }

  /** Done: the server takes the row in, and its page closes. */
  saveRow(): Promise<boolean> {
    return this.step('saveRow', async () => {
      await this.validate();
      this.leave();
    });
  }

  /** Whether the row at hand is another than when its page opened. */
  get isRowChanged(): boolean {
    const { formNo, domId, before } = this.place;
    return JSON.stringify(this.data.getRow(formNo, domId)) !== JSON.stringify(before);
  }

  /** Closes the row's page and leaves the row as it was before; a new one goes. */
  cancelRow(): Promise<boolean> {
    return this.step('cancelRow', async () => {
      const { formNo, domId, before, isNew } = this.place;
      const row = this.data.getRow(formNo, domId);
      if (isNew && row) await this.sendRemoval([row, ...this.getSubRows(row)]);
      else if (before && this.isRowChanged) {
        this.data.putRow(before);
        // The server has worked with what was typed.
        if (before.selected !== 'N') await this.validate();
      }
      this.leave();
    });
  }

  removeRow(domId: number): Promise<boolean> {
    return this.step('removeRow', async () => {
      const row = this.data.getRow(this.place.formNo, domId);
      if (!row) return;
      await this.sendRemoval([row, ...this.getSubRows(row)]);
      this.isChanged = true;
      if (this.place.domId) this.leave();
      else this.events.emit('page', this);
    });
  }

  /** Sub-forms of the row at hand. */
  getSubForms(): SubForm[] {
    const row = this.data.getRow(this.place.formNo, this.place.domId);
    return row ? getSubForms(this.details, this.data, row) : [];
  }

  openSubForm(formNo: number): Promise<boolean> {
    return this.step('openSubForm', async () => {
      if (!this.isReadOnly) await this.validate();
      const sub = this.getSubForms().find((form) => form.formNo === formNo);
      if (!sub || sub.isLocked) return;
      const row = this.data.getRow(this.place.formNo, this.place.domId)!;
      const above = { row, key: sub.parentKey };
      const parameters = { PK_COL_VAL: sub.parentKey };
      const answer = await this.ask({ action: 'GET_DETAIL_FORM_DATA', formNo, parameters });
      this.noteTold(formNo);
      const { parentKeyCol = '' } = this.details.getForm(formNo) ?? {};
      const rows = this.data.loadSubRows(formNo, parentKeyCol, sub.parentKey, answer);
      if (this.details.getTabType(formNo) !== 'F') return this.enter({ formNo, domId: 0, above });
      let [own] = rows;
      if (!own) this.data.putRow((own = await this.beginAlone(formNo, this.data.getNextDomId(formNo), row)));
      this.enter({ formNo, domId: own.domId, above, before: structuredClone(own) });
    });
  }

  /** Has the server take rows of a form in that were put together elsewhere. */
  takeRows(formNo: number, data: string): Promise<boolean> {
    return this.step('takeRows', async () => {
      const detail = readTransaction(data).rows.filter((row) => row.formNo === formNo);
      this.replaceForm(await this.ask({ action: 'VALIDATE', formNo, detail }), formNo);
    });
  }

  /** Takes in a form as the server has changed it. */
  replaceForm(answer: string, formNo = this.place.formNo): void {
    this.data.load(formNo, answer);
    this.isChanged = true;
    this.events.emit('page', this);
  }

  /** Back from a sub-form's list to the row above. */
  leave(): void {
    if (this.places.length > 1) this.places.pop();
    this.arrive();
  }

  /** The editor closes. */
  end(): void {
    this.changes.skip();
    // With a session end all of them.
    if (this.state && VeltoGlobal.getInstance().isSignedIn()) offlineStates.close(this.state);
  }

  /** The user has signed in again, and the editor opens where it was closed. */
  goOn(): void {
    this.isForgotten = true;
    if (this.state) offlineStates.reopen(this.state);
  }

  // Behind the steps

  /** Every row, and those that are gone. */
  private getAllRows(): TransactionRow[] {
    return [...this.details.forms.flatMap(({ no }) => this.data.getRows(Number(no))), ...this.removed];
  }

  private async ask(step: Step): Promise<string> {
    // A transaction that ends on the device needs no server that follows.
    if (this.offline?.hasLeftServer ? step.action !== 'finish' : this.isForgotten) await this.catchUp();
    if (this.isForgotten) throw new Error('The server cannot go on with this yet. Please try again.');
    return ask(this, step);
  }

  /** Has the server go on from the rows at hand, after a step or a session that it has missed. */
  private async catchUp(): Promise<void> {
    const isKnown = await createWizardStatefulObject(this, this.getAllRows());
    if (this.offline) this.offline.hasLeftServer = !isKnown;
    this.isForgotten = !isKnown && !this.offline;
  }

  private async validate(): Promise<void> {
    const { formNo, domId } = this.place;
    const row = this.data.getRow(formNo, domId);
    if (row) this.data.load(formNo, await this.ask({ action: 'VALIDATE', formNo, detail: [row] }));
  }

  /** Takes rows of one or more forms out of the transaction. */
  private async sendRemoval(rows: TransactionRow[]): Promise<void> {
    for (const formNo of new Set(rows.map((row) => row.formNo))) {
      const gone = rows.filter((row) => row.formNo === formNo);
      const answer = await this.ask({ action: 'DESELECT', formNo, detail: gone });
      for (const { domId } of gone) this.data.removeRow(formNo, domId);
      // The device has nothing to tell of the rows that are left.
      if (!this.offline?.hasLeftServer) this.data.load(formNo, answer);
      const known = gone.filter(({ dbId, state }) => dbId && state);
      this.removed.push(...known.map((row) => ({ ...row, state: { ...row.state!, updateFlag: 'D' } })));
    }
  }

  /** Shows a main form that the server has told of. */
  private async show(formNo: number, answer: string): Promise<void> {
    const isFirst = this.noteTold(formNo);
    const isFree = this.details.getTabType(formNo) === 'F';
    // A blank page would pass for the record, and what is entered there would be saved as another one.
    if (isFree && formNo === 1 && this.key && !readTransaction(answer).rows.length)
      throw new Error('The server has sent nothing of this record. Please try again.');
    let [row] = this.data.load(formNo, answer);
    if (isFree && !row) this.data.putRow((row = await this.beginAlone(formNo, 1)));
    else if (isFree && isFirst) await this.remember(row!);
    if (row && formNo === 1)
      for (const [name, value] of Object.entries(this.start.presets ?? {})) row.values[name] ||= value;
    this.places = [];
    this.enter({ formNo, domId: isFree ? row!.domId : 0 });
  }

  /**
   * Whether the server tells of a form for the first time. What neither it nor the device has told of a record is not
   * shown: new rows would take the place of those that are there.
   */
  private noteTold(formNo: number): boolean {
    const isFirst = !this.told.has(formNo);
    if (!this.offline?.hasLeftServer) for (const no of [formNo, ...this.details.getSubForms(formNo)]) this.told.add(no);
    else if (isFirst && this.isRecord && !this.offline.forms.has(String(formNo)))
      throw new Error('This part of the record is not on the device. Please connect to see it.');
    return isFirst;
  }

  /** How the server begins a row is kept for work without it. */
  private async remember(row: TransactionRow): Promise<void> {
    if (row.state?.status === 'N' && this.offline && !this.offline.hasLeftServer)
      await keepBeginning(this.details, row);
  }

  private async beginAlone(formNo: number, domId: number, above?: TransactionRow): Promise<TransactionRow> {
    const row = await beginRow(this.details, formNo, domId);
    for (const column of splitKey(this.details.getForm(formNo)?.parentKeyCol ?? ''))
      row.values[column] = above?.values[column] ?? '';
    return row;
  }

  private enter(place: Place): void {
    this.places.push(place);
    this.arrive();
  }
  private arrive(): void {
    this.data.currentForm = this.place.formNo;
    this.data.currentRow = this.place.domId || 1;
    this.events.emit('page', this);
  }

  private async step(name: string, work: () => Promise<void>): Promise<boolean> {
    const done = await this.run(name, async () => {
      await work();
      return true;
    });
    return done ?? false;
  }

  /** One step at a time, after the item changes. Asked for again while it runs, a step is not sent again. */
  private async run<T>(name: string, work: () => Promise<T>): Promise<T | null> {
    while (this.running) {
      if (this.running.name === name) return this.running.ending as Promise<T | null>;
      await this.running.ending;
    }
    const ending = this.attempt(work).finally(() => (this.running = null));
    this.running = { name, ending };
    return ending;
  }

  private async attempt<T>(work: () => Promise<T>): Promise<T | null> {
    try {
      await this.settled();
      return await work();
    } catch (error) {
      if (!(error instanceof RequestStopped)) plainAlert(messageOf(error));
      return null;
    }
  }
}
