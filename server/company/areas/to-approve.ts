/*
 * Defines purchase requests with their approval and six sample records. The amount decides who
 * signs and whether a password is needed, and the state decides whether a signature is still due.
 * A new request starts as 'W', and `storeOutcome` moves it to 'Y' or 'N'. `draw` returns the HTML
 * for the approver: the request itself at first, and the table of approved requests when a part is
 * asked for.
 */
import { escapeHtml } from '../../../src/base/index.ts';
import type { RowValues } from '../../../src/contract/index.ts';
import { editAction, list, money, serverAction, text, type Area, type SuiteObject } from '../definitions.ts';
import { headOf, recordsOf } from '../records.ts';
import { dayFromToday, pick } from '../samples.ts';

/**
 * Records hold the letters, not the names. The same letters stand in `states`, `initialValues`,
 * `needsSignature`, `storeOutcome` and the filter in `draw`, so a changed letter must change in
 * all of them.
 */
const stateNames = { W: 'Waiting', Y: 'Approved', N: 'Rejected' };
const purposes = { CAR: 'Vehicles', IT: 'Computers', FAI: 'Trade fairs', OFF: 'Office' };

/** From this amount on, only the regional manager signs a purchase, and he must enter his password. */
const highAmount = 1000;

/**
 * HTML of a request for its approver. The client has the functions that the buttons call: `innerDivFunction` loads the
 * further part of `approval.draw` into "expanderDiv", and `getDownload` opens a document.
 */
function drawPurchase(head: RowValues): string {
  // The defaults turn missing values into empty texts, since `escapeHtml` and the buttons below
  // work on text.
  const { request_no = '', purpose = '', supplier = '', amount = '', reason = '', person = '' } = head;
  // The table shows the rows in the order of these keys. A purpose is shown by its name, 'CAR' as
  // 'Vehicles', and a code that is not in `purposes` is shown as it is.
  const rows = Object.entries({
    'Asked for by': person,
    Supplier: supplier,
    'Used for': purposes[purpose as keyof typeof purposes] ?? purpose,
    Amount: amount,
    Reason: reason,
  });
  // Users type the supplier and the reason, so a character such as "<" must be escaped or it would
  // be read as markup.
  const cells = rows.map(([name, value]) => `<tr><th>${escapeHtml(name)}</th><td>${escapeHtml(value)}</td></tr>`);
  return (
    `<table>${cells.join('')}</table>` +
    `<p><button type="button" id="calanderIcn" onclick="innerDivFunction('${request_no}')">Spent this year</button></p>` +
    '<div id="expanderDiv"></div>' +
    `<p><button type="button" onclick="getDownload('${request_no}','${request_no}')">Offer of the supplier</button></p>`
  );
}

/**
 * The fixed columns are those that the code fills: number, person, date and state. `states` must
 * name the same letters that `storeOutcome` writes, because the two describe the same outcome.
 */
