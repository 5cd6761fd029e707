/*
 * Takes one batch record through the three pages of the editor, from opening the screen to the
 * rows that the test company has saved. The helpers work on the document as a user would, by
 * pressing buttons, filling boxes and scanning. Pages open and scans are answered with a delay, so
 * the steps wait for a heading, a button or a text before they go on. It is one long test, in
 * which later steps build on what earlier ones entered.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { recordsOf, rowsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { openScreen, VeltoConstants } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';

contribute();
let suite: TestSuite;

beforeEach(() => {
  suite = startSession('MAYA');
  VeltoConstants.bmrObjName = 'wo_observ_entry,';
  new WallToWallPanel('Home').enter();
});
/**
 * A label counts before the text. Buttons in an inert part are passed over, and of several with
 * the same name the last in the document is taken.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].findLast(
    (one) => (one.ariaLabel ?? one.textContent) === name && !one.closest('[inert]'),
  );
/**
 * A missing button throws, which makes `waitFor` try again until the page has drawn it.
 */
const press = async (name: string) =>
  (await vi.waitFor(() => button(name) ?? expect.fail(`no button ${name}`))).click();
const heading = (text: string) =>
  vi.waitFor(() => expect(document.querySelector('.editor-header h2')?.textContent).toBe(text));
/**
 * Looks up by id and not by selector: in an id such as `Detail1.1.batch_no`, a selector would read
 * the dots as classes.
 */
const box = (id: string) => document.getElementById(id) as HTMLInputElement;
/**
 * A value that is set by script causes no events, so both that typing would cause are sent, and
 * they bubble to listeners further up.
 */
function enter(id: string, value: string): void {
  box(id).value = value;
  for (const name of ['input', 'change']) box(id).dispatchEvent(new Event(name, { bubbles: true }));
}
function scan(text: string): void {
  const input = document.querySelector<HTMLInputElement>('.scanboxinput')!;
  input.value = text;
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
}
const lines = () => document.querySelectorAll('.line-texts').length;

test('a batch record goes forward and back, is scanned and weighed, and is saved as it was entered', async () => {
  const entry = MenuEntry.of({ objName: 'wo_observ_entry', objType: 'W', title: 'Batch Records' });
  await openScreen('editor', entry);
  await heading('Batch');
  enter('Detail1.1.batch_no', 'B-77');
  enter('Detail1.1.employee_code', 'E00103');
  // Options that the layout does not hold itself come from a scope file.
  expect([...document.querySelectorAll('[id="Detail1.1.goods_group"] option')].map((one) => one.textContent)).toContain(
    'Dairy',
  );
  enter('Detail1.1.goods_group', 'DAI');
  for (const place of ['Gate', 'Hall 2', 'Store']) {
    const next = document.querySelector<HTMLInputElement>('[aria-label="Add a place"]')!;
    next.value = place;
    next.dispatchEvent(new Event('change', { bubbles: true }));
  }
  // Three places give four entries: the last has no class, and the saved way below holds only the
  // three names.
  const marks = [...document.querySelectorAll('.routePlace > span')].map(({ className }) => className);
  expect(marks).toEqual(['fromLocation', 'middleLocation', 'toLocation', '']);
  await press('Next');

  await heading('Weighings');
  // One label tells item and lot; the machine tells the weight.
  scan('{"lot":"L-5","item":"I2001"}');
  scan('M1');
  // The first line must be complete before the next label is scanned.
  await vi.waitFor(() => expect(lines()).toBe(1));
  // The item is unknown, so the lot and the machine scanned after it must not make a second line.
  scan('I9999');
  scan('L-6');
  scan('M1');
  await vi.waitFor(() => expect(document.body.textContent).toContain('I9999 was not found.'));
  // Checked only after the message has appeared: before that, a count of one would prove nothing.
  await vi.waitFor(() => expect(lines()).toBe(1));
  await press('Next');

  await heading('Checks');
  await press('more Samples taken');
  await press('Floor');
  await press('Previous');
  await heading('Weighings');
  // The browser's own way back does the same.
  history.back();
  await heading('Batch');
  // The places that were entered must still be there after going back two pages.
  expect(document.querySelectorAll('.routePlace')).toHaveLength(4);
  await press('Next');
  await heading('Weighings');
  await press('Next');
  await heading('Checks');
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('Transaction Completed #ID BR-1001'));
  const [record] = recordsOf(suite.company, 'wo_observ_entry');
  // Takes the first row of each form, in the order of the pages.
  const [batch, weighing, checks] = [1, 2, 3].map((formNo) => rowsOf(record!, formNo)[0]!.values);
  expect(batch).toMatchObject({ batch_no: 'B-77', goods_group: 'DAI', way: 'Gate|Hall 2|Store' });
  // Nobody typed the net weight: it came with the scan of the machine.
  expect(weighing).toMatchObject({ item_code: 'I2001', lot_no: 'L-5', net: '12.350' });
  // The one press on the samples counter has outlasted the way back to the first page and forward
  // again.
  expect(checks).toMatchObject({ samples: '1', cleaned: '{"MX":"Yes","FL":"No"}' });
  await press('Close');
  await vi.waitFor(() => expect(history.state?.form).toBeUndefined());
});
