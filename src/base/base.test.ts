/*
 * Checks the shared helpers for texts, figures, dates, XML and expressions, mostly as tables of
 * input and expected result. The expression tests cover three uses of the same kind of text:
 * filtering rows, computing a value and setting columns. They also fix what such a text must not
 * reach. Two tests alter the surroundings, one the clock and one `navigator.locks`, and each
 * restores them for the tests that follow.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  compileAssignment,
  compileValue,
  DynamicHashMap,
  cdata,
  checkNull,
  filterRows,
  formatDate,
  getTimeSince,
  getValueByTagName,
  markWorkOpen,
  parseDataModelJsonToOptionMap,
  parseMapToXML,
  parseXml,
  readMeasured,
  markWorkClosed,
  wordsOf,
  writeFigure,
} from './index.ts';

test.each([
  ['null', null, ''],
  ['the text null in capitals', 'NULL', ''],
  ['the text undefined', 'undefined', ''],
  ['another spelling of undefined stays', ' UNDEFINED ', 'UNDEFINED'],
])('null-safe text: %s', (_, text, expected) => expect(checkNull(text)).toBe(expected));

// With both signs present, the last one is the decimal sign: "1.234.567,5" is 1234567.5. A lone
// comma before three digits could mean 12.35 or 12350, so "12,350 kg" gives null instead of a
// guess.
test.each([
  ['+ 1,250.500 kg', 1250.5],
  ['ST,GS,-0012.40kg', -12.4],
  ['1.234.567,5', 1234567.5],
  ['2,5 kg', 2.5],
  ['12,350 kg', null],
  ['ERR', null],
])('a machine that sends "%s" has measured %s', (text, figure) => expect(readMeasured(text)).toBe(figure));

// The map leads from the trimmed caption to the code, both as text. "071" keeps its zero, which a
// conversion to a number would lose.
test('options may have numbers as codes', () => {
  const options = parseDataModelJsonToOptionMap('[{"id":7,"value":"Seven "},{"id":"071","value":71}]');
  expect([...options]).toEqual([
    ['Seven', '7'],
    ['71', '071'],
  ]);
});

// "]]>" ends a CDATA section, so a value that contains it breaks the document unless the writer
// splits it. A null column comes back as an empty text.
test('a value with "]]>" and a tag in it comes back whole', () => {
  const value = 'a ]]> b <c> & ]]>';
  const xml = parseMapToXML('1', DynamicHashMap.of({ NOTE: value, GONE: null }));
  expect(getValueByTagName(parseXml(xml), 'NOTE')).toBe(value);
  expect(getValueByTagName(parseXml(xml), 'GONE')).toBe('');
  // XML 1.0 does not allow the character U+0001, even inside CDATA, so it has to be dropped before
  // parsing.
  expect(parseXml(`<a>${cdata('\u0001x')}</a>`).documentElement.textContent).toBe('x');
});

test('without the sanitiser, markup is only its words, and no code', () => {
  const markup = '<b>Rice</b><style>b { color: red }</style><p>5 &lt; 6</p><script>run()</script>';
  expect(wordsOf(markup).textContent!.trim().split(/\s+/)).toEqual(['Rice', '5', '<', '6']);
});

/**
 * `filterRows` takes and returns JSON text; "[]" means that the only row was filtered out.
 */
const passes = (expression: string) => filterRows('{"DETAILS":[{"SITE":"S1","QTY":"12"}]}', expression) !== '[]';

// `indexOf` answers here whether the text occurs. In plain JavaScript the 0 for 'S' would count as
// false and the -1 for 'X' as true, which would turn both results round. An inherited name such as
// `constructor` reads as absent.
test.each([
  ["value.SITE == 'S1' && value.QTY > 5", true],
  ["!(value.SITE == 'S1') || value.QTY <= 5", false],
  ['value.constructor', false],
  ["value.SITE.indexOf('S')", true],
  ["!value.SITE.indexOf('X') && value.QTY", true],
  ["value.SITE.includes('X')", false],
])('filter %s', (expression, expected) => expect(passes(expression)).toBe(expected));

test.each(['fetch("/x")', 'value.SITE = 1', 'new Date()'])('a filter never runs %s', (expression) => {
  expect(() => passes(expression)).toThrow();
});

