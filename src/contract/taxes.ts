import { isTrue } from '../base/index.ts';
import { ObjFormDetails } from './objects.ts';
import { readTransaction, writeRow, type TransactionRow } from './rows.ts';

/**
 * Tax lines belong to a row and travel inside it, as rows of a form that all objects share:
 *
 *   <Detail2 domID="1">…<Taxes><Detail-1 domID="1"><line_no__tax>1</line_no__tax>…</Detail-1></Taxes></Detail2>
 *
 * Settled: a row that can be taxed has the element, also without lines. The server works out their amounts. For a step
 * with `RECALCULATE_TAX=Y` it drops the user's entries in the tax lines, and begins from its own percentages.
 *
 * `VeltoEditorHandlerServlet?ACTION=GET_TAXENV_DESCRIPTION&TAX_ENV=…` answers the text of a tax environment.
 * `…?ACTION=GET_USER_PREFERENCE&PREFERENCE=RECALCULATE_TAX` answers whether the user wants his taxes worked out anew
 * with every change: {"RECALCULATE_TAX":[["true"]]}.
 */
export const readTaxLines = (taxes = ''): TransactionRow[] => (taxes ? readTransaction(taxes).rows : []);
export const writeTaxLines = (lines: readonly TransactionRow[]): string =>
  `<Taxes>${lines.map((line) => writeRow(line)).join('')}</Taxes>`;

/** Columns of a tax line that the server works out. */
export const taxAmounts = ['taxable_amt', 'tax_amt'];

/** Preference whether the server works out the taxes anew with every change. */
export const taxPreference = 'RECALCULATE_TAX';
/** Preference whether the tax details of a row are open at first. The server answers "Expand" or "Collapse". */
export const taxDetailsPreference = 'TAX_DETAILS';
/** A group box that has one of these columns is the tax details of a row. */
export const taxDetails = ['tax_class', 'tax_chap', 'tax_env'];

export const readPreference = (text: string, name: string): boolean => {
  const preferences = text.trim() ? (JSON.parse(text) as Record<string, unknown[][]>) : {};
  return isTrue(preferences[name]?.[0]?.[0]);
};
export const writePreference = (name: string, isOn: boolean): string => JSON.stringify({ [name]: [[String(isOn)]] });

const title =
  '<html>#<b>{line_no__tax}</b>  <b>{tax_code}-{tax_descr}</b>  On <b>{taxable_amt}</b> @ <b>{tax_perc}</b> <b>{rate_type}</b> = <b>{tax_amt}</b></html>';

/** Details of the form of tax lines, which no object describes. */
export const taxLineForm = ObjFormDetails.of({
  no: '-1',
  title: 'Tax Calculation',
  formName: 'Tax Calculation',
  scrFlag: 'T',
  dispMetadata: title,
  tranIdCol: 'line_no__tax',
});
