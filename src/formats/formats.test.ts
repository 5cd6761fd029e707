/*
 * Tests the field formats in a browser, from the stored text through what the user does to the
 * text that is written back. A helper builds each field from a layout, finds its registered loader
 * and waits until the format has been drawn. Most checks compare the written text exactly, because
 * other readers depend on its form. The later tests cover the map dialogs for places and routes,
 * and the last one checks the drawing of warehouse paths by the coordinates of its lines.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TestSuite } from '../../server/for-tests.ts';
import { startSession } from '../../test/session.ts';
import { readFormLayout, writeLayoutElement, writeOptions, type FormField } from '../contract/index.ts';
import { FieldValues, findFormat, FormatInput } from '../widgets/index.ts';
import { contribute } from './contribution.ts';
import { WHMap } from './warehouse/index.ts';

let suite: TestSuite;
// This runs once, before any test, because findFormat() finds nothing until the formats are
// registered.
contribute();
beforeEach(() => {
  suite = startSession();
});

/**
 * JavaScript puts whole-number keys first and in ascending order, so the types come as 2, 10 and
 * a, although 10 is written first. The tests below expect a newly typed tag to get type 2.
 */
const kinds = writeOptions({ 10: 'Later, grey', 2: 'Urgent, #c62828', a: 'Done' });
/** A field as a layout tells of it. */
function fieldOf(format: string, readOnly: boolean): FormField {
  const editStyle = format === 'location' ? 'location' : 'edit';
  const column = { name: 'f', editStyle, format, protect: readOnly ? '32766' : '' } as const;
  const values = format === 'textwithclass' ? kinds : '';
  const layout = writeLayoutElement('ColumnObject', column) + writeLayoutElement('table_column', { name: 'f', values });
  // The field is written as layout text and read back, so the tests get it in the shape the real
  // reader gives, not one made by hand.
  return readFormLayout(layout).fields[0]!;
}

/**
 * Puts one field on the page and returns what a test needs to work it. The row goes into both id
 * and label, so row 2 gives 'Detail1.2.f' and 'Field 2', and two fields can stand side by side.
 */
async function show(format: string, value: string, { readOnly = false, row = 1 } = {}) {
  const fieldId = `Detail1.${row}.f`;
  const changed = vi.fn();
  const host = new FieldValues([[fieldId, value]], changed);
  const field = fieldOf(format, readOnly);
  const input = new FormatInput({ fieldId, host, label: `Field ${row}`, readOnly, field, load: findFormat(field)! });
  document.body.append(input.element);
  onTestFinished(() => input.dispose());
  // The format's code is loaded asynchronously, so the control is empty at first. Without this
  // wait a test would look for buttons and boxes that do not exist yet.
  await vi.waitFor(() => expect(input.control.childElementCount).toBeGreaterThan(0));
  return {
    input,
    changed,
    place: page.getByRole('group', { name: `Field ${row}`, exact: true }),
    // This reads from the host, which holds the field's value outside the widget, while
    // input.value is what the widget itself reports. The tests compare both.
    value: () => host.getValue(fieldId),
  };
}

/**
 * The spacing after the bracket is not what JSON.stringify writes, but the odd value '7 2' must
 * survive when another measure is changed.
 */
const measures =
  '[ {"Type":"n","Label":"Pulse","Value":"7 2","Unit":"bpm"},{"Type":"t","Label":"Mood","Value":"","Unit":""}]';
/**
 * The given values are laid over a full set of defaults. A key keeps the place it has in the
 * defaults, so { NB: '1', Time: '15' } still writes Time first and the texts can be compared as
 * strings.
 */
const prescribed = (values: object) => {
  const blank = { Time: '7', MB: '0', MA: '0', NB: '0', NA: '0', EB: '0', EA: '0', Meal_Def: '0', Notes: '' };
  return JSON.stringify({ Perscription: [{ ...blank, ...values }] });
};
/**
 * Quotes, markup, an ampersand and an apostrophe must all come through unchanged when only the
 * side of the meals is switched.
 */
const notes = `"Plenty" of <b>water</b> & it's fine`;
type Shown = Awaited<ReturnType<typeof show>>['place'];

