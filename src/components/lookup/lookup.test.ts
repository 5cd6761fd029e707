/*
 * These tests run the look-up picker in a browser against a simulated suite, which is started anew
 * before each test. Most show the picker alone and compare the rows that it emits, through single
 * and multiple choice, searches, failures and the tree of managers. Others call the helpers for
 * names, keys and templates directly. The last one goes through the public functions that load and
 * open a look-up, and counts the requests that reach the suite.
 */
import { application, show, startPage } from '../core/for-tests.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../server/for-tests.ts';
import { exportToWindow } from '../../base/index.ts';
import { writePophelpAnswer } from '../../contract/index.ts';
import { readLookupRows } from '../core/lookup-rows.ts';
import { loadLookup, openLookup } from './open-lookup.ts';
import { PophelpPickerComponent } from './pophelp-picker.ts';
import { fillTemplate, keysOf, nameOf, type LookupRow } from './pophelp-service.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
});

const request = { OBJ_NAME: 'sales_order', FIELD_NAME: 'cust_code' };
/**
 * Shows the picker and waits until rows or the words for an empty list have come, so that tests
 * can click at once. `chosen` gives the record texts of the latest choice, or undefined while
 * nothing has been handed over.
 */
async function open(settings: object) {
  const onSelectPophelpDetails = vi.fn<(rows: LookupRow[]) => void>();
  const element = await show(PophelpPickerComponent, { request, onSelectPophelpDetails, ...settings });
  element.style.height = '500px';
  await expect.poll(() => element.textContent).toMatch(/Albion|Nothing/);
  return { element, chosen: () => onSelectPophelpDetails.mock.lastCall?.[0].map(({ id }) => id) };
}

test('the second tap on a row hands it over, taps on two rows do not', async () => {
  const { chosen } = await open({ multi_opt: '0' });
  // One tap on each of two rows only moves the choice. The next tap hits the row that is chosen
  // already, and so hands it over.
  for (const name of ['Albion Stores', 'Blue Anchor Deli']) await page.getByText(name).click();
  expect(chosen()).toBeUndefined();
  await page.getByText('Blue Anchor Deli').click();
  expect(chosen()).toEqual(['Blue Anchor Deli (C1002)']);
});

// The second column is what has been handed over before "Done" is pressed: nothing in "simple",
// but the rows themselves in "vxqlayout".
test.each([
  ['simple', undefined],
  ['vxqlayout', ['Albion Stores (C1001)']],
])('"Select All" in the layout %s chooses what the search has left', async (layoutTemplName, atOnce) => {
  const { chosen } = await open({ multi_opt: '1', layoutTemplName, showSearch: true });
  // The words stand in another order than in "Albion Stores", so each must be looked for by
  // itself.
  await page.getByRole('searchbox').fill('stores albion');
  await page.getByText('Select All').click();
  expect(chosen()).toEqual(atOnce);
  await page.getByRole('button', { name: 'Done' }).click();
  expect(chosen()).toEqual(['Albion Stores (C1001)']);
});

test('rows stay chosen when another search brings the others', async () => {
  // C1003 is chosen from the start, though the typed "albion" does not bring its row. It must
  // still be in the result.
  const { chosen } = await open({ multi_opt: '1', showSearch: true, typed: 'albion', filterValue: ['C1003'] });
  await page.getByText('Albion Stores').click();
  await page.getByRole('searchbox').fill('blue');
  await page.getByText('Blue Anchor Deli').click();
  await page.getByRole('searchbox').fill('zzz');
  // Even a search without a hit must leave the three chosen rows as they are.
  await expect.element(page.getByText('Nothing found')).toBeVisible();
  await page.getByRole('button', { name: 'Done' }).click();
  expect(chosen()?.toSorted()).toEqual(['Albion Stores (C1001)', 'Blue Anchor Deli (C1002)', 'Cedar & Sons (C1003)']);
});

test('an earlier choice is not lost when the rows do not come', async () => {
  // The first request fails, and "Done" stays disabled: the picker has only the key C1003 by then,
  // not the row that it must hand over.
  suite.try('status500');
  const onSelectPophelpDetails = vi.fn<(rows: LookupRow[]) => void>();
  await show(PophelpPickerComponent, { request, multi_opt: '1', filterValue: ['C1003'], onSelectPophelpDetails });
  const done = page.getByRole('button', { name: 'Done' });
  const retry = page.getByRole('button', { name: 'Try again' });
  await expect.element(retry).toBeVisible();
  await expect.element(done).toBeDisabled();
  await retry.click();
  await done.click();
  expect(onSelectPophelpDetails.mock.lastCall![0].map(({ id }) => id)).toEqual(['Cedar & Sons (C1003)']);
});

// The last column is 1 when rows must be listed and 0 when not. Mode "-1" lists none for a field
// that has rows in mode "".
test.each([
  ['-1', 'cust_code', 0],
  ['', 'cust_code', 1],
  ['1', 'remarks', 0],
])('the mode "%s" for the field %s lists rows: %i', async (multi_opt, FIELD_NAME, some) => {
  const element = await show(PophelpPickerComponent, { request: { ...request, FIELD_NAME }, multi_opt });
  // Waits for the loader to go first; otherwise a count of 0 could just mean that the rows are
  // still to come.
  await expect.poll(() => element.querySelector('#angPophelpLoader')).toBeNull();
  await expect.poll(() => Number(element.querySelectorAll('.qv-lookup-row').length > 0)).toBe(some);
});

