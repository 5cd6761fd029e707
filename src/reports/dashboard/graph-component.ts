import { mdiExport, mdiFileExcelOutline, mdiFilterOutline, mdiRefresh } from '@mdi/js';
import { buildQueryString, messageOf, plainAlert, whileBusy } from '../../base/index.ts';
import type { ReportComponent, ReportRow } from '../../contract/index.ts';
import { h, icon, Panel, type Popup } from '../../kit/index.ts';
import { failureText, tellFailure } from '../../net/index.ts';
import { sheets } from '../../styles/index.ts';
import { textOf } from '../data/cells.ts';
import { DrillChains } from '../data/drill-chain.ts';
import { labelOf } from '../data/drawing.ts';
import { getDashboardCompData, isSummary, type SourceAnswer } from '../data/loader.ts';
import { readMetadata, type MetaDataDtl } from '../data/metadata.ts';
import { getRefreshTimeText } from '../data/refresh-time.ts';
import { firstValues, missingOf, setTitleOnFilterSubmit, type ScopeValues } from '../data/scope.ts';
import { countChanges } from '../work-summary/works.ts';
import './dashboard.css';
import { exportToEXCEL, makeRequest } from './exports.ts';
import { VeltoDBRMobFilterCreator } from './filter-popup.ts';
import { createLinkTip, createPersonPage } from './popups.ts';
import { ReportTile, type TileHost, type TileSettings } from './tile.ts';

/** A report on the way that the user has gone, as he has left it. */
interface Step {
  report: string;
  /** Values for its filters from the report before, by the names of their links. */
  linked: Record<string, string>;
  /** What it is about there. */
  title?: string;
  values?: ScopeValues;
  /** The values are enough to ask for figures. */
  isSet?: boolean;
  view?: string;
}

let places = 0;

/** A report with its filters and views, and with those that the user has reached from it. */
export class GraphComponent extends Panel implements TileHost {
  private readonly way: Step[] = [];
  private metadata: MetaDataDtl | null = null;
  private tiles: ReportTile[] = [];
  private readonly chains = new DrillChains();
  private readonly answers = new Map<string, SourceAnswer>();
  /** What the codes in the filters stand for. */
  private readonly names = new Map<string, string>();
  private loading: Promise<void> = Promise.resolve();
  private workSeen = 0;
  private popup: Popup | null = null;
  /** Ends with the load that it belongs to: what comes later is of no interest any more. */
  private load = new AbortController();

  private readonly head = h('div', { class: 'report-head' });
  private readonly refreshed = h('span', { class: 'refreshDateTime', 'aria-live': 'polite' });
  private readonly place = new Panel(h('div', { class: 'report-tiles' }));

  /** Where the report has a screen to itself, that tells its title. */
  constructor(
    report: string,
    linked: Record<string, string> = {},
    private readonly setTitle?: (title: string) => void,
  ) {
    super(h('div', { class: 'dbcontent report' }));
    this.element.append(this.head);
    this.add(this.place);
    this.onDispose(() => {
      this.load.abort();
      this.popup?.dispose();
    });
    void this.goTo({ report, linked });
  }

  /** The user comes back to the report: he may have worked on the device meanwhile. */
  enter(): void {
    const isSummed = this.metadata?.parts.sources.some(({ path }) => isSummary(path));
    if (isSummed && this.tiles.length && this.workSeen !== countChanges()) void this.getData(false, true);
  }

  private get step(): Step {
    return this.way.at(-1)!;
  }
  private get scope() {
    return this.metadata?.parts.scope ?? [];
  }

  /** Whether the user came to this report from another one. */
  get canGoBack(): boolean {
    return this.way.length > 1;
  }

  /** Back to the report before, with the filters that it had. */
  gotoPrevReport(): void {
    this.way.pop();
    void this.goTo(this.way.pop()!);
  }

