import { checkNull, formatDate, VeltoConstants } from '../../base/index.ts';
import {
  readTransaction,
  writeTransaction,
  type RowValues,
  type TransactionAnswer,
  type TransactionRow,
} from '../../contract/index.ts';
import { createBlankRow, getPrimaryKeyValue, type ObjDetails } from '../../objects/index.ts';
import { connectionPrefix, findKept, type MVeltoOffline } from '../../offline/index.ts';
import { userCopy } from '../../storage/index.ts';
import { getEntryFields } from './choosing.ts';
import { writeRequest, type TransactionRequest } from './request.ts';
import type { TransactionState } from './state.ts';
import { findWorth } from './worth.ts';

/** The values that the server has put into its last new row of a form. */
interface Beginning {
  day: string;
  values: RowValues;
}

const storedBeginning = ({ objName }: ObjDetails, formNo: number) => userCopy(`${objName}_${formNo}_BLANK_ROW`);
const today = () => formatDate(new Date(), VeltoConstants.applDateFormat);

/** A new row that the server has not been asked for. It begins like the server's last one, and with today's date. */
export async function beginRow(details: ObjDetails, formNo: number, domId: number): Promise<TransactionRow> {
  const blank = createBlankRow(formNo, domId, details.getLayout(formNo)?.fields ?? []);
  const { day, values } = await storedBeginning(details, formNo).readJson<Beginning>({ day: '', values: {} });
  const fresh = Object.entries(values).map(([name, value]) => [name, value && value === day ? today() : value]);
  return { ...blank, values: { ...blank.values, ...(Object.fromEntries(fresh) as RowValues) } };
}

/** Steps that open a form, or the rows of a sub-form under one row. The others are about rows that the editor has. */
const opening = ['FIRST_CALL', 'next', 'previous', 'GET_DETAIL_FORM_DATA'];

