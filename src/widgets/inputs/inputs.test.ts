/*
 * Drives the input widgets in a browser page and checks both what the user sees and what the value
 * store holds. Each test gets a new `FieldValues` as `host`; a field built from `settings()`
 * writes to it, `show` puts the field into the document, and the test then types, taps or sends
 * events and compares the two sides. The display date format, the caller interface and the hosted
 * mode are global, so they are put back after each test, or one case would change the result of
 * the next.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { cleanNumber, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import {
  AnswerOptionsInput,
  cutNumber,
  EntryPopup,
  expandCollapsGrpBox,
  FieldValues,
  InputListWidget,
  ListField,
  NumberField,
  NumberIncrementerBox,
  RatingField,
  VeltoCheckBox,
  VeltoCustomWidgetPanel,
  VeltoDateBox,
  VeltoDateRangePicker,
  VeltoGroupBox,
  VeltoTextBox,
  VeltoTimeBox,
  yesNoRow,
  type InputField,
} from './index.ts';

/**
 * The id has three parts. The item change is expected as `('qty', '3')`, so the last part is the
 * name and the middle one the row.
 */
const fieldId = 'Detail1.3.qty';
const state = VeltoGlobal.getInstance();
/**
 * A copy and not a reference: the tests write into `VeltoConstants` itself, and `Object.assign`
 * later copies these values back over it.
 */
const before = { ...VeltoConstants };
let host: FieldValues;

beforeEach(() => {
  host = new FieldValues();
  // The spy still runs the real method and only counts its calls. As the host is new for each
  // test, the count starts at zero.
  vi.spyOn(host, 'itemChange');
});
afterEach(() => {
  // Also removes popups that a test left open. Later tests take the first `dialog` of the document
  // and would find the old one.
  document.body.replaceChildren();
  Object.assign(VeltoConstants, before);
  state.callerInterface = 'MOBILE';
  state.setHostedMode(false);
});

/**
 * Returns the field with its own type, so that a test can build, attach and destructure it in one
 * line. Focus and the look-up of elements by id work only once the element is in the document.
 */
function show<F extends InputField>(field: F): F {
  document.body.append(field.element);
  return field;
}
/**
 * A function, because `host` is replaced before each test. A constant object would be built while
 * `host` is still undefined.
 */
const settings = () => ({ fieldId, host, label: 'Quantity' });

describe('every field', () => {
  test('keeps what is typed at once, and runs the item change when the user has left another value', async () => {
    const { control } = show(new VeltoTextBox(settings()));
    await userEvent.type(control, 'a');
    expect(host.get(fieldId)).toBe('a');
    expect(host.itemChange).not.toHaveBeenCalled();
    await userEvent.tab();
    expect(host.itemChange).toHaveBeenCalledExactlyOnceWith('qty', '3');
    // The letter is typed and deleted again, so the field is left with "a", the value of the last
    // item change. The count therefore stays at one, although input events have occurred.
    await userEvent.type(control, 'b{Backspace}');
    await userEvent.tab();
    expect(host.itemChange).toHaveBeenCalledOnce();
  });

  test('says what is wrong where it is read out, until the user changes the field', async () => {
    const field = show(new VeltoTextBox(settings()));
    field.shownFault = 'This is too much';
    // `aria-describedby` may hold several ids, separated by blanks. The ids are resolved on each
    // call, so the check covers the text that a screen reader would find at that moment.
    const descriptions = () =>
      (field.control.getAttribute('aria-describedby') ?? '')
        .split(' ')
        .map((id) => document.getElementById(id)?.textContent);
    expect(field.control.ariaInvalid).toBe('true');
    expect(descriptions()).toEqual(['This is too much']);
    await userEvent.type(field.control, '1');
    expect(field.control.ariaInvalid).toBe('false');
    expect(field.shownFault).toBe('');
  });

  test('keeps texts of several values apart, each once', async () => {
    // The stored blank after the comma is gone once the tokens are written again. The typed "b"
    // becomes "B", which is there already, so only "C" is added.
    host.set(fieldId, 'A, B');
    const field = show(new VeltoTextBox({ ...settings(), separator: ',', textCase: 'upper' }));
    await userEvent.type(field.control, 'b,c{Enter}');
    expect(host.get(fieldId)).toBe('A,B,C');
    await userEvent.click(field.element.querySelector('[aria-label="Remove A"]')!);
    expect(host.get(fieldId)).toBe('B,C');
    // A paste event made by a script inserts no text by itself, so the new tokens can come only
    // from the field's own handler. Of the three lines, "b" is a duplicate, and the line break at
    // the end must not add an empty token.
    const clipboardData = new DataTransfer();
    clipboardData.setData('text', 'd4\r\nb\r\ne5\r\n');
    field.control.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
    expect(host.get(fieldId)).toBe('B,C,D4,E5');
  });
});

