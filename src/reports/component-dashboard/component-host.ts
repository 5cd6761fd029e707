import { VeltoConstants, type AppScreen } from '../../base/index.ts';
import { ComponentElement, ComponentLoader } from '../../bridges/bundle/index.ts';
import { dashboardNameOf, type MenuEntry } from '../../contract/index.ts';
import type { ObjectStart } from '../../objects/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { VeltoCompMobReport } from './dashboard-report.ts';
import { leaveForDashboard } from './way-back.ts';

/** Shows one component of the bundle as a screen. */
export class VeltoComponentHost extends WallToWallPanel {
  override readonly isWide = true;
  private readonly component: ComponentElement;

  /** `values` are parameters for the component, from the link that opens it. */
  constructor(
    readonly object: MenuEntry,
    values: Record<string, string> = {},
  ) {
    const { objName, objType, title } = object;
    super(title);
    // All generalised processes (type "J") share one component, which gets the object's name as a parameter.
    const name = objType.trim().toUpperCase() === 'J' ? 'generalized_process' : objName;
    const loader = new ComponentLoader(name, name);
    loader.parameters = { ...values, showHeader: 'true', userID: VeltoConstants.userId, OBJ_NAME: objName };
    loader.listener = (event) => (event as { id?: string } | null)?.id === 'close' && this.onBack();
    this.component = this.addToContent(new ComponentElement(loader));
  }

  override enter(): void {
    super.enter();
    void this.component.open();
  }

  get isUnsaved(): boolean {
    return this.component.isUnsaved;
  }

  override onBack(): void {
    void this.component.mayGoBack().then((mayGo) => {
      if (!mayGo) return;
      // An unsaved component would stay open behind the next screen, but the user has given it up.
      if (this.isUnsaved) this.component.dispose();
      leaveForDashboard(this);
    });
  }
}

export function openComponent(entry: MenuEntry, { presets }: ObjectStart = {}): AppScreen {
  const name = dashboardNameOf(entry.objName);
  if (name === null) return new VeltoComponentHost(entry, presets);
  return new VeltoCompMobReport({ name, title: entry.title, row: presets }, entry);
}
