import { mdiExport, mdiFileExcelOutline, mdiFilterOutline, mdiRefresh } from '@mdi/js';
import { isSameDay } from 'date-fns';
import { buildQueryString, messageOf, plainAlert, whileBusy } from '../../base/index.ts';
import type { ReportComponent, ReportRow } from '../../contract/index.ts';
import { h, icon, keepFingersOff, Panel, type Popup } from '../../kit/index.ts';
import { failureText, isOffline, tellFailure } from '../../net/index.ts';
import { sheets } from '../../styles/index.ts';
import { createObjActions } from '../../widgets/index.ts';
import { textOf } from '../data/cells.ts';
import { labelOf } from '../data/drawing.ts';
import { findStoredFilters, getDashboardCompData, isSummary } from '../data/loader.ts';
import { readMetadata, type MetaDataDtl } from '../data/metadata.ts';
import { getRefreshTimeText } from '../data/refresh-time.ts';
import {
  nameKeyOf,
  firstValues,
  missingOf,
  timeDependentFilters,
  setTitleOnFilterSubmit,
  type ScopeValues,
} from '../data/scope.ts';
import { getChangeCount } from '../work-summary/works.ts';
import '../inputs/message.css';
import './dashboard.css';
import { exportToEXCEL, makeRequest } from './exports.ts';
import { VeltoDBRMobFilterCreator } from './filter-popup.ts';
import { createLinkPage, createLinkTip, createPersonPage, type CardLink } from './popups.ts';
import { TileArea, type TileAreaHost } from './tile-area.ts';
import type { ReportTile } from './tile.ts';

/** Values that a report gets from the report which has opened it. */
export interface ReportStart {
  /** Values for its filters, by the names of their links. */
  linked?: Record<string, string>;
  /** Text of the pressed row, as the title. */
  title?: string;
}

export interface ReportSettings {
  /** Shows the report's title on the screen, if the screen contains only this report. */
  setTitle?(title: string): void;
  /** Opens the filters at once if some must be set. */
  asksAtOnce?: boolean;
  /** Opens another report. */
  openReport(report: string, start: ReportStart): void;
  /** Returns to the report that has opened this one. */
  goBack?(): void;
  /** The names for the codes in the filters. */
  names: Map<string, string>;
}

/**
 * A report with its filters and views. It loads the figures that its tiles draw. The server calls the tables and charts
 * of a report "components"; a tile is the place of one on the screen.
 */
export class GraphComponent extends Panel implements TileAreaHost {
  private metadata: MetaDataDtl | null = null;
  private readonly linked: Record<string, string>;
  private title: string;
  private readonly names: Map<string, string>;
  /** Values of the filters, once the user has set them. */
  private userValues: ScopeValues | null = null;
  /** Values of the filters while figures of an earlier day show, because there is no network. */
  private storedValues: ScopeValues | null = null;
  /** True once all necessary filters are set. */
  private areFiltersSet = false;
  private view = '';
  private loading: Promise<void> = Promise.resolve();
  /** Report, view and filters of the shown components as JSON, and the time when their data was last requested. */
  private shownRequest = '';
  private askedAt = 0;
  private shownChangeCount = 0;
  private popup: Popup | null = null;
  /** Stops the current load when a new one begins. */
  private loadController = new AbortController();

  private readonly head = h('div', { class: 'report-head' });
  private readonly heading = h('p');
  private readonly status = h('span', { class: 'refreshDateTime', 'aria-live': 'polite' });
  private readonly tileArea = new TileArea(this);

  constructor(
    readonly report: string,
    { linked = {}, title = '' }: ReportStart,
    private readonly settings: ReportSettings,
  ) {
    super(h('div', { class: 'dbcontent report' }));
    this.linked = linked;
    this.title = title;
    this.names = settings.names;
    this.element.append(this.head);
    this.add(this.tileArea);
    this.onDispose(() => {
      this.loadController.abort();
      this.popup?.dispose();
    });
    // The report is checked each minute, because another day may begin while it is open.
    const reloadIfVisible = () => !document.hidden && this.element.checkVisibility() && this.enter();
    const clock = setInterval(reloadIfVisible, 60_000);
    this.onDispose(() => clearInterval(clock));
    this.listen(document, 'visibilitychange', reloadIfVisible);
    void this.build();
  }

  /** Reloads old figures when the user returns to the report: after new work on the device, or on another day. */
  enter(): void {
    const hasWorkSummary = this.metadata?.parts.sources.some(({ path }) => isSummary(path));
    const isOfOtherDay = !isSameDay(this.askedAt, Date.now()) || (this.storedValues && !isOffline());
    const isOld = (hasWorkSummary && this.shownChangeCount !== getChangeCount()) || isOfOtherDay;
    if (isOld && this.tileArea.tiles.length) void this.getData();
  }

