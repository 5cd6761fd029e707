/*
 * Builds sample data about field sales: the sessions of the sales team, one day of customer calls,
 * and the card of a customer. Sessions are worked out from a person's position in `salesTeam` and
 * the number of days back, so reordering that list changes them. The day and the card take
 * customers and orders from the records passed in and fill the remaining values by index. Nothing
 * is kept between calls. Each call builds new objects, which is why `accountActivity` can fill the
 * teams in place.
 */
import type {
  ActivityItem,
  CustomerCall,
  CustomerCard,
  DayEvent,
  SalesDay,
  SessionActivity,
  UserActivity,
} from '../../src/contract/index.ts';
import { courses } from './courses.ts';
import { wordOf } from './dashboard-parts.ts';
import { rowsOf } from './definitions.ts';
import { salesTeam } from './master-records.ts';
import { statusOf } from './record-status.ts';
import { findMaster, headOf, recordsOf, type Records } from './records.ts';
import { dayFromToday, pick } from './samples.ts';

/** Objects that a user opens during a session. */
const openedObjects: [objName: string, descr: string][] = [
  ['customer', 'Customers'],
  ['sales_order', 'Sales Orders'],
  ['visit', 'Visits'],
  ['item', 'Items'],
  // The suite has no title for this object any more.
  ['old_report', ''],
];

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** A sample session. `person` is the index of a sales person; times and opened objects depend on it. */
function sessionOf(person: number, daysAgo: number): SessionActivity {
  const day = dayFromToday(-daysAgo);
  // Sign-in falls in the hour of 7, 8 or 9. The latest sign-out is therefore 18:30, so a session
  // never runs past midnight.
  const hour = 7 + (person % 3);
  // One to five objects, opened an hour apart. For person 2 one day ago, (2 + 1) % 5 gives 3, so
  // four objects are opened, at 09:17, 10:17, 11:17 and 12:17. The minutes stay below 60 only up
  // to person 10.
  const ACTIVITIES = openedObjects
    .slice(0, 1 + ((person + daysAgo) % openedObjects.length))
    .map(([OBJ_NAME, DESCR], index): ActivityItem => ({
      OBJ_NAME,
      DESCR,
      ACCESS_TIME: `${day} ${twoDigits(hour + index)}:${twoDigits(7 + person * 5)}:00`,
    }));
  // Only today's session can be open, here for persons 2 and 6. An open session has an empty
  // `LOGOUT_TIME`, which `accountActivity` also uses to leave the battery status at sign-out
  // blank.
  const isOpen = daysAgo === 0 && person % 4 === 2;
  return {
    LOGIN_TIME: `${day} ${twoDigits(hour)}:05:00`,
    LOGOUT_TIME: isOpen ? '' : `${day} ${twoDigits(hour + 9)}:30:00`,
    ACTIVITIES,
  };
}

/** Sessions of the sales people as a tree by `REPORT_TO`. `userCodes` limits it to these users; empty means all. */
export function accountActivity(userCodes: readonly string[]): UserActivity[] {
  // The sessions are made before the filter runs, so `person` is the position in the whole team. A
  // user gets the same sessions whether or not `userCodes` narrows the list.
  const users = salesTeam
    .map((employee, person) => {
      // Today comes first. The battery status at sign-out below relies on this, as it looks at
      // `SESSIONS[0]`.
      const SESSIONS = [0, 1, 2].map((daysAgo) => sessionOf(person, daysAgo));
      return {
        REPORT_TO: employee.REPORT_TO,
        activity: {
          USER_ID: employee.USER_ID,
          USER_NAME: employee.EMP_NAME,
          DESIGNATION: employee.DESIGNATION,
          LOGIN_BATTERY_STATUS: 100 - person * 4,
          LOGOUT_BATTERY_STATUS: SESSIONS[0]!.LOGOUT_TIME ? 62 - person * 7 : '',
          SESSIONS,
          TEAM: [] as UserActivity[],
        },
      };
    })
    .filter(({ activity }) => !userCodes.length || userCodes.includes(activity.USER_ID));
  // Puts each user into his manager's team. Users whose manager is not in the list stay at the top.
  return users
    .filter(({ REPORT_TO, activity }) => {
      // The search covers only the filtered users. With OMAR and MAYA selected, OMAR is at the top
      // because NORA is absent, and MAYA is in his team. The same object is pushed that may
      // receive its own team later, so the order of the list does not matter.
      const above = users.find((user) => user.activity.USER_ID === REPORT_TO);
      above?.activity.TEAM.push(activity);
      return !above;
    })
    .map(({ activity }) => activity);
}

