/*
 * Checks the job tile and its detail view in a real browser page, against the test server that
 * startPage sets up. The first test covers the marking of cells alone, the second the list and its
 * timer, the third the way from a press on a job to its results and its file. The export is a
 * mock, so that the file's content can be read.
 */
import { show, startPage } from '../../../core/for-tests.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../../../server/for-tests.ts';
import type { BackgroundJob } from '../../../../contract/index.ts';
import { resultKindOf } from './job-detail.ts';
import { BackgroundJobStatusComponent } from './job-status.ts';

let suite: TestSuite;
const exportToFile = vi.fn<(file: { data: Blob }) => Promise<void>>();
beforeEach(() => {
  // Started anew for each test, with the mock in place of the page's own export.
  suite = startPage({ exportToFile });
});
afterEach(() => {
  // Done here and not at the end of the test, so that a failed expectation can't leave fake timers
  // to the next one.
  vi.useRealTimers();
});

/**
 * A finished job without errors, on which a test changes just the fields it is about.
 */
const job = (rest: Partial<BackgroundJob>): BackgroundJob => ({
  ...{ jobTitle: 'Outlets', objDescr: 'Customers', objName: 'customer', jobId: 'J-203', errorRec: 0, percentage: 100 },
  ...rest,
});

// The second row proves that an error wins over a success in the same cell; the fourth, that case
// matters. Null and numbers must not throw.
test.each([
  ['2 records: ERROR', 'error'],
  ['java.Exception: SUCCESS', 'error'],
  ['SUCCESS', 'success'],
  ['success', 'plain'],
  [null, 'plain'],
  [203, 'plain'],
])('the cell "%s" is drawn as %s', (text, form) => expect(resultKindOf(text)).toBe(form));

test('jobs are read again while one runs, and each says how it has ended', async () => {
  // Only the interval is faked. The polling below needs real timeouts to go on.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const refresh = vi.fn();
  // One job for each state: running, ended with a failed record, stopped by a message, and done
  // without an error count.
  const data = [
    job({ percentage: 40 }),
    job({ jobId: 'J-2', errorRec: 1 }),
    job({ jobId: 'J-3', percentage: 0, errorMsg: 'No file.' }),
    job({ jobId: 'J-4', errorRec: undefined }),
  ];
  const element = await show(BackgroundJobStatusComponent, { dashboardData: { data }, refresh });
  await expect
    .poll(() => [...element.querySelectorAll('.qv-job')].map((one) => one.textContent?.trim()))
    .toEqual([
      'Uploading Outlets : Customers (J-203)',
      expect.stringMatching(/^Outlets : Customers \(J-2\).*1 record has failed$/),
      expect.stringMatching(/^Outlets.*No file\.$/),
      expect.stringMatching(/\(J-4\)\s*Done$/),
    ]);
  // With a pause of 5000 milliseconds, 10,000 give two ticks.
  vi.advanceTimersByTime(10_000);
  expect(refresh).toHaveBeenCalledTimes(2);
  // Without its first entry the list has no running job. The count stays at two only if no timer
  // is left, the earlier component's included.
  await show(BackgroundJobStatusComponent, { dashboardData: { data: data.slice(1) }, refresh });
  vi.advanceTimersByTime(10_000);
  expect(refresh).toHaveBeenCalledTimes(2);
});

test('a job shows its results and hands over its file; one that is gone says so', async () => {
  const data = [job({ batchId: 'B-203' }), job({ jobId: 'J-1', jobTitle: 'Old' })];
  await show(BackgroundJobStatusComponent, { dashboardData: { data } });
  await page.getByRole('button', { name: 'Outlets' }).click();
  await expect.element(page.getByText('ERROR: the region is missing')).toHaveClass('qv-job-error');
  // The first download is answered with an error, the second goes through. This shows that the
  // button works again after a failure.
  suite.try('status500', { match: 'backgroundJobFile' });
  await page.getByRole('button', { name: 'Download File' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('500');
  await page.getByRole('button', { name: 'Download File' }).click();
  await vi.waitFor(() => expect(exportToFile).toHaveBeenCalledOnce());
  expect(await exportToFile.mock.calls[0]![0].data.text()).toContain('Quay Kiosk,SUCCESS');
  await page.getByRole('button', { name: 'Close' }).click();
  await page.getByRole('button', { name: 'Old' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The server no longer knows this job.');
});