// Each row gives a name, a format, the stored text, one change and the text expected after it.
// Colons and commas separate the parts of the tag text, so typing 'at 10:30, or later' must give
// 'at 10 30 or later'. The blank entry between two commas stays when the tag after it is removed.
test.each<[string, string, string, (place: Shown) => Promise<void>, string]>([
  ['a toggle', '[yesno]', 'y', (place) => place.getByRole('switch').click({ force: true }), 'Y'],
  ['a measured value', 'healthrecord', measures, (place) => place.getByLabelText('Mood').fill('"so", so'),
    JSON.stringify([{ Type: 'n', Label: 'Pulse', Value: '7 2', Unit: 'bpm' }, { Type: 't', Label: 'Mood', Value: '"so", so', Unit: '' }])],
  ['the side of the meals', 'prescription', prescribed({ MA: '1', EA: '1', Meal_Def: '1', Notes: notes }),
    (place) => place.getByLabelText('After Meal').click(), prescribed({ MB: '1', EB: '1', Notes: notes })],
  ['the days of a prescription', 'prescription_data', prescribed({ NB: '1' }),
    (place) => place.getByRole('radio', { name: '15' }).click({ force: true }), prescribed({ NB: '1', Time: '15' })],
  ['a tag taken away between blank ones', 'textwithclass', 'type:2:One,,type:a:Two,type:2:Three',
    (place) => place.getByRole('button', { name: 'Remove Two' }).click(), 'type:2:One,,type:2:Three'],
  ['the words of a tag', 'textwithclass', 'type:2:One,type:a:One more',
    (place) => place.getByLabelText('Text').nth(0).fill('at 10:30, or later'), 'type:2:at 10 30 or later,type:a:One more'],
  ['the type of a tag', 'textwithclass', 'type:gone:One', (place) => place.getByRole('combobox').selectOptions('a'), 'type:a:One'],
  ['a position that is typed', 'location', 'somewhere', (place) => place.getByRole('textbox').fill('19.1,72.9'), '(19.1, 72.9)'],
])('%s is written as all its readers know it, and nothing before the user has changed it', async (_, format, value, change, expected) => {
  const { place, changed, value: written, input } = await show(format, value);
  // A second field with the same format and value shows that a change stays within its own field.
  // Radio buttons, for one, would switch each other off if both fields gave them the same group
  // name.
  const other = await show(format, value, { row: 2 });
  expect(changed).not.toHaveBeenCalled();
  await change(place);
  // Browsers fire the change event of a text box when it loses focus, so the box is left before
  // the result is checked.
  (document.activeElement as HTMLElement | null)?.blur();
  await vi.waitFor(() => expect(written()).toBe(expected));
  expect(input.value).toBe(expected);
  expect(other.value()).toBe(value);
  expect(other.changed).not.toHaveBeenCalled();
}); // prettier-ignore

test.each([
  ['Harbour Hotel', '(1, 2)', 'This is no position'],
  ['95.5, 200', '(1, 2)', 'This is no position'],
  ['3, 4', '(3, 4)', ''],
  ['', '', ''],
])('a location field takes "%s" as "%s"', async (typed, expected, fault) => {
  // Each case starts from a valid position, so a refused text can be seen to leave it in place.
  // '95.5, 200' is refused because latitude ends at 90 and longitude at 180, while '3, 4' is taken
  // and written as '(3, 4)'.
  const { input, place, value } = await show('location', '(1, 2)');
  await userEvent.fill(place.getByRole('textbox'), typed);
  await userEvent.tab();
  expect([value(), input.fault, input.shownFault]).toEqual([
    expected,
    ...Array(2).fill(expect.stringContaining(fault)),
  ]);
  // A text that has come from the server stops nobody.
  expect((await show('location', 'the yard', { row: 2 })).input.fault).toBe('');
});

