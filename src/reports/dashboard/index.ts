import { openScreen, plainAlert, screenRegistry, VeltoConstants, type AppScreen } from '../../base/index.ts';
import type { DashBoardPage, MenuEntry, PageComponent } from '../../contract/index.ts';
import { h, keepFingersOff, Panel, Widget } from '../../kit/index.ts';
import { suiteAddress, tellFailure } from '../../net/index.ts';
import type { ObjectStart } from '../../objects/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { createPageFrame, failureNote, isTablet, WallToWallPanel } from '../../widgets/index.ts';
import { offerPages } from '../component-dashboard/page-list.ts';
import { leaveForDashboard } from '../component-dashboard/way-back.ts';
import { readPages } from '../data/metadata.ts';
import '../inputs/message.css';
import './dashboard.css';
import { ReportWay, type WaySettings } from './report-way.ts';

/**
 * The user's application group. A sign-in without a network doesn't tell it: the device knows it from an earlier one.
 */
async function applicationGroup(): Promise<string> {
  const storedGroup = deviceValue(`APP_GROUP_${VeltoConstants.userId}`);
  const group = VeltoConstants.applicationGroup.trim();
  if (!group) return (await storedGroup.read()).trim();
  await storedGroup.keep(group);
  return group;
}

/** The first page that is meant for the group, counted from 1. */
export function startPageOf(pages: readonly DashBoardPage[], group: string): number {
  const isMeant = ({ components }: DashBoardPage) =>
    (components[0]?.groups ?? '').split(',').some((name) => name.trim() && name.trim() === group);
  return Math.max(0, pages.findIndex(isMeant)) + 1;
}

function createComponent({ id, type, uri }: PageComponent, settings: WaySettings): Widget {
  if (/^(http|\/)/.test(uri)) {
    const attributes = { id: `dashboardCompFrame${id}`, title: id, class: 'report-frame' };
    return new Widget(createPageFrame(suiteAddress(uri), attributes));
  }
  return type === 'GWT'
    ? new ReportWay(uri || id, undefined, settings)
    : new Widget(h('p', { class: 'report-empty' }, 'Nothing to Display'));
}

/** A screen of reports. Back leads to the previous report first, then to the previous screen. */
abstract class ReportScreen extends WallToWallPanel {
  override readonly isWide = true;
  protected abstract readonly reports: readonly ReportWay[];

  private get linked(): ReportWay | undefined {
    return this.reports.find(({ canGoBack }) => canGoBack);
  }

  override enter(): void {
    super.enter();
    for (const report of this.reports) report.enter();
  }

  /** Shows Back also beside a tablet's menu, if there is a previous report. */
  override showWayBack(): void {
    super.showWayBack();
    if (this.linked) this.backButton.hidden = false;
  }

  override onBack(): void {
    if (!this.linked) return this.leave();
    this.linked.gotoPrevReport();
    // A second tap would leave the screen.
    keepFingersOff([this.backButton]);
  }

  protected leave(): void {
    this.goBack();
  }
}

/**
 * The app's own dashboard, one for the session. It shows at once and asks for its pages then: on a tablet it stands
 * beside the menu from the sign-in on.
 */
export class VeltoDashBoard extends ReportScreen {
  override screenKey = 'M_Dashboard';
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
  }

  protected override get reports(): ReportWay[] {
    return this.place.children.filter((child) => child instanceof ReportWay);
  }

  async getDashboard(pageNumber: number): Promise<void> {
    this.pageNumber = pageNumber;
    await this.build(true);
  }

  private async build(isChosen = !isTablet()): Promise<void> {
    this.isAsked = true;
    this.tell('Loading data...');
    // Back no longer leads to a report, as they are all replaced.
    this.showWayBack();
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
      const isAlone = page.components.length === 1;
      const setTitle = isAlone ? (title: string) => this.setTitle(title) : undefined;
      // Beside the menu the dashboard opens unasked, so its filters must not open by themselves.
      const settings = { setTitle, asksAtOnce: isAlone && isChosen, moved: () => this.enter() };
      for (const component of page.components) this.place.add(createComponent(component, settings));
      if (pages.length > 1) offerPages(this, titles, (number) => void this.getDashboard(number));
    } catch (error) {
      if (this.disposed) return;
      this.place.clear();
      this.place.element.append(failureNote('The dashboard could not be loaded.', error, () => this.build()));
    }
  }

  /** Replaces this screen by that of a dashboard from the component bundle. */
  private async giveWay({ title, components }: DashBoardPage, pages: string[]): Promise<void> {
    const screen = await openScreen('componentDashboard', { name: components[0]!.uri, title, pages });
    this.close();
    // Back no longer leads to the closed screen.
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
export class VeltoDBMobReport extends ReportScreen {
  protected override readonly reports: readonly ReportWay[];

  constructor(
    readonly object: MenuEntry,
    presets?: Record<string, string>,
  ) {
    super(object.title);
    const settings = { setTitle: (title: string) => this.setTitle(title), moved: () => this.enter() };
    this.reports = [this.addToContent(new ReportWay(object.objName, presets, settings))];
  }

  protected override leave(): void {
    leaveForDashboard(this);
  }
}

export function openDashboardReport(entry: MenuEntry, start?: ObjectStart): AppScreen {
  if (!entry.objName.trim()) plainAlert('Please Enter Metadata name');
  return new VeltoDBMobReport(entry, start?.presets);
}
