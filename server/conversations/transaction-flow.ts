/*
 * Serves the page of linked transactions in two steps. The first request finds the transaction and
 * its relatives, draws each as HTML and sends key columns along; the second, `ROW_DATA`, returns
 * the field values of the records that the page names. Both check the user's right to view each
 * object, because the second request can name any record.
 */
import { escapeHtml } from '../../src/base/index.ts';
import { errorAnswer, flowServlet, writeFlow, writeRowData, type RowValues } from '../../src/contract/index.ts';
import { findObject, findRecord, headOf, may, recordsOf, type Company, type User } from '../company/index.ts';
import type { Conversation } from '../suite.ts';

/**
 * A record on the page "Linked transactions", which shows a transaction together with those that belong to it.
 * `contract/transaction-flow.ts` lists the functions that the page may call.
 */
interface LinkedRecord {
  objName: string;
  refId: string;
  head: RowValues;
}

/** The transaction itself, with the newest orders and invoices of the same customer. */
function findLinked(company: Company, user: User, objName: string, refId: string): LinkedRecord[] {
  const record = findRecord(company, objName, refId);
  // A missing record and a missing right both give an empty list, so the caller answers them
  // alike.
  if (!record || !may(findObject(company, objName)!, user, 'V')) return [];
  const { cust_code } = headOf(record);
  // The kind of the opened transaction is left out: an invoice brings up to three sales orders,
  // but no other invoices. The three are the last in the order of `recordsOf`. Without a customer
  // code nothing is linked, or all records that lack one would match each other.
  const others = ['sales_order', 'invoice']
    .filter((name) => name !== objName && may(findObject(company, name)!, user, 'V'))
    .flatMap((name) =>
      recordsOf(company, name)
        .filter((other) => cust_code && headOf(other).cust_code === cust_code)
        .slice(-3)
        .map((other) => ({ objName: name, refId: other[0]!.dbId, head: headOf(other) })),
    );
  return [{ objName, refId, head: headOf(record) }, ...others];
}

function drawRecord(company: Company, { objName, refId, head }: LinkedRecord): string {
  const { title, states = {}, documents, forms } = findObject(company, objName)!;
  const { confirmCol = '', confirmVal = '', cancelCol = '', cancelVal = '', closeCol = '', closeVal = '' } = states;
  const marks = [confirmCol, confirmVal, head[confirmCol], cancelCol, cancelVal, head[cancelCol], closeCol, closeVal];
  // The script function takes these by position: id, object, series, then column, wanted value and
  // present value for confirming, cancelling and closing. That makes twelve, and `event` follows.
  // A state that the object lacks leaves empty texts, so the later ones keep their places.
  const args = [refId, objName, documents?.refSeries, ...marks, head[closeCol]].map((text) => `'${text ?? ''}'`);
  // Only the first five visible columns of the first form are shown.
  const facts = forms[0]!.columns.filter(({ hidden }) => !hidden).slice(0, 5);
  const rows = facts.map(
    ({ name, label }) => `<tr><th>${escapeHtml(label)}</th><td>${escapeHtml(head[name] ?? '')}</td></tr>`,
  );
  return (
    `<div class="accordion" role="button" tabindex="0" objName="${objName}" refId="${escapeHtml(refId)}" ` +
    `refSer="${documents?.refSeries ?? ''}" onclick="openAccordion(this)">${escapeHtml(title)} ${escapeHtml(refId)}</div>` +
    `<div><table>${rows.join('')}</table><div id="attachImageDiv${escapeHtml(refId)}"></div>` +
    `<button type="button" onclick="showObjActionsInGWT(${args.join(',')},event)">Actions</button></div>`
  );
}

export const conversations: Conversation[] = [
  {
    path: flowServlet,
    answer({ suite, session, get }) {
      const { company } = suite;
      const linked = findLinked(company, session.user, get('OBJNAME'), get('REFID'));
      if (!linked.length)
        return errorAnswer({ id: 'RIGHTS', message: 'You may not open this.', description: get('REFID') });
      return writeFlow({
        page: linked.map((one) => drawRecord(company, one)).join(''),
        transactions: linked.map(({ objName, refId }) => {
          const { forms, title } = findObject(company, objName)!;
          return { objName, refId, keyColumns: forms[0]!.key, title };
        }),
      });
    },
  },
  {
    path: flowServlet,
    action: 'ROW_DATA',
    answer({ suite, session, get }) {
      const { company } = suite;
      // `REFIDS` and `OBJNAMES` are parallel lists: in "invoice~~sales_order" and "7~~9", the id 9
      // belongs to the sales order.
      const ids = get('REFIDS').split('~~');
      const rows = get('OBJNAMES')
        .split('~~')
        .flatMap((objName, at) => {
          const object = findObject(company, objName);
          const record = findRecord(company, objName, ids[at] ?? '');
          // Records that are missing or may not be viewed are left out, and the others are still
          // sent.
          if (!object || !record || !may(object, session.user, 'V')) return [];
          return [{ objName, refId: ids[at]!, values: headOf(record) }];
        });
      return rows.length ? writeRowData(rows) : 'Failure';
    },
  },
];
