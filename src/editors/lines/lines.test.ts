/*
 * Drives the line list of an order in a browser by keys and clicks, then compares what the page
 * shows with the values in the open transaction or on the test server. Each test gets a new
 * session and a wide viewport, and goes through openLines to form 2. The helpers look up buttons,
 * cells and the transaction anew at each call, because steps may redraw them. Answers come late,
 * so steps that depend on one wait for it before the next key.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { headOf, recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { openScreen, VeltoGlobal } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { contribute as contributeSearch } from '../../search/contribution.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import type { VeltoEditorContainer } from '../screen/index.ts';

contribute();
contributeSearch();
let suite: TestSuite;

const transaction = () => (VeltoGlobal.getInstance().currentScreen as VeltoEditorContainer).transaction;
/**
 * Takes the last match in document order and skips buttons that are hidden or inert. It gives
 * undefined while there is no usable button, so tests can also wait with it until Finish is back.
 */
const find = (name: string) =>
  [...document.querySelectorAll('button')].findLast(
    (button) => (button.ariaLabel ?? button.textContent) === name && button.checkVisibility() && !button.inert,
  );
/**
 * expect.fail throws, so waitFor tries again until the button is there, and a timeout names the
 * missing one.
 */
const press = async (name: string) => (await vi.waitFor(() => find(name) ?? expect.fail(`no button ${name}`))).click();

/**
 * Without keyValues this starts a new order (mode A) with a preset customer; with them, such as
 * 'SO-1140:', it opens that record (mode E) and presets nothing. It returns once form 2 is
 * current, so that the next keys reach the lines.
 */
async function openLines(objName: string, keyValues = ''): Promise<void> {
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName, objType: 'T', title: objName });
  const presets = keyValues ? undefined : { cust_code: 'C1004' };
  await openScreen('editor', entry, { mode: keyValues ? 'E' : 'A', keyValues, presets });
  await press('Next');
  await vi.waitFor(() => expect(transaction().pages.current.formNo).toBe(2));
}

beforeEach(async () => {
  suite = startSession('OMAR');
  await page.viewport(1100, 800);
  // Vitest runs the returned function after each test, so the wide viewport does not carry over.
  return () => page.viewport(414, 896);
});

test('lines are typed into the cells of a table, and a wrong one is not left behind', async () => {
  await openLines('phone_order');
  const rows = () => [...document.querySelectorAll('.cell-table tbody tr')];
  // Joins the first three cells of each row. 'I2001,Rice, long grain,12' is three cells, because
  // the description has a comma of its own.
  const cells = () =>
    rows().map(({ children }) =>
      Array.from(children, ({ textContent }) => textContent)
        .slice(0, 3)
        .join(),
    );
  await userEvent.keyboard('{Alt>}{Insert}{/Alt}i2001{Enter}12{Control>}{Enter}{/Control}');
  await userEvent.keyboard('{Alt>}{Insert}{/Alt}market{Enter}7{Control>}{Enter}{/Control}');
  await vi.waitFor(() => expect(cells()).toEqual(['I2001,Rice, long grain,12', 'market,,7']));
  await press('Finish');
  await vi.waitFor(() => expect(document.querySelector('.gridFault')?.textContent).toContain('No record matches'));
  await vi.waitFor(() => expect(find('Finish')).toBeDefined());
  // The message stops the order once. Then the server decides whether it knows the item.
  await press('Finish');
  await expect.element(page.getByText(/Item is not known/)).toBeVisible();
  await press('OK');
  await vi.waitFor(() => expect(find('Finish')).toBeDefined());
  await userEvent.click(rows()[1]!.children[0]!);
  await userEvent.keyboard('black tea{Enter}');
  await vi.waitFor(() => expect(cells()[1]).toBe('I2017,Black tea,7'));
  await press('Finish');
  await expect.element(page.getByText('Transaction Completed #ID')).toBeVisible();
  // 12 at 1.80 make 21.60, which leaves 126.00 for the 7 of the corrected line, or 18.00 each.
  expect(headOf(recordsOf(suite.company, 'phone_order').at(-1)!).total).toBe('147.60');
});

