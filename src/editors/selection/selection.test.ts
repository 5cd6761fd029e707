/*
 * Drives whole editor screens through the page's elements: a test opens a transaction, ticks rows
 * or types into them, and finishes. It then compares what is shown, which requests were sent or
 * which records the test company holds. The session in `suite` is new for each test, and the
 * helpers read it and the current screen at the moment they are called. Rows are looked up through
 * the search box, so the last search stays in force for the steps that follow. Tests without a
 * network first visit a list while connected, then switch `state.offline` and, where something was
 * saved, call `sync`.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { rewriteAnswers } from '../../../test/answers.ts';
import { startSession } from '../../../test/session.ts';
import { openScreen, VeltoGlobal } from '../../base/index.ts';
import { errorAnswer, MenuEntry, readTaxLines, readTransaction } from '../../contract/index.ts';
import { listWaiting, sync } from '../../offline/index.ts';
import { contribute as offerPlugins } from '../../plugins/contribution.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import type { EditorArguments, VeltoEditorContainer } from '../screen/index.ts';
import { registerLocalItemChange, forgetLocalItemChange } from '../transaction/index.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;
contribute();
offerPlugins();

beforeEach(() => {
  suite = startSession();
  new WallToWallPanel('Home').enter();
  // Vitest runs a function returned from `beforeEach` after the test. The screen is read only
  // then, so whichever one is current at the end is disposed of.
  return () => (state.currentScreen as WallToWallPanel).dispose();
});

/**
 * Tries again until a visible element contains the text, and returns the first in document order.
 * A label set for screen readers takes the place of the text content. The failure thrown by
 * `expect.fail` is what makes `waitFor` go on.
 */
const find = <E extends Element>(selector: string, text = '') =>
  vi.waitFor(() => {
    const found = [...document.querySelectorAll<E & HTMLElement>(selector)].find(
      (element) => (element.ariaLabel ?? element.textContent).includes(text) && element.checkVisibility(),
    );
    return found ?? expect.fail(`nothing like ${selector} "${text}"`);
  });
/**
 * Unlike `find`, this compares the whole name, so 'Next' does not press a button with a longer
 * name. Buttons within an inert part count as absent, which makes it wait until a screen accepts
 * input again.
 */
const press = async (name: string) => {
  const button = await vi.waitFor(() => {
    const named = [...document.querySelectorAll('button')].find(({ ariaLabel, textContent }) =>
      [ariaLabel, textContent].includes(name),
    );
    return named?.checkVisibility() && !named.closest('[inert]') ? named : expect.fail(`no button ${name}`);
  });
  button.click();
};
/** Looks for a row as the user does. */
async function choice(name: string): Promise<HTMLLIElement> {
  await search(name);
  return find<HTMLLIElement>('.choice', name);
}
async function search(text: string): Promise<void> {
  const box = await find<HTMLInputElement>('input[type=search]');
  box.value = text;
  // Setting `value` from a script fires no event, so the list would not notice the search without
  // this one.
  box.dispatchEvent(new Event('input'));
}
/**
 * The tick box is the first input of a row; the inputs of its fields come after it.
 */
const isTicked = async (name: string) => (await choice(name)).querySelector('input')!.checked;

/**
 * Imitates typing that is complete at once: `input` for the text and `change` for leaving the
 * field. Both have to bubble to reach listeners further up. The label may be a part of the field's
 * text, but a label that is not found makes the helper throw.
 */
