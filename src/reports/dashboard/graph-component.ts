import { mdiExport, mdiFileExcelOutline, mdiFilterOutline, mdiRefresh } from '@mdi/js';
import { isSameDay } from 'date-fns';
import { buildQueryString, messageOf, plainAlert, whileBusy } from '../../base/index.ts';
import type { ReportComponent, ReportRow } from '../../contract/index.ts';
import { h, icon, keepFingersOff, Panel, type Popup } from '../../kit/index.ts';
import { failureText, isOffline, tellFailure } from '../../net/index.ts';
import { sheets } from '../../styles/index.ts';
import { createObjActions } from '../../widgets/index.ts';
import { textOf } from '../data/cells.ts';
import { DrillChains } from '../data/drill-chain.ts';
import { labelOf } from '../data/drawing.ts';
import { findKeptValues, getDashboardCompData, isSummary, type SourceAnswer } from '../data/loader.ts';
import { readMetadata, type MetaDataDtl } from '../data/metadata.ts';
import { getRefreshTimeText } from '../data/refresh-time.ts';
import { codeOf, firstValues, missingOf, movingOf, setTitleOnFilterSubmit, type ScopeValues } from '../data/scope.ts';
import { countChanges } from '../work-summary/works.ts';
import '../inputs/message.css';
import './dashboard.css';
import { exportToEXCEL, makeRequest } from './exports.ts';
import { VeltoDBRMobFilterCreator } from './filter-popup.ts';
import { createLinkPage, createLinkTip, createPersonPage, type CardLink } from './popups.ts';
import { ReportTile, type TileHost, type TileSettings } from './tile.ts';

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
  follow(report: string, start: ReportStart): void;
  /** Returns to the report that has opened this one. */
  goBack?(): void;
  /** The names for the codes in the filters. */
  names: Map<string, string>;
}

let places = 0;

/** A report with its filters and views. */
export class GraphComponent extends Panel implements TileHost {
  private metadata: MetaDataDtl | null = null;
  private tiles: ReportTile[] = [];
  private readonly chains = new DrillChains();
  private readonly answers = new Map<string, SourceAnswer>();
  private readonly linked: Record<string, string>;
  private title: string;
  private readonly names: Map<string, string>;
  /** Values of the filters, once the user has set them. */
  private chosen: ScopeValues | null = null;
  /** Values of the filters while figures of an earlier day show, because there is no network. */
  private kept: ScopeValues | null = null;
  /** All necessary filters are set. */
  private isSet = false;
  private view = '';
  private loading: Promise<void> = Promise.resolve();
  /** The question that the components answer, and the time when it was last asked. */
  private question = '';
  private askedAt = 0;
  private workSeen = 0;
  private popup: Popup | null = null;
  /** Stops the current load when a new one begins. */
  private load = new AbortController();

  private readonly head = h('div', { class: 'report-head' });
  private readonly heading = h('p');
  private readonly refreshed = h('span', { class: 'refreshDateTime', 'aria-live': 'polite' });
  private readonly place = new Panel(h('div', { class: 'report-tiles' }));

  constructor(
    private readonly report: string,
    { linked = {}, title = '' }: ReportStart,
    private readonly settings: ReportSettings,
  ) {
    super(h('div', { class: 'dbcontent report' }));
    this.linked = linked;
    this.title = title;
    this.names = settings.names;
    this.element.append(this.head);
    this.add(this.place);
    this.onDispose(() => {
      this.load.abort();
      this.popup?.dispose();
    });
    // The report is checked each minute, because another day may begin while it is open.
    const look = () => !document.hidden && this.element.checkVisibility() && this.enter();
    const clock = setInterval(look, 60_000);
    this.onDispose(() => clearInterval(clock));
    this.listen(document, 'visibilitychange', look);
    void this.build();
  }

  /** Reloads old figures when the user returns to the report: after new work on the device, or on another day. */
  enter(): void {
    const isSummed = this.metadata?.parts.sources.some(({ path }) => isSummary(path));
    const isOfOtherDay = !isSameDay(this.askedAt, Date.now()) || (this.kept && !isOffline());
    const isOld = (isSummed && this.workSeen !== countChanges()) || isOfOtherDay;
    if (isOld && this.tiles.length) void this.getData();
  }

  private get scope() {
    return this.metadata?.parts.scope ?? [];
  }
  /** Values of the filters. Until the user sets them, they are worked out anew each time, because "today" changes. */
  private get values(): ScopeValues {
    return this.chosen ?? this.kept ?? firstValues(this.scope, this.linked);
  }

  /** Ignores the second tap of a double tap, which could repeat the action or hit a new element. */
  private keepFingersOff(): void {
    keepFingersOff([this.element]);
  }

