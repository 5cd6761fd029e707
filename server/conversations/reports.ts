/*
 * Takes a report from its argument form to the printed PDF. The arguments arrive as a transaction
 * in DETAIL_DOM, and `argumentsIn` reads them anew for item changes, validation, print status and
 * printing. Printing stores session, object and arguments in `printed`, which the status request
 * reads, so a second print of the same report has to be confirmed.
 */
import { parseDate } from '../../src/base/index.ts';
import {
  errorAnswer,
  readTransaction,
  writeReportArguments,
  writeTransaction,
  type RowValues,
} from '../../src/contract/index.ts';
import { createRow, headOf, newRow, recordsOf } from '../company/index.ts';
import { writePdf } from '../company/files/write.ts';
import { datePattern } from '../company/samples.ts';
import type { Call, Conversation } from '../suite.ts';
import { ofObject } from './objects.ts';

const path = 'WebQXTRequestHandlerServlet';
/**
 * Only the first row counts. A transaction without rows gives an empty object, so callers see
 * missing arguments instead of an error.
 */
const argumentsIn = ({ get }: Call): RowValues => readTransaction(get('DETAIL_DOM')).rows[0]?.values ?? {};

/** Keys of the reports that were printed: session, object and arguments. */
const printed = new Set<string>();
/**
 * JSON.stringify keeps the order of the arguments, so the same values in another order make
 * another key.
 */
const keyOf = (call: Call) => `${call.session?.id} ${call.get('OBJ_NAME')} ${JSON.stringify(argumentsIn(call))}`;

export const conversations: Conversation[] = [
  {
    path,
    action: 'XSD_METADATA',
    answer: ofObject(({ forms }) =>
      writeReportArguments(
        forms[0]!.columns.map(({ name, label, type = 'char', options, lookup, required = false, fixed = false }) => {
          // A column with both options and a lookup counts as a list.
          const displayType = options ? 'list' : lookup ? 'lookup' : '';
          const choices = Object.entries(options ?? {});
          return { name, label, argType: type, displayType, required, readOnly: fixed, options: choices };
        }),
      ),
    ),
  },
  {
    path: 'WebQXTStatelessItemChangeServlet',
    action: 'post_item_change',
    answer: ofObject((object, call) => {
      const { company } = call.suite;
      const { user } = call.session;
      // Text with `itm_default` in it asks for a fresh row. Otherwise the row is filled from the
      // client's arguments, so that `recompute` works on what the user has entered.
      const isNew = call.get('TRANS_DOM').includes('itm_default');
      const row = isNew
        ? createRow(company, user, object, 1, 1)
        : newRow(1, 1, argumentsIn(call), object.forms[0]!.key);
      object.recompute?.({ company, user, rows: [row] });
      return writeTransaction({ rows: [row] });
    }),
  },
  {
    path,
    action: 'VALIDATE_DATA',
    answer(call) {
      const { from_date = '', to_date = '' } = argumentsIn(call);
      const description = 'The period ends before it begins.';
      // Only a later start is refused, so a period of a single day passes.
      return parseDate(from_date, datePattern) > parseDate(to_date, datePattern)
        ? errorAnswer({ id: 'PERIOD', type: 'X', column: 'to_date', message: 'Choose a later day.', description })
        : 'Success';
    },
  },
  // The client ignores the blanks around the letter.
  { path, action: 'GET_PRINT_STATUS', answer: (call) => (printed.has(keyOf(call)) ? ' W ' : ' S ') },
  {
    path,
    action: 'VIEW_REPORT',
    answer(call) {
      // This test must come before the key is added below, or the first print would be refused as
      // well.
      if (printed.has(keyOf(call)) && call.get('isConfirmReprint') !== 'true')
        return errorAnswer({ id: 'PRINTED', type: 'X', message: 'This was printed already.', description: '' });
      printed.add(keyOf(call));
      const { cust_code, cust_name = '', from_date = '', to_date = '', order_status } = argumentsIn(call);
      const [from, to] = [from_date, to_date].map((date) => parseDate(date, datePattern));
      const orders = recordsOf(call.suite.company, 'sales_order')
        .map(headOf)
        .filter((order) => {
          const date = parseDate(order.order_date ?? '', datePattern);
          // Without an order status in the arguments, orders of every status are listed.
          const isWanted = !order_status || order.order_status === order_status;
          // Both the first and the last day belong to the period.
          return order.cust_code === cust_code && date >= from! && date <= to! && isWanted;
        });
      const lines = orders.map(({ order_no, order_date, total }) => `${order_no}     ${order_date}     ${total}`);
      const total = orders.reduce((sum, order) => sum + Number(order.total), 0);
      const page = [`${cust_name}, ${from_date} to ${to_date}`, '', ...lines, '', `Total: ${total.toFixed(2)}`];
      return { type: 'application/pdf', body: writePdf('Customer Statement', [page]) };
    },
  },
];