/**
 * `typeOf` takes these entries by position, so their order must stay grocer, restaurant, hotel.
 * `salesDay` makes its summary and `COUNTED_TYPES` from the same list.
 */
const customerTypes = [
  ['G', 'GROCER'],
  ['R', 'RESTAURANT'],
  ['H', 'HOTEL'],
] as const;

/** The type of a customer, by his name. */
function typeOf(name: string): (typeof customerTypes)[number] {
  const [grocer, restaurant, hotel] = customerTypes;
  // Hotels are tested first, so "Hotel Bistro" counts as a hotel. A name that matches neither
  // pattern, even an empty one, makes a grocer.
  if (/hotel|hostel/i.test(name)) return hotel;
  return /restaurant|bistro|caf|tea room|kitchen|canteen|catering/i.test(name) ? restaurant : grocer;
}

/** A salesperson's day. The customers differ from day to day, and odd days have a visit that was not planned. */
export function salesDay(company: Records, date: string): SalesDay {
  // The date must begin with the day in two digits. Text that is not a number, or "00", counts as
  // day 1.
  const dayOfMonth = Number(date.slice(0, 2)) || 1;
  const customers = recordsOf(company, 'customer').map(headOf);
  const EVENTS = Array.from({ length: 7 }, (_, index): DayEvent => {
    // The start moves on by three each day: day 5 asks for positions 15 to 21, day 6 for 18 to 24.
    const { cust_code = '', cust_name = '', city = '' } = pick(customers, dayOfMonth * 3 + index);
    const isMissed = index === 3 || index === 5;
    // A missed call loses the customer's own type, so the summary below does not count it as a
    // visit to a grocer, restaurant or hotel.
    const [CUST_TYPE, CUST_TYPE_DESCR] = isMissed ? (['MISSED', 'MISSED'] as const) : typeOf(cust_name);
    const hour = 9 + index;
    // Hours run from 9 to 15 and are shown on a 12-hour clock: 12 stays "12" with PM, 13 becomes
    // "01". Only calls with an even index have an order value, so index 4 gives 180 + 4 * 42 =
    // "348.00 EUR".
    return {
      EVENT_TIME: `${twoDigits(hour > 12 ? hour - 12 : hour)}:${pick(['05', '30', '45'], index)} ${hour < 12 ? 'AM' : 'PM'}`,
      CUST_TYPE,
      CUST_TYPE_DESCR,
      CUST_CODE: cust_code,
      CUST_NAME: cust_name,
      CITY: city,
      PURPOSE: isMissed ? '' : pick(['Order', 'New products'], index),
      ORDER_VALUE: isMissed || index % 2 ? '' : `${(180 + index * 42).toFixed(2)} EUR`,
      REMARKS: isMissed ? 'The buyer was away.' : '',
    };
  });
  // The unplanned visit is only a number in the summary and the result text. It has no entry in
  // `EVENTS`.
  const unlistedVisits = dayOfMonth % 2;
  const missedCalls = EVENTS.filter(({ CUST_TYPE }) => CUST_TYPE === 'MISSED').length;
  return {
    VISIT_SUMMARY: [
      ...customerTypes.map(([OPTION_TYPE, name]) => ({
        OPTION_TYPE,
        OPTION_NAME: `${name.charAt(0)}${name.slice(1).toLowerCase()}s`,
        OPTION_VALUE: EVENTS.filter(({ CUST_TYPE }) => CUST_TYPE === OPTION_TYPE).length,
      })),
      { OPTION_TYPE: 'U', OPTION_NAME: 'Unlisted', OPTION_VALUE: unlistedVisits },
    ],
    CALL_RESULT_DESCR: `${missedCalls} planned calls were missed${unlistedVisits ? ', one visit was not on the plan' : ''}`,
    EVENTS,
    COUNTED_TYPES: [...customerTypes.map(([type]) => type), 'MISSED'].join(),
  };
}

