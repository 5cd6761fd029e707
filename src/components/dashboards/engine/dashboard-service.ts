import { ApplicationRef, inject, Injectable } from '@angular/core';
import { filter, firstValueFrom } from 'rxjs';
import { messageOf, perSession, writeLog } from '../../../base/index.ts';
import {
  componentCopies,
  dashboardCopyKey,
  readComponentDashboard,
  sourceCallbacks,
  type ComponentDashboard,
  type DashboardRow,
  type DashboardSource,
  type FilterDefinition,
  type SourceAnswer,
  type SourceCallback,
} from '../../../contract/index.ts';
import { DataModelService, loadingValue } from '../../core/data-models.ts';
import { applDateFormat, page, userName } from '../../core/page.ts';
import { askAndKeep, askForJson, isOutOfReach } from '../../core/server.ts';
import { getDefaultDate, LAST, NEXT, QUARTER } from './default-dates.ts';
import { currentValueOf, filteredRows, filterStringOf, kindOf, scopeOf } from './filters.ts';
import { OpenDashboard } from './open-dashboard.ts';
import { columnIn, readAnswer, rowsOf } from './rows.ts';

/** The answer of a data source. It is an earlier copy when the server is out of reach. */
export interface LoadedData {
  answer: SourceAnswer;
  isCopy: boolean;
}

/** Fetches dashboards and their data, and keeps copies for times without a network. */
@Injectable({ providedIn: 'root' })
export class DashboardService {
  readonly SERVICE_URL = '/tarvex/rest/dashboard/metadata/';
  private readonly dataModels = inject(DataModelService);
  private readonly application = inject(ApplicationRef);
  private readonly dashboards = perSession(() => new Map<string, OpenDashboard>());
  /** Requests that are under way, by source and filters. */
  private readonly runningLoads = perSession(() => new Map<string, Promise<LoadedData>>());
  /** Times at which data models were last loaded from the server, by their names and the filters that narrow them. */
  private readonly modelLoadTimes = perSession(() => new Map<string, number>());

  constructor() {
    const preloadDashboardMetadata = (name: string) => this.preloadDashboardMetadata(name);
    const preloadDashboardData = (source: DashboardSource) => this.preloadDashboardData(source);
    // The page around the components may call these functions on the window.
    Object.assign(window, { LAST, NEXT, QUARTER, preloadDashboardMetadata, preloadDashboardData });
  }

  /** The application's date format, which the page sets. */
  get dateFormat(): string {
    return applDateFormat();
  }
  getDefaultDate = getDefaultDate;

  /**
   * The dashboard in a target element of the page. It is created at the first call, with the row that it opens from.
   */
  open(name: string, targetId = name, row: DashboardRow | null = null): OpenDashboard {
    const key = `${name} ${targetId}`;
    let dashboard = this.dashboards().get(key);
    if (!dashboard) this.dashboards().set(key, (dashboard = new OpenDashboard(name, this, row)));
    return dashboard;
  }
  close(dashboard: OpenDashboard): void {
    for (const [key, open] of this.dashboards()) if (open === dashboard) this.dashboards().delete(key);
  }
  /** The dashboard that was opened last under a name, for a filter panel without a target. */
  findLast(name: string): OpenDashboard | undefined {
    return [...this.dashboards().values()].findLast((dashboard) => dashboard.name === name);
  }

  /**
   * Returns the metadata of a dashboard. Those that the device has stored open it at once, and are renewed for the next
   * time.
   */
  async getMetadata(name: string): Promise<ComponentDashboard> {
    const copy = componentCopies.get(dashboardCopyKey(name));
    const metadata = copy && readComponentDashboard(JSON.parse(copy));
    const renewed = this.loadMetadata(name);
    if (!metadata) return renewed;
    renewed.catch((error) => writeLog(`The metadata of ${name} stay as they were: ${messageOf(error)}`));
    return metadata;
  }

  /** Loads the metadata of a dashboard from the server, or from the last copy when the server is out of reach. */
  private async loadMetadata(name: string): Promise<ComponentDashboard> {
    const key = dashboardCopyKey(name);
    try {
      const answer = await askForJson<unknown>({ servlet: this.SERVICE_URL + encodeURIComponent(name) });
      const metadata = readComponentDashboard(answer);
      if (!metadata) throw new Error(`The server knows no dashboard "${name}".`);
      componentCopies.put(key, JSON.stringify(metadata));
      return metadata;
    } catch (error) {
      const copy = isOutOfReach(error) && componentCopies.get(key);
      const metadata = copy && readComponentDashboard(JSON.parse(copy));
      if (metadata) return metadata;
      throw error;
    }
  }

  /** Keeps a copy of a dashboard's metadata before it opens. After a failure they are loaded when it opens. */
  async preloadDashboardMetadata(name: string): Promise<void> {
    if (componentCopies.get(dashboardCopyKey(name))) return;
    await this.loadMetadata(name).catch((error) => writeLog(`${name} is not preloaded: ${messageOf(error)}`));
  }
  async preloadDashboardData(source: DashboardSource): Promise<void> {
    await this.getData(source, []).catch((error) => writeLog(`${source.value} is not preloaded: ${messageOf(error)}`));
  }

