import { show } from '../../core/for-tests.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startSuite, type TestSuite } from '../../../../server/for-tests.ts';
import { exportToWindow } from '../../../base/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { SitePickerComponent } from './site-picker.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startSuite();
  suite.signIn('MAYA');
  localStorage.clear();
  exportToWindow(pageFunctions);
});
afterEach(() => suite.stop());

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