/** A customer's card, with his orders as a history of calls. Null for an unknown customer. */
export function customerCard(company: Records, code: string): CustomerCard | null {
  const customer = findMaster(company, 'customer', code);
  if (!customer) return null;
  const { cust_code = '', cust_name = '', city = '', phone = '', email = '' } = customer;
  const orders = recordsOf(company, 'sales_order').filter((order) => headOf(order).cust_code === code);
  // `reverse` works in place, which is harmless to the records because `filter` has made a new
  // array. The order recorded last becomes call 0.
  const CALL_HISTORY = orders.reverse().map((order, index): CustomerCall => {
    const lines = rowsOf(order, 2).map(({ values }) => values);
    // Brands appear on calls with an even index and displays on every third, so call 0 has both,
    // call 1 neither, call 2 only brands and call 3 only displays.
    return {
      CALL_DATE: headOf(order).order_date ?? '',
      PURPOSE: pick(['Order', 'New products', 'Payment'], index),
      SALES_PERS: 'Maya Lindqvist',
      ORDER_DETAILS: lines.map((line) => ({
        ITEM_DESCR: line.item_descr ?? '',
        QUANTITY: line.qty ?? '',
        VALUE: line.amount ?? '',
      })),
      BRAND_DETAILS: index % 2 ? [] : [{ BRAND_DESCR: 'Island Coffee', ORDER_COUNT: 2 + index }],
      DISPLAY_DETAILS:
        index % 3
          ? []
          : [
              {
                DISPLAY_AREA: 'Counter',
                DISPLAY_IMAGE: '/tarvex/CustomMenuImageServlet?fldValue=Counter+stand',
              },
            ],
    };
  });
  const detail = (displayVal: string) => [{ type: 'text' as const, displayVal }];
  // The ids of two choices equal the names of the fields `CALL_HISTORY` and `COURSE_HISTORY`, so
  // rename them together. The courses do not depend on the customer.
  return {
    CUST_CODE: cust_code,
    CUST_NAME: cust_name,
    CURR_STATUS: statusOf(company, 'customer', code),
    SECTIONS: [
      {
        kind: 'profile',
        detail: [
          { type: 'text', displayVal: cust_name, fontSize: '1.25em' },
          { type: 'text', displayVal: wordOf(company, 'customer', 'region', customer.region) },
        ],
      },
      { kind: 'icon', icon: 'place', detail: detail(city) },
      { kind: 'icon', icon: 'phone', detail: detail(phone) },
      { kind: 'icon', icon: 'mail', detail: detail(email) },
      { kind: 'icon', icon: 'cart', detail: detail(CALL_HISTORY.length ? `${CALL_HISTORY.length} orders` : '') },
      { kind: 'deactivate', detail: [{ type: 'text', value: 'Deactivate' }] },
      {
        kind: 'choice',
        choices: [
          { id: 'SUMMARY', value: 'Summary' },
          { id: 'CALL_HISTORY', value: 'Calls' },
          { id: 'COURSE_HISTORY', value: 'Courses' },
        ],
      },
    ],
    CALL_HISTORY,
    COURSE_HISTORY: courses.slice(0, 4).map(({ title }, index) => ({
      COURSE_NAME: title,
      COURSE_DATE: dayFromToday(-20 - index * 45),
      RESULT: pick(['Passed', 'Taken part'], index),
    })),
  };
}