// A comma or Enter ends a tag. With One already there, 'One, Two,' adds only Two and empties the
// box, while 'One,' alone adds nothing and leaves the word to be edited. Capital letters count, so
// 'one' is a new tag, and the colon in 'a:b' becomes a space.
test.each([
  ['two at once, one of them known', 'One, Two,', 'type:2:One,type:2:Two', ''],
  ['a known one stays in the box', 'One,', 'type:2:One', 'One'],
  ['one with other capital letters', 'one,', 'type:2:One,type:2:one', ''],
  ['a comma alone', ',', 'type:2:One', ''],
  ['one that Enter ends', 'a:b{Enter}', 'type:2:One,type:2:a b', ''],
])('tags are typed: %s', async (_, typed, expected, left) => {
  const { place, value } = await show('textwithclass', 'type:2:One');
  const box = place.getByLabelText('Add to Field 1');
  // Only type() turns {Enter} into a key press. fill() puts the whole text in at once, so 'One,
  // Two,' reaches the box as one input with two commas, as a paste would.
  if (typed.includes('{')) await userEvent.type(box, typed);
  else await userEvent.fill(box, typed);
  expect(value()).toBe(expected);
  await expect.element(box).toHaveValue(left);
});

test.each(['[onoff]', 'healthrecord', 'prescription', 'textwithclass', 'location', 'bipolarMap', '[place]'])(
  'the format %s can be looked at, and a text that it cannot read stays',
  async (format) => {
    const { input, changed } = await show(format, '{"half', { readOnly: true });
    const open = [...input.element.querySelectorAll<HTMLInputElement>('input, textarea, select, button')];
    // Each control must be either disabled or read-only. Buttons and selects have no readOnly
    // property, so for them only disabled counts.
    expect(open.filter((one) => !one.disabled && !one.readOnly)).toEqual([]);
    expect(input.value).toBe('{"half');
    expect(changed).not.toHaveBeenCalled();
  },
);

test('a field whose code does not come is a text, until it does', async () => {
  const field = fieldOf('[onoff]', false);
  // The first load fails as a lost connection would, and each later one runs the real loader.
  const load = vi.fn(findFormat(field)!).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  const host = new FieldValues([['Detail1.1.f', 'N']]);
  const input = new FormatInput({ fieldId: 'Detail1.1.f', host, label: 'On duty', field, load });
  document.body.append(input.element);
  onTestFinished(() => input.dispose());
  const box = page.getByRole('textbox', { name: 'On duty' });
  await expect.element(box).toHaveValue('N');
  // Setting the host's value does not reach the box by itself here: refresh() is called to show
  // it.
  host.set('Detail1.1.f', 'The server has set this');
  input.refresh();
  await expect.element(box).toHaveValue('The server has set this');
  // What is typed into the plain box must be kept, since the toggle that replaces it is expected
  // to show this Y as switched on.
  await box.fill('Y');
  expect(host.getValue('Detail1.1.f')).toBe('Y');
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByRole('switch')).toBeChecked();
});

/**
 * Each place holds latitude, longitude and height, so the first has a height of 10. The places of
 * a route are joined by '~'.
 */
const route = ['(19.079528, 72.896269,10)', '(19.1, 72.9,7)', '(19.12, 72.92,8)'];
// The route starts with three places, loses one and gains two by Add, which makes four in the
// dialog. A fifth waits in the search box and joins only when Done asks about it, so five are
// written.
test('a route loses a place and gets others, each with its own height', async () => {
  const { place, value, changed } = await show('bipolarMap', route.join('~'));
  await place.getByRole('button', { name: 'Field 1: choose on the map' }).click();
  await page.getByRole('button', { name: 'Remove place 2' }).click();
  const box = page.getByLabelText('Search for a place');
  await box.fill('19.05, 72.95');
  await page.getByRole('button', { name: 'Add' }).click();
  // The request for a height fails for this place, and the place must be added to the route all
  // the same.
  suite.try('status500', { match: 'HEIGHT' });
  await box.fill('19.04, 72.96');
  await page.getByRole('button', { name: 'Add' }).click();
  // This one is left in the box without pressing Add, so it is not yet among the four places
  // counted next.
  await box.fill('19.03, 72.97');
  expect([...document.querySelectorAll('.routePlaces li > span:first-child')].map((role) => role.className)).toEqual([
    'fromLocation',
    'middleLocation',
    'middleLocation',
    'toLocation',
  ]);
  // Nothing reaches the field while the dialog is open, so leaving it can still undo everything.
  expect(changed).not.toHaveBeenCalled();
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Add it' }).click();
  await vi.waitFor(() => expect(changed).toHaveBeenCalled());
  const written = value().split('~');
  // The places that were not touched keep their exact text, with their heights. The second is gone
  // and the third has moved up.
  expect(written.slice(0, 2)).toEqual([route[0], route[2]]);
  expect(written[2]).toMatch(/^\(19\.05, 72\.95,\d+\)$/);
  expect(written).toHaveLength(5);
});