  private get scope() {
    return this.metadata?.parts.scope ?? [];
  }
  /** Values of the filters. Until the user sets them, they are worked out anew each time, because "today" changes. */
  private get values(): ScopeValues {
    return this.userValues ?? this.storedValues ?? firstValues(this.scope, this.linked);
  }

  /** Ignores taps for a moment, so that the second tap of a double tap presses nothing that has just appeared. */
  keepFingersOff(): void {
    keepFingersOff([this.element]);
  }

  private async build(): Promise<void> {
    const { signal } = this.startLoad();
    this.tileArea.clear();
    // The Back button shows while the report is loading. The other tools come together with the tiles.
    if (this.settings.goBack) this.drawHead();
    else this.head.replaceChildren(this.status);
    this.status.textContent = 'Loading data...';
    try {
      const { DataTableSheet, DashboardSheet, PercentChartSheet, BoxedFieldsSheet } = sheets;
      const styleSheets = [DataTableSheet, DashboardSheet, PercentChartSheet, BoxedFieldsSheet];
      const [metadata] = await Promise.all([
        readMetadata(this.report),
        ...styleSheets.map((sheet) => sheet.ensureInjected()),
      ]);
      if (signal.aborted) return;
      this.metadata = metadata;
      const mustAskFirst = metadata.isFiltrHide() && !Object.keys(this.linked).length;
      this.areFiltersSet = !mustAskFirst && !missingOf(this.scope, this.values).length;
      this.view = metadata.getDefaultView();
      this.drawHead();
      if (this.areFiltersSet) return this.getData();
      this.showMessage('Please choose what the report is about.', ['Filter', () => this.openFilter()]);
      if (this.settings.asksAtOnce !== false) this.openFilter();
    } catch (error) {
      if (signal.aborted) return;
      this.drawHead();
      const words = failureText(error) || 'This report could not be loaded.';
      this.showMessage(words, ['Try again', () => void this.build()]);
    }
  }

  private startLoad(): AbortController {
    this.loadController.abort();
    return (this.loadController = new AbortController());
  }

  /** Shows a message in place of the components, with a button if there is an action. */
  private showMessage(words: string, action?: [name: string, run: () => void]): void {
    this.tileArea.showMessage(words, action);
    this.status.textContent = '';
  }

  /** Shows the report's subtitle and its filters in the heading. */
  private drawHeading(): void {
    const { metadata, scope, values, names } = this;
    const [, subtitle] = metadata?.getTitle() ?? [];
    const parts = metadata ? [subtitle, setTitleOnFilterSubmit(scope, values, names)] : [];
    this.heading.textContent = parts.filter(Boolean).join(' · ');
  }

  drawHead(): void {
    const { metadata, report } = this;
    const { goBack, setTitle } = this.settings;
    const [ownTitle = report] = metadata?.getTitle() ?? [];
    const title = this.title || ownTitle;
    const back = goBack && h('button', { type: 'button', class: 'associatelabelcntr', onclick: goBack }, '<<Back');
    const tool = (name: string, picture: string, run: () => void) =>
      h(
        'button',
        { type: 'button', class: 'report-tool', 'aria-label': name, title: name, onclick: run },
        icon(picture),
      );
    const filter = this.scope.length ? [tool('Filter', mdiFilterOutline, () => this.openFilter())] : [];
    const isReady = metadata && this.areFiltersSet;
    const tools = !isReady
      ? filter
      : [
          ...this.drawViews(metadata),
          ...filter,
          tool('Export to spreadsheet', mdiFileExcelOutline, () => void this.exportTables(title)),
          ...(metadata.parts.export ? [tool('Export charts', mdiExport, () => void this.exportCharts())] : []),
          tool('Refresh', mdiRefresh, () => void this.getData(true)),
        ];
    this.head.replaceChildren(
      ...(back ? [back] : []),
      h('div', { class: 'report-title' }, ...(setTitle ? [] : [h('h2', {}, title)]), this.heading, this.status),
      h('div', { class: 'report-tools' }, ...tools),
    );
    this.drawHeading();
    if (metadata) setTitle?.(title);
  }

  private drawViews({ views }: MetaDataDtl): HTMLElement[] {
    if (views.length < 2) return [];
    const list = h(
      'select',
      { 'aria-label': 'View', class: 'report-view' },
      ...views.map((view) => new Option(view, view, false, view === this.view)),
    );
    list.addEventListener('change', () => {
      this.view = list.value;
      void this.getData();
    });
    return [list];
  }

  private openFilter(): void {
    const popup = new VeltoDBRMobFilterCreator(this.scope, this.values, this.names, (userValues) => {
      Object.assign(this, { userValues, areFiltersSet: true, title: '' });
      this.drawHead();
      void this.getData();
    });
    this.showPopup(popup);
  }

