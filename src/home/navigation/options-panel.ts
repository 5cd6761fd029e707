import { VeltoConstants, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { RecentPanel } from '../menu/recent-panel.ts';
import { InboxCount } from '../workflow/count.ts';
import './navigation.css';
import { getLastOption, getOptions, homePrefix, openOption, options, redirect } from './options.ts';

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
    const tiles = getOptions().map((option) =>
      h(
        'button',
        { type: 'button', class: 'option-tile', onclick: () => openOption(option) },
        h('span', { class: option.image }),
        h('span', {}, option.name),
      ),
    );
    this.addToContent(h('div', { class: 'option-tiles' }, ...tiles));
    const inboxTile = tiles[getOptions().indexOf(options.workflow)];
    this.inboxCount = inboxTile && this.addToContent(new InboxCount());
    if (this.inboxCount) inboxTile!.append(this.inboxCount.element);
    this.recent = this.addToContent(new RecentPanel());
  }
}

/** Opens the start panel, or the only option if there is just one. Then opens what `path` names. */
export async function openOptions(
  title: string,
  path = VeltoGlobal.getInstance().redirectPath,
  argument?: string,
): Promise<AppScreen> {
  const [only, ...others] = getOptions();
  const home = (only && !others.length && (await openOption(only))) || new VeltoOptionsPanel(title);
  if (!path) return home;
  home.enter();
  return (await redirect(path, argument)) ?? home;
}

/** Opens the screen that a path names, from any other screen. */
export async function openRedirect(path: string, argument?: string): Promise<AppScreen> {
  const { homeScreen, homeTitle } = VeltoGlobal.getInstance();
  // A native start has no start panel.
  if (!homeScreen && !VeltoConstants.isNativeMode) return openOptions(homeTitle, path, argument);
  return (await redirect(path, argument)) ?? VeltoGlobal.getInstance().currentScreen ?? openOptions(homeTitle, '');
}

/** Opens the option that the user has chosen last, or the start panel. */
export async function openHome(): Promise<AppScreen> {
  const option = getLastOption();
  return (option && (await openOption(option))) || openOptions('');
}
