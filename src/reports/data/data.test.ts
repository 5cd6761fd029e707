/*
 * Checks the data side of reports: how cells become text, sums, groups and an order, and how rows
 * become charts, cards, tables and sheets. Each test builds its own small input and compares the
 * plain result, so none depends on what another has left behind. The wording of ages, the first
 * values of filters and the reading of a report's description are covered too. Where calls build
 * on each other, as with components opened from one another, their order within the test matters.
 */
import { expect, test } from 'vitest';
import type { ReportComponent, ReportRow } from '../../contract/index.ts';
import { compareCells, formatWithSuffix, getFltrDataJson, subTitleValTotal } from './cells.ts';
import { fillCard, fillTable } from './cards.ts';
import { DrillChains } from './drill-chain.ts';
import { drawingOf } from './drawing.ts';
import { MetaDataDtl } from './metadata.ts';
import { getRefreshTimeText } from './refresh-time.ts';
import { displayValue, firstValues, missingOf } from './scope.ts';
import { sheetOf } from './sheet.ts';

// 15,999 divided by 100 and cut gives 159 tenths; from 100 tenths on the fraction goes as well,
// which leaves 15K. 2,340,000 gives 23 tenths and keeps its fraction: 2.3M.
test.each([
  [24.5, '24.5'],
  [-0.4, '-0.4'],
  [999, '999'],
  [1000, '1K'],
  [1500, '1.5K'],
  [-1500, '-1.5K'],
  [15_999, '15K'],
  [150_000, '150K'],
  [2_340_000, '2.3M'],
])('%d in few letters is %s', (value, expected) => expect(formatWithSuffix(value)).toBe(expected));

test('sums lose no fractions, and cells without a number count for nothing', () => {
  const rows: ReportRow[] = [{ a: '2.5' }, { a: 3.4 }, { a: '' }, { b: 'x' }, { a: '1,000' }];
  // 2.5 + 3.4 + 1000, compared loosely because binary fractions may not add up exactly.
  expect(subTitleValTotal(rows, ['a', 'b'])).toBeCloseTo(1005.9);
});

// By letters alone, the first and the third to fourth pairs would come out the other way round:
// "09" stands before "10", and "1" before "9".
test.each([
  ['days by the calendar', '09/01/20', '10/12/19'],
  ['days with long years', '01/02/2027', '31/12/2026'],
  ['numbers by size', '10', '9'],
  ['numbers with commas', '1,000', '999'],
  ['a number and a text by their letters', 'A', '9'],
])('cells are sorted: %s', (_, later, earlier) => {
  // Both directions are checked, since sorting needs a comparison that changes its sign when the
  // cells change places.
  expect(compareCells(later, earlier)).toBeGreaterThan(0);
  expect(compareCells(earlier, later)).toBeLessThan(0);
});

test('the first group shows until another one is chosen', () => {
  const rows = [
    { g: 'A', n: 1 },
    { g: 'B', n: 2 },
    { g: 'A', n: 3 },
  ];
  expect(getFltrDataJson(rows, 'g')).toEqual(['A', [rows[0], rows[2]]]);
  expect(getFltrDataJson(rows, 'g', 'B')).toEqual(['B', [rows[1]]]);
});

test('a pie is one of the values that it was given; where all are nothing it is a ring that says so', () => {
  const pie: ReportComponent = { id: 'p', title: '', kind: 'pie', source: '', values: [{ column: 'v', title: 'V' }] };
  const draw = (...values: number[]) =>
    drawingOf(
      pie,
      values.map((v) => ({ v })),
      300,
    )!;
  // Fractions below one must count as slices; rounding them would make the first vanish.
  expect(draw(0.4, 0.5).series[0]!.data).toEqual([0.4, 0.5]);
  const empty = draw(0, 0);
  expect(empty.series[0]!.data).toEqual([0, 1]);
  expect(empty.format!(1)).toBe('0');
  // The negative amount gets no slice but lowers the total: 1000 - 400 = 600. Without a summary
  // name the centre text ends in a line break, hence the trim.
  const ring = drawingOf({ ...pie, innerRadius: 50 }, [{ v: 1000 }, { v: -400 }], 300)!;
  expect([ring.series[0]!.data, ring.centreText!.trim()]).toEqual([[1000, 0], '600']);
});

