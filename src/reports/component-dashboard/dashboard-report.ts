import { messageOf, openScreen, plainAlert, VeltoConstants, type AppScreen, type Screens } from '../../base/index.ts';
import { ComponentElement, DashboardLoader, FilterLoader, openComponentPopup } from '../../bridges/bundle/index.ts';
import type { DashboardEvent, MenuEntry } from '../../contract/index.ts';
import { objectNews } from '../../objects/index.ts';
import { offlineNews } from '../../offline/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { offerPages } from './page-list.ts';
import { leaveForDashboard } from './way-back.ts';

/** Where a dashboard is this narrow, its filters need the whole screen. */
const narrow = '(max-width: 600px)';

/** A dashboard of the component bundle as a screen, which adds the title, the pages and, on a phone, the filters. */
export class VeltoCompMobReport extends WallToWallPanel {
  override readonly isWide = true;
  private readonly component: ComponentElement;
  private readonly loader: DashboardLoader;
  /** True once a record was saved after the tiles have loaded: it may be one of those that they add up. */
  private isOutOfDate = false;

  constructor(
    dashboard: Screens['componentDashboard'][0],
    readonly object: MenuEntry | null = null,
  ) {
    super(dashboard.title);
    const { name, pages, row } = dashboard;
    // A page of the app's own dashboard takes over its key, so that the way home leads here again.
    if (pages) this.screenKey = 'M_Dashboard';
    const loader = (this.loader = new DashboardLoader(name, `dashboard_${name}`));
    const filterOutside = String(matchMedia(narrow).matches);
    loader.parameters = { userID: VeltoConstants.userId, filterOutside, feedData: row };
    loader.listener = (event) => this.handleEvent(event as DashboardEvent);
    this.component = this.addToContent(new ComponentElement(loader));
    this.onDispose(objectNews.on('saved', () => (this.isOutOfDate = true)));
    this.onDispose(offlineNews.on('gone', () => (this.isOutOfDate = true)));
    if (pages && pages.length > 1)
      offerPages(this, pages, (page) => {
        openScreen('dashboard', 'Dashboard', page).catch((error) => plainAlert(messageOf(error)));
      });
  }

  override enter(): void {
    super.enter();
    void this.component.open();
    if (!this.isOutOfDate) return;
    this.isOutOfDate = false;
    // The record may have been opened from another dashboard that lies over this one.
    for (const button of document.querySelectorAll<HTMLElement>('#qvRefreshIcon')) button.click();
  }

  override onBack(): void {
    void this.component.mayGoBack().then((mayGo) => mayGo && leaveForDashboard(this));
  }

  /** Handles the events of the dashboard: a new title, and the button for the filters. */
  private handleEvent({ id, value = '' }: DashboardEvent): void {
    if (id === 'title') this.setTitle(value);
    else if (id === 'filter') this.openFilter();
  }

  /** Opens the filters in a popup. The dashboard reloads itself when they are applied. */
  private openFilter(): void {
    const loader = new FilterLoader(this.loader, 'veltoDBMobReportFilterPanel');
    const popup = openComponentPopup(loader, '', 'Filter');
    popup.element.id = 'veltoDBMobReportFilterPopup';
    loader.listener = () => popup.dispose();
  }
}

export const openComponentDashboard = (dashboard: Screens['componentDashboard'][0]): AppScreen =>
  new VeltoCompMobReport(dashboard);
