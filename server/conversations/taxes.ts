/*
 * Answers two small questions of the transaction editor from fixed values: what a tax environment
 * is called, and how a user preference is set.
 */
import { taxDetailsPreference, writePreference } from '../../src/contract/index.ts';
import type { Conversation } from '../suite.ts';

const path = 'VeltoEditorHandlerServlet';
const environments: Record<string, string> = { HOME: 'Sold and used in this country', FOOD: 'Food, at the lower rate' };

export const conversations: Conversation[] = [
  {
    path,
    action: 'GET_TAXENV_DESCRIPTION',
    // A code outside the table gets the text "false", not an error.
    answer: ({ get }) => environments[get('TAX_ENV')] ?? 'false',
  },
  {
    path,
    action: 'GET_USER_PREFERENCE',
    answer({ get }) {
      const name = get('PREFERENCE');
      // This preference goes out as bare text, whereas the others are wrapped by
      // `writePreference`.
      if (name === taxDetailsPreference) return 'Collapse';
      // No user has set the other preferences, such as the one for recalculated taxes.
      return { type: 'application/json', body: writePreference(name, false) };
    },
  },
];