/** Removes the user's choices from an answer, because the next transaction begins without them. */
const withoutChoices = (answer: string) =>
  answer.replace(/selected\s*=\s*(["'])Y\1/g, "selected='N'").replace(/<selectbox>[^]*?<\/selectbox>/g, '');

const isSame = (one: TransactionRow, other: TransactionRow) => one.formNo === other.formNo && one.domId === other.domId;

/** Answers the steps of a transaction in the server's place, from the rows at hand and from earlier answers. */
export class DeviceSide {
  /** Forms whose rows the editor has: "3", or "3 I2007" for a sub-form's rows under one key. */
  private readonly known = new Set<string>();

  constructor(
    private readonly state: TransactionState,
    private readonly offline: MVeltoOffline,
  ) {}

  /**
   * Key under which the answer to a step is cached: the form names the parameters that tell answers apart. Empty when
   * it names none.
   */
  private keyOf(step: TransactionRequest): string {
    const { details, objName } = this.state;
    const named = checkNull(details.getForm(step.formNo)?.storageKeyMetadata)
      .split(',')
      .map((name) => name.trim())
      .filter(Boolean);
    if (!named.length) return '';
    const parameters = writeRequest(this.state, this.state.editorId, step);
    const values = named.filter((name) => name in parameters).map((name) => `${parameters[name]}_`);
    return `${objName}_${step.formNo}_${values.join('')}`;
  }

  private async findCached(step: TransactionRequest): Promise<string> {
    const key = this.keyOf(step);
    if (!key) return '';
    // Earlier versions kept the copy under a key without the connection.
    return (await userCopy(connectionPrefix() + key).read()) || userCopy(key).read();
  }

  /** Keeps a copy of what the server has answered, for a time without it. */
  async cache(step: TransactionRequest, text: string, { rows }: TransactionAnswer): Promise<void> {
    const { details } = this.state;
    const { action, formNo, parameters = {} } = step;
    const key = this.keyOf(step);
    const hasChosen = rows.some((row) => row.formNo === formNo && row.selected === 'Y');
    const copy = hasChosen ? writeTransaction({ rows: rows.map((row) => this.asOffered(row)) }) : text;
    if (key) await userCopy(connectionPrefix() + key).keep(withoutChoices(copy));
    const isFirst = opening.includes(action) && !this.known.has(String(formNo)) && details.getTabType(formNo) === 'F';
    const isBegun = (row: TransactionRow) => row.formNo === formNo && row.state?.status === 'N';
    const begun = isFirst || action === 'BLANK_DOM_FOR_ADD' ? rows.find(isBegun) : undefined;
    if (begun) {
      const beginning: Beginning = { day: today(), values: begun.values };
      await storedBeginning(details, formNo).keep(JSON.stringify(beginning));
    }
    if (!opening.includes(action)) return;
    this.known.add(`${formNo} ${parameters.PK_COL_VAL ?? ''}`.trim());
    for (const subForm of details.getSubForms(formNo)) this.known.add(String(subForm));
  }

  /** Whether a form that opens can do without the server: the device knows its last answer, or its last new row. */
  async knowsBeginning(step: TransactionRequest): Promise<boolean> {
    if (step.action !== 'FIRST_CALL') return true;
    const begun = await storedBeginning(this.state.details, step.formNo).read();
    return Boolean(begun || (await this.findCached(step)));
  }

  async answer(step: TransactionRequest): Promise<TransactionAnswer> {
    return { editFlag: '', tranId: '', rows: await this.getRows(step) };
  }

  private async getRows(step: TransactionRequest): Promise<TransactionRow[]> {
    const { data, details, isRecord } = this.state;
    const { action, formNo, parameters = {} } = step;
    const above = parameters.PK_COL_VAL;
    const { parentKeyCol = '' } = details.getForm(formNo) ?? {};
    const rows = above === undefined ? data.getRows(formNo) : data.getSubRows(formNo, parentKeyCol, above);
    const place = `${formNo} ${above ?? ''}`.trim();
    if (!opening.includes(action) || this.known.has(String(formNo)) || this.known.has(place)) return rows;
    const cached = await this.findCached(step);
    const isWaiting = this.offline.forms.has(String(formNo));
    // Without a copy, new rows would replace the record's. A copied list does not show which rows were chosen.
    if ((!cached || details.getView(formNo).isSelection) && !isWaiting && isRecord)
      throw new Error('This part of the record is not on the device. Please connect to see it.');
    this.known.add(place);
    const offered = cached ? readTransaction(cached).rows : [];
    // Rows that are only offered are not kept with a waiting transaction, so they are added. Removed rows stay away.
    const isMissing = (row: TransactionRow) =>
      (!isWaiting || row.selected === 'N') &&
      (above === undefined || getPrimaryKeyValue(parentKeyCol, row.values) === above) &&
      !rows.some((own) => isSame(row, own));
    return [...rows, ...offered.filter(isMissing)];
  }

  /**
   * The row as it was before the user chose it, without the entered values. The next transaction must not begin with
   * these.
   */
  private asOffered(row: TransactionRow): TransactionRow {
    const { formNo, selected, state, values } = row;
    if (selected !== 'Y') return row;
    const { details } = this.state;
    const entered = [...getEntryFields(details, formNo), findWorth(details, formNo)];
    const emptied = Object.fromEntries(entered.flatMap((field) => (field ? [[field.name, '']] : [])));
    return {
      ...row,
      dbId: '',
      selected: 'N',
      state: state && { ...state, selected: 'N', updateFlag: 'A', status: 'N' },
      taxes: undefined,
      values: { ...values, ...emptied },
    };
  }

  /**
   * Writes the rows of all forms into the kept transaction. A form that is known to be empty is kept too, and can be
   * opened again.
   */
  writeForms(): void {
    const { data, details } = this.state;
    const rows = data.getSavedRows();
    for (const formNo of details.forms.map(({ no }) => Number(no))) {
      const own = rows.filter((row) => row.formNo === formNo);
      if (own.length || this.known.has(String(formNo))) this.offline.setRows(formNo, own);
    }
  }

  /** Whether the form that is left has the date of another transaction that waits. */
  async checkOfflineIdExist({ action, formNo, fields = [] }: TransactionRequest): Promise<boolean> {
    const date = fields[0]?.values.event_date;
    if (action !== 'next' || formNo !== 2 || !date) return false;
    const waiting = await findKept(this.state.objName, date);
    return waiting !== undefined && waiting.offlineId !== this.offline.offlineId;
  }
}
