import {
  readPreference,
  readTaxLines,
  taxAmounts,
  taxDetailsPreference,
  taxPreference,
  writeTaxLines,
  type FieldId,
  type TransactionRow,
} from '../../contract/index.ts';
import { askCached, taxForm } from '../../objects/index.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';

const servlet = 'VeltoEditorHandlerServlet';
/** Text in place of an amount that the server has not worked out. */
const unknownAmount = '–';

const lineKeyOf = ({ formNo, domId }: TransactionRow, line: TransactionRow) =>
  `${formNo}.${domId}.${line.domId} ${line.values.tax_code ?? ''}`;

/**
 * The tax lines of a row. They are stored inside the row that they tax; while their list is open, they are also rows of
 * a form of their own.
 */
export class Taxes {
  /**
   * Whether the server works the taxes out anew with every change, and so replaces the user's entries. Undefined until
   * the tax lines are opened.
   */
  isRecalculated: boolean | undefined;
  /** Percentages by row number, as they were when the list of tax lines opened. */
  private openedPercentages = new Map<number, string | undefined>();
  /** Percentages that the user has entered, by taxed row and tax line. */
  private readonly enteredPercentages = new Map<string, string>();

  constructor(
    private readonly transaction: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
  ) {}

  /** The row whose tax lines are at hand. */
  get taxedRow(): TransactionRow {
    const { data, pages } = this.transaction;
    const { formNo, domId } = pages.current.above!.row;
    return data.getRow(formNo, domId)!;
  }

  /** Clears the tax amounts of a row that was changed without the server. The percentages stay. */
  clearAmounts(row: TransactionRow): void {
    const lines = readTaxLines(row.taxes);
    if (!lines.length) return;
    for (const { values } of lines) for (const name of taxAmounts) values[name] = '';
    row.taxes = writeTaxLines(lines);
  }

  /** The tax lines of a row as rows of their form. */
  private readLines({ taxes }: TransactionRow): TransactionRow[] {
    const lines = readTaxLines(taxes);
    for (const { values } of lines) for (const name of taxAmounts) values[name] ||= unknownAmount;
    return lines;
  }
  private writeLines(): string {
    const lines = structuredClone(this.transaction.data.getRows(taxForm));
    for (const { values } of lines)
      for (const name of taxAmounts) if (values[name] === unknownAmount) values[name] = '';
    return writeTaxLines(lines);
  }

  /** Remembers the percentages that the user has entered in the list at hand, or forgets them. */
  private noteEntered(row: TransactionRow, isRecalculation: boolean): void {
    for (const line of this.transaction.data.getRows(taxForm)) {
      const key = lineKeyOf(row, line);
      const { tax_perc: percentage = '' } = line.values;
      const isEntered = percentage !== this.openedPercentages.get(line.domId) || this.enteredPercentages.has(key);
      if (isRecalculation) this.enteredPercentages.delete(key);
      else if (isEntered) this.enteredPercentages.set(key, percentage);
    }
  }

  /**
   * Returns the rows that a changed field brings, with the percentages that the user has entered before. Some servers
   * begin from their own ones again. After another record was chosen, these count.
   */
  keepEntered(rows: TransactionRow[], { formNo, domId, name }: FieldId): TransactionRow[] {
    const { enteredPercentages, transaction } = this;
    if (!enteredPercentages.size) return rows;
    return rows.map((row) => {
      const isOtherRecord = row.formNo === formNo && row.domId === domId && transaction.details.pophelps.has(name);
      const lines = readTaxLines(row.taxes);
      let isReplaced = false;
      for (const line of lines) {
        const key = lineKeyOf(row, line);
        const percentage = enteredPercentages.get(key);
        if (isOtherRecord) enteredPercentages.delete(key);
        else if (percentage !== undefined && Number(percentage) !== Number(line.values.tax_perc)) {
          Object.assign(line.values, { tax_perc: percentage, tax_amt: '' });
          isReplaced = true;
        }
      }
      return isReplaced ? { ...row, taxes: writeTaxLines(lines) } : row;
    });
  }

  // Called only within a step