// In the first case "id" is a plain column, so the record text is put together as "North (7)". In
// the second it already has the form of a name with keys, and is kept.
test.each([
  ['an ordinary column', [{ id: '7', descr: 'North' }], ['North (7)']],
  ['the text of the record', [{ descr: 'North', id: 'Region North (7,N)' }], ['Region North (7,N)']],
])('the column "id" of a look-up may be %s', (_, rows, ids) => {
  expect(readLookupRows(writePophelpAnswer({ rows })).map(({ id }) => id)).toEqual(ids);
});

test.each([
  ['', 'Nothing to choose from.'],
  ['false', /cannot be read/],
])('a look-up that the suite answers by "%s" says so in words', async (answer, words) => {
  // Replaces the function on the window by which the suite is asked, so the picker gets exactly
  // this answer.
  exportToWindow({ askSuite: async () => answer });
  await show(PophelpPickerComponent, { request });
  await expect.element(page.getByText(words)).toBeVisible();
});

test('a manager is chosen together with all his people, not only with those that a search shows', async () => {
  const onSelectPophelpDetails = vi.fn<(rows: LookupRow[]) => void>();
  await show(PophelpPickerComponent, {
    request: { OBJ_NAME: 'sales_team', FIELD_NAME: 'report_to' },
    layoutTemplName: 'datatree',
    layout: { value: 'user_id, emp_name', parent: 'report_to' },
    showSearch: true,
    onSelectPophelpDetails,
  });
  const press = (name: string) => page.getByRole('treeitem', { name: new RegExp(name) }).click();
  const search = (text: string) => page.getByRole('searchbox').fill(text);
  // Presses "Done" each time and reads the latest result. The picker stays on the page, so the
  // choice goes on from one step to the next. The sorting keeps the order of the rows out of the
  // comparison.
  const chosen = async () => {
    await page.getByRole('button', { name: 'Done' }).click();
    return onSelectPophelpDetails.mock.lastCall![0].map((row) => row.user_id).toSorted();
  };
  await press('Omar');
  expect(await chosen()).toEqual(['ANIL', 'BEA', 'MAYA', 'OMAR']);
  await press('Bea');
  // Without Bea, not all of Omar's people are chosen any more, so he drops out as well, while Anil
  // and Maya stay.
  expect(await chosen()).toEqual(['ANIL', 'MAYA']);
  await search('hugo');
  await press('Hugo');
  await search('regional');
  // Under this search the press adds Omar alone: Bea, who was taken out before, does not come
  // back. Hugo, chosen under the search before, stays too.
  await press('Omar');
  await search('');
  expect(await chosen()).toEqual(['ANIL', 'HUGO', 'MAYA', 'OMAR']);
  await press('Jiro');
  // Jiro's press adds Ines as well.
  expect(await chosen()).toEqual(['ANIL', 'HUGO', 'INES', 'JIRO', 'MAYA', 'OMAR']);
  await press('Nora');
  expect(await chosen()).toHaveLength(8);
});

test('names, keys and layouts', () => {
  const id = 'Shop (North) (C1, S2)';
  // Only the last pair of brackets holds keys, so "(North)" remains part of the name. A text
  // without brackets has no keys.
  expect([nameOf(id), keysOf(id), keysOf('Shop')]).toEqual(['Shop (North)', ['C1', 'S2'], []]);
  const row = { NAME: '<i>{{CODE}}</i>', CODE: '1' };
  // An inserted value is escaped and not filled in again, so the `{{CODE}}` inside NAME stays as
  // text. A name that the row does not have stays as it was written.
  expect(fillTemplate('<b>{{ NAME }}</b> {{CODE}} {{NONE}}', row)).toBe(
    '<b>&lt;i&gt;{{CODE}}&lt;/i&gt;</b> 1 {{NONE}}',
  );
});

test('a look-up asks again for other values of the form, and for the rest when the typed text is changed', async () => {
  await application();
  // The rows are counted in the whole document further down, so nothing else may be left on the
  // page.
  document.body.replaceChildren();
  const question = { object: 'sales_order', field: 'cust_code' };
  // Joins the query and the body of each request, so the test need not know which of the two
  // carries a parameter.
  const lookupParameters = () =>
    suite.requests.map(({ url, body }) => new URLSearchParams(`${url.split('?')[1] ?? ''}&${String(body ?? '')}`));
  for (const site of ['S1', 'S2', 'S2'])
    await loadLookup({ ...question, values: { site }, request: { EDITOR_ID: 'e' } });
  // Three calls but two requests: the second call with S2 has the same values and is answered
  // without asking again.
  expect(lookupParameters().map((one) => one.get('PARAMXML'))).toEqual(
    ['S1', 'S2'].map((site) => `<Detail1><site><![CDATA[${site}]]></site></Detail1>`),
  );
  // Empties the array in place, as `lookupParameters` reads this same array.
  suite.requests.length = 0;
  await loadLookup({ object: '', field: 'action', typed: 'x' });
  // `getAll` also proves that ACTION is sent just once when a text was typed.
  expect(lookupParameters()[0]!.getAll('ACTION')).toEqual(['AUTO_SEARCH_POPHELP']);

  // Not awaited yet: the promise settles only when the dialog closes, and the steps below have to
  // close it.
  const answer = openLookup({ ...question, title: 'Customer', typed: 'albion' });
  await expect.element(page.getByText('Albion Stores')).toBeVisible();
  expect(document.querySelectorAll('.qv-lookup-row')).toHaveLength(1);
  // The first answer held only the row for "albion", so this row can come only from a new request.
  await page.getByRole('searchbox').fill('blue');
  await page.getByText('Blue Anchor Deli').click();
  await page.getByRole('button', { name: 'Done' }).click();
  // The record text is split for the caller into the name and the keys from its brackets.
  expect(await answer).toMatchObject({ value: 'Blue Anchor Deli', keys: ['C1002'] });
});