  private async goTo(step: Step): Promise<void> {
    this.way.push(step);
    this.metadata = null;
    const { signal } = this.begin();
    this.head.replaceChildren();
    this.tell('Loading data...');
    try {
      const looks = [sheets.DataTableSheet, sheets.DashboardSheet, sheets.PercentChartSheet];
      const [metadata] = await Promise.all([
        readMetadata(step.report),
        ...looks.map((sheet) => sheet.ensureInjected()),
      ]);
      if (signal.aborted) return;
      this.metadata = metadata;
      step.values ??= firstValues(this.scope, step.linked);
      const isAsked = metadata.isFiltrHide() && !Object.keys(step.linked).length;
      step.isSet ??= !isAsked && !missingOf(this.scope, step.values).length;
      step.view ??= metadata.getDefaultView();
      this.drawHead();
      if (step.isSet) return this.getData();
      this.tell('Please choose what the report is about.', ['Filter', () => this.openFilter()]);
      this.openFilter();
    } catch (error) {
      if (signal.aborted) return;
      // The way back stands in the head.
      this.drawHead();
      const words = failureText(error) || 'This report could not be loaded.';
      this.tell(words, ['Try again', () => void this.goTo(this.way.pop()!)]);
    }
  }

  private begin(): AbortController {
    this.load.abort();
    return (this.load = new AbortController());
  }

  /** A word in the place of the components, and what the user can do about it. */
  private tell(words: string, action?: [name: string, run: () => void]): void {
    this.place.clear();
    this.tiles = [];
    this.refreshed.textContent = '';
    const button = action && h('button', { type: 'button', class: 'report-action', onclick: action[1] }, action[0]);
    this.place.element.append(h('div', { class: 'report-empty', role: 'status' }, words, ...(button ? [button] : [])));
  }

