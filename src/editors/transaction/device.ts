import { checkNull, formatDate, VeltoConstants } from '../../base/index.ts';
import {
  readAnsweredTransaction,
  writeTransaction,
  type RowValues,
  type TransactionAnswer,
  type TransactionRow,
} from '../../contract/index.ts';
import { createBlankRow, getPrimaryKeyValue, type ObjDetails } from '../../objects/index.ts';
import { connectionPrefix, findWaiting, type MVeltoOffline } from '../../offline/index.ts';
import { userCopy } from '../../storage/index.ts';
import { getEntryFields } from './choosing.ts';
import { writeRequest, type TransactionRequest } from './request.ts';
import type { TransactionState } from './state.ts';
import { findWorth } from './worth.ts';

/** The last new row of a form that the server has sent. New rows on the device begin with the same values. */
interface NewRow {
  /** Date on which the row was sent. Values that are this date become the current date. */
  day: string;
  values: RowValues;
}

const storedNewRow = ({ objName }: ObjDetails, formNo: number) => userCopy(`${objName}_${formNo}_BLANK_ROW`);
const today = () => formatDate(new Date(), VeltoConstants.applDateFormat);

/** Creates a new row without the server, with the values of the server's last new row. */
export async function createRowOnDevice(details: ObjDetails, formNo: number, domId: number): Promise<TransactionRow> {
  const blank = createBlankRow(formNo, domId, details.getLayout(formNo)?.fields ?? []);
  const { day, values } = await storedNewRow(details, formNo).readJson<NewRow>({ day: '', values: {} });
  const startValues = Object.entries(values).map(([name, value]) => [name, value && value === day ? today() : value]);
  return { ...blank, values: { ...blank.values, ...(Object.fromEntries(startValues) as RowValues) } };
}

/** Requests for a form, or for a sub-form's rows under one row. All others are about rows that the editor has. */
const openingActions = ['FIRST_CALL', 'next', 'previous', 'GET_DETAIL_FORM_DATA'];