describe('numbers', () => {
  // Surplus decimals are cut and not rounded: 1,234.567 gives 1234.56. A single comma before three
  // digits separates groups, as in 1,234, but after a lone zero it is a decimal point, so 0,125
  // gives 0.12. If both signs occur, the last one is the decimal point. The typographic minus and
  // digits of other scripts become plain ASCII.
  test.each([
    ['1,234.567 kg', 2, '1234.56'],
    ['-12.5', 0, '-12'],
    ['1.2.3', 2, '1.23'],
    ['abc', 2, ''],
    ['12,50', 2, '12.50'],
    ['1.234,56 €', 2, '1234.56'],
    ['1.234.567', 2, '1234567'],
    ['1,23,456', 2, '123456'],
    ['1,234', 2, '1234'],
    ['0,125', 2, '0.12'],
    ['−207,00', 2, '-207.00'],
    ['١٢٫٥', 2, '12.5'],
    ['१२३', 0, '123'],
  ])('%s with %i decimals is %s', (text, precision, expected) => expect(cleanNumber(text, precision)).toBe(expected));

  // The same text "12." loses its point for MOBILE and keeps it for BROWSER, although it fits into
  // three characters in both cases.
  test.each([
    ['12.', 3, 'MOBILE', '12'],
    ['1.5', 3, 'MOBILE', '1.5'],
    ['12.', 3, 'BROWSER', '12.'],
    ['12345', 3, 'BROWSER', '123'],
  ])('%s cut to %i in %s is %s', (text, maxLength, callerInterface, expected) => {
    state.callerInterface = callerInterface;
    expect(cutNumber(text, maxLength)).toBe(expected);
  });

  // The third column is the text while the user is still typing, the fourth the stored number. In
  // the first row the "x" is dropped at once, but the leading zeros and the comma stay on display
  // until the field is left.
  test.each([
    ['007x,5', 2, '007,5', '7.5'],
    ['1,234.50', 2, '1,234.50', '1234.50'],
    ['1.234,5', 2, '1.234,5', '1234.5'],
    ['1,000', 0, '1,000', '1000'],
    ['-12', 0, '-12', '-12'],
    ['12345', 0, '1234', '1234'],
  ])(
    'typed as %s with %i decimals are read when the user leaves the field',
    async (typed, precision, text, expected) => {
      // Only the rows without decimals get the limit of 4. "1,000" has five characters and still
      // passes, so the comma does not count, while "12345" loses its last digit.
      const { control } = show(new NumberField({ ...settings(), precision, maxLength: precision ? undefined : 4 }));
      control.focus();
      await userEvent.keyboard(typed);
      // The store already holds the clean number while the box still shows the typed form.
      // Rewriting the box at this point would disturb the user's typing.
      expect([control.value, host.get(fieldId)]).toEqual([text, expected]);
      await userEvent.tab();
      expect([control.value, host.get(fieldId)]).toEqual([expected, expected]);
    },
  );

  test.each([
    ['1e3', 2, 'Numeric Value'],
    ['12-13', 2, 'Numeric Value'],
    ['12,50', 0, 'whole number'],
    ['123456', 0, 'at most 4'],
  ])('pasted as %s into a field with %i decimals are refused', (text, precision, error) => {
    // Unlike typed letters, which are dropped one by one, a text that is entered as a whole is
    // refused as a whole. It stays in the box, so that the user can correct it, and the store
    // stays empty.
    const field = show(new NumberField({ ...settings(), precision, maxLength: 4 }));
    field.enter(text);
    expect([field.shownFault, field.control.value, host.get(fieldId)]).toEqual([
      expect.stringContaining(error),
      text,
      '',
    ]);
    expect(host.itemChange).not.toHaveBeenCalled();
  });
});