  async open(row: TransactionRow): Promise<void> {
    const { data, pages } = this.transaction;
    this.isRecalculated ??= await this.readPreference();
    const lines = this.readLines(row);
    data.setRows(taxForm, lines);
    this.openedPercentages = new Map(lines.map(({ domId, values }) => [domId, values.tax_perc]));
    pages.open({ formNo: taxForm, domId: 0, above: { row, key: '' } });
  }

  /** Whether the user's preference is to recalculate taxes. Without an answer they stay as they were entered. */
  private async readPreference(): Promise<boolean> {
    const parameters = { ACTION: 'GET_USER_PREFERENCE', PREFERENCE: taxPreference };
    const isUsable = (text: string) => text.trim().startsWith('{');
    const answer = askCached({ servlet, parameters, name: taxPreference, isUsable, quiet: true });
    return answer.then((text) => readPreference(text, taxPreference)).catch(() => false);
  }

  /** Whether the user's preference is to have the tax details of a row open. Without an answer they are closed. */
  async showsDetails(): Promise<boolean> {
    const parameters = { ACTION: 'GET_USER_PREFERENCE', PREFERENCE: taxDetailsPreference };
    const isUsable = (text: string) => /^(Expand|Collapse)?$/.test(text.trim());
    const answer = askCached({ servlet, parameters, name: taxDetailsPreference, isUsable, quiet: true });
    return (await answer.catch(() => '')).trim() === 'Expand';
  }

  /** Loads the text that describes the taxes of a line. */
  async loadDescription({ values }: TransactionRow): Promise<void> {
    const { tax_env: environment = '' } = values;
    if (!environment || values.descr) return;
    const parameters = { OBJ_NAME: this.transaction.objName, ACTION: 'GET_TAXENV_DESCRIPTION', TAX_ENV: environment };
    const isUsable = (text: string) => /^[^<]+$/.test(text) && text.trim() !== 'false';
    const name = `TAXENV_${environment}`;
    // The line can be used without its description.
    values.descr = await askCached({
      servlet,
      method: 'POST',
      isRepeatable: true,
      parameters,
      name,
      isUsable,
      quiet: true,
    }).catch(() => '');
  }

  /** Sends the tax lines to the server, with the row that they belong to. */
  async send(isRecalculation = this.isRecalculated ?? false): Promise<void> {
    const { server } = this;
    const { data } = this.transaction;
    const row = this.taxedRow;
    const { formNo, domId } = row;
    this.noteEntered(row, isRecalculation);
    const detail = [{ ...row, taxes: this.writeLines() }];
    const parameters = { [taxPreference]: isRecalculation ? 'Y' : 'N' };
    const { rows } = await server.ask({ action: 'VALIDATE', formNo, parameters, detail });
    data.load(formNo, server.isBypassed ? rows.map((other) => (other.domId === domId ? detail[0]! : other)) : rows);
    data.setRows(taxForm, this.readLines(this.taxedRow));
  }

  /**
   * Asks the server for the amounts after a changed percentage of a row's taxes. Returns that row, and its tax lines if
   * their list is still open.
   */
  async askItemChange(field: FieldId, signal: AbortSignal): Promise<TransactionRow[]> {
    const { data, pages } = this.transaction;
    const row = data.getRow(field.formNo, field.domId)!;
    const isAtHand = () =>
      pages.current.formNo === taxForm && this.taxedRow.formNo === row.formNo && this.taxedRow.domId === row.domId;
    const sent = isAtHand() ? { ...row, taxes: this.writeLines() } : row;
    const rows = await this.server.askItemChange(field, [sent], signal);
    const answeredRow = rows.find(({ formNo, domId }) => formNo === row.formNo && domId === row.domId);
    return isAtHand() ? [...rows, ...readTaxLines(answeredRow?.taxes)] : rows;
  }

  // Steps of the user

  /** Works the taxes out anew, from the server's own percentages. */
  recalculate(): Promise<boolean> {
    return this.lock.do('recalculateTaxes', async () => {
      await this.send(true);
      this.transaction.isChanged = true;
      this.transaction.pages.redraw();
    });
  }
}
