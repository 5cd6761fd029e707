// Components and their markup call every function that is exported here on the window: see `index.ts`.

import { messageOf, writeLog } from '../../../base/index.ts';
import type { SourceCallback } from '../../../contract/index.ts';
import { deviceValue, lastSignIn, pageKeys } from '../../../storage/index.ts';

/** A value that dashboards have stored on the device for the signed-in user. */
const userValue = (name: string) => deviceValue(`${name}_${lastSignIn.userName.text}`);

/** The stored answer of a dashboard for this user; null if there is none. */
const storedAnswer = <Value>(name: string): Value | null => userValue(name).json<Value | null>(null);

interface Customer {
  CUST_CODE: string;
  /** "C" retailer, "D" doctor, "S" distributor, "W" wholesaler. */
  CUST_TYPE: string;
  /** "Y": on the user's list. */
  LISTED: string;
}
interface Today {
  CALL_DETAILS?: { EVENT_DATE: string; PLACES?: { CUSTOMERS?: Customer[] }[] }[];
  MY_CALLLIST_COUNT?: { OPTION_TYPE: string; OPTION_VALUE: string | number }[];
}

const customersOf = (calls: Today['CALL_DETAILS'] = []): Customer[] =>
  calls.flatMap(({ PLACES = [] }) => PLACES.flatMap(({ CUSTOMERS = [] }) => CUSTOMERS));

const typeNames = { D: ' Doctors', C: ' Retailers', S: ' Distributers', W: ' Wholesaler' }; // the suite's own spelling

/** Numbers of customers visited today: on and off the user's list ("LISTED"), or by their type ("CUST_TYPE"). */
export function getTodaysDashboardStatus(kind: string): string {
  const customers = customersOf(storedAnswer<Today>('TodaysServlet')?.CALL_DETAILS);
  const count = (isCounted: (customer: Customer) => boolean) => customers.filter(isCounted).length;
  const listed = count(({ LISTED }) => LISTED === 'Y');
  const unlisted = customers.length - listed;
  if (kind === 'LISTED') return `${listed ? ` Listed : ${listed}` : ''}${unlisted ? ` Unlisted : ${unlisted}` : ''}`;
  if (kind !== 'CUST_TYPE') return '';
  const texts = Object.entries(typeNames).map(([type, name]) => {
    const number = count(({ CUST_TYPE }) => CUST_TYPE === type);
    return number ? `${name} : ${number}, ` : '';
  });
  return texts.join('') || 'Not visited yet';
}

/** Puts each part of a text with commas on a line of its own. */
export const replaceCommaLine = (text: string): string =>
  text
    .split(',')
    .map((part) => part.trim())
    .join('\n');

export function getCallListCount(kind: string): string {
  if (kind !== 'Customer') return '';
  const lists = storedAnswer<Today>('TodaysServlet')?.MY_CALLLIST_COUNT ?? [];
  const size = Number(lists.findLast(({ OPTION_TYPE }) => OPTION_TYPE === 'CUSTOMER')?.OPTION_VALUE ?? 0);
  return replaceCommaLine(size > 0 ? ` Total Call List : ${size}, ` : 'No Customers');
}

/** Counts of the user's activity: the column, the word behind the count, and the text if it is zero. */
const activityTexts: Record<string, [column: string, word: string, none: string]> = {
  CLM: ['NO_OF_CONTENTS', 'content(s)', 'No Contents'],
  PTE: ['NO_OF_PLACES', 'place(s)', 'No Places'],
  JOBS: ['NO_OF_JOBS', 'job(s)', 'No Background Job'],
  TAGS: ['NO_OF_TAGS', 'tag(s)', 'No Tags'],
};

/** A count of the user's activity: the number for "PTE_COUNT", the word behind it for "PTE_MSG". */
export function getUserActSummary(kind: string): string | number {
  const answer = storedAnswer<{ userActSummary?: Record<string, number> }>('UserActSummary');
  if (!answer) return '';
  if (kind.startsWith('CALL_LIST_')) {
    const count = Number(userValue('SPRS_CUST_INFO_COUNT').text) || 0;
    const texts: Record<string, [some: string | number, none: string]> = {
      CALL_LIST_COUNT: [`${count} customer(s)`, 'No Customers'],
      CALL_LIST_COUNT_INT: [count, ''],
      CALL_LIST_MSG: ['customer(s)', 'No Customers'],
    };
    return texts[kind]?.[count > 0 ? 0 : 1] ?? '';
  }
  const [name = '', form] = kind.split('_');
  const [column, word, none] = activityTexts[name] ?? [];
  if (!column) return '';
  const count = Number(answer.userActSummary?.[column]) || 0;
  if (form === 'COUNT') return count > 0 ? count : '';
  return form === 'MSG' ? (count > 0 ? word! : none!) : '';
}

/** Number of transactions that wait on the device ("PENDING"), or were refused ("FAILED"), as a text. */
export function getAutoSyncStatus(kind: string): string {
  if (kind === 'PENDING') {
    const waiting = deviceValue('offlineDataIDList').list.length;
    return waiting ? `${waiting} Transaction(s) Pending` : 'No Pending Transaction';
  }
  if (kind !== 'FAILED') return '';
  const failed = deviceValue('offlineDataIDResultList').list.length;
  return failed ? `${failed} Transaction Failed` : 'No Failed Transaction';
}
export const getAutoSyncImgClass = (): string => (deviceValue('isAutoSyncStarted').text === 'true' ? 'rotate' : '');

const withLoggedErrors =
  <Args extends unknown[]>(run: (...args: Args) => void) =>
  (...args: Args): void => {
    try {
      run(...args);
    } catch (error) {
      writeLog(`What the dashboard has told is not kept: ${messageOf(error)}`);
    }
  };

/** Stores the number of records of a data source. Its `status` is not a record. */
export const updateCacheDatamodel: SourceCallback = withLoggedErrors((source, data, views) => {
  if (!data) return;
  const { reponse, status } = data as { reponse?: string; status?: string };
  const keys = Object.keys(data).length;
  const count = reponse === 'loading' ? 0 : status === 'Success' ? keys - 1 : keys;
  void userValue(`${source}_COUNT`).keep(String(count));
  // The components update their view after a task, even an empty one.
  views?.run(() => {});
});

const customerCodes = '_StrgCode';
const callDataKey = /_(StrgCode|ActivityType|OthParticipant|LocalityDetails|LocalityCode|OrderOfVisit)$/;

/** Stores the customers of each day's calls. A day without calls clears the data stored for the reports of calls. */
export const updateCacheDCRData: SourceCallback = withLoggedErrors(() => {
  const calls = storedAnswer<Today>('TodaysServlet')?.CALL_DETAILS;
  if (calls?.length === 0)
    for (const key of pageKeys().filter((name) => callDataKey.test(name))) void deviceValue(key).remove();
  for (const call of calls ?? []) {
    const codes = deviceValue(call.EVENT_DATE + customerCodes);
    const all = new Set([...codes.list, ...customersOf([call]).map(({ CUST_CODE }) => CUST_CODE)]);
    void codes.keep([...all].join(','));
  }
});