test('a number that the user leaves alone stays as it came', () => {
  host.set(fieldId, '1,234.50');
  const field = show(new NumberField(settings()));
  // Focusing and leaving must not normalise the value: "1,234.50" would otherwise turn into
  // "1234.50" and count as a change that the user never made.
  field.control.focus();
  field.commit();
  expect(host.get(fieldId)).toBe('1,234.50');
  field.enter('2,000 kg');
  expect(host.get(fieldId)).toBe('2000');
});

// The table holds functions and not fields, because it is evaluated before the first `beforeEach`
// has created a host.
test.each([
  ['number', () => new NumberField(settings())],
  ['counter', () => new NumberIncrementerBox(settings())],
])('a tap selects a %s, so that the first digit replaces it; the next tap places the cursor', async (_, create) => {
  host.set(fieldId, '1');
  const { control } = show<InputField>(create());
  await userEvent.click(control);
  // With the old "1" selected, the keys give "12"; without the selection, the result would contain
  // the old digit as well. The second tap meets a field that has the focus already, so "0" is
  // appended and gives "120".
  await userEvent.keyboard('12');
  expect(host.get(fieldId)).toBe('12');
  await userEvent.click(control);
  await userEvent.keyboard('{End}0');
  expect(host.get(fieldId)).toBe('120');
});

test('the commas between its groups are not taken for a decimal point when it is changed', async () => {
  host.set(fieldId, '1,234');
  const { control } = show(new NumberField({ ...settings(), precision: 2 }));
  control.focus();
  // Appending 5 to the plain text "1,234" gives "1,2345", where the comma no longer stands before
  // exactly three digits and could pass for a decimal point. The expected 12345 shows that it must
  // still count as a group separator.
  control.setSelectionRange(5, 5);
  document.execCommand('insertText', false, '5');
  expect(host.get(fieldId)).toBe('12345');
});

