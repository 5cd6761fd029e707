/*
 * Supplies master records as flat rows with upper-case column names for dashboards and record
 * cards. Customers are worked out from the company's records at each request, so new orders show
 * up in their figures. The other kinds are fixed lists that are built once when the module loads.
 * `masterRecords` chooses between the two, and `parties` takes its rows from there, reading the
 * code and the name by a column prefix for each kind. `salesTeam` is the source for the employee
 * rows and their managers' names.
 */
import type { DashboardRow, MasterRecordKind } from '../../src/contract/index.ts';
import { wordOf } from './dashboard-parts.ts';
import { headOf, recordsOf, type Records } from './records.ts';
import { dayFromToday, pick } from './samples.ts';

/**
 * Handed out by the customer's position in the records, not by his code, so a change in the order
 * of customers gives them other contacts.
 */
const contacts = ['Lena Fischer', 'Paul Moreau', 'Ida Holm', 'Sam Whitfield'];
/**
 * Name and address stay together in a pair, so that one pick by index fills both `SP_NAME` and
 * `SALES_EMAIL` with values of the same person.
 */
const salesContacts = [
  ['Maya Lindqvist', 'maya@example.com'],
  ['Omar Haddad', 'omar@example.com'],
] as const;

/** Customers with the figures that a record card shows: orders, payments and terms. */
const customers = (company: Records): DashboardRow[] =>
  recordsOf(company, 'customer').map((record, index) => {
    // Columns that the record lacks become empty strings, so the row has text in these fields in
    // any case.
    const { cust_code = '', cust_name = '', phone = '', email = '', credit_limit = '' } = headOf(record);
    // Read again for each customer, which is acceptable for a small sample but grows with
    // customers times orders.
    const orders = recordsOf(company, 'sales_order').map(headOf);
    const own = orders.filter((order) => order.cust_code === cust_code);
    // Each total must be text that `Number` can read. A single one such as "1,200.00" would turn
    // the sum, and with it both amounts below, into NaN. Without orders the sum is 0 and the
    // amounts are "0.00".
    const total = own.reduce((sum, order) => sum + Number(order.total), 0);
    // The spread copies the readonly list into an ordinary array before it is passed to `pick`.
    const [SP_NAME, SALES_EMAIL] = pick([...salesContacts], index);
    // Paid and due amounts are fixed shares of the order total: 250 gives "200.00" and "50.00".
    // Open orders are counted by the word for their status, not by its code, so renaming the word
    // "Open" would bring the count to 0. Every fourth customer has no rank, beginning with index
    // 3, and only the one at index 12 is blacklisted. The tax number follows the index as well:
    // index 2 gives 48210 + 34, hence "GST-48244".
    return {
      CUST_CODE: cust_code,
      CUST_NAME: cust_name,
      img_path: `/tarvex/CustomMenuImageServlet?fldValue=${cust_code}&objName=customer`,
      BLACK_LISTED: index === 12 ? 'Y' : 'N',
      CONTACT_NAME: pick(contacts, index),
      RANK: index % 4 === 3 ? '' : String(index + 1),
      GST_TAX_REG: `GST-${48_210 + index * 17}`,
      CONTACT: phone,
      EMAIL_ADDR: email,
      TOTAL_ORDER_TILL_DATE: own.length,
      OPENORDERS: own.filter((order) => wordOf(company, 'sales_order', 'order_status', order.order_status) === 'Open')
        .length,
      PAY_AMOUNT: (total * 0.8).toFixed(2),
      DUE_AMOUNT_TILL_DATE: (total * 0.2).toFixed(2),
      CREDIT_LMT: credit_limit,
      CURR_CODE: 'EUR',
      CRTERM_DESC: pick(['30 days net', '14 days, 2 % off'], index),
      DLVTERM_DESC: pick(['Free to the door', 'From the depot'], index),
      SP_NAME,
      SALES_EMAIL,
      WAVE_TYPE: pick(['Morning', 'Afternoon'], index),
    };
  });

/**
 * `parties` reads `SUPP_CODE` and `SUPP_NAME` by building the column names from the prefix "SUPP",
 * so a search for these names does not find that use. Details that a supplier does not have are
 * empty strings, not left out.
 */
