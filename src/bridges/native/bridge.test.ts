import { expect, onTestFinished, test, vi } from 'vitest';
import { exec, expectServices } from './bridge.ts';

test.each([
  ['at once if an earlier script has heard the event', Promise.resolve(), 0],
  ['after some seconds if the event was missed', new Promise<void>(() => {}), 5000],
])('services are called %s, and their failure is told', async (_, event, wait) => {
  vi.useFakeTimers();
  const call = vi.fn((_done: unknown, fail: (reason: string) => void) => fail('not ready'));
  vi.stubGlobal('cordova', { exec: call });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  expectServices(event);
  const failure = exec('Device', 'getDeviceInfo').catch((error: Error) => error.message);
  await vi.advanceTimersByTimeAsync(Math.max(0, wait - 1));
  expect(call).toHaveBeenCalledTimes(wait ? 0 : 1);
  await vi.advanceTimersByTimeAsync(1);
  expect(await failure).toBe('not ready');
});