describe('dates and times', () => {
  // The columns are the typed, shown and stored text and the message. The day comes first and a
  // year of two digits is completed, so 5/6/26 is stored as 05/06/2026. A text that is no date,
  // such as 31/02/2026, is kept unchanged in both places together with its message.
  test.each([
    ['5/6/26', '05-Jun-2026', '05/06/2026', ''],
    ['05-jun-2026', '05-Jun-2026', '05/06/2026', ''],
    ['5.6.2026', '05-Jun-2026', '05/06/2026', ''],
    ['5 jun 26', '05-Jun-2026', '05/06/2026', ''],
    ['31/02/2026', '31/02/2026', '31/02/2026', 'Invalid date '],
    ['5/6/226', '5/6/226', '5/6/226', 'Invalid date '],
    ['', '', '', ''],
  ])('"%s" shows as "%s" and is kept as "%s"', async (typed, shown, stored, error) => {
    VeltoConstants.displayDateFormat = 'dd-MMM-yyyy';
    const field = show(new VeltoDateBox(settings()));
    await userEvent.fill(field.control, typed);
    await userEvent.tab();
    expect([field.control.value, host.getValue(fieldId), field.shownFault]).toEqual([shown, stored, error]);
    // Draws the box from the store again. The text must survive this round trip, also where it is
    // no valid date.
    field.refresh();
    expect(field.control.value).toBe(shown);
  });

  test.each([
    ['05/06/2026 14:30:00', '05-Jun-2026', ''],
    ['05/06/2026', '05-Jun-2026', ''],
    ['the fifth', 'the fifth', 'Invalid date '],
  ])('a day that came as "%s" shows as "%s", and stays as it came', async (value, shown, error) => {
    VeltoConstants.displayDateFormat = 'dd-MMM-yyyy';
    host.setValue(fieldId, value);
    const field = show(new VeltoDateBox(settings()));
    // Leaving the box without a change must not shorten the stored value: the time 14:30:00 is not
    // shown, but it stays until the user types another day.
    field.commit();
    expect([field.control.value, host.getValue(fieldId), field.fault]).toEqual([shown, value, error]);
    await userEvent.fill(field.control, '6/6/26');
    await userEvent.tab();
    expect(host.getValue(fieldId)).toBe('06/06/2026');
  });

  test('several dates join a list, each once, and can be removed there', async () => {
    VeltoConstants.displayDateFormat = 'dd-MMM-yyyy';
    const field = show(new VeltoDateBox({ ...settings(), separator: ',' }));
    // The third text is the first date in another notation. Duplicates are thus found by the date
    // and not by the typed letters, and the list keeps two entries.
    for (const typed of ['5/6/26', '7/6/26', '05-jun-2026']) {
      await userEvent.fill(field.control, typed);
      await userEvent.tab();
    }
    expect([host.getValue(fieldId), field.control.value]).toEqual(['05/06/2026,07/06/2026', '']);
    const tokens = () => [...document.querySelectorAll('.token-input-token')];
    expect(tokens().map(({ textContent }) => textContent)).toEqual([
      expect.stringContaining('05-Jun-2026'),
      expect.stringContaining('07-Jun-2026'),
    ]);
    await userEvent.click(tokens()[0]!.querySelector('button')!);
    expect(host.getValue(fieldId)).toBe('07/06/2026');
  });

  test('a time is typed without its seconds', async () => {
    const field = show(new VeltoDateBox({ ...settings(), format: 'dd/MM/yy HH:mm:ss' }));
    // The format asks for seconds, but a text without them is accepted and stored with ":00".
    await userEvent.fill(field.control, '5/6/26 14:30');
    await userEvent.tab();
    expect([host.getValue(fieldId), field.shownFault]).toEqual(['05/06/26 14:30:00', '']);
  });

  test('the second date of a range is not before the first', async () => {
    const ends = ['from', 'to'].map((name) => ({ fieldId: `Detail1.1.${name}`, host }));
    const { element, from, to } = new VeltoDateRangePicker(ends[0]!, ends[1]!);
    document.body.append(element);
    // The later end is filled first and is valid at that time. Only the change of the first date
    // makes it wrong, so the message has to appear on a field that the user is not editing.
    await userEvent.fill(to.control, '01/06/26');
    await userEvent.fill(from.control, '05/06/26');
    await userEvent.tab();
    expect(to.shownFault).toBe('Choose 05/06/26 or later');
    // The same day is allowed: the message goes away as soon as both ends are equal.
    to.enter('05/06/26');
    expect([...host.values(), to.shownFault]).toEqual(['05/06/26', '05/06/26', '']);
  });

  // The first row swaps day and month. A text that is no date normally gives an empty result, but
  // with the target pattern "mm/DD/yy" it comes back unchanged.
  test.each([
    ['06/05/26', 'MM/dd/yy', 'dd/MM/yy', '05/06/26'],
    ['no date', 'MM/dd/yy', 'mm/DD/yy', 'no date'],
    ['no date', 'MM/dd/yy', 'dd/MM/yy', ''],
  ])('%s from %s to %s is "%s"', (text, from, to, expected) => {
    expect(VeltoDateRangePicker.formatDate(text, from, to)).toBe(expected);
  });

  // Both modes store 24 hours with seconds, so 2:05 pm becomes 14:05:00. Unlike a date box, the
  // time box stores nothing for a text that it cannot read.
  test.each([
    [false, '14:05', '14:05:00', ''],
    [true, '2:05 pm', '14:05:00', ''],
    [true, 'noon', '', 'Invalid time '],
  ])('a time typed in hosted mode %s: %s', async (hosted, typed, stored, error) => {
    state.setHostedMode(hosted);
    const field = show(new VeltoTimeBox(settings()));
    await userEvent.fill(field.control, typed);
    await userEvent.tab();
    expect([host.get(fieldId), field.shownFault]).toEqual([stored, error]);
  });
});