  private showPopup(popup: Popup): void {
    this.popup?.dispose();
    this.popup = popup;
    popup.show();
  }

  private getData(refresh = false): Promise<void> {
    const showError = (error: unknown) => void (this.status.textContent = messageOf(error));
    return (this.loading = this.fetch(refresh).catch(showError));
  }

  /** Loads the data of the view, and draws each component when its rows arrive. A refreshed one stays until then. */
  private async fetch(refresh: boolean): Promise<void> {
    const { parts } = this.metadata!;
    const { report, view, linked } = this;
    const { signal } = this.startLoad();
    const components = parts.components.filter(({ views }) => !views || views.includes(view));
    const sources = parts.sources.filter(({ name }) => components.some(({ source }) => source === name));
    const firstRequest = { report, view, values: firstValues(parts.scope, linked) };
    const storedFilters =
      isOffline() && !this.userValues
        ? await findStoredFilters(sources, firstRequest, timeDependentFilters(parts.scope, linked))
        : null;
    if (signal.aborted) return;
    this.storedValues = storedFilters;
    const { values } = this;
    const shownRequest = JSON.stringify([report, view, values]);
    const isSame = shownRequest === this.shownRequest;
    Object.assign(this, { shownRequest, askedAt: Date.now(), shownChangeCount: getChangeCount() });
    this.drawHeading();
    if (!isSame || !this.tileArea.tiles.length) this.tileArea.showComponents(this.metadata!, components);
    this.status.textContent = 'Loading data...';
    // Each chart is drawn before the next source is asked, so that the first ones show at once.
    for await (const answer of getDashboardCompData(sources, { report, view, values }, refresh, signal))
      await this.tileArea.showAnswer(answer);
    if (signal.aborted) return;
    this.tileArea.clearUnansweredTiles();
    this.refreshDashboard();
  }

  /** Shows the age of the oldest figures. A failure of all sources also shows here, once instead of in each tile. */
  private refreshDashboard(): void {
    const { oldestRequestTime } = this.tileArea;
    const age = oldestRequestTime && `Refreshed ${getRefreshTimeText(oldestRequestTime)}`;
    this.status.textContent = [this.tileArea.removeCommonFailure(), age].filter(Boolean).join(' · ');
  }

  /** The report's filters by the names of their links. */
  private get linkValues(): Record<string, string> {
    return Object.fromEntries(this.scope.map(({ name, linkName }) => [linkName, this.values[name] ?? '']));
  }
  get parameters(): string {
    return `&${buildQueryString(Object.entries(this.linkValues))}`;
  }

  /** Opens a component below the pressed one (`drill`), another report (`link`), or the menu of a record. */
  press(tile: ReportTile, row: ReportRow, target: { element: HTMLElement } | { column: string }): void {
    const { drill, link, record } = tile.component;
    const followLink = () => this.followLink(tile.component, row);
    if (drill) this.tileArea.openBelow(tile, row, drill);
    else if (link && 'column' in target) this.showPopup(createLinkTip(tile.component, row, target.column, followLink));
    else if (link) followLink();
    else if (record) {
      const { left, bottom: top } = ('element' in target ? target : tile).element.getBoundingClientRect();
      void createObjActions(textOf(row[record.column]), record.objName, { left, top });
    }
  }

  /** Opens the report that a row leads to. Its filters get values of the row, and the filters of this report. */
  private followLink(component: ReportComponent, row: ReportRow): void {
    const { report, values, names = {} } = component.link!;
    const rowValues = Object.fromEntries(Object.entries(values).map(([name, column]) => [name, textOf(row[column])]));
    for (const [name, column] of Object.entries(names))
      this.names.set(nameKeyOf(name, rowValues[name] ?? ''), textOf(row[column]));
    const title = labelOf(component, row) || textOf(row[component.values?.[0]?.column ?? '']);
    this.settings.openReport(report, { title, linked: { ...this.linkValues, ...rowValues } });
  }

  showPerson(name: string): void {
    this.showPopup(createPersonPage(name, this.linkValues));
  }

  openLink(...link: CardLink): void {
    this.showPopup(createLinkPage(...link));
  }

  private async exportTables(title: string): Promise<void> {
    this.keepFingersOff();
    try {
      await whileBusy(() => this.loading.then(() => exportToEXCEL(title, this.tileArea.tiles)));
    } catch (error) {
      plainAlert(messageOf(error));
    }
  }

  private async exportCharts(): Promise<void> {
    this.keepFingersOff();
    try {
      const { report } = this;
      const exportTexts = this.metadata!.parts.export!;
      await whileBusy(() => this.loading.then(() => makeRequest(report, exportTexts, this.tileArea.tiles)));
      plainAlert('The charts have been sent.');
    } catch (error) {
      tellFailure(error);
    }
  }
}
