import { VeltoConstants, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { RecentPanel } from '../menu/recent-panel.ts';
import { InboxCount } from '../workflow/count.ts';
import './navigation.css';
import { getLastOption, getOptions, homePrefix, openOption, options, redirect } from './options.ts';

/** The home of an application: a tile for each part of the app. */
export class VeltoOptionsPanel extends WallToWallPanel {
  override readonly screenKey = 'M_VeltoOptions';
  /** On a tablet the dashboard stands beside it. */
  override readonly side = 'Menu';
  private recent: RecentPanel | undefined;
  private waiting: InboxCount | undefined;

  constructor(title: string) {
    super(title || 'Velto Options');
    this.refresh();
    const turned = () => {
      this.refresh();
      void this.recent?.refresh();
    };
    this.onDispose(VeltoGlobal.getInstance().events.on('menuCollapsed', turned));
  }

  override enter(): void {
    super.enter();
    const state = VeltoGlobal.getInstance();
    state.homeScreen ??= this;
    state.currentPath = homePrefix;
    void this.recent?.refresh();
    void this.waiting?.refresh();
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
    const inbox = tiles[getOptions().indexOf(options.workflow)];
    this.waiting = inbox && this.addToContent(new InboxCount());
    if (this.waiting) inbox!.append(this.waiting.element);
    this.recent = this.addToContent(new RecentPanel());
  }
}

/** The start panel, or the only option where there is no other; a pending path leads on from there. */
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
  // The native shell shows no home.
  if (!homeScreen && !VeltoConstants.isNativeMode) return openOptions(homeTitle, path, argument);
  return (await redirect(path, argument)) ?? VeltoGlobal.getInstance().currentScreen ?? openOptions(homeTitle, '');
}

/** Leads home: to the option that the user has chosen last. */
export async function openHome(): Promise<AppScreen> {
  const option = getLastOption();
  return (option && (await openOption(option))) || openOptions('');
}
