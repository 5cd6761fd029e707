import '@angular/compiler';
import { beforeEach, expect, test } from 'vitest';
import { page as screen } from 'vitest/browser';
import { component, findObject } from '../../server/company/index.ts';
import type { TestSuite } from '../../server/for-tests.ts';
import { startSession } from '../../test/session.ts';
import { openScreen, VeltoGlobal } from '../base/index.ts';
import { ComponentLoader, openComponentPopup } from '../bridges/bundle/index.ts';
import { MenuEntry, readDataModelLog } from '../contract/index.ts';
import { contribute as contributeEditors } from '../editors/contribution.ts';
import { contribute as contributeHome } from '../home/contribution.ts';
import { pageFunctions } from '../reports/component-dashboard/page-glue/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';
import { contribute as contributeSearch } from '../search/contribution.ts';
import { plugins } from './contributions.ts';
import { page } from './core/page.ts';
import { compDataOf } from './core/plugin-host.ts';
import { TestFormComponent } from './form-for-tests.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startSession('MAYA');
  contributeHome();
  contributeEditors();
  new WallToWallPanel('Menu').enter();
});
const title = () => (VeltoGlobal.getInstance().currentScreen as WallToWallPanel).title;

test('a list opens with what was searched for, and shows the rest when that is wanted', async () => {
  const query = { expression: "( H.ORDER_NO IN ('SO-1140','SO-1139') )", feedArguments: [] };
  expect(await pageFunctions.openList('sales_order', query)).toBe(true);
  const rows = () => document.querySelectorAll('.feed-row').length;
  await expect.poll(rows).toBe(2);
  (screen.getByRole('button', { name: 'Show all' }).element() as HTMLElement).click();
  await expect.poll(rows).toBeGreaterThan(5);
  expect(document.body.textContent).not.toContain('These are search results only');
  // An empty search result says that it comes from a search, because there may be other records.
  await pageFunctions.openList('sales_order', { ...query, expression: "( H.ORDER_NO = 'none' )" });
  await expect.element(screen.getByText('Nothing matches your search.')).toBeVisible();
});

test('without a network a list opens with what was searched for among the records on the device', async () => {
  contributeSearch();
  const rows = () => document.querySelectorAll('.feed-row').length;
  await pageFunctions.openList('sales_order');
  await expect.poll(rows).toBeGreaterThan(5);
  suite.network = false;
  await pageFunctions.openList('sales_order', {
    expression: "( H.ORDER_NO IN ('SO-1140','SO-1139') )",
    feedArguments: [],
  });
  await expect.poll(rows).toBe(2);
});

test('an object whose details name a component has its forms there', async () => {
  findObject(suite.company, 'order_pad')!.component = 'test-form';
  plugins['test-form'] = async () => TestFormComponent;
  const entry = MenuEntry.of({ objName: 'order_pad', objType: 'T', title: 'Order Pad' });
  const details = () => TestFormComponent.last && compDataOf(TestFormComponent.last.pluginMetadata());
  await openScreen('editor', entry, { mode: 'A' });
  await expect.poll(details).toMatchObject({
    EDIT_FLAG: 'A',
    NO_OF_FORMS: '2',
    OBJ_NAME: 'order_pad',
    PK_VALUES: '',
  });
  const change = { objName: 'order_pad', formNo: 2, field: 'qty', value: '3', values: { price: '2.5', product: 'P1' } };
  await expect.poll(() => page.runLocalItemChange(change)).toEqual({ amount: '7.50' });
  expect(title()).toBe('Order Pad');
  TestFormComponent.last!.selected.emit({ id: 'close' });
  expect(title()).toBe('Menu');

  await openScreen('editor', entry, { keyValues: 'OP-1001' });
  await expect.poll(details).toMatchObject({ EDIT_FLAG: 'V' });
  await screen.getByRole('button', { name: 'Edit' }).click();
  await expect.poll(details).toMatchObject({ EDIT_FLAG: 'E', PK_VALUES: 'OP-1001' });
  TestFormComponent.last!.selected.emit({ id: 'close' });
  expect(title()).toBe('Menu');
});

test('a component that is marked so in the menu may be opened without a network', async () => {
  const entries = [component('places', 'Places', { isOfflineEnabled: 'true' }), component('courses', 'Courses')];
  suite.company.menu.push({ SFA: { 'My work': entries } });
  const parameters = { ACTION: 'DATAMODEL_LOG', APPL_NAME: 'SFA', IS_MOBILE: 'true' };
  const log = readDataModelLog(
    await pageFunctions.askSuite({ servlet: 'RIADataSyncServlet', method: 'POST', parameters }),
  );
  const names = log!.offlineObjects.split(',');
  expect(['places', 'courses'].map((name) => names.includes(name))).toEqual([true, false]);
});

test('a popup over a screen makes way for a list that opens from it, and is there again on the way back', async () => {
  plugins['test-form'] = async () => TestFormComponent;
  TestFormComponent.last = undefined;
  openComponentPopup(new ComponentLoader('test-form', 'popup'));
  await expect.poll(() => TestFormComponent.last).toBeDefined();
  const note = screen.getByRole('textbox', { name: 'Note' });
  await note.fill('Call back');
  await pageFunctions.openList('sales_order');
  await expect.poll(() => document.querySelectorAll('.feed-row').length).toBeGreaterThan(5);
  expect([note.query(), document.querySelector('dialog:modal')]).toEqual([null, null]);
  (VeltoGlobal.getInstance().currentScreen as WallToWallPanel).goBack();
  await expect.element(note).toHaveValue('Call back');
  VeltoGlobal.getInstance().setSignedIn(false);
  expect(note.query()).toBeNull();
});
