/*
 * Answers the requests around searching: recent searches, saved filters, quick filters and tags.
 * The handlers change in place the lists and maps that the functions of `company/search.ts` hand
 * out and store nothing back, so they depend on getting the stored objects and not copies.
 * Requests about a feed's settings run through `changeSettings`, which loads the settings, lets
 * the handler change them and answers them whole.
 */
import {
  errorAnswer,
  readExpression,
  readRemovalList,
  filterSuccess,
  writeFeedSettings,
  writeRecordTags,
  writeTopSearches,
  type FeedSettings,
  type QuickFilter,
  type RecordTags,
} from '../../src/contract/index.ts';
import { compileSearch, savedFiltersOf, settingsOf, tagsOf, topSearchesOf } from '../company/search.ts';
import type { Call, Conversation, SessionCall } from '../suite.ts';
import { ofObject } from './objects.ts';

const path = 'WEBQXTRIARequestHandlerServlet';
const topSearchCount = 10;

/** Changes the user's settings of a feed, and answers the new settings, or the refusal that `make` returns. */
const changeSettings = (make: (settings: FeedSettings, get: Call['get']) => string | void) =>
  ofObject((object, { suite, session, get }) => {
    const settings = settingsOf(suite.company, session.user, object);
    // A handler that returns nothing has accepted the change; a text such as "Exist" goes out in
    // place of the settings. Nothing is rolled back, so a handler must refuse before its first
    // change.
    return make(settings, get) ?? writeFeedSettings(settings);
  });

/**
 * Flattens series, record keys and tags into one entry per record. An empty `onlySeries` counts
 * like a missing one and selects all series.
 */
function recordTags({ suite, session }: SessionCall, onlySeries?: string): RecordTags[] {
  const all = [...tagsOf(suite.company, session.user)].filter(([series]) => !onlySeries || series === onlySeries);
  return all.flatMap(([series, records]) => [...records].map(([key, tags]) => ({ series, key, tags })));
}