/** Removes the user's choices from an answer, because the next transaction begins without them. */
const withoutChoices = (answer: string) =>
  answer.replace(/selected\s*=\s*(["'])Y\1/g, "selected='N'").replace(/<selectbox>[^]*?<\/selectbox>/g, '');

const isSameRow = (one: TransactionRow, other: TransactionRow) =>
  one.formNo === other.formNo && one.domId === other.domId;

/** Answers the requests of a transaction in the server's place, from the rows at hand and from copies of answers. */
export class DeviceSide {
  /** Forms whose rows the editor has loaded: "3", or "3 I2007" for a sub-form's rows under one key. */
  private readonly loadedLists = new Set<string>();

  constructor(
    private readonly transaction: TransactionState,
    private readonly offline: MVeltoOffline,
  ) {}

  /**
   * Key of the copy of an answer, made of the parameters that the form's metadata names. It is empty if they name none:
   * then no copy is kept.
   */
  private cacheKeyOf(request: TransactionRequest): string {
    const { details, objName } = this.transaction;
    const parameterNames = checkNull(details.getForm(request.formNo)?.storageKeyMetadata)
      .split(',')
      .map((name) => name.trim())
      .filter(Boolean);
    if (!parameterNames.length) return '';
    const parameters = writeRequest(this.transaction, this.transaction.editorId, request);
    const values = parameterNames.filter((name) => name in parameters).map((name) => `${parameters[name]}_`);
    return `${objName}_${request.formNo}_${values.join('')}`;
  }

  private async findCached(request: TransactionRequest): Promise<string> {
    const key = this.cacheKeyOf(request);
    if (!key) return '';
    // Earlier versions kept the copy under a key without the connection.
    return (await userCopy(connectionPrefix() + key).read()) || userCopy(key).read();
  }

  /** Keeps a copy of the server's answer, and of a new row in it, for a time without the server. */
  async cache(request: TransactionRequest, text: string, { rows }: TransactionAnswer): Promise<void> {
    const { details } = this.transaction;
    const { action, formNo, parameters = {} } = request;
    const key = this.cacheKeyOf(request);
    const hasChosenRows = rows.some((row) => row.formNo === formNo && row.selected === 'Y');
    // The rows of sub-forms have got the key of the row above, which the server's text may lack.
    const hasSubRows = rows.some((row) => details.getForm(row.formNo)?.parentKeyCol);
    const copy =
      hasChosenRows || hasSubRows ? writeTransaction({ rows: rows.map((row) => this.asOffered(row)) }) : text;
    if (key) await userCopy(connectionPrefix() + key).keep(withoutChoices(copy));
    // Only a form of the type "F", a page of fields, opens with a row of its own. The status "N" marks a new row.
    const isFirstOpening =
      openingActions.includes(action) && !this.loadedLists.has(String(formNo)) && details.getTabType(formNo) === 'F';
    const isNewRow = (row: TransactionRow) => row.formNo === formNo && row.state?.status === 'N';
    const newRow = isFirstOpening || action === 'BLANK_DOM_FOR_ADD' ? rows.find(isNewRow) : undefined;
    if (newRow) {
      const storedRow: NewRow = { day: today(), values: newRow.values };
      await storedNewRow(details, formNo).keep(JSON.stringify(storedRow));
    }
    if (!openingActions.includes(action)) return;
    this.loadedLists.add(`${formNo} ${parameters.PK_COL_VAL ?? ''}`.trim());
    for (const subForm of details.getSubForms(formNo)) this.loadedLists.add(String(subForm));
  }

  /**
   * Whether the device can open the first form, which needs a copy of an answer or of a new row. True for all other
   * requests.
   */
  async canOpenForm(request: TransactionRequest): Promise<boolean> {
    if (request.action !== 'FIRST_CALL') return true;
    const newRow = await storedNewRow(this.transaction.details, request.formNo).read();
    return Boolean(newRow || (await this.findCached(request)));
  }

  async answer(request: TransactionRequest): Promise<TransactionAnswer> {
    return { editFlag: '', tranId: '', rows: await this.getRows(request) };
  }

  private async getRows(request: TransactionRequest): Promise<TransactionRow[]> {
    const { data, details, isInDatabase } = this.transaction;
    const { action, formNo, parameters = {} } = request;
    const parentKey = parameters.PK_COL_VAL;
    const { parentKeyCol = '' } = details.getForm(formNo) ?? {};
    const rows = parentKey === undefined ? data.getRows(formNo) : data.getSubRows(formNo, parentKeyCol, parentKey);
    const listName = `${formNo} ${parentKey ?? ''}`.trim();
    if (!openingActions.includes(action) || this.loadedLists.has(String(formNo)) || this.loadedLists.has(listName))
      return rows;
    const cached = await this.findCached(request);
    const isWaiting = this.offline.forms.has(String(formNo));
    // Without a copy, new rows would replace those of the record. A copied list does not show which rows were chosen.
    if ((!cached || details.getView(formNo).isSelection) && !isWaiting && isInDatabase)
      throw new Error('This part of the record is not on the device. Please connect to see it.');
    this.loadedLists.add(listName);
    const offered = cached ? readAnsweredTransaction(cached).rows : [];
    // A waiting transaction is stored without the rows that are only offered, so these are added. Removed rows are not.
    const isMissing = (row: TransactionRow) =>
      (!isWaiting || row.selected === 'N') &&
      (parentKey === undefined || getPrimaryKeyValue(parentKeyCol, row.values) === parentKey) &&
      !rows.some((own) => isSameRow(row, own));
    return [...rows, ...offered.filter(isMissing)];
  }

  /**
   * The row as it was before the user chose it, without the entered values. The next transaction must not begin with
   * these.
   */
  private asOffered(row: TransactionRow): TransactionRow {
    const { formNo, selected, state, values } = row;
    if (selected !== 'Y') return row;
    const { details } = this.transaction;
    const entered = [...getEntryFields(details, formNo), findWorth(details, formNo)];
    const emptied = Object.fromEntries(entered.flatMap((field) => (field ? [[field.name, '']] : [])));
    return {
      ...row,
      dbId: '',
      selected: 'N',
      state: state && { ...state, selected: 'N', updateFlag: 'A', status: 'N' }, // of a new row
      taxes: undefined,
      values: { ...values, ...emptied },
    };
  }

  /**
   * Writes the rows of all forms into the transaction on the device, or into a copy of it. This includes loaded forms
   * without rows, so that they can be opened again.
   */
  writeForms(copy = this.offline): void {
    const rows = this.transaction.data.getSavedRows();
    // The object's details do not tell the forms here: they end with the session, and may be missing without a network.
    // A form of an earlier save may have lost its last row since.
    const otherForms = [...this.loadedLists, ...copy.forms.keys()].map(Number).filter(Number.isInteger);
    for (const formNo of new Set([...rows.map((row) => row.formNo), ...otherForms]))
      copy.setRows(
        formNo,
        rows.filter((row) => row.formNo === formNo),
      );
  }

  /** Whether the user leaves the first form with a date for which another transaction waits already. */
  async checkOfflineIdExist({ action, formNo, fields = [] }: TransactionRequest): Promise<boolean> {
    const date = fields[0]?.values.event_date;
    if (action !== 'next' || formNo !== 2 || !date) return false;
    const waiting = await findWaiting(this.transaction.objName, date);
    return waiting !== undefined && waiting.offlineId !== this.offline.offlineId;
  }
}
