import { inject, Injectable, signal } from '@angular/core';
import { messageOf, plainAlert, writeLog } from '../../../../base/index.ts';
import {
  errorWords,
  forgottenEditor,
  expectNoRefusal,
  isBareSuccess,
  readFieldId,
  readFinishAnswer,
  readFormLayout,
  readItemChangeFields,
  readPophelpInfo,
  readAnsweredTransaction,
  readWarnings,
  SuiteFailure,
  writeFieldId,
  writeFieldParameters,
  writeTransaction,
  type FieldId,
  type FinishAnswer,
  type FormLayout,
  type ItemChangeField,
  type RowValues,
  type ServerError,
  type TransactionRow,
} from '../../../../contract/index.ts';
import {
  findWorthField,
  ItemChanges,
  noAnswerYet,
  type MissingAnswers,
  secondSaveQuestion,
  type QuestionEnd,
} from '../../../../transactions/index.ts';
import { page } from '../../../core/page.ts';
import { EditorPophelpService, type EditorData } from './editor-pophelp-service.ts';
import { EditorRequestService, Refusal, StoppedWaiting } from './editor-request-service.ts';

const noLayout: FormLayout = { fields: [], groupBoxes: [], keyFields: [] };

/** Returns the key of a row: its form, "_" and its id in the form, "2_3". */
export const rowKeyOf = ({ formNo, domId }: Pick<TransactionRow, 'formNo' | 'domId'>): string => `${formNo}_${domId}`;

/** Whether the suite says that there is nothing: no look-ups, no fields with item changes, no other values. */
const hasNone = (answer: string): boolean => ['', 'false'].includes(answer.trim());

const unreadable = new Error('The answer of the server cannot be read. Please try again.');
function readRows(text: string): TransactionRow[] {
  try {
    return readAnsweredTransaction(text).rows;
  } catch {
    throw unreadable;
  }
}

function readSaved(text: string): FinishAnswer {
  try {
    return readFinishAnswer(text);
  } catch {
    throw unreadable;
  }
}

export interface SavedOrder {
  /** Empty if the suite confirms the save of a new order without telling its key. */
  key: string;
  /** Warnings about the saved order, in words for the user. */
  warnings: string;
}

/** The rows of an order, as the device keeps them. */
export interface OrderWork {
  header: TransactionRow;
  lines: readonly TransactionRow[];
  removed: readonly TransactionRow[];
  /** Fields of which the suite has not answered what follows from them. */
  missingAnswers?: MissingAnswers;
}

/**
 * The rows of an open order: a header (form 1) and its lines (form 2). While the editor is open, the suite holds the
 * same rows under the editor's id. Its requests are sent one at a time, because each changes those rows.
 */
@Injectable()
export class OpenOrder {
  private readonly requests = inject(EditorRequestService);
  private readonly popHelp = inject(EditorPophelpService);
  readonly layouts = signal<readonly [FormLayout, FormLayout]>([noLayout, noLayout]);
  readonly header = signal<TransactionRow | null>(null);
  readonly lines = signal<readonly TransactionRow[]>([]);
  /** Saved lines that the user has deleted. */
  private removed: readonly TransactionRow[] = [];
  /** Fields on which other values depend; null while their list is missing. */
  private itemChangeList: readonly ItemChangeField[] | null = null;
  private readonly itemChanges = new ItemChanges({
    // The suite gets the whole order whenever it no longer has it.
    handRows: async () => true,
    hasItemChange: (field) => this.hasItemChange(field),
    ask: (field, signal) => this.askItemChange(field, signal),
    showMissing: (field, isMissing) => this.showMissing(field, isMissing),
  });
  /** The last refusal of an item change, for the user. */
  private refusal: Refusal | null = null;
  /** Rows whose worth was cleared because the suite has refused a value. */
  private readonly refusedRows = new Set<string>();
  /** True if the suite was asked to save the order, and has not answered. */
  private isOutcomeUnknown = false;
  private compData!: EditorData;
  /** The latest request. The next one waits for it. */
  private lastRequest: Promise<unknown> = Promise.resolve();
  /** Values of each row that the suite has, by the key of the row. */
  private readonly serverValues = new Map<string, RowValues>();

  get isReadOnly(): boolean {
    return this.compData.EDIT_FLAG === 'V';
  }

