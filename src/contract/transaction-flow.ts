import { getValueByTagName, parseXml, xmlElement } from '../base/index.ts';
import type { RowValues } from './rows.ts';

/**
 * How transactions are linked to one another: an order with its delivery and invoice.
 * `TransLinkDataServlet?OBJNAME=…&REFSER=&REFID=…`, where `REFSER` stays empty, answers the page that shows them,
 * and each of them as data:
 *
 *   <Root><page><![CDATA[<div …>]]></page>
 *     <actions_data><obj_name>invoice</obj_name><ref_id>INV-1</ref_id><pk_field_names>invoice_no</pk_field_names>
 *       <obj_title>Invoices</obj_title></actions_data></Root>
 *
 * The page may call these functions:
 * - `openAccordion(this)` unfolds a transaction.
 * - `createDynamicImage('Maya', this)` shows the first letter of the name in place of a missing picture.
 * - `showObjActions(this)` and `hideObjActionDiv(this)` open and close a transaction's menu.
 * - `showObjActionsInGWT(reference id, object name, series, nine values, event)` offers its actions. The values are,
 *   for confirmed, cancelled and closed each, the column, the value that marks it and the transaction's own value.
 *
 * POST with `ACTION=ROW_DATA`, `OBJNAMES` and `REFIDS`, each name and id with "~~" behind it, answers their values,
 * `<Root><Detail1 objName="invoice" dbID="INV-1"><amount>12.50</amount></Detail1></Root>`, or the word "Failure" when
 * there are none.
 */
export const flowServlet = 'TransLinkDataServlet';

export interface LinkedTransaction {
  objName: string;
  refId: string;
  keyColumns: string[];
  title: string;
}

export interface TransactionFlow {
  /** Markup, which still has to be cleaned. */
  page: string;
  transactions: LinkedTransaction[];
}

export function writeFlow({ page, transactions }: TransactionFlow): string {
  const written = transactions.map(({ objName, refId, keyColumns, title }) => {
    const columns = { obj_name: objName, ref_id: refId, pk_field_names: keyColumns.join(':'), obj_title: title };
    const fields = Object.entries(columns).map(([name, text]) => xmlElement(name, {}, text));
    return xmlElement('actions_data', {}, { xml: fields.join('') });
  });
  return xmlElement('Root', {}, { xml: xmlElement('page', {}, page) + written.join('') });
}

export function readFlow(text: string): TransactionFlow {
  const root = parseXml(text);
  const transactions = [...root.getElementsByTagName('actions_data')].map((element) => {
    const textOf = (name: string) => getValueByTagName(element, name).trim();
    const keyColumns = textOf('pk_field_names').split(':').filter(Boolean);
    return { objName: textOf('obj_name'), refId: textOf('ref_id'), keyColumns, title: textOf('obj_title') };
  });
  return { page: getValueByTagName(root, 'page'), transactions };
}

/** Names one transaction among those of several objects. */
export const flowKey = (objName: string, refId: string): string => `${objName}\n${refId}`;

export function writeRowData(rows: { objName: string; refId: string; values: RowValues }[]): string {
  const written = rows.map(({ objName, refId, values }) => {
    const fields = Object.entries(values).map(([name, text]) => xmlElement(name, {}, text));
    return xmlElement('Detail1', { objName, dbID: refId }, { xml: fields.join('') });
  });
  return xmlElement('Root', {}, { xml: written.join('') });
}

/** Values of transactions, by `flowKey`. */
export function readRowData(text: string): Map<string, RowValues> {
  if (text.trim() === 'Failure') return new Map();
  return new Map(
    [...parseXml(text).getElementsByTagName('Detail1')].map((row) => {
      // The element "attribute" holds the row's state, not a value.
      const fields = [...row.children].filter(({ tagName }) => tagName !== 'attribute');
      const key = flowKey(row.getAttribute('objName') ?? '', row.getAttribute('dbID') ?? '');
      return [key, Object.fromEntries(fields.map((field) => [field.tagName, field.textContent ?? '']))];
    }),
  );
}
