import { openScreen, plainAlert, screenRegistry, VeltoConstants, type AppScreen } from '../../base/index.ts';
import type { DashBoardPage, MenuEntry, PageComponent } from '../../contract/index.ts';
import { h, keepFingersOff, Panel, Widget } from '../../kit/index.ts';
import { failureText, suiteAddress, tellFailure } from '../../net/index.ts';
import type { ObjectStart } from '../../objects/index.ts';
import { VeltoStorage } from '../../storage/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { offerPages } from '../component-dashboard/page-list.ts';
import { leaveForDashboard } from '../component-dashboard/way-back.ts';
import { readPages } from '../data/metadata.ts';
import './dashboard.css';
import { GraphComponent } from './graph-component.ts';

/**
 * The user's application group. A sign-in without a network doesn't tell it: the device knows it from an earlier one.
 */
async function applicationGroup(): Promise<string> {
  const key = `APP_GROUP_${VeltoConstants.userId}`;
  const group = VeltoConstants.applicationGroup.trim();
  if (!group) return (await VeltoStorage.getItem(key)).trim();
  await VeltoStorage.keepCopy(key, group);
  return group;
}

/** The first page that is meant for the group, counted from 1. */
export function startPageOf(pages: readonly DashBoardPage[], group: string): number {
  const isMeant = ({ components }: DashBoardPage) =>
    (components[0]?.groups ?? '').split(',').some((name) => name.trim() && name.trim() === group);
  return Math.max(0, pages.findIndex(isMeant)) + 1;
}

function createComponent({ id, type, uri }: PageComponent, setTitle?: (title: string) => void): Widget {
  if (/^(http|\/)/.test(uri)) {
    const frame = { id: `dashboardCompFrame${id}`, title: id, class: 'report-frame', src: suiteAddress(uri) };
    return new Widget(h('iframe', frame));
  }
  return type === 'GWT'
    ? new GraphComponent(uri || id, {}, setTitle)
    : new Widget(h('p', { class: 'report-empty' }, 'Nothing to Display'));
}

/** A second tap on Back would leave the screen. */
function goBackIn(report: GraphComponent, { backButton }: WallToWallPanel): void {
  report.gotoPrevReport();
  keepFingersOff([backButton]);
}

/**
 * The app's own dashboard, one for the session. It shows at once and asks for its pages then: on a tablet it stands
 * beside the menu from the sign-in on.
 */
export class VeltoDashBoard extends WallToWallPanel {
  override screenKey = 'M_Dashboard';
  override readonly isWide = true;
  private readonly place = this.addToContent(new Panel(h('div', { class: 'dbReportContainer' })));
  private isAsked = false;

  constructor(
    title: string,
    /** Counted from 1; 0 for the one that is meant for the user. */
    private pageNumber = 0,
  ) {
    super(title);
  }

  override enter(): void {
    super.enter();
    if (!this.isAsked) void this.build();
    for (const report of this.reports) report.enter();
  }

  private get reports(): GraphComponent[] {
    return this.place.children.filter((child) => child instanceof GraphComponent);
  }

  override onBack(): void {
    const linked = this.reports.find(({ canGoBack }) => canGoBack);
    if (linked) goBackIn(linked, this);
    else super.onBack();
  }

  async getDashboard(pageNumber: number): Promise<void> {
    this.pageNumber = pageNumber;
    await this.build();
  }

  private async build(): Promise<void> {
    this.isAsked = true;
    this.tell('Loading data...');
    try {
      const pages = await readPages();
      if (this.disposed) return;
      this.pageNumber ||= startPageOf(pages, await applicationGroup());
      const page = pages[this.pageNumber - 1] ?? pages[0];
      const titles = pages.map(({ title }) => title);
      if (!page) return this.tell('There is no dashboard for you yet.');
      if (page.components[0]?.type === 'QV') return await this.giveWay(page, titles);
      this.setTitle(page.title);
      this.place.clear();
      const setTitle = page.components.length === 1 ? (title: string) => this.setTitle(title) : undefined;
      for (const component of page.components) this.place.add(createComponent(component, setTitle));
      if (pages.length > 1) offerPages(this, titles, (number) => void this.getDashboard(number));
    } catch (error) {
      if (this.disposed) return;
      this.tell(failureText(error) || 'The dashboard could not be loaded.');
      const again = () => void this.build();
      this.place.element.append(h('button', { type: 'button', class: 'report-action', onclick: again }, 'Try again'));
    }
  }

  /** A dashboard of the component bundle has a screen of its own, which stands for this one from now on. */
  private async giveWay({ title, components }: DashBoardPage, pages: string[]): Promise<void> {
    const screen = await openScreen('componentDashboard', { name: components[0]!.uri, title, pages });
    this.close();
    // The way back no longer leads over this one.
    if (screen instanceof WallToWallPanel) screen.showWayBack();
  }

  private tell(words: string): void {
    this.place.clear();
    this.place.element.append(h('p', { class: 'report-empty', role: 'status' }, words));
  }
}

export function openDashboard(title: string, page?: number): AppScreen {
  const alive = screenRegistry.get('M_Dashboard');
  if (!(alive instanceof VeltoDashBoard)) return new VeltoDashBoard(title, page);
  if (page) alive.getDashboard(page).catch(tellFailure);
  return alive;
}

/** One report as a screen. */
export class VeltoDBMobReport extends WallToWallPanel {
  override readonly isWide = true;
  private readonly report: GraphComponent;

  constructor({ objName, title }: MenuEntry, presets?: Record<string, string>) {
    super(title);
    this.report = this.addToContent(new GraphComponent(objName, presets, (text) => this.setTitle(text)));
  }

  override enter(): void {
    super.enter();
    this.report.enter();
  }

  /** The way back leads over the reports that the user has come through. */
  override onBack(): void {
    if (this.report.canGoBack) goBackIn(this.report, this);
    else leaveForDashboard(this);
  }
}

export function openDashboardReport(entry: MenuEntry, start?: ObjectStart): AppScreen {
  if (!entry.objName.trim()) plainAlert('Please Enter Metadata name');
  return new VeltoDBMobReport(entry, start?.presets);
}
