import { VeltoConstants, type AppScreen } from '../../base/index.ts';
import { ComponentElement, ComponentLoader } from '../../bridges/bundle/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { VeltoCompMobReport } from './dashboard-report.ts';
import { leaveForDashboard } from './way-back.ts';

/** Shows one component of the bundle as a screen. */
export class VeltoComponentHost extends WallToWallPanel {
  override readonly isWide = true;
  private readonly component: ComponentElement;

  constructor({ objName, objType, title }: MenuEntry) {
    super(title);
    // Generalised processes have one component, which is told its object.
    const name = objType.trim().toUpperCase() === 'J' ? 'generalized_process' : objName;
    const loader = new ComponentLoader(name, name);
    loader.parameters = { showHeader: 'true', userID: VeltoConstants.userId, OBJ_NAME: objName };
    this.component = this.addToContent(new ComponentElement(loader));
  }

  override enter(): void {
    super.enter();
    void this.component.open();
  }

  override onBack(): void {
    leaveForDashboard(this);
  }
}

/** Entries of dashboards are marked by the beginning of their object's name. */
const dashboardMark = 'dashboard_';

export function openComponent(entry: MenuEntry): AppScreen {
  const { objName, title } = entry;
  if (!objName.startsWith(dashboardMark)) return new VeltoComponentHost(entry);
  return new VeltoCompMobReport({ name: objName.replaceAll(dashboardMark, ''), title });
}
