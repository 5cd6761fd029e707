/*
 * Checks how data models, data sources and saved layouts are loaded, copied for use without a
 * network and dropped again. The tests take their services from the injector of the running
 * application, while the answers come from the suite, from a stub in `window.datamodel` or from a
 * replaced `askSuite`. Streams pass through `listen`, so a test can compare what was emitted and
 * in which order. Local storage and the suite are shared state: the user and site set before each
 * test decide which copies can be found.
 */
import { application, startPage } from '../../core/for-tests.ts';
import type { Observable } from 'rxjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TestSuite } from '../../../../server/for-tests.ts';
import { exportToWindow, VeltoGlobal } from '../../../base/index.ts';
import { componentCopies, type PageFunctions } from '../../../contract/index.ts';
import { DataModelService } from '../../core/data-models.ts';
import { DashboardService } from './dashboard-service.ts';
import { ExploreReportStore } from './explore-reports.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
  Object.assign(localStorage, { userName: 'MAYA', siteCode: 'S001' });
});
afterEach(() => {
  // A stub that stayed on the window would answer the data model requests of later tests in place
  // of the server.
  delete (window as { datamodel?: unknown }).datamodel;
});

/**
 * Returns the array at once and keeps filling it, so values emitted during the subscription are
 * there immediately and later ones need a poll. An error becomes the last entry, 'failed'.
 */
function listen(stream: Observable<unknown>): unknown[] {
  const heard: unknown[] = [];
  stream.subscribe({ next: (value) => heard.push(value), error: () => heard.push('failed') });
  return heard;
}
/**
 * The key must be spelled as the service emits it, since whole values are compared.
 */
const loading = { reponse: 'loading' };

test('each request for a data model gets its own answer, from the shell or the server', async () => {
  const { injector } = await application();
  const models = injector.get(DataModelService);
  const answers: ((answer: unknown) => void)[] = [];
  // Takes the fifth argument, the success callback, and keeps it, so that the test decides when
  // and in which order requests are answered.
  const getDefaultDataModel = vi.fn((...[, , , , success]: ((answer: unknown) => void)[]) => answers.push(success!));
  Object.assign(window, { datamodel: { getDefaultDataModel } });
  const [first, second] = ['SITE=A/1', 'SITE=B'].map((scope) =>
    listen(models.getDataModelData('stock', `${scope}&Y=1`, 'SITE', true)),
  );
  // Only the SITE part of "SITE=A/1&Y=1" becomes the scope, with its slash turned into "~". The
  // full filter keeps the slash and ends with "&".
  expect(getDefaultDataModel).toHaveBeenNthCalledWith(
    1,
    'stock',
    'SITE=A~1',
    'SITE=A/1&Y=1&',
    true,
    expect.anything(),
    expect.anything(),
  );
  // The second request is answered first, and as JSON text. A callback shared by both requests
  // would mix up the answers.
  answers[1]!('{"rows": 2}');
  answers[0]!({ rows: 1 });
  expect([first, second]).toEqual([
    [loading, { rows: 1 }],
    [loading, { rows: 2 }],
  ]);

  // Without the shell's object the same service asks the server.
  delete (window as { datamodel?: unknown }).datamodel;
  const read = () => listen(models.getDataModelData('customer'));
  const onlineAnswers = read();
  await expect.poll(() => onlineAnswers[1]).toHaveProperty('DETAILS');
  // The customers were read before the network went, so their copy answers. Items were never read,
  // and that request fails.
  suite.network = false;
  const copy = read();
  await expect.poll(() => copy[1]).toEqual(onlineAnswers[1]);
  const unknown = listen(models.getDataModelData('item'));
  await expect.poll(() => unknown).toEqual([loading, 'failed']);
});

test.each([
  ['a refusal', '{"status": "error", "message": "You may not see this."}', 'You may not see this.'],
  ['an answer without anything', 'null', 'cannot be read'],
])('%s leaves the last copy of a source as it is', async (_, refusal, words) => {
  // The first load leaves a copy and the second is refused. With the one-time answers used up, the
  // spy calls the real function, which has no network, so the third load shows what the copy
  // holds.
  const dashboards = (await application()).injector.get(DashboardService);
  const ask = vi.spyOn(window as unknown as PageFunctions, 'askSuite');
  const load = (refreshedAt: number) => dashboards.getData({ type: 'Servlet', value: 'Sales' }, [], refreshedAt);
  ask.mockResolvedValueOnce('{"data": [{"A": 1}]}');
  await load(0);
  ask.mockResolvedValueOnce(refusal);
  await expect(load(1)).rejects.toThrow(words);
  suite.network = false;
  expect(await load(2)).toEqual({ answer: { data: [{ A: 1 }] }, isCopy: true });
});

test('after a refresh each data model comes anew once, whatever it is filtered by', async () => {
  const dashboards = (await application()).injector.get(DashboardService);
  const requests: string[] = [];
  const getDefaultDataModel = (
    ...[, scope, , isRefresh, succeed]: [string, string, string, boolean, (rows: []) => void]
  ) => {
    requests.push(`${scope} ${isRefresh}`);
    succeed([]);
  };
  // The stub notes scope and refresh flag, then answers at once with no rows.
  Object.assign(window, { datamodel: { getDefaultDataModel } });
  const source = { type: 'DataModel', value: 'stock', scope_key: 'SITE' };
  const ask = (SITE: string, GROUP: string, refreshedAt: number) => {
    const filters = Object.entries({ SITE, GROUP }).map(([col_name, changedValue]) => ({
      col_name,
      col_descr: '',
      type: 1,
      changedValue,
    }));
    // GROUP is not in `scope_key`, so it never shows in the noted scope: Ax and Ay both ask for
    // "SITE=A".
    return dashboards.getData(source, filters, refreshedAt);
  };
  await ask('A', 'x', 0);
  const now = Date.now();
  // For a refresh at `now`, A and B each ask anew at their first load only; Ay, By and the second
  // Ax send false. The later time `now + 1000` makes A ask anew once more.
  for (const [site, group] of ['Ax', 'Ay', 'Bx', 'By', 'Ax']) await ask(site!, group!, now);
  await ask('A', 'x', now + 1000);
  expect(requests).toEqual([
    'SITE=A false',
    'SITE=A true',
    'SITE=A false',
    'SITE=B true',
    'SITE=B false',
    'SITE=A false',
    'SITE=A true',
  ]);
});

