import { show, startPage } from '../../core/for-tests.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { SitePickerComponent } from './site-picker.ts';

beforeEach(() => void startPage());

test.each([
  ['From S002', 'S001~S003'],
  ['To S003', 'S001~S002'],
])('one end of a range of sites changes (%s), and the lower site comes first', async (end, range) => {
  const populateData = vi.fn();
  const filterInfo = { col_name: 'site', col_descr: 'Site', type: '8', changedValue: 'S002~S003' };
  await show(SitePickerComponent, { filterInfo, populateData });
  await page.getByRole('button', { name: end }).click();
  await page.getByText('Harbour Depot').click();
  await page.getByRole('button', { name: 'Done' }).click();
  await expect.poll(() => populateData.mock.lastCall).toEqual([range]);
});
