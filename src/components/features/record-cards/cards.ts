import type { DashboardRow, MasterRecordKind } from '../../../contract/index.ts';
import { textIn } from '../../dashboards/engine/rows.ts';

type Read = (record: DashboardRow) => string;

/** A line of a card: at the left a label with a text below it, at the right a text or a picture. Any may be missing. */
export interface CardLine {
  label?: string;
  /** Text at the left. It has the whole width where nothing stands at the right. */
  left?: Read;
  right?: Read;
  /** Whether the right text has no emphasis. */
  isPlain?: (record: DashboardRow) => boolean;
  /** Column with the path of a picture, which stands at the right. */
  picture?: string;
  /** Alternative text of the picture; empty where the text beside it says enough. */
  pictureText?: string;
  /** True for a line that is left out when it is empty. */
  isOptional?: boolean;
  isWarning?: boolean;
}

/** Reads the text of a column. */
export const column =
  (name: string): Read =>
  (record) =>
    textIn(record, name).trim();

/** Reads a column of codes, and returns the text that a code stands for. */
const codes =
  (name: string, texts: Record<string, string>): Read =>
  (record) =>
    texts[textIn(record, name).trim()] ?? textIn(record, name);

/** Reads an amount, with the record's currency. */
const amount =
  (name: string): Read =>
  (record) =>
    textIn(record, name) && [textIn(record, name), textIn(record, 'CURR_CODE')].filter(Boolean).join(' ');

/** A line with its label at the left and its value at the right. */
export const value = (label: string, read: string | Read): CardLine => ({
  label,
  right: typeof read === 'string' ? column(read) : read,
});
/** A line with its value below the label, where a long text has room. */
const valueBelow = (label: string, name: string): CardLine => ({ label, left: column(name) });

const address = (...names: string[]): CardLine[] => names.map((name) => ({ isOptional: true, left: column(name) }));

const seriesTypes = { 0: 'Finished Goods', 1: 'Semi Finished Goods', 2: 'Materials', 3: 'Assets' };
const accountTypes = { B: 'Bank', R: 'Receivables', P: 'Payables', O: 'Others' };
const sundryTypes = {
  ...{ B: 'Bank', C: 'Customer', S: 'Supplier', E: 'Employee', X: 'Tax Authority', L: 'Loan Party', O: 'Others' },
  ...{ T: 'Transporter', P: 'Sales Person', R: 'Strategic Customer' },
};
const startFrom = { R: 'Receipt Date', D: 'Despatch Date', B: 'Bill Date', Q: 'QC Approve Date', L: 'LR Date' };
const paymentMode = {
  ...{ B: 'Bank', L: 'LC', D: 'Demand Draft', C: 'Cash', Q: 'Cheque', T: 'Electronic Clearence', E: 'EDI' },
  P: 'Pay Order',
};

/** Telephone numbers of a supplier, one below the other. Without the first one the others are not shown. */
const telephones: Read = (record) => {
  const [first, ...others] = ['TELE1', 'TELE2', 'TELE3'].map((name) => column(name)(record));
  return first ? [first, ...others.filter(Boolean)].join(',\n') : 'No telephone number';
};
const rankOf = column('RANK');