// Texts from a row count as numbers in arithmetic: 12 * 2 - 4 % 3 is 24 - 1, or 23. `double` can
// be called because the scope passed in contains it.
test.each([
  ['row.QTY * 2 - row.FREE % 3', 23],
  ["row.NAME + (row.QTY > 5 ? ' many' : ' few')", 'Tea many'],
  ['(Number(row.QTY) + 0.5).toFixed(1)', '12.5'],
  ['row.NONE || row.NAME.toUpperCase()', 'TEA'],
  ['Math.max(row.FREE, row.QTY)', 12],
  ['double(row.FREE)', 8],
  ['row.NAME.constructor', undefined],
])('%s is %s', (expression, expected) => {
  const double = (value: number) => value * 2;
  expect(compileValue(expression)({ double, row: { QTY: '12', FREE: 4, NAME: 'Tea' } })).toBe(expected);
});

// The statements run in order: 2 * 3 makes QTY 6, and the second statement already sees that 6 and
// picks "red".
test('an assignment sets columns of a row, and nothing else', () => {
  const row: Record<string, unknown> = { QTY: 2 };
  compileAssignment("row.QTY *= 3; row['COLOUR'] = row.QTY == 6 ? 'red' : ''")({ row });
  expect(row).toEqual({ QTY: 6, COLOUR: 'red' });
  // Compiling and running both happen inside the checked function, so a refusal at either stage
  // passes. The text is given as a message to show which entry failed.
  for (const text of ['row = 1', 'row.QTY', 'row.__proto__ = row', 'row.QTY.constructor.x = 1', 'fetch("/x")'])
    expect(() => compileAssignment(text)({ row }), text).toThrow();
});

// Now is noon on 5 January. 30 hours earlier is 06:00 on the 4th, 40 hours earlier is 20:00 on the
// 3rd, and 11 hours earlier is 01:00 today. The future case goes 18 hours ahead to reach tomorrow,
// because a later hour of today would still show its time.
test('age of a row', () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 12), toFake: ['Date'] });
  const ago = (hours: number) => new Date(Date.now() - hours * 3_600_000);
  const written = (date: Date) => formatDate(date, 'dd-MMM-yyyy HH:mm:ss');
  expect(getTimeSince(written(ago(30)))).toMatch(/^Yesterday \d\d:\d\d [AP]M$/);
  expect(getTimeSince(written(ago(40)))).toBe('03-Jan-2026');
  expect(getTimeSince(written(ago(11)))).toBe('01:00 AM');
  expect(getTimeSince(written(ago(-18)))).toBe('');
  expect(getTimeSince(null)).toBe('');
  vi.useRealTimers();
});

test.each(['locks', 'no locks'])(
  'open work is seen by the other pages of the app: browser with %s',
  async (browser) => {
    if (browser === 'no locks') {
      // The property on the object itself hides the browser's own from the prototype, and deleting
      // it brings that one back, also when the test fails.
      Object.defineProperty(navigator, 'locks', { value: undefined, configurable: true });
      onTestFinished(() => void delete (navigator as { locks?: unknown }).locks);
    }
    // A second copy of the module stands for another page.
    const address = './open-work.ts?other';
    const other = (await import(/* @vite-ignore */ address)) as typeof import('./open-work.ts');
    // On a busy machine an answer may come too late.
    const expectHeld = (isHeld: boolean) =>
      vi.waitFor(async () => expect(await other.isOpenElsewhere('order')).toBe(isHeld));
    markWorkOpen('order');
    await expectHeld(true);
    expect(await other.isOpenElsewhere('visit')).toBe(false);
    markWorkClosed('order');
    await expectHeld(false);
  },
);

// 1.005 is stored slightly below its written value, so rounding the raw binary number would give
// 1.00. Halves move away from zero on both sides. Groups follow the Indian way, three digits and
// then pairs.
test.each([
  ['a half goes up', 1234.565, 2, '1,234.57'],
  ['a negative one goes down', -1000.125, 2, '-1,000.13'],
  ['a tiny one, too', -0.005, 2, '-0.01'],
  ['a half that has no exact binary form', 1.005, 2, '1.01'],
  ['a sum that is off by a tiny fraction', 0.1 + 0.2 + 0.705, 2, '1.01'],
  ['no minus stands before a zero', -0.001, 2, '0.00'],
  ['large figures', 123456789012, 0, '1,23,45,67,89,012'],
])('a figure is rounded: %s', (_, value, digits, expected) => expect(writeFigure(value, digits)).toBe(expected));