  private async build(): Promise<void> {
    const { signal } = this.begin();
    // The Back button shows while the report is loading.
    if (this.settings.goBack) this.drawHead();
    this.tell('Loading data...');
    try {
      const looks = [sheets.DataTableSheet, sheets.DashboardSheet, sheets.PercentChartSheet];
      const [metadata] = await Promise.all([
        readMetadata(this.report),
        ...looks.map((sheet) => sheet.ensureInjected()),
      ]);
      if (signal.aborted) return;
      this.metadata = metadata;
      const isAsked = metadata.isFiltrHide() && !Object.keys(this.linked).length;
      this.isSet = !isAsked && !missingOf(this.scope, this.values).length;
      this.view = metadata.getDefaultView();
      this.drawHead();
      if (this.isSet) return this.getData();
      this.tell('Please choose what the report is about.', ['Filter', () => this.openFilter()]);
      if (this.settings.asksAtOnce !== false) this.openFilter();
    } catch (error) {
      if (signal.aborted) return;
      this.drawHead();
      const words = failureText(error) || 'This report could not be loaded.';
      this.tell(words, ['Try again', () => void this.build()]);
    }
  }

  private begin(): AbortController {
    this.load.abort();
    return (this.load = new AbortController());
  }

  /** Shows a message in place of the components, with a button if there is an action. */
  private tell(words: string, action?: [name: string, run: () => void]): void {
    this.place.clear();
    this.tiles = [];
    this.refreshed.textContent = '';
    const button = action && h('button', { type: 'button', class: 'report-action', onclick: action[1] }, action[0]);
    this.place.element.append(h('div', { class: 'report-empty', role: 'status' }, words, ...(button ? [button] : [])));
  }