describe('lists', () => {
  const options = new Map([
    ['Cash', 'CASH'],
    ['14 days', 'D14'],
  ]);

  // "d14" is found without regard to letter case, and `refresh` then writes the option's spelling
  // "D14" to the host. "OLD" matches no option, so an empty entry is put in front and selected,
  // and the stored value is left alone.
  test.each([
    ['d14', '14 days', 'D14'],
    ['OLD', '', 'OLD'],
  ])('a value "%s" shows as "%s" and stays "%s"', (value, shown, stored) => {
    host.set(fieldId, value);
    const { control } = show(new ListField({ ...settings(), options }));
    expect(control.selectedOptions[0]?.text).toBe(shown);
    expect(host.get(fieldId)).toBe(stored);
  });

  test('a short list is the device’s own, a long one is searched', async () => {
    const short = show(new ListField({ ...settings(), options }));
    await userEvent.selectOptions(short.control, 'Cash');
    expect(host.get(fieldId)).toBe('CASH');
    // Far above the 100 options up to which the browser's own list is used, so pressing the mouse
    // opens the popup.
    const many = new Map(Array.from({ length: 5000 }, (_, at) => [`Option ${at}`, `O${at}`]));
    const { control } = show(new ListField({ ...settings(), fieldId: 'Detail1.1.long', options: many }));
    control.dispatchEvent(new MouseEvent('mousedown', { cancelable: true }));
    const popup = document.querySelector('dialog')!;
    // Only a small part of the 5000 options may be drawn at once. The search must still reach the
    // others, and "4711" occurs in just one of them.
    expect(popup.querySelectorAll('[role=option]').length).toBeLessThan(40);
    await userEvent.type(popup.querySelector('input[type=search]')!, '4711');
    await userEvent.click(popup.querySelector('[role=option]')!);
    expect(host.get('Detail1.1.long')).toBe('O4711');
    expect(popup.isConnected).toBe(false);
  });

  test('of two options with the same text each can be chosen', async () => {
    // An array of pairs, because a `Map` with the text as its key would keep only the second twin.
    // The choice goes by id, and the return to "A" proves that the first one stays reachable.
    const twins = [
      ['Spare part', 'A'],
      ['Spare part', 'B'],
    ] as const;
    const { control } = show(new ListField({ ...settings(), options: twins }));
    for (const id of ['A', 'B', 'A']) {
      await userEvent.selectOptions(control, id);
      expect(host.get(fieldId)).toBe(id);
    }
  });

  test('a picked suggestion becomes a token; a half typed one does not', async () => {
    const field = show(new InputListWidget({ ...settings(), suggestions: ['Red - R', 'Green, dark - G'] }));
    await userEvent.type(field.control, 'gr');
    await vi.waitFor(() => expect(field.element.querySelectorAll('[role=option]')).toHaveLength(1));
    // The arrow and Enter pick the green entry, then "re" is typed and left. It fits "Red - R",
    // but leaving the field must not pick that suggestion for the user.
    await userEvent.keyboard('{ArrowDown}{Enter}re');
    await userEvent.tab();
    expect([...field.element.querySelectorAll('li p')].map((token) => token.textContent)).toEqual(['G - Green, dark']);
    expect(host.get(fieldId)).toBe('Green, dark - G');
    // The text that was not added stops the form.
    expect([field.shownFault, field.fault]).toEqual(Array(2).fill(expect.stringContaining('press Enter')));
    // Enter adds the text as it is, though it is no suggestion. The values are joined by "~~", so
    // the comma inside "Green, dark" does not split that value.
    await userEvent.type(field.control, '{Enter}');
    expect([host.get(fieldId), field.fault]).toEqual(['Green, dark - G~~re', '']);
  });
});

test('a list takes several values, by their names', async () => {
  host.setValue(fieldId, 'N');
  const options = [
    ['North', 'N'],
    ['South', 'S'],
    ['West', 'W'],
  ] as const;
  const { control, element } = show(new ListField({ ...settings(), separator: ',', options }));
  const tokens = () => [...element.querySelectorAll('li p')].map(({ textContent }) => textContent).join();
  expect(tokens()).toBe('North');
  await userEvent.selectOptions(control, 'West');
  // The box itself is empty after each choice, because the tokens show the value and the box waits
  // for the next one.
  expect([tokens(), host.get(fieldId), control.value]).toEqual(['North,West', 'N,W', '']);
  // Keys choose in a list of their own, because an arrow would take each option that it passes.
  control.focus();
  await userEvent.keyboard('{ArrowDown}');
  const list = page.getByRole('listbox', { name: 'Records' });
  // The popup starts with North and West chosen, so the click on North removes it. Its result
  // replaces all tokens: West keeps its place and South follows, which gives "W,S".
  for (const name of ['South', 'North']) await list.getByRole('option', { name }).click();
  await userEvent.click(document.querySelector('.doneButton')!);
  expect([tokens(), host.get(fieldId)]).toEqual(['West,South', 'W,S']);
});