  async open(compData: EditorData): Promise<void> {
    this.compData = this.popHelp.compData = compData;
    const { OBJ_NAME, OBJ_TYPE = '', PK_VALUES, EDIT_FLAG } = compData;
    const PKVLAUE = PK_VALUES && `${PK_VALUES}:`; // the suite's own spelling
    const [header, detail, lookups] = await Promise.all([
      page.askFormLayout(OBJ_NAME, 1),
      page.askFormLayout(OBJ_NAME, 2),
      this.requests.sendRequest({ ACTION: 'OBJ_POPHELPINFO_ALL', OBJ_NAME, OBJ_TYPE, PKVLAUE, EDIT_FLAG }),
      // The list is asked for again when a field changes.
      this.loadItemChangeList().catch((error) => writeLog(messageOf(error))),
    ]);
    try {
      this.popHelp.pophelpDataList = hasNone(lookups) ? [] : readPophelpInfo(lookups);
    } catch {
      throw unreadable;
    }
    const layouts = [readFormLayout(header), readFormLayout(detail)] as const;
    const headerRows = readRows(await this.ask('FIRST_CALL', 1, { PKVLAUE }));
    const lines = EDIT_FLAG === 'A' ? [] : readRows(await this.ask('GET_DETAIL_FORM_DATA', 2));
    if (!headerRows[0] || !layouts[0].fields.length) throw unreadable;
    this.layouts.set(layouts);
    this.header.set(headerRows[0]);
    this.lines.set(lines.filter(({ formNo }) => formNo === 2));
    this.noteServerValues([headerRows[0], ...this.lines()]);
  }
  private async loadItemChangeList(): Promise<void> {
    const text = await this.requests.sendRequest({ ACTION: 'OBJ_ITEMCHANGE_DET', OBJ_NAME: this.compData.OBJ_NAME });
    this.itemChangeList = hasNone(text) ? [] : readItemChangeFields(text);
  }
  private noteServerValues(rows: readonly TransactionRow[]): void {
    for (const row of rows) this.serverValues.set(rowKeyOf(row), row.values);
  }

  private ask(ACTION: string, formNo: number, parameters: Record<string, string> = {}): Promise<string> {
    const { OBJ_NAME, EDITOR_ID, EDIT_FLAG } = this.compData;
    return this.requests.sendRequest({
      ACTION,
      OBJ_NAME,
      EDITOR_ID,
      ...(ACTION === 'FIRST_CALL' && { EDIT_FLAG }),
      FORM_NO: String(formNo),
      ...parameters,
    });
  }

  /**
   * Sends a request after the earlier ones are answered. `getParameters` is called only then, so that the values are
   * the latest ones. If the suite no longer has the order, it gets the whole order first.
   */
  private askInTurn(action: string, formNo: number, getParameters: () => Record<string, string>): Promise<string> {
    const send = async () => {
      try {
        return await this.ask(action, formNo, getParameters());
      } catch (error) {
        if (!(error instanceof Refusal) || error.errors[0]?.id !== forgottenEditor || this.isReadOnly) throw error;
        // The suite does not remember an earlier finish either, so that this one would save a second order.
        const isSecondSave = action === 'finish' && this.isOutcomeUnknown;
        if (isSecondSave && !(await this.requests.askUser('Warning', secondSaveQuestion)))
          throw new Refusal(error.errors, true);
        await this.sendWholeOrder();
        return this.ask(action, formNo, getParameters());
      }
    };
    const answer = this.lastRequest.then(send, send);
    this.lastRequest = answer;
    return answer;
  }

  private async sendWholeOrder(): Promise<void> {
    const rows = [this.header()!, ...this.lines(), ...this.removed];
    const ALL_FORM_XML = writeTransaction({ editFlag: this.compData.EDIT_FLAG, rows });
    this.noteServerValues(rows);
    await this.ask('CREATE_WIZARD_BEAN', 1, { ALL_FORM_XML, NO_OF_FORMS: this.compData.NO_OF_FORMS });
  }

  /** The rows as the device keeps them until the order is saved. */
  get work(): OrderWork {
    const { removed, itemChanges } = this;
    return { header: this.header()!, lines: this.lines(), removed, missingAnswers: itemChanges.missing };
  }
  /**
   * Continues with an order that was entered earlier. The whole order is sent again only if the suite no longer has it.
   * If the suite has saved the order already, it does not save a second one.
   */
  async resume({ header, lines, removed, missingAnswers = [] }: OrderWork): Promise<void> {
    this.header.set(header);
    this.lines.set(lines);
    this.removed = removed;
    this.serverValues.clear();
    this.itemChanges.restore(missingAnswers);
    await this.onItemChange(header, 'itm_defaultedit');
  }