// A name that is only typed has no coordinates, so Done must keep the dialog open and say why.
// Once the box is cleared, Done closes with the old position, and the text is the same as before,
// with no height added to it.
test.each(['location', 'bipolarMap'])('a typed name that is no place yet does not pass for one: %s', async (format) => {
  const { place, changed, value } = await show(format, '(19.1, 72.9)');
  await place.getByRole('button', { name: 'Field 1: choose on the map' }).click();
  const box = page.getByLabelText('Search for a place');
  await box.fill('harbour hotel');
  const done = page.getByRole('button', { name: 'Done' });
  await done.click();
  await expect.element(page.getByText('Please choose a place for "harbour hotel", or clear the text.')).toBeVisible();
  expect(changed).not.toHaveBeenCalled();
  await box.fill('');
  await done.click();
  await vi.waitFor(() => expect(changed).toHaveBeenCalled());
  expect(value()).toBe('(19.1, 72.9)');
});

test('a place is found by its name; Cancel leaves the field as it was', async () => {
  const { place, value } = await show('location', '');
  const open = place.getByRole('button', { name: 'Field 1: choose on the map' });
  // Opens the dialog, searches by name and takes the suggestion. It is used twice, first to cancel
  // and then to accept, so both start from the same state.
  const find = async () => {
    await open.click();
    await page.getByLabelText('Search for a place').fill('harbour hotel');
    await page.getByRole('option').click();
  };
  await find();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(value()).toBe('');
  await find();
  await page.getByRole('button', { name: 'Done' }).click();
  expect(value()).toMatch(/^\(19\.\d+, 72\.\d+\)$/);
  // Typed coordinates need no search, so they must be accepted without a network, and by Done
  // alone.
  suite.network = false;
  await open.click();
  await page.getByLabelText('Search for a place').fill('19.2, 72.8');
  await page.getByRole('button', { name: 'Done' }).click();
  expect(value()).toBe('(19.2, 72.8)');
});

test('paths through a warehouse are numbered on, and take turns along one edge', () => {
  const map = new WHMap(document.createElement('div'), 30, 30, 3, 4);
  map.init();
  // The spies still call the real methods, so the map is drawn as usual and its coordinates can be
  // read from the calls.
  const lines = vi.spyOn(map, 'line');
  const counts = vi.spyOn(map, 'drawCount');
  /** A path by the names of its cells: column and row. */
  const heightsOf = (cells: string) => {
    // Each cell is two digits, so '01' is column 0, row 1. This works only for columns and rows
    // below 10.
    const path = cells.split(' ').map((cell) => [Number(cell[0]), Number(cell[1])] as const);
    // The lines are cleared for each path, so a result holds that path's lines only. The counts
    // are not cleared and gather over all the paths.
    lines.mockClear();
    map.drawWHMapNode({ LOC_ID: '2, 1', FLOW_PATH: path, TOOLTIP_DATA: 'x' });
    return lines.mock.calls.map(([, [, y]]) => y);
  };
  // A path that stays within the top row draws no line, and it takes no number either, as the
  // counts below begin at 1 with the next path.
  expect(heightsOf('10 00')).toEqual([]);
  expect(heightsOf('00 01 02')).toEqual([84]);
  // Down: the edge is the bottom of the last row, 84 + 30, and 5 further where it would meet the path before.
  expect(heightsOf('01 02 12 11')).toEqual([50, 119, 119, 50]);
  // The 5 is not added up from path to path: after one that was moved to 119, the next along the
  // same edge is back at 114.
  expect(heightsOf('11 12 22 21')).toEqual([50, 114, 114, 50]);
  // Three paths are drawn, with two numbers each: 1 and 2, then 2 and 3, then 3 and 4. Each begins
  // with the number on which the one before ended.
  expect(counts.mock.calls.map(([, count]) => count)).toEqual([1, 2, 2, 3, 3, 4]);
  expect(map.getLocationCord(101, 51)).toEqual([2, 1]);
  // At the same height but with x at 95 the answer is a single number instead of a pair, so
  // callers cannot count on two entries.
  expect(map.getLocationCord(95, 51)).toEqual([1]);
});
