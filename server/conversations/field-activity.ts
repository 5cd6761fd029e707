/*
 * Serves three sources of field activity data as JSON, all in the same envelope of a result and
 * the data.
 */
import { accountActivitySource, customerCardSource, salesDaySource } from '../../src/contract/index.ts';
import { accountActivity, customerCard, salesDay } from '../company/field-activity.ts';
import { dayFromToday } from '../company/samples.ts';
import type { Conversation, Reply } from '../suite.ts';

const answer = (data: unknown, message = ''): Reply => ({
  type: 'application/json; charset=utf-8',
  body: JSON.stringify({ result: { status: 'success', message }, data }),
});

export const conversations: Conversation[] = [
  {
    path: accountActivitySource,
    // Splitting an empty text gives one empty code, which the filter removes. "A,,B" gives A and
    // B.
    answer: ({ get }) => answer({ ACTIVITY_DATA: accountActivity(get('USER_ID').split(',').filter(Boolean)) }),
  },
  { path: salesDaySource, answer: ({ get, suite }) => answer(salesDay(suite.company, get('DAY') || dayFromToday(0))) },
  {
    path: customerCardSource,
    // An unknown customer also has the status "success"; the empty list and the message tell the
    // difference.
    answer({ get, suite }) {
      const card = customerCard(suite.company, get('CUST_CODE'));
      return card ? answer(card) : answer([], 'This customer is not known.');
    },
  },
];
