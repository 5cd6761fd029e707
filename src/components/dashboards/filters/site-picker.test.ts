/*
 * Tests the choice of sites in a browser, first in the picker alone and then through the filter
 * screen, where Apply has to wait for the search.
 */
import { show, startPage } from '../../core/for-tests.ts';
import { signal } from '@angular/core';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { FilterScreenComponent } from './filter-screen.ts';
import { SitePickerComponent } from './site-picker.ts';

beforeEach(() => void startPage());

test.each([
  ['From S002', 'S001~S003'],
  ['To S003', 'S001~S002'],
])('one end of a range of sites changes (%s), and the lower site comes first', async (end, range) => {
  // Harbour Depot is S001. As the new start it gives S001~S003; as the new end it would give
  // S002~S001, which the picker turns into S001~S002.
  const populateData = vi.fn();
  const filterInfo = { col_name: 'site', col_descr: 'Site', type: '8', changedValue: 'S002~S003' };
  await show(SitePickerComponent, { filterInfo, populateData });
  await page.getByRole('button', { name: end }).click();
  await page.getByText('Harbour Depot').click();
  await page.getByRole('button', { name: 'Done' }).click();
  await expect.poll(() => populateData.mock.lastCall).toEqual([range]);
});

test('a typed site is applied, or the user is asked which one he means', async () => {
  const done = vi.fn();
  const initialFilters = [{ col_name: 'site', col_descr: 'Site', type: '8' }];
  // The screen reads only `filters` and `initialFilters` of its dashboard, so a plain object will
  // do.
  await show(FilterScreenComponent, { dashboard: { filters: signal(initialFilters), initialFilters }, done });
  const box = page.getByRole('combobox', { name: 'All sites' });
  const apply = async () => {
    // The suggestions may cover the button here.
    await userEvent.tab();
    page.getByRole('button', { name: 'Apply' }).element().dispatchEvent(new MouseEvent('click'));
  };
  // "s00" fits several sites, so the text stays unpicked and `apply` stops before `done`.
  await box.fill('s00');
  await apply();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Please choose what "s00" stands for.');
  expect(done).not.toHaveBeenCalled();
  // "s002" fits one site and is chosen by the search, in the server's spelling.
  await box.fill('s002');
  await apply();
  await expect.poll(() => done.mock.lastCall).toMatchObject([[{ changedValue: ['S002'] }]]);
});
