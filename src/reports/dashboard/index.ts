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
import { ReportStack, type StackSettings } from './report-stack.ts';

/**
 * The user's application group. After a sign-in without a network it is read from the device, where an earlier one has
 * stored it.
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
  const isForGroup = ({ components }: DashBoardPage) =>
    (components[0]?.groups ?? '').split(',').some((name) => name.trim() && name.trim() === group);
  return Math.max(0, pages.findIndex(isForGroup)) + 1;
}

const pageWindow = window as { resizeIframe?(frame: HTMLElement): void };

/** Creates a part of a page: a page of the suite in a frame, or a report (type "GWT"). */
function createComponent({ id, type, uri }: PageComponent, settings: StackSettings): Widget {
  if (/^(http|\/)/.test(uri)) {
    const attributes = { id: `dashboardCompFrame${id}`, title: id, class: 'report-frame' };
    const frame = createPageFrame(suiteAddress(uri), attributes);
    // The screen scrolls, and not the frame inside it.
    frame.addEventListener('load', () => pageWindow.resizeIframe?.(frame));
    return new Widget(frame);
  }
  return type === 'GWT'
    ? new ReportStack(uri || id, undefined, settings)
    : new Widget(h('p', { class: 'report-empty' }, 'Nothing to Display'));
}

/** A screen of reports. Back leads to the previous report first, then to the previous screen. */
abstract class ReportScreen extends WallToWallPanel {
  override readonly isWide = true;
  protected abstract readonly reports: readonly ReportStack[];

  /** The first stack on the screen in which Back leads to a previous report. */
  private get stackWithPrevious(): ReportStack | undefined {
    return this.reports.find(({ canGoBack }) => canGoBack);
  }

  override enter(): void {
    super.enter();
    for (const report of this.reports) report.enter();
  }

  /** Shows Back also beside a tablet's menu, if there is a previous report. */
  override updateBackButton(): void {
    super.updateBackButton();
    if (this.stackWithPrevious) this.backButton.hidden = false;
  }

  override onBack(): void {
    if (!this.stackWithPrevious) return this.leave();
    this.stackWithPrevious.gotoPrevReport();
    // A second tap would leave the screen.
    keepFingersOff([this.backButton]);
  }

  protected leave(): void {
    this.goBack();
  }
}

/**
 * The app's own dashboard, one for the session. It loads its pages after it shows: on a tablet it stands beside the
 * menu from the sign-in on.
 */
export class VeltoDashBoard extends ReportScreen {
  override screenKey = 'M_Dashboard';
  private readonly components = this.addToContent(new Panel(h('div', { class: 'dbReportContainer' })));
  private hasBegun = false;

  constructor(
    title: string,
    /** Counted from 1; 0 for the start page of the user's application group. */
    private pageNumber = 0,
  ) {
    super(title);
  }

  override enter(): void {
    super.enter();
    if (!this.hasBegun) void this.build();
  }

  protected override get reports(): ReportStack[] {
    return this.components.children.filter((child) => child instanceof ReportStack);
  }

  async getDashboard(pageNumber: number): Promise<void> {
    this.pageNumber = pageNumber;
    await this.build(true);
  }

  private async build(isOpenedByUser = !isTablet()): Promise<void> {
    this.hasBegun = true;
    this.showMessage('Loading data...');
    // Back no longer leads to a report, as they are all replaced.
    this.updateBackButton();
    try {
      const pages = await readPages();
      if (this.disposed) return;
      this.pageNumber ||= startPageOf(pages, await applicationGroup());
      const page = pages[this.pageNumber - 1] ?? pages[0];
      const titles = pages.map(({ title }) => title);
      if (!page) return this.showMessage('There is no dashboard for you yet.');
      // The type "QV" is a dashboard of the component bundle, which needs the whole screen.
      if (page.components[0]?.type === 'QV') return await this.replaceByComponentDashboard(page, titles);
      this.setTitle(page.title);
      this.components.clear();
      const isOnly = page.components.length === 1;
      const setTitle = isOnly ? (title: string) => this.setTitle(title) : undefined;
      // Beside the menu the dashboard opens unasked, so its filters must not open by themselves.
      const settings = { setTitle, asksAtOnce: isOnly && isOpenedByUser, onReportChange: () => this.enter() };
      for (const component of page.components) this.components.add(createComponent(component, settings));
      if (pages.length > 1) offerPages(this, titles, (number) => void this.getDashboard(number));
    } catch (error) {
      if (this.disposed) return;
      this.components.clear();
      this.components.element.append(failureNote('The dashboard could not be loaded.', error, () => this.build()));
    }
  }

  /** Replaces this screen by that of a dashboard from the component bundle. */
  private async replaceByComponentDashboard({ title, components }: DashBoardPage, pages: string[]): Promise<void> {
    const screen = await openScreen('componentDashboard', { name: components[0]!.uri, title, pages });
    this.close();
    // Back no longer leads to the closed screen.
    if (screen instanceof WallToWallPanel) screen.updateBackButton();
  }

  private showMessage(words: string): void {
    this.components.clear();
    this.components.element.append(h('p', { class: 'report-empty', role: 'status' }, words));
  }
}

/** Returns the session's dashboard, which is made when it first opens. */
export function openDashboard(title: string, page?: number): AppScreen {
  const existing = screenRegistry.get('M_Dashboard');
  if (!(existing instanceof VeltoDashBoard)) return new VeltoDashBoard(title, page);
  if (page) existing.getDashboard(page).catch(tellFailure);
  return existing;
}

/** One report as a screen. */
export class VeltoDBMobReport extends ReportScreen {
  protected override readonly reports: readonly ReportStack[];

  constructor(
    readonly object: MenuEntry,
    presets?: Record<string, string>,
  ) {
    super(object.title);
    const settings = { setTitle: (title: string) => this.setTitle(title), onReportChange: () => this.enter() };
    this.reports = [this.addToContent(new ReportStack(object.objName, presets, settings))];
  }

  protected override leave(): void {
    leaveForDashboard(this);
  }
}

export function openDashboardReport(entry: MenuEntry, start?: ObjectStart): AppScreen {
  if (!entry.objName.trim()) plainAlert('Please Enter Metadata name');
  return new VeltoDBMobReport(entry, start?.presets);
}
