import { VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { stayHere } from '../object/index.ts';
import './navigation.css';
import { getLastOption, getOptions, homePrefix, openOption, redirect } from './options.ts';

/** The home of an application: a tile for each part of the app. */
export class VeltoOptionsPanel extends WallToWallPanel {
  override readonly screenKey = 'M_VeltoOptions';

  constructor(title: string) {
    super(title || 'Velto Options');
    this.refresh();
  }

  override enter(): void {
    super.enter();
    const state = VeltoGlobal.getInstance();
    state.homeScreen ??= this;
    state.currentPath = homePrefix;
  }

  refresh(): void {
    this.clear();
    const tiles = getOptions().map((option) =>
      h(
        'button',
        { type: 'button', class: 'option-tile', onclick: () => openOption(option) },
        h('span', { class: option.image }),
        option.name,
      ),
    );
    this.addToContent(h('div', { class: 'option-tiles' }, ...tiles));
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

/** Leads to what a path names, from wherever the user is. */
export async function openRedirect(path: string, argument?: string): Promise<AppScreen> {
  const { homeScreen, homeTitle } = VeltoGlobal.getInstance();
  return homeScreen
    ? ((await redirect(path, argument)) ?? stayHere(homeTitle))
    : openOptions(homeTitle, path, argument);
}

/** Leads home: to the option that the user has chosen last. */
export async function openHome(): Promise<AppScreen> {
  const option = getLastOption();
  return (option && (await openOption(option))) || openOptions('');
}
