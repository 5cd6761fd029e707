import { expect, onTestFinished, test, vi } from 'vitest';
import { exec, execInTime, expectServices } from './bridge.ts';
import { callKeyValues } from './key-values.ts';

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

test('a service that has never answered is waited for only once', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('cordova', { exec: (done: () => void, _: unknown, service: string) => service === 'Quick' && done() });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  expectServices(Promise.resolve());
  const outcome = (service: string) =>
    execInTime(service, 'ask').then(
      () => 'answered',
      () => 'missing',
    );
  const first = outcome('Silent');
  await vi.advanceTimersByTimeAsync(5000);
  // Without another second.
  expect(await Promise.all([first, outcome('Silent'), outcome('Quick')])).toEqual(['missing', 'missing', 'answered']);
});

test('a bridge that gets its call function with the event is a shell from the start', async () => {
  const cordova: { exec?: unknown } = {};
  vi.stubGlobal('cordova', cordova);
  onTestFinished(() => void vi.unstubAllGlobals());
  let begin = () => {};
  expectServices(new Promise<void>((resolve) => (begin = resolve)));
  const answer = exec('Device', 'getDeviceInfo');
  cordova.exec = (done: (value: string) => void) => done('a phone');
  begin();
  expect(await answer).toBe('a phone');
});

test('values by key live in the table of the published SQLite plugin, where the shell has that one', async () => {
  const table = new Map<string, string>();
  const database = {
    sqlBatch(statements: [string, string[]][], done: () => void) {
      for (const [sql, [key, value]] of statements)
        if (sql.startsWith('DELETE')) table.delete(key!);
        else if (sql.startsWith('INSERT')) table.set(key!, value!);
      done();
    },
    executeSql(_: string, [key]: string[], done: (result: object) => void) {
      const rows = [...table].filter(([KEY]) => !key || KEY === key).map(([KEY, VALUE]) => ({ KEY, VALUE }));
      done({ rows: { length: rows.length, item: (index: number) => rows[index] } });
    },
  };
  vi.stubGlobal('cordova', { exec: vi.fn() });
  vi.stubGlobal('sqlitePlugin', { openDatabase: (_: object, done: (opened: object) => void) => done(database) });
  onTestFinished(() => void vi.unstubAllGlobals());
  expectServices(Promise.resolve());
  await callKeyValues('openDatabase', ['SQLITEDB', 'default']);
  await callKeyValues('insertItem', ['a', '1']);
  await callKeyValues('insertItem', ['a', '2']);
  await callKeyValues('insertItem', ['b', '3']);
  await callKeyValues('deleteItem', ['b']);
  expect(await callKeyValues('selectItem', ['a'])).toEqual([{ keyl: 'a', value: '2' }]);
  expect(await callKeyValues('selectALL', [])).toEqual([{ keyl: 'a', value: '2' }]);
});
