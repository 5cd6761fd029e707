/*
 * Answers with the rows of an object's list. The search is compiled first, so that a faulty one is
 * refused before any record is read. Records then pass the visibility rule, the compiled search
 * and the free text, and are reversed before the page is cut, so that the last one stored comes
 * first.
 */
import { errorAnswer, readFeedArguments, writeFeedRows, type RowValues } from '../../src/contract/index.ts';
import { messageOf } from '../../src/base/index.ts';
import { headOf, matches, recordsOf } from '../company/index.ts';
import { compileSearch } from '../company/search.ts';
import type { Conversation } from '../suite.ts';
import { ofObject } from './objects.ts';

export const conversations: Conversation[] = [
  {
    path: 'WEBQXTRIARequestHandlerServlet',
    action: 'XML_DATA_HDR_LIST',
    answer: ofObject((object, { suite, session, get }) => {
      let isWanted: (head: RowValues) => boolean;
      try {
        isWanted = compileSearch(object, get('ADV_QRY'), readFeedArguments(get));
      } catch (error) {
        return errorAnswer({ id: 'QUERY', message: 'This search is not understood.', description: messageOf(error) });
      }
      const search = get('SEARCH_PARAM').trim();
      const { columns } = object.forms[0]!;
      /** The row as the user reads it. */
      const shown = (head: RowValues) =>
        Object.fromEntries(columns.map(({ name, options }) => [name, options?.[head[name] ?? ''] ?? head[name] ?? '']));
      // Only an explicit false hides a record. Objects without `isVisibleTo` give undefined here
      // and show all their records.
      const heads = recordsOf(suite.company, object.name)
        .filter((record) => object.isVisibleTo?.(headOf(record), session.user) !== false)
        .filter((record) => isWanted(headOf(record)))
        .filter((record) => !search || matches(shown(headOf(record)), search))
        .map((record) => record[0]!)
        .reverse();
      // Row numbers count from 1 and include the last: 11 to 20 becomes slice(10, 20), with
      // `domId` from 11.
      const first = Number(get('CURR_ROW_NUM') || 1);
      const last = Number(get('UPTO_ROW_NUM') || heads.length);
      return writeFeedRows(heads.slice(first - 1, last).map((head, index) => ({ ...head, domId: first + index })));
    }),
  },
];