test('what was typed into the cells of a line stays while another line is opened or deleted', async () => {
  await openLines('phone_order');
  for (const code of ['I2001', 'I2002', 'I2003']) {
    await userEvent.keyboard(`{Alt>}{Insert}{/Alt}${code}{Enter}{Tab}`);
    // The last digit of the code is also the domId of its line: I2002 is awaited at Detail2.2.
    await vi.waitFor(() => expect(transaction().fields.get(`Detail2.${code.at(-1)}.item_descr`)).not.toBe(''));
  }
  const rows = () => transaction().data.getRows(2);
  await userEvent.click(document.querySelector<HTMLElement>('.cell-table tr:nth-child(2) td:nth-child(5)')!);
  await userEvent.selectOptions(document.querySelector<HTMLSelectElement>('.cell-table select')!, 'Pallet');
  await userEvent.click(find('Open line 1')!);
  await press('Done');
  await vi.waitFor(() => expect(transaction().pages.current.domId).toBe(0));
  await userEvent.click(find('Delete line 1')!);
  await press('Cancel');
  expect(rows()).toHaveLength(3);
  await userEvent.click(find('Delete line 1')!);
  await press('OK');
  await vi.waitFor(() => expect(rows()).toHaveLength(2));
  expect(rows().map(({ values }) => [values.item_code, values.packing])).toEqual([
    ['I2002', 'P'],
    ['I2003', ''],
  ]);
});

test('a digit that is typed over a refused value brings the amount', async () => {
  await openLines('phone_order');
  await userEvent.keyboard('{Alt>}{Insert}{/Alt}I2001{Enter}');
  await vi.waitFor(() => expect(transaction().fields.get('Detail2.1.amount')).toBe('1.80'));
  suite.try('errors', { match: 'ITEM_CHANGE' });
  await userEvent.keyboard('4{Enter}');
  await vi.waitFor(() => expect(transaction().faults.all.size).toBe(1));
  // The fault has to be there first, so that the 5 meets a refused 4. It must replace it: 5 × 1.80
  // = 9.00, while 45 would give 81.00.
  await userEvent.click(document.querySelector<HTMLElement>('.cell-table td:nth-child(3)')!);
  await userEvent.keyboard('5{Enter}');
  await vi.waitFor(() => expect(transaction().fields.get('Detail2.1.amount')).toBe('9.00'));
});

test('Escape in a cell brings the old value back into the order, too', async () => {
  await openLines('phone_order');
  await userEvent.keyboard('{Alt>}{Insert}{/Alt}i2001{Enter}12{Enter}');
  const cell = (column: number) => document.querySelectorAll<HTMLElement>('.cell-table tbody td')[column]!;
  const values = () => transaction().rows.list()[0]!.values;
  await vi.waitFor(() => expect(values()).toMatchObject({ item_descr: 'Rice, long grain', amount: '21.60' }));
  // A copy, so that a change made to the row's values in place cannot also change what they are
  // compared with.
  const before = { ...values() };
  for (const [column, keys] of [
    [2, '9'],
    [2, '{Backspace}'],
    [3, '31/02/2027'],
    // The first Escape closes the suggestions.
    [0, 'soap from another shop{Escape}'],
  ] as const) {
    await userEvent.click(cell(column));
    await userEvent.keyboard(`${keys}{Escape}`);
    // Nothing waits here: the old values must be back as soon as the keys are handled.
    expect(values()).toEqual(before);
  }
  // The text of a record that was chosen has changed other fields already.
  await userEvent.click(cell(0));
  await userEvent.keyboard('i2017');
  const option = () => document.querySelector<HTMLElement>('[role=option]');
  await vi.waitFor(() => expect(option()?.textContent).toContain('Black tea'));
  option()!.click();
  await vi.waitFor(() => expect(values().item_descr).toBe('Black tea'));
  await userEvent.keyboard('{Escape}');
  await vi.waitFor(() => expect(values()).toEqual(before));
  await userEvent.click(cell(0));
  await userEvent.keyboard('soap from another shop{Enter}');
  // Enter confirms the unknown text that Escape took back in the loop above, so now the cell tells
  // the fault.
  await vi.waitFor(() => expect(cell(0).title).toContain('No record matches'));
});

test('a filter that was set while choosing rows hides no line of the order', async () => {
  await openLines('sales_order', 'SO-1140:');
  await press('Select');
  await press('Smart Filter');
  await page.getByPlaceholder('Find').fill('rice');
  await press('Done');
  // The dialog and the choice of rows each have a Done button, so the second press must wait until
  // the first one is gone.
  await vi.waitFor(() => expect(document.querySelector('dialog')).toBeNull());
  await press('Done');
  // ListTools ties the filter of a choice to transaction.selection and that of the order's list to
  // the transaction, so "rice" must not reduce the five lines.
  await expect.element(page.getByText(/^5 lines/)).toBeVisible();
});
