/*
 * Opens a whole dashboard against the test suite's server while each read of `localStorage`
 * throws, and expects its data to show and the error's text to stay off the page.
 */
import '@angular/compiler';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { startSuite } from '../../../server/for-tests.ts';
import { exportToWindow } from '../../base/index.ts';
import { pageGlue } from '../../bridges/bundle/index.ts';
import { loadComponentDashboard } from '../../bridges/bundle/loader.ts';
import { pageFunctions } from '../../reports/component-dashboard/page-glue/index.ts';

test('a dashboard opens in a browser that blocks web storage', async () => {
  const get = () => {
    throw new DOMException('The request was denied.', 'SecurityError');
  };
  // This comes before the suite starts and the dashboard loads, so that their code meets the
  // blocked storage from the beginning.
  Object.defineProperty(window, 'localStorage', { get, configurable: true });
  const suite = startSuite();
  suite.signIn('MAYA');
  pageGlue.load = async () => exportToWindow(pageFunctions);
  document.body.append(Object.assign(document.createElement('div'), { id: 'sales_pulse' }));
  await loadComponentDashboard('sales_pulse');
  await expect.element(page.getByText('SO-').first()).toBeVisible();
  // The word is from the message of the exception thrown above.
  expect(document.body.textContent).not.toContain('denied');
  suite.stop();
});
