import { afterEach, expect, test, vi } from 'vitest';
import { defineScreen, VeltoGlobal } from '../../base/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { leaveForDashboard } from './way-back.ts';

const state = VeltoGlobal.getInstance();
afterEach(() => (state.deviceType = 'Mobile'));

test.each([
  ['a phone leads back to the screen before', 'Mobile', 'Orders'],
  ['a tablet leads to the dashboard', 'Tablet', 'Dashboard'],
] as const)('%s', async (_, deviceType, title) => {
  state.deviceType = deviceType;
  defineScreen('dashboard', async () => (name: string) => new WallToWallPanel(name));
  new WallToWallPanel('Orders').enter();
  const report = new WallToWallPanel('Report');
  report.enter();
  leaveForDashboard(report);
  await vi.waitFor(() => expect(document.querySelector('.titleLabel')?.textContent).toBe(title));
});
