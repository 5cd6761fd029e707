import { isScreenDefined, messageOf, openScreen, plainAlert, screenRegistry, VeltoGlobal } from '../../base/index.ts';
import { isTablet, type WallToWallPanel } from '../../widgets/index.ts';

/** Back from a dashboard or component: beside a tablet's menu it leads to the app's own dashboard. */
export function leaveForDashboard(screen: WallToWallPanel): void {
  const dashboard = screenRegistry.get('M_Dashboard');
  const hasMenuBeside = isTablet() && !VeltoGlobal.getInstance().isMenuCollapsed();
  if (!hasMenuBeside || dashboard === screen || !isScreenDefined('dashboard')) screen.goBack();
  else if (dashboard) dashboard.enter();
  else openScreen('dashboard', 'Dashboard').catch((error) => plainAlert(messageOf(error)));
}