const purchaseRequest: SuiteObject = {
  name: 'purchase_request',
  title: 'Purchase Requests',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEVDT', OMAR: '*' },
  prefix: 'PQ-',
  summary: 'html',
  actions: [
    { ...editAction, showConfirm: 'N' },
    serverAction('D', 'Delete', 'delete', { showConfirm: 'N' }),
    serverAction('T', 'As a table', 'RecordFileServlet', { serviceHandler: '1' }),
  ],
  states: { confirmCol: 'state', confirmVal: 'Y', cancelCol: 'state', cancelVal: 'N' },
  messages: { NOEDITC: 'An approved request stays as it is.', NOEDITX: 'A rejected request stays as it is.' },
  forms: [
    {
      title: 'Request',
      scrFlag: 'F',
      key: ['request_no'],
      dispMetadata: '<supplier> - <amount> - <person>',
      columns: [
        text('request_no', 'Request', { fixed: true }),
        text('person', 'Asked for by', { fixed: true }),
        text('supplier', 'Supplier', { required: true }),
        list('purpose', 'Used for', purposes, { required: true }),
        money('amount', 'Amount', { required: true }),
        text('reason', 'Reason', { edit: 'textarea', limit: 250 }),
        text('asked_on', 'Date', { fixed: true }),
        list('state', 'State', stateNames, { fixed: true }),
      ],
    },
  ],
  // The state 'W' is what makes a new request need a signature.
  initialValues: (_, { user }): RowValues => ({ person: user.name, asked_on: dayFromToday(0), state: 'W' }),
  approval: {
    series: 'P-REQ',
    // Below 300 the team lead signs alone, from 300 to below 1000 the team lead and the manager,
    // and from 1000 on the manager alone. So 85.40 goes to the lead, 310.00 to both and 1249.00 to
    // the manager. An amount that is not a number fails both comparisons and gets both roles.
    rolesOf({ amount }) {
      const lead = { name: 'Team lead', userCode: 'MAYA' };
      const manager = { name: 'Regional manager', userCode: 'OMAR' };
      if (Number(amount) >= highAmount) return [manager];
      return Number(amount) < 300 ? [lead] : [lead, manager];
    },
    reasons: { S: ['Within the budget', 'Agreed by phone'], R: ['Over the budget', 'Ask for a second offer'] },
    // Once an outcome is stored the state is no longer 'W', so a decided request asks for no
    // further signature.
    needsSignature: ({ state }) => state === 'W',
    // The password depends on the same limit as `rolesOf`, so it is needed exactly where the
    // manager signs alone.
    entryTexts: ({ supplier, amount, person = '', asked_on = '' }) => ({
      title: `${supplier}, ${amount}`,
      sender: person,
      createDate: asked_on,
      needsPassword: Number(amount) >= highAmount,
    }),
    // Changes the head in place. The kind 'S' approves and any other kind rejects. `void` drops
    // the value of the assignment, so the function returns nothing.
    storeOutcome: (head, kind) => void (head.state = kind === 'S' ? 'Y' : 'N'),
    // Only the presence of `part` counts, not its value: without it the approver gets the request
    // with its buttons, with it the fragment that goes below them.
    draw(head, company, part) {
      if (!part) return drawPurchase(head);
      const approved = recordsOf(company, 'purchase_request')
        .map(headOf)
        .filter(({ state }) => state === 'Y');
      // These texts come from other requests and are typed by users too, so they are escaped like
      // those in `drawPurchase`.
      const spent = approved.map(
        ({ supplier = '', amount = '' }) => `<tr><td>${escapeHtml(supplier)}</td><td>${escapeHtml(amount)}</td></tr>`,
      );
      return `<div class="container1"><h2>Approved requests</h2><table>${spent.join('')}</table></div>`;
    },
  },
};

/**
 * The waiting requests cover each case of `rolesOf`: 85.40 for the lead, 310.00 for both, 1249.00
 * and 1900.00 for the manager.
 */
const requests: [supplier: string, purpose: string, amount: string, person: string, state: string][] = [
  ['Harbour Motors', 'CAR', '640.00', 'Tess Okafor', 'Y'],
  ['Brightline Stands', 'FAI', '2350.00', 'Maya Lindqvist', 'Y'],
  ['Copper & Quill', 'OFF', '85.40', 'Leon Brandt', 'W'],
  ['Northgate Halls', 'FAI', '1900.00', 'Tess Okafor', 'W'],
  ['Sable Computers', 'IT', '1249.00', 'Vera Costa', 'W'],
  ['Lumen Office', 'OFF', '310.00', 'Leon Brandt', 'W'],
];

export const createArea = (): Area => ({
  objects: [
    [
      purchaseRequest,
      requests.map(([supplier, purpose, amount, person, state], index) => {
        const reason = pick(['', 'The old one is broken.', 'Asked for at the last meeting.'], index);
        // The position gives number and date: the first request is PQ-1001 from nine days ago, the
        // sixth PQ-1006 from four days ago. New entries belong at the end, or the numbers of the
        // others shift.
        const request_no = `PQ-${1001 + index}`;
        return [[{ request_no, supplier, purpose, amount, person, reason, state, asked_on: dayFromToday(index - 9) }]];
      }),
    ],
  ],
  menu: { SFA: { 'My work': ['purchase_request'] } },
});
