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
const unknown = '–';

/**
 * The tax lines of a row. While their list is open they are rows of a form; they are kept inside the row that they tax.
 */
export class Taxes {
  /**
   * Whether the server works the taxes out anew with every change, and so replaces the user's entries. Undefined until
   * the tax lines are opened.
   */
  isRecalculated: boolean | undefined;

  constructor(
    private readonly state: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
  ) {}

  /** The row whose tax lines are at hand. */
  private get taxed(): TransactionRow {
    const { data, way } = this.state;
    const { formNo, domId } = way.place.above!.row;
    return data.getRow(formNo, domId)!;
  }

  /** Clears the tax amounts of a row that was changed without the server. The percentages stay. */
  forgetAmounts(row: TransactionRow): void {
    const lines = readTaxLines(row.taxes);
    if (!lines.length) return;
    for (const { values } of lines) for (const name of taxAmounts) values[name] = '';
    row.taxes = writeTaxLines(lines);
  }

  /** The tax lines of a row as rows of their form. */
  private readLines({ taxes }: TransactionRow): TransactionRow[] {
    const lines = readTaxLines(taxes);
    for (const { values } of lines) for (const name of taxAmounts) values[name] ||= unknown;
    return lines;
  }
  private writeLines(): string {
    const lines = structuredClone(this.state.data.getRows(taxForm));
    for (const { values } of lines) for (const name of taxAmounts) if (values[name] === unknown) values[name] = '';
    return writeTaxLines(lines);
  }

  // Called only within a step

  async open(row: TransactionRow): Promise<void> {
    const { data, way } = this.state;
    this.isRecalculated ??= await this.readPreference();
    data.setRows(taxForm, this.readLines(row));
    way.enter({ formNo: taxForm, domId: 0, above: { row, key: '' } });
  }

  /** Whether the user wants taxes to be recalculated. Without an answer they stay as they were entered. */
  private async readPreference(): Promise<boolean> {
    const parameters = { ACTION: 'GET_USER_PREFERENCE', PREFERENCE: taxPreference };
    const isUsable = (text: string) => text.trim().startsWith('{');
    const told = askCached({ servlet, parameters, name: taxPreference, isUsable, quiet: true });
    return told.then((text) => readPreference(text, taxPreference)).catch(() => false);
  }

  /** Tells whether the user wants the tax details of a row to be open. Without an answer they are closed. */
  async showsDetails(): Promise<boolean> {
    const parameters = { ACTION: 'GET_USER_PREFERENCE', PREFERENCE: taxDetailsPreference };
    const isUsable = (text: string) => /^(Expand|Collapse)?$/.test(text.trim());
    const answer = askCached({ servlet, parameters, name: taxDetailsPreference, isUsable, quiet: true });
    return (await answer.catch(() => '')).trim() === 'Expand';
  }

  /** Tells in words which taxes a line stands for. */
  async describe({ values }: TransactionRow): Promise<void> {
    const { tax_env: environment = '' } = values;
    if (!environment || values.descr) return;
    const parameters = { OBJ_NAME: this.state.objName, ACTION: 'GET_TAXENV_DESCRIPTION', TAX_ENV: environment };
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

  /** The server takes in the lines, with the row that they belong to. */
  async send(isAnew = this.isRecalculated ?? false): Promise<void> {
    const { server } = this;
    const { data } = this.state;
    const row = this.taxed;
    const { formNo, domId } = row;
    const detail = [{ ...row, taxes: this.writeLines() }];
    const parameters = { [taxPreference]: isAnew ? 'Y' : 'N' };
    const { rows } = await server.ask({ action: 'VALIDATE', formNo, parameters, detail });
    data.load(formNo, server.isAlone ? rows.map((told) => (told.domId === domId ? detail[0]! : told)) : rows);
    data.setRows(taxForm, this.readLines(this.taxed));
  }

  /** Works out a changed percentage. Returns the taxed row with its new amounts, and its tax lines. */
  async workOut({ name }: FieldId, signal: AbortSignal): Promise<TransactionRow[]> {
    const row = this.taxed;
    const sent = [{ ...row, taxes: this.writeLines() }];
    const rows = await this.server.askItemChange({ ...row, name }, sent, signal);
    const told = rows.find(({ formNo, domId }) => formNo === row.formNo && domId === row.domId);
    return [...rows, ...readTaxLines(told?.taxes)];
  }

  // Steps of the user

  /** Works the taxes out anew, from the server's own percentages. */
  recalculate(): Promise<boolean> {
    return this.lock.do('recalculateTaxes', async () => {
      await this.send(true);
      this.state.isChanged = true;
      this.state.way.arrive();
    });
  }
}
