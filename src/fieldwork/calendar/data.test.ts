/*
 * Checks that a calendar whose definition has a style sheet gets its entries from a list of
 * records, whether the answer holds the rows, names a file with them or says that there are none.
 */
import { expect, test, vi } from 'vitest';
import { startSession } from '../../../test/session.ts';
import { readCalendarDefinition, writeCalendarDefinition } from '../../contract/index.ts';
import { CalendarData } from './data.ts';
import { CalendarState } from './state.ts';

const styleSheet = `<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
  <xsl:template match="/"><Calendar><xsl:for-each select="//Detail1">
    <entry id="{no}~leave" title="{no}" start="06/05/2024" end="06/05/2024"/>
  </xsl:for-each></Calendar></xsl:template></xsl:stylesheet>`;
const rows = '<Root><Detail1 domID="1"><no>L1</no></Detail1></Root>';

test.each([
  ['rows', rows, ['L1']],
  ['the path of a file with the rows', 'Success,tarvex/lists/7.xml', ['L1']],
  ['"false", as there are no rows', 'false', []],
  ['nothing', '', []],
])('a calendar of plain records is read from %s', async (_, answer, titles) => {
  const suite = startSession('MAYA');
  // Answers in place of the server: a request for the file gets the rows, others get the answer of
  // the case. The second case thus takes two requests.
  vi.spyOn(suite, 'answer').mockImplementation(async ({ url }) => {
    return { status: 200, type: 'text/xml', body: url.includes('lists/7.xml') ? rows : answer };
  });
  const state = new CalendarState('leave_calendar');
  state.definition = readCalendarDefinition(writeCalendarDefinition({ objName: 'leave', styleSheet }));
  const data = new CalendarData(state);
  // Months count from 0, so this is 6 May 2024, the day that the style sheet writes into its
  // entries.
  const day = new Date(2024, 4, 6);
  expect(await data.refreshCalendar(day)).toBe(true);
  expect(data.monthOf(day)!.entries.map(({ title }) => title)).toEqual(titles);
});
