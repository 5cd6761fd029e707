import { createPageMark, openScreen, messageOf, pageStore, plainAlert, VeltoGlobal } from '../../base/index.ts';
import type { ComponentData } from '../../contract/index.ts';
import { createCloseButton, DialogPopup, h, Widget } from '../../kit/index.ts';
import { ComponentElement, ComponentLoader, DashboardLoader } from './component-loader.ts';
import './popup.css';

const isBrowser = () => VeltoGlobal.getInstance().callerInterface === 'BROWSER';

/** Popups that `closeComponentPopups` closes. */
const closablePopups = new Set<DialogPopup>();

/** Lets `closeComponentPopups` also close this popup of the app. */
export function closeWithComponents(popup: DialogPopup): void {
  closablePopups.add(popup);
  popup.onDispose(() => closablePopups.delete(popup));
}

/**
 * Closes the popups that would cover a screen that has opened from within a component. Those that left the page with
 * the screen below them stay.
 */
export const closeComponentPopups = (): void => closablePopups.forEach((popup) => popup.isShowing && popup.dispose());

/**
 * A popup that closes only if its component allows it. Escape and the device's Back lead through the component's own
 * pages first. The popup belongs to the screen over which it was opened: it shows only with that screen, and is
 * disposed with it.
 */
class ComponentPopup extends DialogPopup {
  constructor(
    style: string,
    readonly target: ComponentElement,
  ) {
    super({ style, glass: 'bgGlass' }, false);
    closeWithComponents(this);
    this.onDispose(() => target.dispose());
    const { currentScreen, events } = VeltoGlobal.getInstance();
    this.onDispose(events.on('sessionChanged', () => this.dispose()));
    if (currentScreen instanceof Widget) this.showWithScreen(currentScreen);
  }

  private showWithScreen(screen: Widget): void {
    // The new screen is drawn first, so that the focus goes to the popup.
    const mark = createPageMark(() => queueMicrotask(() => this.showWhileInPage(mark)));
    screen.element.append(mark);
    screen.onDispose(() => this.dispose());
    this.onDispose(() => mark.remove());
  }

  private showWhileInPage(mark: HTMLElement): void {
    if (this.disposed || mark.isConnected === this.isShowing) return;
    if (mark.isConnected) return this.show();
    this.isReused = true;
    this.hide();
    this.isReused = false;
  }

  async closeIfAllowed(isAllowed = this.target.mayClose()): Promise<void> {
    if (await isAllowed) this.dispose();
  }
  protected override cancel(): void {
    void this.closeIfAllowed(this.target.mayGoBack());
  }
}

/** Shows a component over the page. The kind "explore" gives the popup the style for a report. */
export function openComponentPopup(loader: ComponentLoader, kind = '', title = ''): DialogPopup {
  const [name, suffix] =
    kind === 'explore' ? ['compPopup', '-explore'] : [isBrowser() ? 'compPopup' : 'compMobPopup', ''];
  const target = new ComponentElement(loader);
  const popup = new ComponentPopup(`${name}Container${suffix}`, target);
  const close = createCloseButton(() => void popup.closeIfAllowed());
  popup.element.append(
    h('div', { class: 'compMobPopupCloseCont' }, h('b', {}, title), close),
    h('div', { class: `${name}Content${suffix}` }, target.element),
  );
  popup.show();
  void target.open();
  return popup;
}

/** Shows a component over the page by its data, or a dashboard if the kind is "dashboard". */
export function createPopup(data: ComponentData, kind: string): void {
  const { componentName = '', targetId = '' } = data;
  const loader = new (kind === 'dashboard' ? DashboardLoader : ComponentLoader)(componentName, targetId);
  loader.parameters = data;
  openComponentPopup(loader, kind);
}

interface ListedDashboard {
  dbrResource: string;
  pageIndex: number;
}

/** Returns the index of a dashboard's own page, or undefined if it has none. */
function findPage(name: string): number | undefined {
  const user = pageStore().getItem('userName') ?? '';
  try {
    const list = JSON.parse(pageStore().getItem(`dashboard_list_${user}`) || '[]') as ListedDashboard[];
    return list.find(({ dbrResource }) => dbrResource === name)?.pageIndex;
  } catch {
    // The native shell writes the list. A list that cannot be read counts as empty.
    return undefined;
  }
}

/**
 * Opens a component by its name, from wherever the user is. The kind is "dashboard" for a dashboard, and "explore" for
 * a report, which gets `data`.
 */
export function openComponentInPage(componentName: string, kind: string, data?: unknown): void {
  const pageIndex = kind === 'dashboard' ? findPage(componentName) : undefined;
  if (pageIndex !== undefined)
    return void openScreen('redirect', `DAS.${pageIndex}`).catch((error) => plainAlert(messageOf(error)));
  const targetId = `comp-popup-${componentName}`;
  const isExplore = kind === 'explore' && data !== null && data !== undefined;
  const userID = pageStore().getItem('userName') ?? '';
  createPopup(
    isExplore ? { targetId, componentName, data } : { targetId, componentName, userID, showHeader: true },
    kind,
  );
}

/** Opens the user's own places. The component stays alive for the next time. */
export function openMyPlaces(): DialogPopup {
  const loader = new ComponentLoader('place-time-entity', 'veltoUserInfo-myPlacesPnl');
  loader.parameters = { cacheComp: 'true' };
  const popup = openComponentPopup(loader, '', 'My Places');
  popup.element.id = 'veltoUserInfo-myPlacesPopup';
  return popup;
}