  /** Shows the report's subtitle and its filters in the heading. */
  private tellScope(): void {
    const { metadata, scope, values, names } = this;
    const parts = metadata ? [metadata.getTitle()[1], setTitleOnFilterSubmit(scope, values, names)] : [];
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
    const isReady = metadata && this.isSet;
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
      h('div', { class: 'report-title' }, ...(setTitle ? [] : [h('h2', {}, title)]), this.heading, this.refreshed),
      h('div', { class: 'report-tools' }, ...tools),
    );
    this.tellScope();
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
    const popup = new VeltoDBRMobFilterCreator(this.scope, this.values, this.names, (chosen) => {
      Object.assign(this, { chosen, isSet: true, title: '' });
      this.drawHead();
      void this.getData();
    });
    this.open(popup);
  }

  private open(popup: Popup): void {
    this.popup?.dispose();
    this.popup = popup;
    popup.show();
  }

  private getData(refresh = false): Promise<void> {
    const tell = (error: unknown) => void (this.refreshed.textContent = messageOf(error));
    return (this.loading = this.fetch(refresh).catch(tell));
  }

  /** Draws each component of the view when its rows arrive. Components of the same question stay until then. */
  private async fetch(refresh: boolean): Promise<void> {
    const { parts } = this.metadata!;
    const { report, view, linked } = this;
    const { signal } = this.begin();
    const components = parts.components.filter(({ views }) => !views || views.includes(view));
    const wanted = parts.sources.filter(({ name }) => components.some(({ source }) => source === name));
    const now = { report, view, values: firstValues(parts.scope, linked) };
    const kept = isOffline() && !this.chosen ? await findKeptValues(wanted, now, movingOf(parts.scope, linked)) : null;
    if (signal.aborted) return;
    this.kept = kept;
    const { values } = this;
    const question = JSON.stringify([report, view, values]);
    const isSame = question === this.question;
    Object.assign(this, { question, askedAt: Date.now(), workSeen: countChanges() });
    this.tellScope();
    if (!isSame || !this.tiles.length) {
      this.place.clear();
      this.chains.clear();
      this.answers.clear();
      this.tiles = components
        .filter(({ isDrilled }) => !isDrilled)
        .map((component) => this.place.add(this.createTile(component)));
      for (const { element } of this.tiles) this.chains.putIdListInMap(element.id);
    }
    this.refreshed.textContent = 'Loading data...';
    for await (const answer of getDashboardCompData(wanted, { report, view, values }, refresh, signal)) {
      this.answers.set(answer.source, answer);
      // Each chart is drawn before the next source is asked, so that the first ones show at once.
      await Promise.all(
        this.tiles.filter(({ component }) => component.source === answer.source).map((tile) => this.fill(tile)),
      );
    }
    if (signal.aborted) return;
    for (const tile of this.tiles) if (!this.answers.has(tile.component.source)) void tile.show([]);
    this.refreshDashboard();
  }

  /** Shows the age of the oldest figures. */
  private refreshDashboard(): void {
    const answers = [...this.answers.values()].filter(({ rows }) => rows);
    const times = answers.map(({ askedAt }) => askedAt).filter(Boolean);
    const age = times.length && `Refreshed ${getRefreshTimeText(Math.min(...times))}`;
    const [failure = ''] = answers.map((answer) => answer.failure);
    const isCommon = failure !== '' && answers.every((answer) => answer.failure === failure);
    // A failure of all sources shows once, not in each tile.
    if (isCommon)
      for (const tile of this.tiles)
        if (this.answers.get(tile.component.source)?.rows) tile.tell(tile.rows.length ? '' : 'No data found');
    this.refreshed.textContent = [isCommon && failure, age].filter(Boolean).join(' · ');
  }

  private createTile(component: ReportComponent, drilled?: TileSettings['drilled']): ReportTile {
    const tile = new ReportTile({ component, host: this, hasGroups: this.metadata!.isSmartFilter(), drilled });
    tile.element.id = `report${++places}_${component.id}`;
    return tile;
  }

  private async fill(tile: ReportTile): Promise<void> {
    const answer = this.answers.get(tile.component.source);
    if (!answer) return;
    await tile.show(answer.rows ?? []);
    if (answer.failure && !tile.disposed) tile.tell(answer.failure);
  }

  /** The report's filters by the names of their links. */
  private get linkValues(): Record<string, string> {
    return Object.fromEntries(this.scope.map(({ name, linkName }) => [linkName, this.values[name] ?? '']));
  }
  get parameters(): string {
    return `&${buildQueryString(Object.entries(this.linkValues))}`;
  }

  press(tile: ReportTile, row: ReportRow, met: { element: HTMLElement } | { column: string }): void {
    const { drill, link, record } = tile.component;
    const follow = () => this.follow(tile.component, row);
    if (drill) this.openBelow(tile, row, drill);
    else if (link && 'column' in met) this.open(createLinkTip(tile.component, row, met.column, follow));
    else if (link) follow();
    else if (record) {
      const { left, bottom: top } = ('element' in met ? met : tile).element.getBoundingClientRect();
      void createObjActions(textOf(row[record.column]), record.objName, { left, top });
    }
  }

  /** Opens the report that a row leads to. Its filters get values of the row, and the filters of this report. */
  private follow(component: ReportComponent, row: ReportRow): void {
    const { report, values, names = {} } = component.link!;
    const told = Object.fromEntries(Object.entries(values).map(([name, column]) => [name, textOf(row[column])]));
    for (const [name, column] of Object.entries(names))
      this.names.set(codeOf(name, told[name] ?? ''), textOf(row[column]));
    const title = labelOf(component, row) || textOf(row[component.values?.[0]?.column ?? '']);
    this.settings.follow(report, { title, linked: { ...this.linkValues, ...told } });
  }

  /** Opens another component below, with the rows that belong to the pressed one. */
  private openBelow(
    tile: ReportTile,
    row: ReportRow,
    { component: id, column }: { component: string; column: string },
  ) {
    const component = this.metadata?.parts.components.find((one) => one.id === id);
    if (!component) return;
    this.keepFingersOff();
    const name = textOf(row[column]);
    const behind = this.chains.behind(tile.element.id);
    if (behind) this.closeDrillDown(behind);
    const drilled = this.createTile(
      { ...component, title: `${component.title}: ${name}` },
      { pressed: [[column, name], ...tile.pressed], close: () => this.closeDrillDown(drilled.element.id) },
    );
    drilled.element.classList.add('outerChartContainerDrillDown');
    this.chains.putIdListInMap(drilled.element.id, tile.element.id);
    this.place.add(drilled);
    tile.element.after(drilled.element);
    this.tiles.push(drilled);
    void this.fill(drilled).then(() => drilled.element.scrollIntoView({ block: 'nearest', behavior: 'smooth' }));
  }

  private closeDrillDown(id: string): void {
    this.keepFingersOff();
    const closed = this.chains.closeDrillDown(id);
    for (const tile of this.tiles.filter(({ element }) => closed.includes(element.id))) tile.dispose();
    this.tiles = this.tiles.filter(({ disposed }) => !disposed);
  }

  showPerson(name: string): void {
    this.open(createPersonPage(name, this.linkValues));
  }

  openLink(...link: CardLink): void {
    this.open(createLinkPage(...link));
  }

  private async exportTables(title: string): Promise<void> {
    this.keepFingersOff();
    try {
      await whileBusy(() => this.loading.then(() => exportToEXCEL(title, this.tiles)));
    } catch (error) {
      plainAlert(messageOf(error));
    }
  }

  private async exportCharts(): Promise<void> {
    this.keepFingersOff();
    try {
      const { report } = this;
      const words = this.metadata!.parts.export!;
      await whileBusy(() => this.loading.then(() => makeRequest(report, words, this.tiles)));
      plainAlert('The charts have been sent.');
    } catch (error) {
      tellFailure(error);
    }
  }
}