describe('what is no text', () => {
  test.each([
    ['a switch', () => new VeltoCheckBox({ ...settings(), values: ['Y', 'N'] }), ['N', 'Y']],
    ['stars', () => new RatingField(settings()), ['0', '1']],
  ])('%s', async (_, make, [first, second]) => {
    const field = show(make());
    expect(field.value).toBe(first);
    field.control.focus();
    await userEvent.keyboard(field instanceof RatingField ? '{ArrowRight}' : ' ');
    expect(host.get(fieldId)).toBe(second);
  });

  test('stars are set by a tap or a slide, not by a finger that scrolls past', () => {
    const field = show(new RatingField(settings()));
    const strip = field.element.querySelector('.starRating')!;
    const { left, top } = strip.getBoundingClientRect();
    const touch = (name: string, star: number, down = 0) => {
      // Aims at the middle of a star that is 32 pixels wide: star 5 lies at 5 * 32 - 16 = 144
      // pixels from the left edge.
      const place = { clientX: left + star * 32 - 16, clientY: top + 9 + down };
      strip.dispatchEvent(new PointerEvent(name, { ...place, isPrimary: true, pointerId: 1, bubbles: true }));
    };
    // The browser rejects the capture of a pointer id that belongs to no active pointer, and the
    // events of this test are made by script.
    vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {});
    strip.dispatchEvent(new MouseEvent('click', { clientX: left + 80, bubbles: true }));
    expect(host.get(fieldId)).toBe('3');
    touch('pointerdown', 5);
    // The finger moves 60 pixels down and not sideways, which counts as scrolling, so the rating
    // stays at 3 even after the finger is lifted on star 5.
    touch('pointermove', 5, 60);
    touch('pointerup', 5, 60);
    expect(field.value).toBe('3');
    touch('pointerdown', 1);
    touch('pointermove', 4);
    touch('pointerup', 4);
    expect(host.get(fieldId)).toBe('4');
  });

  test('plus and minus go by the row’s step and never below nothing', async () => {
    // The step is a formatted text: "1,000" has to be read as one thousand. Minus on an empty
    // field stops at 0 instead of reaching -1000, and plus then leads to 1000.
    const field = show(new NumberIncrementerBox({ ...settings(), integralQuantity: '1,000' }));
    const [less, more] = field.element.querySelectorAll('button');
    await userEvent.click(less!);
    expect(field.quantity).toBe(0);
    await userEvent.click(more!);
    expect(host.get(fieldId)).toBe('1000');
  });

  // The last column is the row's `data-state`, which is "1" only for a stored No. An unknown value
  // such as "maybe" is kept until the button is pressed, and then becomes No, just as Yes does.
  test.each([
    ['a new record starts with Yes', false, undefined, 'Yes', undefined],
    ['a stored No shows', true, 'No', 'No', '1'],
    ['a stored value that is neither stays', true, 'maybe', 'maybe', undefined],
  ])('yes and no: %s', async (_, editing, stored, expected, shown) => {
    const values = new Map(stored ? [['share', stored]] : []);
    const row = yesNoRow({ editing, values }, 'May share', 'share', document.createElement('div'));
    document.body.append(row);
    expect([values.get('share'), row.dataset.state]).toEqual([expected, shown]);
    await userEvent.click(row.querySelector('button')!);
    expect(values.get('share')).toBe(expected === 'No' ? 'Yes' : 'No');
  });
});

describe('a table inside a field', () => {
  const text = (more: object) => JSON.stringify({ name: 'stock|batch', ...more });
  // Keys with a digit are the rows; the others describe the table. JavaScript lists integer keys
  // in ascending order, so the row keys come as 1, 10, 11.
  const rows = () => Object.entries(JSON.parse(host.get(fieldId)!) as object).filter(([key]) => /\d/.test(key));

  test('starts with three columns and an empty row', () => {
    const field = show(new VeltoCustomWidgetPanel(settings()));
    expect([...field.element.querySelectorAll('input')].map((input) => input.ariaLabel)).toEqual([
      'Pend Stk.',
      'Batch No.',
      'Expiry',
    ]);
  });

  test('changes, adds and removes rows in its one text', async () => {
    host.set(fieldId, text({ 1: '5|B1', 10: '7|B2', disp_name: 'Stock|' }));
    const { element } = show(new VeltoCustomWidgetPanel(settings()));
    expect(element.querySelector('input')!.ariaLabel).toBe('Stock');
    // The bar separates the cells of a row, so a typed one is stored as a slash; otherwise "50|"
    // would shift the batch into another column. The added row gets the highest key plus one, 11,
    // and not the number of rows plus one.
    await userEvent.fill(page.getByLabelText('Stock').first(), '50|');
    await userEvent.click(element.querySelector('[aria-label="Add a row"]')!);
    expect(rows()).toEqual([
      ['1', '50/|B1'],
      ['10', '7|B2'],
      ['11', '|'],
    ]);
    await userEvent.click(element.querySelector('[aria-label="Remove the row"]')!);
    expect(rows()).toEqual([
      ['10', '7|B2'],
      ['11', '|'],
    ]);
  });
});