test('what a row says stays text in its card, whatever it says', () => {
  const place = { containerId: 'c1', parameters: '&region=R%26D' };
  const template = '<a href="#{a_tag_parentid}" data-link="pagePARAMETERLIST">{NAME}</a> NAME: {QTY}';
  // The value itself contains the name of another column. It must not turn into 5, so all
  // placeholders have to be filled in a single pass.
  const row = { NAME: '<img src=x onerror=alert(1)> QTY', QTY: 5 };
  const name = '&lt;img src=x onerror=alert(1)&gt; QTY';
  expect(fillCard(template, row, place)).toBe(`<a href="#c1" data-link="page&amp;region=R%26D">${name}</a> ${name}: 5`);
  const table = '<table><thead><th>N</th></thead><tbody class="t"><tr><td>{QTY}</td></tr></tbody></table>';
  expect(fillTable(table, [{ QTY: 1 }, { QTY: 2 }], place)).toBe(
    '<table><thead><th>N</th></thead><tbody class="t"><tr><td>1</td></tr><tr><td>2</td></tr></tbody></table>',
  );
});

test('a component closes with all that were opened from it, the last one first', () => {
  const chains = new DrillChains();
  chains.putIdListInMap('a');
  chains.putIdListInMap('b', 'a');
  chains.putIdListInMap('c', 'b');
  // A component whose opener is not known gets no chain, so closing it yields nothing.
  chains.putIdListInMap('lost', 'unknown');
  expect(chains.closeDrillDown('lost')).toEqual([]);
  expect(chains.closeDrillDown('b')).toEqual(['c', 'b']);
  // Closing "b" must also free its opener, because the tile area asks this before it opens another
  // component there.
  expect(chains.openedFrom('a')).toBeUndefined();
});

const hour = 3_600_000;
test.each([
  ['the time of today', new Date(2027, 0, 5, 9).getTime(), 'Today, 09:00 AM'],
  ['the time, at noon too', new Date(2027, 0, 5, 12, 5).getTime(), 'Today, 12:05 PM'],
  ['yesterday, though it is not a day ago', new Date(2027, 0, 4, 20).getTime(), 'Yesterday'],
  ['the day', new Date(2027, 0, 3, 20).getTime(), '03/01/27'],
])('the age of figures is told as %s', (_, time, expected) => {
  // Now is 10:00 on 5 January 2027. Yesterday's 20:00 is only 14 hours back, so the calendar day
  // decides, not the hours passed.
  expect(getRefreshTimeText(time, new Date(2027, 0, 5, 8).getTime() + 2 * hour)).toBe(expected);
});

test('filters begin with their own values or with those of the report before, and some must be set', () => {
  const filter = (name: string, rest = {}) => ({
    name,
    linkName: `P_${name}`,
    description: name,
    column: name,
    type: '1' as const,
    ...rest,
  });
  const scope = [filter('region', { value: 'North' }), filter('cust', { required: true })];
  expect(firstValues(scope)).toEqual({ region: 'North', cust: '' });
  expect(missingOf(scope, firstValues(scope))).toEqual([scope[1]]);
  // Values from the report before are found by link name, "P_cust", but returned under the
  // filter's own name.
  expect(firstValues(scope, { P_cust: 'C1,C2' })).toEqual({ region: 'North', cust: 'C1,C2' });
  expect(displayValue(filter('period'), '201903')).toBe('2019 - Mar');
  expect(displayValue(filter('number'), '201903')).toBe('201903');
});

test('a spreadsheet can count with numbers that came as texts, and codes stay as they are', () => {
  const values = [
    { column: 'code', title: 'Code' },
    { column: 'sum', title: 'Sum' },
  ];
  // Commas alone do not make a number: "1,25,000" is grouped and becomes 125000, while "4,7,9"
  // stays a text. "0012" would lose its zeros as a number.
  const rows = [
    { SHOP_NO: '12', code: '0012', sum: '1,250.50' },
    { SHOP_NO: '13', code: '4,7,9', sum: '1,25,000' },
  ];
  const table: ReportComponent = { id: 'x', title: 'X', kind: 'table', source: 'x', labels: ['SHOP_NO'], values };
  for (const component of [table, { ...table, kind: 'grid' as const, summary: ['sum'] }]) {
    const sheet = sheetOf(component, rows);
    expect([sheet.columns, ...sheet.rows]).toEqual([
      ['Shop No', 'Code', 'Sum'],
      ['12', '0012', 1250.5],
      ['13', '4,7,9', 125000],
    ]);
  }
});

test('a report without filters may come without their list', () => {
  // JSON leaves out a key whose value is undefined, so this covers both a null list and an absent
  // one.
  for (const scope of [null, undefined]) {
    const report = JSON.stringify({ metaData: '<Root/>', sources: [], components: [], scope });
    expect(new MetaDataDtl(report).parts.scope).toEqual([]);
  }
});
