import { afterEach, expect, test, vi } from 'vitest';
import { defineScreen, VeltoGlobal } from '../../base/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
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
  state.setMenuCollapsed(isUpright);
  defineScreen('dashboard', async () => (name: string) => new WallToWallPanel(name));
  new WallToWallPanel('Orders').enter();
  const report = new WallToWallPanel('Report');
  report.enter();
  leaveForDashboard(report);
  await vi.waitFor(() => expect(document.querySelector('.titleLabel')?.textContent).toBe(title));
});