const suppliers: DashboardRow[] = [
  {
    SUPP_CODE: 'SU101',
    SUPP_NAME: 'Harbour Mills',
    SUPP_TYPE: 'Manufacturer',
    TAX_REG_2: 'TX-90211',
    ADDR1: 'Hall 4',
    ADDR2: '12 Quay Street',
    ADDR3: '',
    CITY: 'Port Ellery',
    COUNTRY_DESCR: 'Ireland',
    TELE1: '5550300',
    TELE2: '5550301',
    TELE3: '',
    EMAIL_ADDR: 'sales@harbour-mills.example.com',
    PAN_NO: 'HM4410',
    STATION_DESCR: 'Port Ellery',
    CR_TERM_DESCR: '60 days net',
    DLV_TERM_DESCR: 'Free to the depot',
  },
  {
    SUPP_CODE: 'SU102',
    SUPP_NAME: 'Green Valley Dairy',
    SUPP_TYPE: 'Trader',
    TAX_REG_2: 'TX-90340',
    ADDR1: 'Orchard Lane 3',
    ADDR2: '',
    ADDR3: '',
    CITY: 'Mill Lane',
    COUNTRY_DESCR: 'Ireland',
    TELE1: '',
    TELE2: '',
    TELE3: '',
    EMAIL_ADDR: 'office@green-valley.example.com',
    PAN_NO: 'GV7120',
    STATION_DESCR: 'Mill Lane',
    CR_TERM_DESCR: '30 days net',
    DLV_TERM_DESCR: 'From the dairy',
  },
];

/** Sales people as a hierarchy. `REPORT_TO` is the user code of the manager. `fieldTeam` has their regions. */
export const salesTeam = [
  ['NORA', 'E00113', 'Nora Castell', 'Head of Sales', ''],
  ['OMAR', 'E00102', 'Omar Haddad', 'Regional Sales Manager', 'NORA'],
  ['MAYA', 'E00101', 'Maya Lindqvist', 'Field Sales Executive', 'OMAR'],
  ['ANIL', 'E00121', 'Anil Verma', 'Field Sales Executive', 'OMAR'],
  ['BEA', 'E00122', 'Bea Sommer', 'Field Sales Executive', 'OMAR'],
  ['INES', 'E00123', 'Ines Garcia', 'Regional Sales Manager', 'NORA'],
  ['HUGO', 'E00124', 'Hugo Mendes', 'Field Sales Executive', 'INES'],
  ['JIRO', 'E00125', 'Jiro Tanaka', 'Field Sales Executive', 'INES'],
].map(([USER_ID = '', EMP_CODE = '', EMP_NAME = '', DESIGNATION = '', REPORT_TO = '']) => ({
  USER_ID,
  EMP_CODE,
  EMP_NAME,
  DESIGNATION,
  REPORT_TO,
}));

/**
 * Extends each member of `salesTeam` with contact details. The manager's name is looked up in the
 * same list and stays empty for the person at the top, whose `REPORT_TO` matches no user code.
 * Telephone numbers and joining dates follow the position: index 3 gives "55501203" and a date 900
 * + 231 = 1131 days back. Inserting someone in the middle therefore changes the values of those
 * who follow.
 */
const employees = salesTeam.map((employee, index) => ({
  ...employee,
  img_path: `/tarvex/CustomMenuImageServlet?fldValue=${employee.USER_ID}&objName=users`,
  DEPT_DESCR: 'Sales',
  REPORT_TO_NAME: salesTeam.find(({ USER_ID }) => USER_ID === employee.REPORT_TO)?.EMP_NAME ?? '',
  MOBILE_NO: `55501${200 + index}`,
  EMAIL_ADDR: `${employee.USER_ID.toLowerCase()}@example.com`,
  DATE_JOIN: dayFromToday(-900 - index * 77),
}));

/**
 * The type asks for a list for each kind except customers, so a new `MasterRecordKind` does not
 * compile until it has an entry here. `masterRecords` returns these arrays themselves, not copies,
 * so a caller that sorts or edits them in place would change them for later requests too. The
 * dates are worked out when the module loads and do not move on while the server runs.
 */