export const conversations: Conversation[] = [
  {
    path,
    action: 'SEARCH_TOP',
    answer: ({ suite, session, get }) =>
      writeTopSearches(topSearchesOf(suite.company, session.user, get('OBJ_NAME')).slice(0, topSearchCount)),
  },
  {
    path,
    action: 'SEARCH_HISTORY',
    answer({ suite, session, get }) {
      const searches = topSearchesOf(suite.company, session.user, get('OBJ_NAME'));
      const text = get('SEARCH_STRING');
      // A repeated search moves to the front instead of appearing twice: searching for c in [a, b,
      // c] gives [c, a, b].
      if (searches.includes(text)) searches.splice(searches.indexOf(text), 1);
      searches.unshift(text);
      return 'Success';
    },
  },
  {
    path,
    action: 'SAVE_FILTER',
    answer: ofObject((object, { suite, session, get }) => {
      const [name, expression] = [get('FILTER_NAME').trim(), get('FILTER_STR')];
      try {
        // The results of both calls are dropped. They run so that an expression they cannot handle
        // throws here, before the filter is stored.
        readExpression(expression);
        compileSearch(object, `(${expression})`, []);
      } catch (error) {
        return errorAnswer({ id: 'FILTER', message: 'This filter is not understood.', description: String(error) });
      }
      const saved = savedFiltersOf(suite.company, session.user, object);
      const index = saved.findIndex((filter) => filter.name === name);
      // A known name is replaced at its position. For a new one `index` is -1, and the splice at
      // `saved.length` finds nothing to remove and appends.
      saved.splice(index < 0 ? saved.length : index, 1, { name, expression, isDefault: get('DEFAULT_OPT') === 'Y' });
      return filterSuccess;
    }),
  },
  {
    path,
    action: 'DELETE_FILTER',
    answer: ofObject((object, { suite, session, get }) => {
      const saved = savedFiltersOf(suite.company, session.user, object);
      const removedNames = readRemovalList(get('FILTER_STR'));
      // Refills the same array, because assigning a new one would not change the stored list. The
      // filter has run before splice empties the array.
      saved.splice(0, saved.length, ...saved.filter(({ name }) => !removedNames.includes(name)));
      return filterSuccess;
    }),
  },

  // Answers the settings as they are.
  { path, action: 'GET_TAG_DTL', answer: changeSettings(() => {}) },
  {
    path,
    action: 'ADD_QUICK_FLTR_DTL',
    answer: changeSettings(({ filters }, get) => {
      // EXPR_VALUE has two meanings: the whole expression for type "E", otherwise the column to
      // choose from.
      const isExpression = get('FILTER_TYPE') === 'E';
      const filter: QuickFilter = {
        name: get('FILTER_NAME'),
        type: isExpression ? 'E' : 'C',
        column: isExpression ? '' : get('EXPR_VALUE'),
        choice: get('FILTER_GUI') === 'one' ? 'one' : 'many',
        formNo: Number(get('FORM_NO')),
        isDefault: get('DEFAULT_OPT') === 'Y',
        values: isExpression ? [get('EXPR_VALUE')] : [],
      };
      // Names and columns must differ only among the filters with the same form number.
      const others = filters.filter(({ formNo }) => formNo === filter.formNo);
      if (others.some(({ name }) => name.toLowerCase() === filter.name.toLowerCase())) return 'Exist';
      // Expression filters have an empty column. Without the first test, the second one on a form
      // would be refused as a duplicate.
      if (filter.column && others.some(({ column }) => column === filter.column)) return 'columnExist';
      filters.push(filter);
    }),
  },
  {
    path,
    action: 'REMOVE_QUICK_FLTR_DTL',
    answer: changeSettings(({ filters }, get) => {
      // The client removes several filters in one request, with ":" in front of each name.
      const removedNames = get('FILTER_NAME').split(':');
      // ":A:B" splits into "", "A" and "B"; the empty part matches no filter that has a name.
      filters.splice(0, filters.length, ...filters.filter(({ name }) => !removedNames.includes(name)));
    }),
  },
  {
    path,
    action: 'UPD_QUICK_FLTR_OPT_DTL',
    answer: changeSettings(({ filters }, get) => {
      const filter = filters.find(({ name }) => name === get('FILTER_NAME'));
      // "a~~b" becomes [a, b]. An empty text becomes an empty list, which clears the values.
      if (filter) filter.values = get('FILTER_VALS').split('~~').filter(Boolean);
    }),
  },
  {
    path,
    action: 'UPDATE_USER_TAG_SETTING',
    answer: changeSettings(({ tags }, get) => {
      for (const part of get('TAG_DTL').split(',')) {
        // "1:Urgent,2:Later" describes two tags. A part without a colon empties the description,
        // and an unknown id is passed over.
        const [id, description = ''] = part.split(':');
        const tag = tags.find((one) => one.id === id);
        if (tag) tag.description = description;
      }
    }),
  },
  { path, action: 'GET_REF_SER_TAG_DTL', answer: (call) => writeRecordTags(recordTags(call, call.get('REF_SER'))) },
  { path, action: 'GET_ALL_TAG_DTL', answer: (call) => writeRecordTags(recordTags(call)) },
  {
    path,
    action: 'UPDATE_REF_TAG',
    answer({ suite, session, get }) {
      // "3-true" sets tag 3 on the records; with any other flag the tag is taken off.
      const [id = '', isSet] = get('TAG').split('-');
      const all = tagsOf(suite.company, session.user);
      const records = all.get(get('REF_SER')) ?? new Map<string, string[]>();
      all.set(get('REF_SER'), records);
      for (const key of JSON.parse(get('REF_IDS')) as string[]) {
        // Taking the id out first keeps a tag that is set twice from being listed twice.
        const others = (records.get(key) ?? []).filter((one) => one !== id);
        records.set(key, isSet === 'true' ? [...others, id].toSorted() : others);
      }
      return 'success';
    },
  },
];
