/*
 * Works the suggestion box in a browser with typing, pasting and leaving it, once with rows given
 * directly and otherwise mostly with a look-up of the test server. The chip tests open it through
 * `openChips` and read back the values that were last reported to the parent. Faults are read from
 * the alert on the page.
 */
import { show, startPage } from '../core/for-tests.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TestSuite } from '../../../server/for-tests.ts';
import { QVAutosuggestComponent } from './autosuggest.ts';
import { addressOfLookup, type SuggestItem } from './suggestions.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
});

/**
 * A locator searches the page anew at each use, so it can be made before a box exists.
 */
const box = page.getByRole('combobox');
const fault = () => document.querySelector('[role=alert]')?.textContent;
/**
 * A hand-made event puts no text into the box by itself; whatever appears there was written by the
 * component. It is cancelable like a real one, so that `preventDefault` has an effect.
 */
const paste = (text: string) => {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  box.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
};

/**
 * The returned function gives the values of the latest report, and undefined before the first one.
 * Settings of a test come last and override the defaults.
 */
async function openChips(settings = {}) {
  const chipDataChange = vi.fn<(chips: SuggestItem[]) => void>();
  const dataSource = addressOfLookup('sales_order', 'cust_code');
  await show(QVAutosuggestComponent, { dataSource, isPophelp: true, qvchipEnable: true, chipDataChange, ...settings });
  return () => chipDataChange.mock.lastCall?.[0].map(({ value }) => value);
}

test('a pasted list becomes the chips that the server knows, each once, and names the others', async () => {
  const chips = await openChips();
  await box.fill('albion');
  await page.getByRole('option', { name: 'Albion Stores (C1001)' }).click();
  // Mixes separators and cases, and repeats the chip C1001. C1003 was pasted first yet ends up
  // last: chips follow the order in which the entries were found, after those already there.
  paste('c1003\nC1001\tC1002\nX9');
  await expect.poll(fault).toBe('Not found: X9');
  expect(chips()).toEqual(['C1001', 'C1002', 'C1003']);
  // The first press only marks C1003, so there are still three chips; the second removes it.
  await userEvent.keyboard('{Backspace}');
  expect(chips()).toHaveLength(3);
  await userEvent.keyboard('{Backspace}');
  expect(chips()).toEqual(['C1001', 'C1002']);

  suite.network = false;
  paste('C1004,C1005');
  await expect.poll(fault).toMatch(/network|reach|server/i);
  // The space after the comma was not pasted: the component writes the codes back when the look-up
  // fails, so nothing is lost.
  await expect.element(box).toHaveValue('C1004, C1005');
  expect(chips()).toHaveLength(2);
});

test('a single pasted code becomes a chip, and another word is searched for', async () => {
  const chips = await openChips();
  await box.click();
  paste('c1004');
  await expect.poll(chips).toEqual(['C1004']);
  // No entry has this code, so the word is searched for as if it had been typed.
  paste('albion');
  await page.getByRole('option', { name: 'Albion Stores (C1001)' }).click();
  expect(chips()).toEqual(['C1004', 'C1001']);
});

test('of two equal chips, Backspace removes one', async () => {
  const chips = await openChips({ dataSource: [{ CODE: 'n' }], isPophelp: false, duplicateAllow: true });
  await box.click();
  // Each Enter picks the entry and empties the box, so the second "n" starts afresh.
  await userEvent.keyboard('n{Enter}n{Enter}');
  expect(chips()).toEqual(['n', 'n']);
  // Chips are removed by position; removing by value would take both.
  await userEvent.keyboard('{Backspace}{Backspace}');
  expect(chips()).toEqual(['n']);
});

test('a typed name counts when only one entry suits, also when the box is left before the answer', async () => {
  const chips = await openChips();
  await userEvent.type(box, 'blue anchor');
  // The box is left before the search delay of 250 milliseconds has passed, so the pick has to
  // happen when the answer comes.
  (box.element() as HTMLElement).blur();
  await expect.poll(chips).toEqual(['C1002']);
  // More than one entry suits "st", so none is picked and the user is asked to choose.
  await userEvent.type(box, 'st');
  (box.element() as HTMLElement).blur();
  await expect.poll(fault).toBe('Please choose what "st" stands for.');
  expect(chips()).toHaveLength(1);
});

test('outside of chips the picked entry goes to the parent and stays in the box', async () => {
  const onSelectionChange = vi.fn();
  const dataSource = [
    { CODE: 'n', NAME: 'North', IMAGE: '/none.png' },
    { CODE: 's', NAME: 'South' },
  ];
  // The names in the templates match the columns whatever their case: `<Code>` reads CODE, which
  // makes "North (n)".
  const displayMetadata = { suggestMetadata: '<name>  (<Code>)', chipMetadata: '<name>', valueFields: 'code' };
  await show(QVAutosuggestComponent, { dataSource, displayMetadata, onSelectionChange });
  await box.click();
  // The entry shows its first letter, because its picture cannot be loaded.
  await expect.element(page.getByRole('option', { name: 'N North (n)' })).toBeVisible();
  // Only North is left in the list, so Enter can pick it without marking it first.
  await box.fill('nor');
  await userEvent.keyboard('{Enter}');
  await expect.element(box).toHaveValue('North');
  expect(onSelectionChange).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ value: 'n', displayChipText: 'North' }),
  );
});