async function type(row: string, label: string, value: string): Promise<void> {
  const fields = [...(await choice(row)).querySelectorAll('.inputField')];
  const input = fields.find(({ textContent }) => textContent.includes(label))!.querySelector('input')!;
  input.focus();
  input.value = value;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

/**
 * A function, because the current screen changes whenever a test opens another one.
 */
const transaction = () => (state.currentScreen as VeltoEditorContainer).transaction;

async function open(objName: string, args: EditorArguments = { mode: 'A' }, isOfflineEnabled = 'false') {
  await openScreen('editor', MenuEntry.of({ objName, objType: 'T', title: objName, isOfflineEnabled }), args);
  await find('.main-flowpanel-container');
  // A new record needs its customer before Next leads to the rows; an existing one is opened with
  // the data it has.
  if (args.mode === 'A') transaction().fields.fill({ 'Detail1.1.cust_code': 'C1001' });
  await press('Next');
}

/**
 * Gives the values of the form 2 rows, found by the key of the record's first row. Without a key
 * it takes the last record, which after a finish in mode 'A' is the new one.
 */
const linesOf = (objName: string, key?: string) => {
  const records = recordsOf(suite.company, objName);
  const record = key ? records.find(([head]) => head!.dbId === key) : records.at(-1);
  return record!.filter(({ formNo }) => formNo === 2).map(({ values }) => values);
};
/**
 * One entry for each request with this action, holding the rows it carried. The length of an entry
 * tells how many rows were sent along.
 */
const sent = (action: string) =>
  suite.requests
    .map(({ body }) => new URLSearchParams(body))
    .filter((body) => body.get('ACTION') === action)
    .map((body) => readTransaction(body.get('DETAIL_XML') ?? '<Root/>').rows);
async function finish(): Promise<void> {
  await press('Finish');
  // Waiting for the message makes sure that the records are read after saving.
  await find('p, div', 'Transaction Completed');
}

describe('rows that the server offers', () => {
  test('are ticked by typing, and only they are saved, as they were typed', async () => {
    await open('order_pad');
    await type('Assam, small', 'Quantity', '12');
    await type('Almonds & raisins, large', 'Quantity', '3');
    // The note holds a tag, an ampersand and "]]>", which ends a CDATA section in XML. It must
    // come back character by character.
    await type('Almonds & raisins, large', 'Note', '<b>5 ]]> & 6');
    await type('Earl Grey, small', 'Quantity', '9');
    expect([await isTicked('Assam, small'), await isTicked('Assam, large')]).toEqual([true, false]);
    // The server has heard of it by now.
    await vi.waitFor(() => expect(sent('ITEM_CHANGE')).toHaveLength(3));
    // Three rows were typed into, yet each request carries just the row that changed.
    expect(sent('ITEM_CHANGE').map((rows) => rows.length)).toEqual([1, 1, 1]);
    // Unticking also empties the quantity 9, so two of the three rows are left to be counted and
    // saved.
    (await choice('Earl Grey, small')).querySelector('input')!.click();
    expect((await choice('Earl Grey, small')).querySelector<HTMLInputElement>('.inputField input')!.value).toBe('');
    expect((await find('.choice-total')).textContent).toMatch(/^2 selected/);
    await finish();
    expect(linesOf('order_pad')).toMatchObject([
      { descr: 'Assam, small', qty: '12' },
      { descr: 'Almonds & raisins, large', qty: '3', note: '<b>5 ]]> & 6' },
    ]);
  });

  test('one is no longer ticked when what was typed is deleted again, and has no amount while it is typed', async () => {
    await open('order_pad');
    const row = await choice('Assam, small');
    // Real key presses are needed here: the helper `type` would fire `change` at once, while this
    // test looks at the state before the field is left.
    await userEvent.click(row.querySelector('.inputField input')!);
    await userEvent.keyboard('12');
    // The row is ticked from the typing alone, but its amount stays empty until the field is left.
    expect([row.querySelector('input')!.checked, row.querySelector('output')!.textContent]).toEqual([true, '']);
    await userEvent.keyboard('{Backspace}{Backspace}{Tab}');
    expect(await isTicked('Assam, small')).toBe(false);
    // A text that is no number is not dropped with its row.
    await userEvent.click(row.querySelector('.inputField input')!);
    await userEvent.keyboard('2,5{Tab}');
    // The last input of the row is the note. Filling and emptying it must not untick the row,
    // since the quantity still holds "2,5".
    const note = [...row.querySelectorAll<HTMLInputElement>('.inputField input')].at(-1)!;
    await userEvent.fill(note, 'x');
    await userEvent.click(note);
    await userEvent.keyboard('{Backspace}{Tab}');
    expect(await isTicked('Assam, small')).toBe(true);
    // Unticking by hand, in contrast, drops even the text that is no number.
    await userEvent.click(row.querySelector('input')!);
    expect(await isTicked('Assam, small')).toBe(false);
    expect(row.querySelector<HTMLInputElement>('.inputField input')!.value).toBe('');
    // A pasted text arrives whole: no digit of it is a number by itself.
    await userEvent.fill(row.querySelector('.inputField input')!, '2,5');
    // The row was ticked by the pasted text, so finishing checks it and shows the fault there.
    await press('Finish');
    await find('.choice.chosen .fieldErrTooltiptext', 'whole number');
  });

  test('one that is refused among many says so at its row, and the others wait with it', async () => {
    await open('order_pad');
    for (const [name, quantity] of [
      ['Assam, small', '1'],
      ['Earl Grey, large', '-5'],
      ['Still water, small', '2'],
    ])
      // prettier-ignore
      await type(name!, 'Quantity', quantity!);
    // Of the three rows just the one with -5 is refused. None is saved until it is corrected, and
    // then all three arrive together.
    await press('Finish');
    const fault = await find('.choice .fieldErrTooltiptext', 'must be a number');
    expect(fault.closest('.choice')!.textContent).toContain('Earl Grey, large');
    await type('Earl Grey, large', 'Quantity', '5');
    await finish();
    expect(linesOf('order_pad').map(({ qty }) => qty)).toEqual(['1', '5', '2']);
  });

  test('without a network they are those that the device has seen, and arrive whole', async () => {
    // The first visit is made while connected, so that the device gets to know the list.
    await open('order_pad', { mode: 'A' }, 'true');
    await type('Assam, small', 'Quantity', '1');
    await finish();
    await press('Close');
    state.offline = true;
    await open('order_pad', { mode: 'A' }, 'true');
    // The row chosen in the first order must not be ticked in the second, although the list comes
    // from the device.
    expect(await isTicked('Assam, small')).toBe(false);
    await type('Green tea, large', 'Quantity', '7');
    await type('Wafers, medium', 'Quantity', '8');
    await press('Finish');
    await find('p, div', 'It waits to be sent.');
    state.offline = false;
    await sync();
    // Nothing is waiting any more, and the newest record holds the two rows entered without a
    // network, not the earlier 'Assam, small'.
    expect([await listWaiting(), linesOf('order_pad')]).toMatchObject([
      [],
      [
        { descr: 'Green tea, large', qty: '7' },
        { descr: 'Wafers, medium', qty: '8' },
      ],
    ]);
  });

  test('without a network they hold nothing of the record in which the device has seen them', async () => {
    const [{ descr = '' } = {}] = linesOf('order_pad', 'OP-1001');
    await open('order_pad', { mode: 'E', keyValues: 'OP-1001' }, 'true');
    expect(await isTicked(descr)).toBe(true);
    await finish();
    await press('Close');

    // The device does not know which rows another record has chosen.
    const entry = MenuEntry.of({ objName: 'order_pad', objType: 'T', title: 'order_pad', isOfflineEnabled: 'true' });
    // The record is opened while connected, but its rows are not: the network goes before Next
    // asks for them.
    await openScreen('editor', entry, { mode: 'E', keyValues: 'OP-1003' });
    await find('.main-flowpanel-container');
    state.offline = true;
    await press('Next');
    await vi.waitFor(() => expect(window.alert).toHaveBeenCalledWith(expect.stringContaining('not on the device')));
    expect(document.querySelector('.choice')).toBeNull();
    await press('Abort');

    // `open` cannot be used here, because 'Go on' has to be pressed before the form appears.
    await openScreen('editor', entry, { mode: 'A' });
    // The device has seen no new order yet.
    await press('Go on');
    await find('.main-flowpanel-container');
    transaction().fields.fill({ 'Detail1.1.cust_code': 'C1001', 'Detail1.1.visited_on': '01/01/2027' });
    await press('Next');
    expect((await choice(descr)).querySelector<HTMLInputElement>('.inputField input')!.value).toBe('');
    // Keeps rows that have a database key or a status other than 'N'. An empty result proves that
    // nothing of the saved order came along with its list.
    expect(
      transaction()
        .data.getRows(2)
        .filter(({ dbId, state }) => dbId || state?.status !== 'N'),
    ).toEqual([]);
  });

  test('a saved one that is unticked is gone, also from the device', async () => {
    const [first, second] = linesOf('order_pad', 'OP-1001');
    await open('order_pad', { mode: 'E', keyValues: 'OP-1001' }, 'true');
    expect(await isTicked(first!.descr!)).toBe(true);
    state.offline = true;
    // The untick happens without a network, so the deletion has to survive the wait on the device
    // and reach the server with `sync`.
    (await choice(first!.descr!)).querySelector('input')!.click();
    await press('Finish');
    await find('p, div', 'It waits to be sent.');
    state.offline = false;
    await sync();
    // The order had two lines, and the second must come through unchanged.
    expect(linesOf('order_pad', 'OP-1001')).toEqual([second]);
  });
});

describe('what a lookup offers', () => {
  // The titles of the lines in their order on the screen, used to compare the list before and
  // after choosing.
  const shown = () => [...document.querySelectorAll('.line-list .row-title b')].map(({ textContent }) => textContent);

  test('joins the lines at Done; what was unticked leaves them', async () => {
    await open('sales_order', { mode: 'E', keyValues: 'SO-1140' });
    await find('.line-list li');
    const before = shown();
    await press('Select');
    await find('.choice');
    // Three kinds of change at once: a present line is unticked, 'Brown sugar' is ticked without a
    // quantity, and 'Black tea' is ticked by typing.
    (await choice(before[0]!)).querySelector('input')!.click();
    (await choice('Brown sugar')).querySelector('input')!.click();
    await type('Black tea', 'Quantity', '30');
    await type('Black tea', 'Discount %', '50');
    // The server has worked out a new rate.
    await find('.choice-texts', '9.00');
    await press('Done');
    await find('.line-list li');
    // The remaining lines keep their order, and the new ones follow in the order in which they
    // were chosen.
    expect(shown()).toEqual([...before.slice(1), 'Brown sugar', 'Black tea']);
    await finish();
    const saved = linesOf('sales_order', 'SO-1140').map(({ item_descr, qty }) => `${item_descr} ${qty}`);
    // A row that was merely ticked is saved with the quantity 1. One line left and two joined,
    // which makes one more than before.
    expect(saved.slice(-2)).toEqual(['Brown sugar 1', 'Black tea 30']);
    expect(saved).toHaveLength(before.length + 1);
  });

  test('leaves no trace after Cancel, on the server neither', async () => {
    await open('sales_order', { mode: 'E', keyValues: 'SO-1140' });
    await find('.line-list li');
    const before = linesOf('sales_order', 'SO-1140');
    await press('Select');
    await find('.choice');
    // Changes both a present line and a new one, since Cancel has to take back either.
    await type(before[0]!.item_descr!, 'Quantity', '999');
    await type('Black tea', 'Quantity', '30');
    await press('Cancel');
    // Declining the question keeps the list open. The second Cancel is confirmed with OK and
    // leaves it.
    (await find<HTMLElement>('#customAlertBox button', 'Cancel')).click();
    await vi.waitFor(() => expect(document.querySelector('#customAlertBox[open]')).toBeNull());
    expect(document.querySelector('.choice')).not.toBeNull();
    await press('Cancel');
    await press('OK');
    await find('.line-list li');
    await finish();
    // Finishing afterwards would save any change left behind, so equal lines show that none was.
    expect(linesOf('sales_order', 'SO-1140')).toEqual(before);
  });

  test('takes what is typed into the next row while the first is worked out', async () => {
    await open('sales_order', { mode: 'E', keyValues: 'SO-1140' });
    await find('.line-list li');
    const [first, second] = linesOf('sales_order', 'SO-1140').map((line) => line.item_descr!);
    await press('Select');
    await find('.choice');
    // The delay keeps the first item change under way while the second row is typed into.
    suite.try('delay', { match: 'ITEM_CHANGE', milliseconds: 100 });
    await type(first!, 'Quantity', '7');
    await type(second!, 'Quantity', '8');
    await transaction().fields.waitUntilIdle();
    await press('Done');
    await find('.line-list li');
    await finish();
    // The two typed quantities are kept and the other three lines stay at 5, 22 and 39, so the
    // late answer has overwritten nothing.
    expect(linesOf('sales_order', 'SO-1140').map(({ qty }) => qty)).toEqual(['7', '8', ...[5, 22, 39].map(String)]);
  });

  test('stays open with all that was typed when the server does not answer', async () => {
    await open('sales_order', { mode: 'E', keyValues: 'SO-1140' });
    await find('.line-list li');
    await press('Select');
    await find('.choice');
    await type('Black tea', 'Quantity', '30');
    await transaction().fields.waitUntilIdle();
    // Makes the check at Done fail with a server error. The row has to stay ticked, and pressing
    // Done again then succeeds without typing anew.
    suite.try('status500', { match: 'VALIDATE' });
    await press('Done');
    await vi.waitFor(() => expect(window.alert).toHaveBeenCalled());
    expect(await isTicked('Black tea')).toBe(true);
    await press('Done');
    await find('.line-list li', 'Black tea');
  });
});

test('groups tell how many of their rows are chosen, and are found by name', async () => {
  await open('store_check');
  await type('Assam, small', 'Facings', '4');
  // Pairs of group and count, taken from the badges that are set to visible. Groups without a
  // chosen row must not appear.
  const marks = () =>
    [...document.querySelectorAll<HTMLElement>('.groupHeader .count-badge')]
      .filter(({ style }) => style.visibility === 'visible')
      .map((mark) => [mark.closest('.veltoGroupBox')!.id, mark.textContent]);
  expect(marks()).toEqual([['Tea', '1']]);
  // The search ignores case and matches the group's name: 'Cashews, small' does not contain "nuts"
  // itself. Its row is visible because a found group is opened.
  await search('nuts');
  const groups = [...document.querySelectorAll<HTMLElement>('.veltoGroupBox')].filter((group) => !group.hidden);
  expect(groups.map(({ id }) => id)).toEqual(['Nuts']);
  await find('.choice', 'Cashews, small');
});

test('what was entered in one check is not there in the next, without a network', async () => {
  await open('store_check', { mode: 'A' }, 'true');
  await type('Assam, small', 'Facings', '4');
  // Waiting for a row of the next page makes sure that the page has changed before Previous is
  // pressed.
  await press('Next');
  await choice('Renew price tags');
  // The server sends the list again, with the rows that are chosen by now.
  await press('Previous');
  expect(await isTicked('Assam, small')).toBe(true);
  for (const task of ['Next', 'Next', 'Finish']) {
    // Each step waits for the item changes still under way before it presses the next button.
    await transaction().fields.waitUntilIdle();
    await press(task);
  }
  await find('p, div', 'Transaction Completed');
  await press('Close');
  state.offline = true;
  await open('store_check', { mode: 'A' }, 'true');
  const field = (await choice('Assam, small')).querySelector<HTMLInputElement>('.inputField input')!;
  // The list known to the device was last sent with a chosen row in it; neither the tick nor the 4
  // may show up in a new check.
  expect([await isTicked('Assam, small'), field.value]).toEqual([false, '']);
});

test('a long order that is only viewed is searched too', async () => {
  const record = recordsOf(suite.company, 'order_pad').find(([head]) => head!.dbId === 'OP-1001')!;
  const [line] = record.filter(({ formNo }) => formNo === 2);
  // Adds ten lines, numbered 11 to 20, to the two that the order has. The total of 12 shows in the
  // summary, and 'Blend 12' is the single match. The clone keeps the copies from sharing nested
  // objects.
  for (let domId = 11; domId < 21; domId++)
    record.push({ ...structuredClone(line!), domId, values: { ...line!.values, descr: `Blend ${domId}` } });
  await open('order_pad', { mode: 'V', keyValues: 'OP-1001' });
  await search('blend 12');
  expect((await find('.line-list li')).textContent).toContain('Blend 12');
  expect((await find('.line-total')).textContent).toMatch(/^1 of 12 lines/);
});

test('a row that opens in its place tells there what is missing', async () => {
  await open('store_check');
  await press('Next');
  // Chosen but not filled in: the missing field is not on the row itself, so the row must open to
  // show the fault.
  (await choice('Renew price tags')).querySelector('input')!.click();
  await press('Next');
  const fault = await find('.choice.open .fieldErrTooltiptext', 'Result must be filled.');
  expect(fault.closest('.choice')!.textContent).toContain('Renew price tags');
  // Once the row is no longer chosen, its empty field does not hold up the page.
  await press('Deselect Renew price tags');
  await press('Next');
  expect(await choice('Counter stand')).toBeDefined();
});

describe('a refusal that names only the column', () => {
  // Replaces the answer to one action with an error that names a column but no row. The client has
  // to work out the row by itself.
  const refuse = (action: string, column: string) =>
    rewriteAnswers(suite, (_, request) =>
      request.includes(`ACTION=${action}`) ? errorAnswer({ message: 'Not today.', column }) : null,
    );
  // The titles of the rows that show the message, so that a fault at a wrong or an additional row
  // is noticed.
  const wrongRows = () =>
    [...document.querySelectorAll('.choice')]
      .filter((row) => row.textContent.includes('Not today.'))
      .map((row) => row.querySelector('.row-title')!.textContent);

  test('stands at the row whose item change was refused', async () => {
    await open('order_pad');
    refuse('ITEM_CHANGE', 'qty');
    // The item change belongs to one row, which settles where the message goes.
    await type('Assam, large', 'Quantity', '5');
    await find('.choice .fieldErrTooltiptext', 'Not today.');
    expect(wrongRows()).toEqual([expect.stringContaining('Assam, large')]);
  });

  // With one chosen row the column can mean just that row. With two it would be a guess, so the
  // message appears in the alert box and no row is marked.
  test.each([
    [['Assam, large'], [expect.stringContaining('Assam, large')], '.choice'],
    [['Assam, large', 'Earl Grey, small'], [], '#customAlertBox *'],
  ])('stands at a row after a finish only if one is chosen: %s', async (chosen, expected, place) => {
    await open('order_pad');
    for (const name of chosen) await type(name, 'Quantity', '5');
    refuse('finish', 'qty');
    await press('Finish');
    await find(place, 'Not today.');
    expect(wrongRows()).toEqual(expected);
    if (!expected.length) await press('OK');
  });

  test('opens the row that has the field', async () => {
    await open('store_check');
    await press('Next');
    const row = await choice('Renew price tags');
    row.querySelector('input')!.click();
    // Fills in the result, so that the page's own check passes and the refusal of the server is
    // reached.
    transaction().fields.fill({ 'Detail3.4.result': 'D' });
    refuse('next', 'result');
    await press('Next');
    // The open row is the very element found before: showing the fault does not build the row
    // anew.
    expect((await find('.choice.open .fieldErrTooltiptext', 'Not today.')).closest('.choice')).toBe(row);
  });
});

test('a row is added by the pack, counted, and taken away with the last one', async () => {
  await open('store_check');
  await press('Next');
  await press('Next');
  await press('Add End of aisle');
  // The pieces of the second row of form 4. A pack has 5 of them, so adding gives 5 and one more
  // makes 10.
  const pieces = () => transaction().data.getRow(4, 2)!.values.qty_1;
  await vi.waitFor(() => expect(pieces()).toBe('5'));
  (await find<HTMLButtonElement>('.choice.chosen .more')).click();
  expect([pieces(), await isTicked('End of aisle')]).toEqual(['10', true]);
  // Two packs are taken away, from 10 to 5 to 0, and with the last one the row loses its tick.
  for (const _ of [1, 2]) (await find<HTMLButtonElement>('.choice.chosen .less')).click();
  await vi.waitFor(async () => expect(await isTicked('End of aisle')).toBe(false));
  // The tick box adds a first pack as the button did, so the count is 5 again.
  (await choice('End of aisle')).querySelector('input')!.click();
  await vi.waitFor(() => expect(pieces()).toBe('5'));
});

test('who looks at what a card has to show chooses the card, and the script hears of it', async () => {
  await open('store_check');
  const heard: string[] = [];
  // Picks arguments by position: the second is the action, the fifth the name and the eighth the
  // value. The value is read as JSON for 'usagedata' alone. `join` puts commas between the three
  // parts, so an empty name gives 'itemchange,,'.
  const listen = (_form: string, action: string, ...[, , name, , , value]: string[]) =>
    void heard.push([action, name, action === 'usagedata' ? JSON.parse(value!)[0].DOC_NAME : ''].join());
  Object.assign(window, { localItemChange: listen });
  registerLocalItemChange('store_check');
  onTestFinished(() => forgetLocalItemChange('store_check'));
  await press('Next');
  await press('Next');
  await press('stand.png');
  await find('.documentName', 'stand.png');
  await press('Back');
  // The order matters: the card is chosen first, and the document is reported after that.
  await vi.waitFor(() => expect(heard).toEqual(['itemchange,select,', 'itemchange,,', 'usagedata,,stand.png']));
  expect(await isTicked('Counter stand')).toBe(true);
});

test('a row that is chosen again still has its documents', async () => {
  await open('store_check');
  await press('Next');
  await press('Next');
  // Waits until the page with the cards is there, since the next lines go past the screen and work
  // on the transaction itself.
  await choice('End of aisle');
  const { selection, data } = transaction();
  selection.hostOf(4).setValue('Detail4.2.photos', 'R1');
  // Unticking and ticking again must bring back the document value, although typed quantities are
  // emptied by unticking.
  await selection.tick(4, 2, false);
  await selection.tick(4, 2, true);
  expect(data.getRow(4, 2)!.values.photos).toBe('R1');
});

test('taxes follow a changed percentage, and are saved with their line', async () => {
  await open('van_sale', { mode: 'E', keyValues: 'VS-1001' });
  // Reads the saved record again at each call, and gives percentage and amount of the tax lines on
  // its first form 2 row.
  const taxes = () => {
    const row = recordsOf(suite.company, 'van_sale')[0]!.find(({ formNo }) => formNo === 2)!;
    return readTaxLines(row.taxes).map(({ values }) => [values.tax_perc, values.tax_amt]);
  };
  await press('Taxes2');
  (await find('.line-list [role=button]', 'VAT-Value added tax')).click();
  const percent = await find<HTMLInputElement>('input[id$=tax_perc]');
  const amount = () => document.querySelector<HTMLInputElement>('input[id$=tax_amt]')!.value;
  const before = Number(amount());
  percent.value = '14';
  percent.dispatchEvent(new Event('change', { bubbles: true }));
  // Doubling the percentage has to double the amount. Comparing to one decimal allows a difference
  // below 0.05 from rounding.
  await vi.waitFor(() => expect(Number(amount())).toBeCloseTo(2 * before, 1));
  await press('Done');
  await press('Back');
  await finish();
  // The changed percentage is saved with the line, and the second tax keeps its 1.50.
  expect(taxes()).toEqual([
    ['14', expect.anything()],
    ['1.50', expect.anything()],
  ]);
});

test('without a network, the taxes of a changed line are shown as unknown', async () => {
  await open('van_sale', { mode: 'E', keyValues: 'VS-1001' }, 'true');
  await find('.line-list [role=button]');
  suite.network = false;
  state.offline = true;
  transaction().fields.fill({ 'Detail2.1.qty': '50' });
  // `fill` sets the quantity, and the item change is then started by hand, as no field on the
  // screen was left.
  await transaction().fields.itemChange('Detail2.1.qty');
  await press('Taxes2');
  const vat = await find('.line-list [role=button]', 'VAT-Value added tax');
  // The percentage is still known, but the base and the amount belong to the old quantity and give
  // way to dashes.
  expect(vat.textContent).toContain('On – @ 7.00 % = –');
  state.offline = false;
});
