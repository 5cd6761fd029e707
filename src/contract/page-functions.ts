import type { ComponentData, PluginConfig, PluginEmitter } from './component-bundle.ts';
import type { LinkRequest } from './component-dashboards.ts';

/**
 * What the page offers to the components of the bundle, and to markup that they show: functions on the window. The
 * other way goes `component-bundle.ts`.
 */
export interface PageFunctions {
  /** Address of the server for pictures; it also stands in web storage under "HOST_URL". */
  getQVHostURL(): string;
  /** Takes component data as JSON, or a component's bare name. Every event of the component goes to the callback. */
  loadComponent(targetId: string, data: string, onEvent?: (event: unknown) => void): Promise<unknown>;
  loadComponentDashboard(name: string, data: string, emitter?: PluginEmitter): Promise<void>;
  loadComponentFilter(config: PluginConfig, emitter: PluginEmitter): Promise<void>;
  destroyComponent(name: string): void;
  detachComponent(name: string): void;
  detachPlugin(name: string): void;
  /** One letter short of "destroy": so it is called. */
  detroyDashboard(name: string): void;
  detachDashboard(name: string): void;
  onTabChange(name: string): void;
  openComponentInPage(name: string, kind: string, exploreData?: unknown): void;
  createPopup(data: ComponentData, kind: string): void;

  /** Opens what a link of a dashboard leads to. False when that could not be: the user knows why. */
  invokeDashboardLink(request: LinkRequest): Promise<boolean>;

  /** Asks the suite as the app does: it waits for the session, and what it throws has words for the user. */
  askSuite(question: PageQuestion): Promise<string>;
  callDataModel(
    request: DataModelRequest,
    onAnswer: (key: string, answer: unknown) => void,
    onFailure: () => void,
  ): void;
  /** The documents of a record, to be put into the page; null when they cannot be shown. */
  getAttachmentsPluginUI(options: { OBJ_NAME: string; REF_SER: string; REF_ID: string; UI?: string }): Element | null;
  checkNetwork(answer: (isGood: boolean) => void): void;
}

export interface PageQuestion {
  /** Path below /tarvex/. */
  servlet: string;
  parameters?: Record<string, string>;
  method?: 'GET' | 'POST' | 'DELETE';
  /** Travels in the body as JSON. */
  json?: unknown;
  quiet?: boolean;
  signal?: AbortSignal;
}

/** A data model, cut by some of its parameters. */
export interface DataModelRequest {
  dataModelName: string;
  /** Comes back with the answer. */
  datasourceKey: string;
  /** "SITE=S1&YEAR=2026" */
  scopeParams: string;
  /** Names of the parameters that it is cut by: "SITE&YEAR". */
  scopeKey: string;
  isRefresh: boolean;
}

/** Functions of the page that a data source may name to hear of its data. Nothing else can be called that way. */
export const sourceCallbacks = ['updateCacheDatamodel', 'updateCacheDCRData'] as const;

/** Runs something, and lets the components look again. */
export interface ViewRefresh {
  run(task: () => void): void;
}
export type SourceCallback = (source: string, data: unknown, views?: ViewRefresh) => void;
