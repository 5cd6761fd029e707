import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../server/for-tests.ts';
import { startSession } from '../../test/session.ts';
import { replacePlainAlert } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { scanBarcode, shareWithWatch, storeGpsTrackingRecords, uploadCallLog } from './device-services.ts';

let suite: TestSuite;
let messages: string[];
beforeEach(() => {
  suite = startSession();
  messages = [];
  replacePlainAlert((message) => messages.push(message));
});
const sent = (action: string) => suite.requests.filter(({ url, body }) => (url + body).includes(action));

test('only the calls that the user chooses are sent', async () => {
  const calls = [
    { number: '+91 1', cachedName: 'Asha' },
    { number: '+91 2', cachedName: 'Ravi' },
  ];
  vi.spyOn(nativeShell, 'exec').mockResolvedValue(calls);
  uploadCallLog();
  await page.getByText('Ravi').click();
  await page.getByRole('button', { name: 'Done' }).click();
  await expect.poll(() => sent('CALL_LOG_DATA')).toHaveLength(1);
  const { body } = sent('CALL_LOG_DATA')[0]!;
  expect(JSON.parse(new URLSearchParams(body).get('RESULT')!)).toEqual([calls[1]]);
  suite.try('no');
  uploadCallLog();
  await page.getByText('Asha').click();
  await page.getByRole('button', { name: 'Done' }).click();
  await expect.poll(() => messages).toEqual([expect.stringContaining('The server has not done this')]);
});

test('the way of the device is told where there is one, and a failure is too', async () => {
  await storeGpsTrackingRecords('false', 'visit');
  expect(suite.requests).toEqual([]);
  await storeGpsTrackingRecords('<R/>', 'visit');
  expect(sent('UPDATE_SOURCE=visit')).toHaveLength(1);
  suite.try('status500');
  await storeGpsTrackingRecords('<R/>', 'visit');
  expect(messages).toEqual([expect.stringMatching(/^Error :getGeoFenceRecord :: /)]);
});

test('a barcode, and what keeps it from being read', async () => {
  const answer = { onSuccess: vi.fn(), onFailure: vi.fn() };
  const exec = vi.spyOn(nativeShell, 'exec').mockResolvedValue({ text: '4006381333931' });
  await scanBarcode('IOS', answer);
  exec.mockRejectedValue(new Error('no light'));
  await scanBarcode('Android', answer);
  expect(exec.mock.calls.map(([service]) => service)).toEqual(['BarcodeScanner', 'CsZBar']);
  expect([answer.onSuccess.mock.calls, answer.onFailure.mock.calls]).toEqual([[['4006381333931']], [['no light']]]);
  expect(messages).toEqual(['Scanning failed: no light']);
});

test('the watch gets the third text first', () => {
  const shareCredentialForWatch = vi.fn();
  vi.stubGlobal('plugins', { WatchPlugin: { isWatchConnected: (run: () => void) => run(), shareCredentialForWatch } });
  shareWithWatch('x', 'y', 'z');
  vi.unstubAllGlobals();
  expect(shareCredentialForWatch).toHaveBeenCalledExactlyOnceWith(['z', 'x', 'y']);
});