  /**
   * Loads the data of a source. Tiles that need the same rows at the same time share the request. The data of a data
   * model come from the device, unless they are older than `refreshedAt`, when the user asked for new data.
   */
  getData(source: DashboardSource, filters: FilterDefinition[], refreshedAt = 0): Promise<LoadedData> {
    const key = `${refreshedAt} ${source.value}?${filterStringOf(filters, this.dateFormat)}`;
    const runningLoads = this.runningLoads();
    let loading = runningLoads.get(key);
    if (!loading) {
      loading = this.load(source, filters, refreshedAt).finally(() => runningLoads.delete(key));
      runningLoads.set(key, loading);
    }
    return loading;
  }

  private async load(source: DashboardSource, filters: FilterDefinition[], refreshedAt: number): Promise<LoadedData> {
    const isModel = source.type.toLowerCase() === 'datamodel';
    if (!isModel && source.type.toLowerCase() !== 'servlet') throw new Error(`"${source.type}" is no source of data.`);
    return isModel ? this.loadModel(source, filters, refreshedAt) : this.loadServlet(source, filters);
  }

  /**
   * Loads data from a servlet, whose path is the source's `value`, and keeps a copy. Page functions read the unfiltered
   * copy under the name of its source and user.
   */
  private async loadServlet(source: DashboardSource, filters: FilterDefinition[]): Promise<LoadedData> {
    const { value } = source;
    const loaded = await this.askServlet(value, filters);
    this.callBack(source, Array.isArray(loaded.answer.data) ? loaded.answer.data : loaded.answer);
    return loaded;
  }
  private async askServlet(value: string, filters: FilterDefinition[]): Promise<LoadedData> {
    const parameters = Object.fromEntries(filters.map((one) => [one.col_name, currentValueOf(one, this.dateFormat)]));
    try {
      const answer = await askAndKeep({ servlet: value, parameters }, this.copyKeyOf(value, filters), readAnswer);
      return { answer, isCopy: false };
    } catch (error) {
      const answer = isOutOfReach(error) && this.findCopy(value, filters);
      if (answer) return { answer, isCopy: true };
      throw error;
    }
  }

  private copyKeyOf(value: string, filters: FilterDefinition[]): string {
    const filterString = filterStringOf(filters, this.dateFormat);
    return `${value}${filterString && `?${filterString}`}_${userName()}`;
  }

  /**
   * Returns the last answer of a servlet for these filters. If there is none, the device chooses among the rows of the
   * answer without the user's values, provided that the rows have the columns of the filters. Null if no row fits,
   * since the server may know some.
   */
  private findCopy(value: string, filters: FilterDefinition[]): SourceAnswer | null {
    const copy = componentCopies.get(this.copyKeyOf(value, filters));
    if (copy) return readAnswer(JSON.parse(copy));
    const chosen = filters.filter(
      (one) => kindOf(one) === 'value' && !one.default_value && currentValueOf(one, this.dateFormat),
    );
    const widerFilters = filters.map((one) => (chosen.includes(one) ? { ...one, changedValue: '' } : one));
    const widerCopy = componentCopies.get(this.copyKeyOf(value, widerFilters));
    const rows = widerCopy ? rowsOf(readAnswer(JSON.parse(widerCopy))) : [];
    const hasColumns = rows.length > 0 && chosen.every(({ col_name }) => columnIn(rows[0], col_name) in rows[0]!);
    const data = hasColumns ? filteredRows(rows, chosen, this.dateFormat) : [];
    return data.length ? { data } : null;
  }

  private async loadModel(
    source: DashboardSource,
    filters: FilterDefinition[],
    refreshedAt: number,
  ): Promise<LoadedData> {
    const { value, scope_key = '' } = source;
    // The server narrows a data model by the filters that its scope names. The others choose among its rows here.
    const scopeColumns = scope_key.split('&');
    const rowFilters = filters.filter(({ col_name }) => !scopeColumns.includes(col_name));
    const scopeFilters = filters.filter((one) => !rowFilters.includes(one));
    const model = `${value}?${scopeOf(scopeFilters, this.dateFormat)}`;
    const now = Date.now();
    const isOld = refreshedAt > (this.modelLoadTimes().get(model) ?? 0);
    const answers = this.dataModels.getDataModelData(value, scopeOf(filters, this.dateFormat), scope_key, isOld);
    const data = await firstValueFrom(answers.pipe(filter((answer) => answer !== loadingValue)));
    if (isOld) this.modelLoadTimes().set(model, now);
    const rows = rowsOf(data);
    // The page gets all rows of the data model, because it keeps their number and the like.
    this.callBack(source, rows);
    return { answer: { data: filteredRows(rows, rowFilters, this.dateFormat) }, isCopy: false };
  }

  /** Passes the data to the page function that the source names. A fault in it doesn't keep them from the dashboard. */
  private callBack({ callbackJSFunction, value }: DashboardSource, data: unknown): void {
    if (!callbackJSFunction) return;
    try {
      const name = sourceCallbacks.find((callback) => callback === callbackJSFunction);
      const call = name && (page as unknown as Record<string, SourceCallback | undefined>)[name];
      if (!call) throw new Error(`${callbackJSFunction} is not registered`);
      // When the function changes something that components show, it does so by `run`, which then draws them again.
      call(value, data, {
        run: (task) => {
          task();
          this.application.tick();
        },
      });
    } catch (error) {
      writeLog(`Exception while Evaluating callbackJSFunction for ${value} datasource ${messageOf(error)}`);
    }
  }
}