/** Lines of each card, by the kind of its record. */
export const cards: Record<MasterRecordKind, CardLine[]> = {
  customer: [
    {
      isOptional: true,
      isWarning: true,
      left: (record) => (column('BLACK_LISTED')(record).toUpperCase() === 'Y' ? 'BLACK LISTED' : ''),
    },
    // The suite has settled this alternative text.
    { left: column('CUST_NAME'), picture: 'img_path', pictureText: 'Email' },
    {
      left: column('CONTACT_NAME'),
      right: (record) => `RANK # ${rankOf(record) || '---'}`,
      isPlain: (record) => !rankOf(record),
    },
    value('Tax registration', 'GST_TAX_REG'),
    value('Contact', 'CONTACT'),
    value('E-mail', 'EMAIL_ADDR'),
    value('Orders until today', 'TOTAL_ORDER_TILL_DATE'),
    value('Paid', amount('PAY_AMOUNT')),
    value('Open orders', 'OPENORDERS'),
    valueBelow('Credit term', 'CRTERM_DESC'),
    valueBelow('Delivery term', 'DLVTERM_DESC'),
    value('Sales person', 'SP_NAME'),
    value('E-mail of the sales person', 'SALES_EMAIL'),
    value('Due until today', amount('DUE_AMOUNT_TILL_DATE')),
    value('Credit limit', amount('CREDIT_LMT')),
    value('Wave', 'WAVE_TYPE'),
  ],
  supplier: [
    value('Type', 'SUPP_TYPE'),
    value('Tax registration', 'TAX_REG_2'),
    ...address('ADDR1', 'ADDR2', 'ADDR3', 'CITY', 'COUNTRY_DESCR'),
    value('Telephone', telephones),
    value('E-mail', 'EMAIL_ADDR'),
    value('PAN', 'PAN_NO'),
    value('Station', 'STATION_DESCR'),
    valueBelow('Credit term', 'CR_TERM_DESCR'),
    valueBelow('Delivery term', 'DLV_TERM_DESCR'),
  ],
  'strg-customer': [
    { left: column('SC_CODE') },
    { left: column('SC_NAME') },
    ...address('ADDR1', 'ADDR2', 'ADDR3'),
    value('Mobile', 'MOBILE_NO'),
    value('E-mail', 'EMAIL_ADDR'),
  ],
  employee: [
    { left: column('EMP_NAME'), picture: 'img_path' },
    value('Designation', 'DESIGNATION'),
    value('Department', 'DEPT_DESCR'),
    value('Reports to', 'REPORT_TO_NAME'),
    value('Mobile', 'MOBILE_NO'),
    value('E-mail', 'EMAIL_ADDR'),
    value('Joined on', 'DATE_JOIN'),
  ],
  'item-series': [
    { left: column('DESCR') },
    value('Series', 'ITEM_SER'),
    value('Type', codes('SERIES_TYPE', seriesTypes)),
  ],
  account: [
    { left: column('DESCR') },
    value('Account', 'ACCT_CODE'),
    value('Type', codes('ACCT_TYPE', accountTypes)),
    value('Party', codes('SUNDRY_TYPE', sundryTypes)),
    value('Currency', 'CURR_CODE'),
  ],
  'cost-center': [
    { left: column('DESCR') },
    value('Cost centre', 'CCTR_CODE'),
    value('Responsible', 'EMP_NAME'),
    value('Valid until', 'VALID_UPTO'),
  ],
  'credit-term': [
    { left: column('DESCR') },
    value('Days', 'CR_DAYS'),
    value('Counted from', codes('START_FROM', startFrom)),
    value('Payment by', codes('PAY_MODE', paymentMode)),
  ],
  site: [
    { left: column('DESCR') },
    value('Site', 'SITE_CODE'),
    { label: 'Address', left: column('ADDR1') },
    value('City', 'CITY'),
    value('Telephone', 'TELE1'),
    value('Financial entity', 'FIN_ENTITY'),
  ],
  taxenv: [{ left: column('DESCR') }, value('Tax environment', 'TAX_ENV'), value('Valid until', 'VALID_UPTO')],
  taxclass: [{ left: column('DESCR') }, value('Tax class', 'TAX_CLASS'), value('Rate', 'TAX_PERC')],
  taxchap: [{ left: column('DESCR') }, value('Tax chapter', 'TAX_CHAP'), value('Tariff number', 'HSN_NO')],
  finentity: [
    { left: column('DESCR') },
    value('Financial entity', 'FIN_ENTITY'),
    value('Currency', 'CURR_CODE'),
    value('Year ends in', 'YEAR_END'),
  ],
};
