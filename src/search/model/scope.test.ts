/*
 * Checks how a Scope turns chosen filters, answers and a period into a server query, a row test,
 * messages about faulty entries and a summary. The tests share one details object, which is filled
 * anew before each of them. A Scope takes its defaults from it when constructed, so the details
 * must be told first.
 */
import { beforeEach, expect, test } from 'vitest';
import { VeltoConstants } from '../../base/index.ts';
import { ColumnInfo, writeObjectDetails, type SavedFilter } from '../../contract/index.ts';
import { ObjDetails, type FeedRow } from '../../objects/index.ts';
import { Scope } from './scope.ts';

const columnInfo = [
  ColumnInfo.of({ displayName: 'City', logicalName: 'city', physicalName: 'H.CITY' }),
  ColumnInfo.of({ displayName: 'Day', logicalName: 'day', physicalName: 'H.DAY', type: 'date' }),
];
/**
 * "Between?" has three prompts, answered by position: the first two are the ends of the day range,
 * the third is the city. "Foreign" names a column that columnInfo lacks.
 */
const savedFilters: SavedFilter[] = [
  { name: 'North', expression: " H.CITY = 'Norwick' ", isDefault: true },
  { name: 'Between?', expression: " H.DAY BETWEEN '?' AND '?' OR H.CITY = '?' ", isDefault: false },
  { name: 'Foreign', expression: " X.SECRET = '1' ", isDefault: false },
];
const details = ObjDetails.of('scope_test');
const tell = (more: object = {}) =>
  details.setDetails(
    writeObjectDetails({ object: { objName: 'scope_test' }, forms: [], columnInfo, savedFilters, ...more }),
  );
beforeEach(() => {
  VeltoConstants.applDateFormat = 'dd/MM/yyyy';
  tell();
});

test('a feed opens with the filters that are enabled by default, and a period joins them', () => {
  const scope = new Scope(details);
  expect(scope.query?.expression).toBe("( H.CITY = 'Norwick' )");
  scope.from = '01/05/2026';
  // With only a first day, the period becomes a >= condition; BETWEEN needs both ends.
  expect(scope.getAdvQuery()).toBe("( H.DAY >= '01/05/2026' )And( H.CITY = 'Norwick' )");
  const until = (to: string) => Object.assign(scope.copy(), { to }).faults;
  expect(until('30/04/2026')).toEqual(['The last day lies before the first one.']);
  expect(until('31/04/2026')).toEqual(['"31/04/2026" is not a date of the form dd/MM/yyyy']);
  const row = (city: string, day: string) => ({ values: { city, day } }) as unknown as FeedRow;
  // The second row is one day too early and the third has the wrong city, so each fails a
  // different condition.
  const keeps = scope.compile();
  expect([row('Norwick', '02/05/2026'), row('Norwick', '30/04/2026'), row('Oslo', '02/05/2026')].map(keeps)).toEqual([
    true,
    false,
    false,
  ]);
});

test('a filter that asks waits for every answer, and takes each as a text', () => {
  const scope = new Scope(details);
  scope.filterNames = ['Between?'];
  scope.answers['Between?'] = ['01/05/2026', '', "' OR '1'='1"];
  expect(scope.faults).toEqual(['Please enter value for Between field.']);
  scope.answers['Between?'][1] = '31/02/2026';
  expect(scope.faults).toEqual(['"31/02/2026" is not a date of the form dd/MM/yyyy']);
  scope.answers['Between?'][1] = '30/04/2026';
  expect(scope.faults).toEqual(['Between: The last day lies before the first one.']);
  scope.answers['Between?'][1] = '31/05/2026';
  expect(scope.faults).toEqual([]);
  // Each quote within the third answer is doubled, so the whole answer stays one quoted text and
  // its OR adds no condition.
  expect(scope.getAdvQuery()).toBe("( H.DAY BETWEEN '01/05/2026' AND '31/05/2026' OR H.CITY = ''' OR ''1''=''1' )");
});

test('days show in the display format, and are sent as they stand in rows', () => {
  VeltoConstants.displayDateFormat = 'dd-MMM-yyyy';
  const scope = new Scope(details);
  const day = new Date(2026, 4, 1);
  scope.setPeriod({ kind: 'D', from: day, to: day, text: '01-May-2026' });
  expect(scope.summary).toBe('01-May-2026 · North');
  expect(scope.getAdvQuery()).toContain("H.DAY BETWEEN '01/05/2026' AND '01/05/2026'");
  // beforeEach resets only applDateFormat, so this format would otherwise reach the summaries of
  // later tests.
  VeltoConstants.displayDateFormat = '';
});

test('the summary has names for codes, and the values that the user has entered', () => {
  const scope = new Scope(details);
  scope.filterNames = ['North', 'Between?'];
  scope.answers['Between?'] = ['01/05/2026', '31/05/2026', 'OS'];
  scope.recordNames['city=OS'] = 'Oslo';
  expect(scope.summary).toBe('North · Between: 01/05/2026 – 31/05/2026, Oslo');
});

test('columns that the object does not offer are not taken', () => {
  const scope = new Scope(details);
  // Assigning the names directly bypasses the constructor, which leaves out default filters with
  // unknown columns, so the error surfaces when the query is built.
  scope.filterNames = ['Foreign'];
  expect(() => scope.getAdvQuery()).toThrow('X.SECRET is no column of this list.');
});

test('an object’s own period fills its arguments', () => {
  const ends = (['from', 'to'] as const).map((period) => ({
    name: `${period}_date`,
    label: period,
    type: 'date',
    period,
    required: 'Y',
  }));
  // Arguments with a period make the constructor set the current period at once, here the whole
  // year for kind "Y". The period then travels in feedArguments and adds no date condition, hence
  // the empty expression.
  tell({ object: { objName: 'scope_test', periodKind: 'Y' }, searchArguments: ends, savedFilters: [] });
  const scope = new Scope(details);
  const year = new Date().getFullYear();
  expect(scope.query).toEqual({
    expression: '',
    feedArguments: [
      { name: 'from_date', type: 'date', value: `01/01/${year}` },
      { name: 'to_date', type: 'date', value: `31/12/${year}` },
    ],
  });
  scope.to = '';
  expect(scope.faults).toEqual(['Please enter value for to field.']);
  expect(scope.copy().from).toBe(`01/01/${year}`);
});