  private drawHead(): void {
    const { metadata, step } = this;
    const [ownTitle = step.report, subTitle = ''] = metadata?.getTitle() ?? [];
    const title = step.title || ownTitle;
    const back =
      this.canGoBack &&
      h('button', { type: 'button', class: 'associatelabelcntr', onclick: () => this.gotoPrevReport() }, '<<Back');
    const heading = metadata && setTitleOnFilterSubmit(this.scope, step.values ?? {}, this.names);
    const tool = (name: string, picture: string, run: () => void) =>
      h(
        'button',
        { type: 'button', class: 'report-tool', 'aria-label': name, title: name, onclick: run },
        icon(picture),
      );
    const filter = this.scope.length ? [tool('Filter', mdiFilterOutline, () => this.openFilter())] : [];
    const isReady = metadata && step.isSet;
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
      h(
        'div',
        { class: 'report-title' },
        ...(this.setTitle ? [] : [h('h2', {}, title)]),
        h('p', {}, [subTitle, heading].filter(Boolean).join(' · ')),
        this.refreshed,
      ),
      h('div', { class: 'report-tools' }, ...tools),
    );
    if (metadata) this.setTitle?.(title);
  }

  private drawViews({ views }: MetaDataDtl): HTMLElement[] {
    if (views.length < 2) return [];
    const list = h(
      'select',
      { 'aria-label': 'View', class: 'report-view' },
      ...views.map((view) => new Option(view, view, false, view === this.step.view)),
    );
    list.addEventListener('change', () => {
      this.step.view = list.value;
      void this.getData();
    });
    return [list];
  }

  private openFilter(): void {
    const { step, scope } = this;
    const popup = new VeltoDBRMobFilterCreator(scope, step.values ?? {}, this.names, (values) => {
      Object.assign(step, { values, isSet: true, title: '' });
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

  private getData(refresh = false, isSame = refresh): Promise<void> {
    const tell = (error: unknown) => void (this.refreshed.textContent = messageOf(error));
    return (this.loading = this.fetch(refresh, isSame).catch(tell));
  }

  /** Draws the components of the view as their rows come. Those of the same question may stand until then. */
  private async fetch(refresh: boolean, isSame: boolean): Promise<void> {
    const { parts } = this.metadata!;
    const { report, view = '', values = {} } = this.step;
    const { signal } = this.begin();
    const components = parts.components.filter(({ views }) => !views || views.includes(view));
    this.workSeen = countChanges();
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
    const wanted = parts.sources.filter(({ name }) => components.some(({ source }) => source === name));
    for await (const answer of getDashboardCompData(wanted, { report, view, values }, refresh, signal)) {
      this.answers.set(answer.source, answer);
      // Each chart is drawn before the next source is asked, so that the first ones show at once.
      await Promise.all(
        this.tiles.filter(({ component }) => component.source === answer.source).map((tile) => this.fill(tile)),
      );
    }
    if (!signal.aborted) this.refreshDashboard();
  }

  /** How old the figures are: by the oldest of them. */
  private refreshDashboard(): void {
    const answers = [...this.answers.values()].filter(({ rows }) => rows);
    const times = answers.map(({ askedAt }) => askedAt).filter(Boolean);
    const age = times.length && `Refreshed ${getRefreshTimeText(Math.min(...times))}`;
    const [failure = ''] = answers.map((answer) => answer.failure);
    const isCommon = failure !== '' && answers.every((answer) => answer.failure === failure);
    // What holds for all of them is said once.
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
    return Object.fromEntries(this.scope.map(({ name, linkName }) => [linkName, this.step.values?.[name] ?? '']));
  }
  get parameters(): string {
    return `&${buildQueryString(Object.entries(this.linkValues))}`;
  }

  press(tile: ReportTile, row: ReportRow, column?: string): void {
    const { drill, link } = tile.component;
    if (drill) this.openBelow(tile, row, drill);
    if (drill || !link) return;
    const follow = () => this.follow(tile.component, row);
    if (column === undefined) follow();
    else this.open(createLinkTip(tile.component, row, column, follow));
  }

  /** Opens the report that a row leads to. Its filters get what the row tells, and what this report is about. */
  private follow(component: ReportComponent, row: ReportRow): void {
    const { report, values } = component.link!;
    const told = Object.fromEntries(Object.entries(values).map(([name, column]) => [name, textOf(row[column])]));
    const title = labelOf(component, row) || textOf(row[component.values?.[0]?.column ?? '']);
    void this.goTo({ report, title, linked: { ...this.linkValues, ...told } });
  }

  /** Opens another component below, with the rows that belong to the pressed one. */
  private openBelow(
    tile: ReportTile,
    row: ReportRow,
    { component: id, column }: { component: string; column: string },
  ) {
    const component = this.metadata?.parts.components.find((one) => one.id === id);
    if (!component) return;
    const name = textOf(row[column]);
    const behind = this.chains.behind(tile.element.id);
    if (behind) this.closeDrillDown(behind);
    const drilled = this.createTile(
      { ...component, title: `${component.title}: ${name}` },
      { has: (other) => textOf(other[column]) === name, close: () => this.closeDrillDown(drilled.element.id) },
    );
    drilled.element.classList.add('outerChartContainerDrillDown');
    this.chains.putIdListInMap(drilled.element.id, tile.element.id);
    this.place.add(drilled);
    tile.element.after(drilled.element);
    this.tiles.push(drilled);
    void this.fill(drilled).then(() => drilled.element.scrollIntoView({ block: 'nearest', behavior: 'smooth' }));
  }

  private closeDrillDown(id: string): void {
    const closed = this.chains.closeDrillDown(id);
    for (const tile of this.tiles.filter(({ element }) => closed.includes(element.id))) tile.dispose();
    this.tiles = this.tiles.filter(({ disposed }) => !disposed);
  }

  showPerson(name: string): void {
    this.open(createPersonPage(name, this.linkValues));
  }

  private async exportTables(title: string): Promise<void> {
    try {
      await whileBusy(() => this.loading.then(() => exportToEXCEL(title, this.tiles)));
    } catch (error) {
      plainAlert(messageOf(error));
    }
  }

  private async exportCharts(): Promise<void> {
    try {
      const { report } = this.step;
      const words = this.metadata!.parts.export!;
      await whileBusy(() => this.loading.then(() => makeRequest(report, words, this.tiles)));
      plainAlert('The charts have been sent.');
    } catch (error) {
      tellFailure(error);
    }
  }
}
