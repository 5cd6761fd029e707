import { isScreenDefined, messageOf, openScreen, plainAlert, screenRegistry } from '../../base/index.ts';
import { isTablet, type WallToWallPanel } from '../../widgets/index.ts';

/** Back from a dashboard or component: on a tablet it leads to the app's own dashboard. */
export function leaveForDashboard(screen: WallToWallPanel): void {
  const dashboard = screenRegistry.get('M_Dashboard');
  if (!isTablet() || dashboard === screen || !isScreenDefined('dashboard')) screen.goBack();
  else if (dashboard) dashboard.enter();
  else openScreen('dashboard', 'Dashboard').catch((error) => plainAlert(messageOf(error)));
}
