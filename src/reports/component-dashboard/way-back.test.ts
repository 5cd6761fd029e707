/*
 * Checks where Back leads from a report, and when a dashboard loads its figures again, with panels
 * entered one over another as in the app. The device type and the menu state lie in one shared
 * instance, so they are set back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { defineScreen, VeltoGlobal } from '../../base/index.ts';
import { ComponentElement } from '../../bridges/bundle/index.ts';
import { h } from '../../kit/index.ts';
import { objectNews } from '../../objects/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { VeltoCompMobReport } from './dashboard-report.ts';
import { leaveForDashboard } from './way-back.ts';

const state = VeltoGlobal.getInstance();
afterEach(() => {
  state.deviceType = 'Mobile';
  state.setMenuCollapsed(false);
});

test.each([
  ['a phone leads back to the screen before', 'Mobile', false, 'Orders'],
  ['so does an upright tablet, where the dashboard lies unseen', 'Tablet', true, 'Orders'],
  ['beside the menu of a tablet Back leads to the dashboard', 'Tablet', false, 'Dashboard'],
] as const)('%s', async (_, deviceType, isUpright, title) => {
  state.deviceType = deviceType;
  // An upright tablet is known to `leaveForDashboard` only by its collapsed menu.
  state.setMenuCollapsed(isUpright);
  defineScreen('dashboard', async () => (name: string) => new WallToWallPanel(name));
  new WallToWallPanel('Orders').enter();
  const report = new WallToWallPanel('Report');
  report.enter();
  leaveForDashboard(report);
  // The dashboard screen is opened asynchronously, so its title may appear only after the call has
  // returned.
  await vi.waitFor(() => expect(document.querySelector('.titleLabel')?.textContent).toBe(title));
});

test('a dashboard loads new figures when the user comes back from a record that he has saved', () => {
  vi.spyOn(ComponentElement.prototype, 'open').mockResolvedValue();
  const dashboard = new VeltoCompMobReport({ name: 'sales_pulse', title: 'Sales Pulse' });
  const refresh = vi.fn();
  dashboard.element.querySelector('.qvContentPlugin')!.append(h('button', { id: 'qvRefreshIcon', onclick: refresh }));
  dashboard.enter();
  // Only the second order is saved. A single refresh proves both that a plain return loads nothing
  // and that one saved record does not count again at the next return.
  for (const isSaved of [false, true, false]) {
    const order = new WallToWallPanel('Order');
    order.enter();
    if (isSaved) objectNews.emit('saved', { objName: 'sales_order', key: 'SO-1', rows: [] });
    order.close();
  }
  expect(refresh).toHaveBeenCalledOnce();
});
