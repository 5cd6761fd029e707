import { openScreen, messageOf, plainAlert, VeltoGlobal } from '../../base/index.ts';
import type { ComponentData } from '../../contract/index.ts';
import { createCloseButton, DialogPopup, h } from '../../kit/index.ts';
import { ComponentElement, ComponentLoader, DashboardLoader } from './component-loader.ts';
import './popup.css';

const isBrowser = () => VeltoGlobal.getInstance().callerInterface === 'BROWSER';

const shown = new Set<DialogPopup>();

/** Closes a popup of the app together with those of components. */
export function closeWithComponents(popup: DialogPopup): void {
  shown.add(popup);
  popup.onDispose(() => shown.delete(popup));
}

/** Closes the popups of components. Otherwise they would cover a screen that opens from within a component. */
export const closeComponentPopups = (): void => shown.forEach((popup) => popup.dispose());

/**
 * A popup that closes only if its component allows it. Escape and the device's way back lead through the component's
 * own pages first.
 */
class ComponentPopup extends DialogPopup {
  constructor(
    style: string,
    readonly target: ComponentElement,
  ) {
    super({ style, glass: 'bgGlass' }, false);
    closeWithComponents(this);
    this.onDispose(() => target.dispose());
  }

  async leave(isAllowed = this.target.mayClose()): Promise<void> {
    if (await isAllowed) this.dispose();
  }
  protected override cancel(): void {
    void this.leave(this.target.mayGoBack());
  }
}

/** Shows a component over the page. */
export function openComponentPopup(loader: ComponentLoader, kind = '', title = ''): DialogPopup {
  const [name, ending] =
    kind === 'explore' ? ['compPopup', '-explore'] : [isBrowser() ? 'compPopup' : 'compMobPopup', ''];
  const target = new ComponentElement(loader);
  const popup = new ComponentPopup(`${name}Container${ending}`, target);
  const close = createCloseButton(() => void popup.leave());
  popup.element.append(
    h('div', { class: 'compMobPopupCloseCont' }, h('b', {}, title), close),
    h('div', { class: `${name}Content${ending}` }, target.element),
  );
  popup.show();
  void target.open();
  return popup;
}

/** Shows a component or dashboard over the page, by its data. */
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
  const user = localStorage.getItem('userName') ?? '';
  try {
    const list = JSON.parse(localStorage.getItem(`dashboard_list_${user}`) || '[]') as ListedDashboard[];
    return list.find(({ dbrResource }) => dbrResource === name)?.pageIndex;
  } catch {
    // The native shell writes the list. A list that cannot be read counts as empty.
    return undefined;
  }
}

/** Opens a component, dashboard or explore report by its name, from wherever the user is. */
export function openComponentInPage(componentName: string, kind: string, data?: unknown): void {
  const pageIndex = kind === 'dashboard' ? findPage(componentName) : undefined;
  if (pageIndex !== undefined)
    return void openScreen('redirect', `DAS.${pageIndex}`).catch((error) => plainAlert(messageOf(error)));
  const targetId = `comp-popup-${componentName}`;
  const isExplore = kind === 'explore' && data !== null && data !== undefined;
  const userID = localStorage.getItem('userName') ?? '';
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