  rowsOf(formNo: number): readonly TransactionRow[] {
    return formNo === 1 ? [this.header()!] : this.lines();
  }
  private update(change: (row: TransactionRow) => TransactionRow): void {
    this.header.update((row) => row && change(row));
    this.lines.update((rows) => rows.map(change));
  }

  setValues(row: TransactionRow, values: RowValues): void {
    const key = rowKeyOf(row);
    this.update((one) => (rowKeyOf(one) === key ? { ...one, values: { ...one.values, ...values } } : one));
  }

  /** Sets a value that the user has entered. No answer about an earlier change replaces it. */
  enterValue(row: TransactionRow, name: string, value: string): void {
    this.itemChanges.noteEntry(writeFieldId({ ...row, name }));
    this.setValues(row, { [name]: value });
  }

  /**
   * Shows the rows of an answer. Values stay that the user has entered since the request was sent, or since he changed
   * the field `asked`.
   */
  private applyAnswer(text: string, sent: readonly TransactionRow[], asked?: FieldId): void {
    const answeredRows = new Map(readRows(text).map((row) => [rowKeyOf(row), row]));
    const sentValues = new Map(sent.map((row) => [rowKeyOf(row), row.values]));
    this.update((row) => {
      const key = rowKeyOf(row);
      const answeredRow = answeredRows.get(key);
      if (!answeredRow) return row;
      const earlierValues = this.serverValues.get(key) ?? sentValues.get(key) ?? {};
      this.serverValues.set(key, answeredRow.values);
      const isNewer = (name: string) =>
        asked !== undefined && this.itemChanges.isNewer(writeFieldId({ ...row, name }), asked);
      const enteredValues = Object.entries(row.values).filter(
        ([name, value]) => earlierValues[name] !== value || isNewer(name),
      );
      return {
        ...row,
        ...answeredRow,
        hidden: answeredRow.hidden,
        values: { ...answeredRow.values, ...Object.fromEntries(enteredValues) },
      };
    });
  }

  /** Sends rows for an action, and shows the rows of the answer. */
  private async sendRows(
    action: string,
    rows: () => readonly TransactionRow[],
    parameters: Record<string, string> = {},
    asked?: FieldId,
  ): Promise<void> {
    let sent: TransactionRow[] = [];
    const text = await this.askInTurn(action, rows()[0]!.formNo, () => {
      // The answer may change rows of both forms.
      sent = [this.header()!, ...this.lines()];
      this.noteServerValues(rows());
      return { ...parameters, DETAIL_XML: writeTransaction({ editFlag: this.compData.EDIT_FLAG, rows: [...rows()] }) };
    });
    if (action === 'ITEM_CHANGE' && hasNone(text)) return;
    if (text.trimStart().startsWith('<')) return this.applyAnswer(text, sent, asked);
    // The suite may confirm a check or a deletion by a word, without the rows.
    const words = expectNoRefusal(text);
    if (words) plainAlert(words);
  }

  /**
   * Works out the values that depend on a field: first by the script on the device, then by the suite. `find` comes
   * before both: it looks up a typed text, and sets the value that it stands for. Rejects if the suite refuses the
   * value.
   */
  async changeItem({ formNo, domId }: TransactionRow, name: string, find?: () => Promise<void>): Promise<void> {
    const field = { formNo, domId, name };
    const findRow = () => this.rowsOf(formNo).find((one) => one.domId === domId);
    const value = findRow()?.values[name];
    const mayAsk = !this.itemChangeList || this.isInList(field);
    if (value === undefined || (!mayAsk && !find)) return;
    const runScript = async () => {
      const row = findRow();
      if (row && mayAsk) await this.changeLocally(row, name, row.values[name]!);
    };
    const findFirst = async () => {
      await find!().catch((error) => this.noteRefusal(error));
      await runScript();
      return findRow()?.values[name] ?? null;
    };
    if (!find) await runScript();
    await this.itemChanges.add(field, value, find && findFirst);
    const { refusal } = this;
    this.refusal = null;
    if (refusal) throw refusal;
  }
  /** Notes a refusal for the user. Throws any other error. */
  private noteRefusal(error: unknown): void {
    if (!(error instanceof Refusal)) throw error;
    this.refusal = error;
  }
  private isInList({ formNo, name }: FieldId): boolean {
    return (this.itemChangeList ?? []).some((field) => Number(field.formNo) === formNo && field.fieldName === name);
  }
  private async hasItemChange(field: FieldId): Promise<boolean | null> {
    if (!this.itemChangeList) await this.loadItemChangeList().catch((error) => writeLog(messageOf(error)));
    return this.itemChangeList && this.isInList(field);
  }