const otherRecords: Omit<Record<MasterRecordKind, DashboardRow[]>, 'customer'> = {
  supplier: suppliers,
  employee: employees,
  'strg-customer': [
    {
      SC_CODE: 'SC01',
      SC_NAME: 'Island Hotels',
      ADDR1: 'Head office',
      ADDR2: '1 Light House Road',
      ADDR3: 'Port Ellery',
      MOBILE_NO: '5550400',
      EMAIL_ADDR: 'purchase@island-hotels.example.com',
    },
  ],
  'item-series': [
    { ITEM_SER: 'DRY', DESCR: 'Dry goods', SERIES_TYPE: '0' },
    { ITEM_SER: 'PAC', DESCR: 'Packaging', SERIES_TYPE: '2' },
  ],
  account: [
    { ACCT_CODE: '1200', DESCR: 'Trade debtors', ACCT_TYPE: 'R', SUNDRY_TYPE: 'C', CURR_CODE: 'EUR' },
    { ACCT_CODE: '1800', DESCR: 'Harbour Bank, current account', ACCT_TYPE: 'B', SUNDRY_TYPE: 'B', CURR_CODE: 'EUR' },
  ],
  'cost-center': [
    { CCTR_CODE: 'CC10', DESCR: 'Field sales', EMP_NAME: 'Omar Haddad', VALID_UPTO: dayFromToday(700) },
    { CCTR_CODE: 'CC20', DESCR: 'Warehouse', EMP_NAME: 'Tess Okafor', VALID_UPTO: dayFromToday(700) },
  ],
  'credit-term': [
    { CR_TERM: 'N30', DESCR: '30 days net', CR_DAYS: 30, START_FROM: 'B', PAY_MODE: 'E' },
    { CR_TERM: 'COD', DESCR: 'Cash on delivery', CR_DAYS: 0, START_FROM: 'R', PAY_MODE: 'C' },
  ],
  site: [
    {
      SITE_CODE: 'S001',
      DESCR: 'Harbour Depot',
      ADDR1: '2 Quay Street',
      CITY: 'Port Ellery',
      TELE1: '5550001',
      FIN_ENTITY: 'FE1',
    },
    {
      SITE_CODE: 'S002',
      DESCR: 'North Market, Hall 2',
      ADDR1: 'Market Square',
      CITY: 'Old Town',
      TELE1: '5550002',
      FIN_ENTITY: 'FE1',
    },
  ],
  taxenv: [{ TAX_ENV: 'HOME', DESCR: 'Sales at home', VALID_UPTO: dayFromToday(1200) }],
  taxclass: [
    { TAX_CLASS: 'FOOD', DESCR: 'Food', TAX_PERC: '7 %' },
    { TAX_CLASS: 'FULL', DESCR: 'All other goods', TAX_PERC: '19 %' },
  ],
  taxchap: [{ TAX_CHAP: '10', DESCR: 'Cereals', HSN_NO: '1006' }],
  finentity: [{ FIN_ENTITY: 'FE1', DESCR: 'Island Trade Ltd', CURR_CODE: 'EUR', YEAR_END: 'December' }],
};

/** Master records of a kind, as rows of dashboards and record cards. */
export const masterRecords = (company: Records, kind: MasterRecordKind): DashboardRow[] =>
  kind === 'customer' ? customers(company) : otherRecords[kind];

/**
 * The first three customers, suppliers, employees and strategic customers, in one list. `SUNDRY_TYPE` is the letter
 * that accounts use for the kind.
 */
export const parties = (company: Records): DashboardRow[] =>
  (
    [
      ['C', 'customer', 'CUST'],
      ['S', 'supplier', 'SUPP'],
      ['E', 'employee', 'EMP'],
      ['R', 'strg-customer', 'SC'],
    ] as const
  ).flatMap(([SUNDRY_TYPE, kind, column]) =>
    masterRecords(company, kind)
      .slice(0, 3)
      .map((row) => ({ SUNDRY_TYPE, SUNDRY_CODE: row[`${column}_CODE`], NAME: row[`${column}_NAME`] })),
  );

/** Devices that users have signed in from. */
export const terminals: DashboardRow[] = [
  ['T-01', 'Handset 8', 'Android 14', 'Maya Lindqvist'],
  ['T-02', 'Tablet 11', 'iOS 18', 'Omar Haddad'],
].map(([TERMINAL_ID, DEVICE_MODEL, OS_VERSION, USER_NAME], index) => ({
  TERMINAL_ID,
  DEVICE_MODEL,
  OS_VERSION,
  USER_NAME,
  APP_VERSION: '5.2',
  SITE_DESCR: 'Harbour Depot',
  LAST_SEEN: dayFromToday(-index),
}));