test('what was typed last is taken with the first press, though the popup grows under the finger', async () => {
  const taken = vi.fn();
  class Names extends EntryPopup {
    readonly box = this.add(new VeltoTextBox(settings()));
    protected override submit = () => taken(this.box.value);
  }
  const popup = new Names('Names');
  popup.show();
  const { control } = popup.box;
  // Pressing Done takes the focus from the box, which fires `change` and moves the button away
  // before the press is released. A plain click could then miss the button, yet `submit` must run
  // exactly once, with the last text.
  control.addEventListener('change', () => (control.style.height = '300px'));
  await userEvent.fill(control, 'Ada');
  await userEvent.click(page.getByRole('button', { name: 'Done' }));
  expect(taken).toHaveBeenCalledExactlyOnceWith('Ada');
});

test('the answers of a question are kept when one is correct and all fit', async () => {
  const field = show(new AnswerOptionsInput({ ...settings(), maxLength: 60 }));
  await userEvent.click(field.control);
  const popup = document.querySelector('dialog')!;
  const [correct, answer] = popup.querySelectorAll<HTMLInputElement>('.answerOption input');
  // Presses Done and returns the text of the alert, or undefined if there is none. The alert is
  // closed each time, so that the next call does not read an old message.
  const finish = async () => {
    await userEvent.click(popup.querySelector('.doneButton')!);
    const alert = document.querySelector<HTMLDialogElement>('#customAlertBox');
    const message = alert?.querySelector('p')?.textContent;
    alert?.close();
    return message;
  };
  await userEvent.fill(answer!, 'Oslo');
  expect(await finish()).toBe('Please select atleast one correct answer');
  await userEvent.click(correct!);
  // The answer alone has 40 characters and would fit. The limit of 60 applies to the JSON around
  // it, which adds 37: 77 is too long, while a single "Oslo" needs 41.
  await userEvent.fill(answer!, 'Oslo'.repeat(10));
  expect(await finish()).toBe('Length should be less than 60');
  expect(host.has(fieldId)).toBe(false);
  await userEvent.fill(answer!, 'Oslo');
  expect(await finish()).toBeUndefined();
  expect(JSON.parse(host.get(fieldId)!)).toEqual([{ OPTION: 'Oslo', IS_CORRECT_ANSW: 'Y' }]);
});

describe('group boxes', () => {
  const box = (label: string, more = {}) => new VeltoGroupBox({ label, content: document.createElement('p'), ...more });

  test('opening one tells its form and then the maps', async () => {
    const calls: string[] = [];
    // The page functions and the owner write into the same array, so the order between them is
    // checked too. Closing adds only "closed": the maps are not refreshed then.
    Object.assign(window, { refreshMap: () => calls.push('map'), refreshBipolarMap: () => calls.push('route') });
    const owner = {
      allowsGroupSelection: true,
      updateGroupSubForm: (label: string) => calls.push(label),
      closeGroupSubForm: () => calls.push('closed'),
    };
    const { element } = box('Delivery', { subForm: true, owner });
    document.body.append(element);
    await userEvent.click(element.querySelector('button')!);
    await userEvent.click(element.querySelector('button')!);
    expect(calls).toEqual(['Delivery', 'map', 'route', 'closed']);
  });

  test.each([
    ['of an open one closes all', true, [false, false]],
    ['of a closed one opens all', false, [true, true]],
  ])('the name %s', (_, open, expected) => {
    const boxes = [box('One'), box('Two', { subForm: true })];
    boxes[1]!.open = open;
    // The name is found despite its lower case and the blank at its end. The state of the named
    // box decides for all: if it was open, both close, else both open.
    expandCollapsGrpBox('two ', boxes);
    expect(boxes.map((one) => one.open)).toEqual(expected);
  });
});