  private async askItemChange(field: FieldId, signal: AbortSignal): Promise<QuestionEnd> {
    const row = this.rowsOf(field.formNo).find(({ domId }) => domId === field.domId);
    if (!row) return 'answered';
    try {
      await this.onItemChange(row, field.name, field);
      return signal.aborted ? 'unanswered' : 'answered';
    } catch (error) {
      this.clearWorth(row);
      if (!(error instanceof Refusal)) {
        const isOffline = error instanceof SuiteFailure && error.reason === 'network';
        return isOffline && !(error instanceof StoppedWaiting) ? 'unreachable' : 'unanswered';
      }
      this.refusedRows.add(rowKeyOf(row));
      this.refusal = error;
      return 'answered';
    }
  }

  private showMissing(field: FieldId, isMissing: boolean): void {
    const row = this.rowsOf(field.formNo).find(({ domId }) => domId === field.domId);
    if (!row) return;
    if (isMissing) this.clearWorth(row);
    const errors = this.requests.allValidationResponse().get(rowKeyOf(row)) ?? [];
    this.storeErrors(
      [row],
      errors.filter(({ message }) => message !== noAnswerYet),
    );
  }
  /** Messages at the fields of a row that have no answer. */
  private noAnswersIn(row: TransactionRow): ServerError[] {
    const fields = this.itemChanges.missing.flatMap(([fieldId]) => readFieldId(fieldId) ?? []);
    return fields
      .filter((field) => rowKeyOf(field) === rowKeyOf(row))
      .map(({ domId, name }) => ({ id: '', type: 'E', message: noAnswerYet, description: '', column: name, domId }));
  }
  private worthNameOf = ({ formNo }: TransactionRow) => findWorthField(this.layouts()[formNo - 1]!.fields)?.name;
  /** Clears the worth of a row and of the order, until the suite has worked them out again. */
  private clearWorth(changedRow: TransactionRow): void {
    for (const row of [changedRow, this.header()!]) {
      const name = this.worthNameOf(row);
      if (name) this.setValues(row, { [name]: '' });
    }
  }

  /** Asks the suite again for what it has not worked out. */
  askMissing(): Promise<void> {
    return this.itemChanges.askMissing();
  }
  /** Whether amounts may be missing because the suite has not answered, or has refused a value before it took it. */
  get lacksAnswers(): boolean {
    const isEmptied = (row: TransactionRow) => {
      const name = this.worthNameOf(row);
      return this.refusedRows.has(rowKeyOf(row)) && name !== undefined && !row.values[name];
    };
    return this.itemChanges.missing.length > 0 || [this.header()!, ...this.lines()].some(isEmptied);
  }

  /**
   * Runs the object's own script on the device after a change. Values for columns that the row does not have are set in
   * the header.
   */
  private async changeLocally({ formNo, domId, values }: TransactionRow, field: string, value: string): Promise<void> {
    if (!('runLocalItemChange' in window)) return;
    const objName = this.compData.OBJ_NAME;
    const changed = await page.runLocalItemChange({ objName, formNo, domId, field, value, values });
    const rowValues = Object.entries(changed).filter(([name]) => name in values);
    const headerValues = Object.entries(changed).filter(([name]) => !(name in values));
    if (rowValues.length) this.setValues({ formNo, domId } as TransactionRow, Object.fromEntries(rowValues));
    if (headerValues.length) this.setValues(this.header()!, Object.fromEntries(headerValues));
  }

  /**
   * Asks the suite for the values that depend on a field. In place of a field, "itm_defaultedit" says that the user has
   * entered the row.
   */
  onItemChange({ formNo, domId }: TransactionRow, field: string, asked?: FieldId): Promise<void> {
    const parameters = { FIELD_NAME: field, DOM_ID: String(domId) };
    return this.sendRows('ITEM_CHANGE', () => this.rowsOf(formNo), parameters, asked);
  }

  /** Asks the suite to check rows of one form, and stores the errors of each. Returns true if there are none. */
  async validate(rows: readonly TransactionRow[]): Promise<boolean> {
    if (!rows.length) return true;
    const keys = new Set(rows.map(rowKeyOf));
    const currentRows = () => this.rowsOf(rows[0]!.formNo).filter((row) => keys.has(rowKeyOf(row)));
    try {
      await this.sendRows('VALIDATE', currentRows, { EDITOR: 'MobWizard' });
      this.storeErrors(rows, []);
      return true;
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      this.storeErrors(rows, error.errors);
      return false;
    }
  }

