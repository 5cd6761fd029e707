import { VeltoConstants, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { RecentPanel } from '../menu/recent-panel.ts';
import { InboxCount } from '../approvals/count.ts';
import './navigation.css';
import {
  destinations,
  getDestinations,
  getLastDestination,
  homePrefix,
  openDestination,
  redirect,
} from './destinations.ts';

/** Start panel of an application, with a tile for each part of the app. */
export class VeltoOptionsPanel extends WallToWallPanel {
  override readonly screenKey = 'M_VeltoOptions';
  /** On a tablet, the start panel is shown beside the dashboard. */
  override readonly side = 'Menu';
  private recent: RecentPanel | undefined;
  private inboxCount: InboxCount | undefined;

  constructor(title: string) {
    super(title || 'Velto Options');
    this.refresh();
    const redraw = () => {
      this.refresh();
      void this.recent?.refresh();
    };
    this.onDispose(VeltoGlobal.getInstance().events.on('menuCollapsed', redraw));
  }

  override enter(): void {
    super.enter();
    const state = VeltoGlobal.getInstance();
    state.homeScreen ??= this;
    state.currentPath = homePrefix;
    void this.recent?.refresh();
    void this.inboxCount?.refresh();
  }

  refresh(): void {
    this.clear();
    const tiles = getDestinations().map((destination) =>
      h(
        'button',
        { type: 'button', class: 'option-tile', onclick: () => openDestination(destination) },
        h('span', { class: destination.image }),
        h('span', {}, destination.name),
      ),
    );
    this.addToContent(h('div', { class: 'option-tiles' }, ...tiles));
    const inboxTile = tiles[getDestinations().indexOf(destinations.inbox)];
    this.inboxCount = inboxTile && this.addToContent(new InboxCount());
    if (this.inboxCount) inboxTile!.append(this.inboxCount.element);
    this.recent = this.addToContent(new RecentPanel());
  }
}

/** Opens the start panel, or the only destination if there is just one. Then opens what `path` names. */
export async function openStartPanel(
  title: string,
  path = VeltoGlobal.getInstance().redirectPath,
  argument?: string,
): Promise<AppScreen> {
  const [only, ...others] = getDestinations();
  const home = (only && !others.length && (await openDestination(only))) || new VeltoOptionsPanel(title);
  if (!path) return home;
  home.enter();
  return (await redirect(path, argument)) ?? home;
}

/** Opens the screen that a path names, from any other screen. */
export async function openRedirect(path: string, argument?: string): Promise<AppScreen> {
  const { homeScreen, homeTitle } = VeltoGlobal.getInstance();
  // A native start has no start panel.
  if (!homeScreen && !VeltoConstants.isNativeMode) return openStartPanel(homeTitle, path, argument);
  return (await redirect(path, argument)) ?? VeltoGlobal.getInstance().currentScreen ?? openStartPanel(homeTitle, '');
}

/** Opens the destination that the user has opened last, or the start panel. */
export async function openHome(): Promise<AppScreen> {
  const destination = getLastDestination();
  return (destination && (await openDestination(destination))) || openStartPanel('');
}