test('a layout is kept when the server has taken it, and goes when it is deleted', async () => {
  const reports = (await application()).injector.get(ExploreReportStore);
  // This subscription stays open through the save, so its last entry shows whether the list of
  // layouts follows.
  const layouts = listen(reports.getAllLayoutByObject('sales ? x', false));
  await expect.poll(() => layouts.at(-1)).toMatchObject({ allLayoutPref: { MY_LAYOUT: [] } });
  suite.try('errors', { match: 'exploreReport' });
  await expect(reports.saveExploreReport('sales ? x', '2027', { rows: ['a'] })).rejects.toThrow(
    'The server refused this.',
  );
  // A copy has the object name and the layout name joined by "_" as its key. A refused save must
  // not leave one, or the page would show a layout that the server lacks.
  expect(componentCopies.get('sales ? x_2027')).toBeNull();

  await reports.saveExploreReport('sales ? x', '2027', { rows: ['a'] });
  await expect.poll(() => layouts.at(-1)).toMatchObject({ allLayoutPref: { MY_LAYOUT: [{ prefName: '2027' }] } });
  // With the list emptied, the next read proves that the saved layout comes from the copy, at once
  // and without a request.
  suite.requests.length = 0;
  expect(listen(reports.getExploreReport('MAYA', 'sales ? x', '2027')).at(-1)).toEqual({ rows: ['a'] });
  expect(suite.requests).toEqual([]);

  await reports.deleteExploreReport('sales ? x', '2027');
  const gone = listen(reports.getExploreReport('MAYA', 'sales ? x', '2027'));
  await expect.poll(() => gone).toEqual([{}, '']);
});

test('a layout that comes without its report is none, and leaves no copy', async () => {
  const reports = (await application()).injector.get(ExploreReportStore);
  exportToWindow({ askSuite: async () => '{"result":"success"}' });
  // The second round would find a copy if the first had wrongly kept the incomplete answer.
  for (const _ of [1, 2]) {
    const report = listen(reports.getExploreReport('MAYA', 'sales', 'Half'));
    await expect.poll(() => report.at(-1)).toBe('');
  }
  expect(componentCopies.get('sales_Half')).toBeNull();
  exportToWindow({ askSuite: async () => 'null' });
  await expect(reports.loadLayouts('sales')).rejects.toThrow('cannot be read');
});

test('the next user gets no layout of the one before', async () => {
  const reports = (await application()).injector.get(ExploreReportStore);
  await reports.saveExploreReport('sales', 'Mine', { rows: [1] });
  // The change of user has to reach the suite, the storage and the page's sign-in state before the
  // same layout name is asked for again.
  suite.signIn('OMAR');
  localStorage.userName = 'OMAR';
  VeltoGlobal.getInstance().setSignedIn(true);
  const report = listen(reports.getExploreReport('OMAR', 'sales', 'Mine'));
  await expect.poll(() => report).toEqual([{}, '']);
});

test('filters leave the number of a data model as it is', async () => {
  const dashboards = (await application()).injector.get(DashboardService);
  const source = { type: 'datamodel', value: 'customer', callbackJSFunction: 'updateCacheDatamodel' };
  const filter = { col_name: 'region', col_descr: 'Region', type: '1', changedValue: 'N' };
  const { answer } = await dashboards.getData(source, [filter]);
  // The filter leaves 6 rows, yet the stored count stays at all 24. It is a text because local
  // storage holds only texts.
  expect([(answer.data as []).length, localStorage.customer_COUNT_MAYA]).toEqual([6, '24']);
});

test('only registered functions of the page hear of data', async () => {
  const dashboards = (await application()).injector.get(DashboardService);
  const stranger = vi.fn();
  exportToWindow({ stranger });
  // Both names are functions on the window, but only the second is registered; the stored count
  // shows that it ran.
  for (const callbackJSFunction of ['stranger', 'updateCacheDatamodel'])
    await dashboards.getData({ type: 'DataModel', value: 'customer', callbackJSFunction }, []);
  expect(stranger).not.toHaveBeenCalled();
  expect(localStorage.customer_COUNT_MAYA).toBe('24');
});

test('copies go with the logout, with the site and with the user', () => {
  for (const change of [{ siteCode: 'S002' }, { userName: 'OMAR' }]) {
    componentCopies.put('a', '1');
    expect(componentCopies.get('a')).toBe('1');
    Object.assign(localStorage, change);
    // Reading after the change gives null and also removes the entry itself, so switching back
    // would not revive it.
    expect([componentCopies.get('a'), localStorage.getItem('a')]).toEqual([null, null]);
  }
  componentCopies.put('b', '2');
  componentCopies.clear();
  // Clearing takes the copies but leaves the user and the site.
  expect(Object.keys(localStorage).sort()).toEqual(['siteCode', 'userName']);
});