  private storeErrors(rows: readonly TransactionRow[], errors: readonly ServerError[]): void {
    for (const row of rows) {
      const ownErrors = errors.filter(({ domId }) => (domId === undefined ? row === rows[0] : domId === row.domId));
      const rowErrors = [...ownErrors, ...this.noAnswersIn(row)];
      if (rowErrors.length) this.requests.addResponseToValidationMap(rowKeyOf(row), rowErrors);
      else this.requests.removeResponseFromValidationMap(rowKeyOf(row));
    }
  }

  /** Loads a new line with its default values. */
  private async loadBlankRow(): Promise<TransactionRow> {
    const nextDomId = Math.max(0, ...[...this.lines(), ...this.removed].map(({ domId }) => domId)) + 1;
    const parameters = { FORM_TYPE: '', LAST_DOM_ID: String(nextDomId) };
    const [row] = readRows(await this.askInTurn('BLANK_DOM_FOR_ADD', 2, () => parameters));
    if (!row) throw unreadable;
    // Some servers leave the number out.
    return { ...row, domId: row.domId || nextDomId };
  }

  async addNewDetailRow(): Promise<TransactionRow> {
    const row = await this.loadBlankRow();
    this.lines.update((rows) => [...rows, row]);
    return row;
  }

  /** Removes lines from the order after the suite has accepted it. */
  async removeRows(rows: readonly TransactionRow[]): Promise<void> {
    if (!rows.length) return;
    // A line may have no state yet. The suite deletes rows with the flag "D" by its action "DESELECT".
    const state = { selected: 'N', status: 'N', pkNames: [] };
    const deleted = rows.map((row) => ({ ...row, state: { ...state, ...row.state, updateFlag: 'D' } }));
    await this.sendRows('DESELECT', () => deleted, { EDITOR: 'MobWizard' });
    const keys = new Set(rows.map(rowKeyOf));
    this.lines.update((all) => all.filter((row) => !keys.has(rowKeyOf(row))));
    this.removed = [...this.removed, ...deleted];
    for (const row of rows) this.itemChanges.forgetRow(row);
    for (const key of keys) this.requests.removeResponseFromValidationMap(key);
  }

  /**
   * Replaces all lines. Values for columns that a line does not have are left out. The suite works out the others from
   * these, which stay as they are.
   */
  async replaceLines(values: readonly RowValues[]): Promise<void> {
    const blank = await this.loadBlankRow();
    const rows = values.map((line, index) => {
      const lineValues = Object.entries(line).filter(([name]) => name in blank.values);
      return { ...blank, domId: blank.domId + index, values: { ...blank.values, ...Object.fromEntries(lineValues) } };
    });
    await this.removeRows(this.lines());
    this.lines.set(rows);
    if (rows[0]) await this.onItemChange(rows[0], 'itm_defaultedit');
    for (const [index, row] of rows.entries()) await this.askForRest(row, Object.keys(values[index]!));
    await this.validate(this.lines());
  }

  /** Asks what follows from the columns of a line that are known. */
  private async askForRest(row: TransactionRow, names: readonly string[]): Promise<void> {
    const known = names.filter((name) => row.values[name]);
    const isAsked = (name: string) => this.isInList({ ...row, name });
    for (const name of [...known.filter(isAsked), ...known.filter((name) => !isAsked(name))])
      this.itemChanges.noteEntry(writeFieldId({ ...row, name }));
    // A wrong value is marked when the line is checked.
    for (const name of known) await this.changeItem(row, name).catch((error) => writeLog(messageOf(error)));
  }

  /** Saves the order. */
  async finish(): Promise<SavedOrder> {
    const finishing = this.askInTurn('finish', this.lines().length ? 2 : 1, () => {
      const rows = this.lines().length ? this.lines() : [this.header()!];
      const fields = rows.flatMap((row) => writeFieldParameters(row));
      return { FORM_TYPE: '', isAttachMandatory: 'false', ...Object.fromEntries(fields) };
    });
    const text = await finishing.catch((error) => {
      this.isOutcomeUnknown ||= !(error instanceof Refusal);
      throw error;
    });
    const knownKey = this.compData.PK_VALUES;
    if (isBareSuccess(text)) return { key: knownKey, warnings: '' };
    const { tranId, rows } = readSaved(text);
    if (!tranId && !rows.length) throw new Error('The server has not saved the order. Please try again.');
    const header = rows.find(({ formNo }) => formNo === 1);
    const keyInRow = header?.values[this.layouts()[0].keyFields[0] ?? ''];
    const warnings = readWarnings(text).map(errorWords).filter(Boolean).join('\n');
    return { key: tranId || keyInRow || knownKey, warnings };
  }
}
