/**
 * Objects that the component bundle puts on the window when it starts. Only the app's loader (`src/bridges/bundle`)
 * uses them. Settled: a component's code loads when it is first opened, so that its instance comes as a promise.
 */
export interface BundleWindow {
  componentPluginHost?: ComponentPluginHost;
  componentDashboardHost?: ComponentDashboardHost;
}

/** Settings that a component is opened with. */
export interface PluginConfig {
  /** Set by the loader: the component stays alive for the next opening. */
  cacheComp?: boolean;
  put(key: string, value: unknown): void;
  get(key: string): unknown;
}
/** Passes the events of a component to the page. */
export interface PluginEmitter {
  subscribe(listener: (event: unknown) => void): { unsubscribe(): void };
  emit(event: unknown): void;
}

/** An open component, with the functions that the page may call. */
export interface ComponentInstance {
  /** Whether the component holds entries that the user has not saved yet. He is asked before it closes. */
  isUnsaved?(): boolean;
  /** Called when the user goes back. True when the component has gone to another page of its own, and stays open. */
  goBack?(): boolean;
}

interface BundleHost {
  pluginEvtEmitter: new () => PluginEmitter;
  pluginConfig: new () => PluginConfig;
  /** The bundle's own handle; the loader gives it back as it is. */
  pluginMI: unknown;
}

/** Settings of a component as a plain record. `loadPlugin` takes them in this form or as a `PluginConfig`. */
export interface MountRecord {
  'target-id'?: string;
  compData: ComponentData;
  cacheComp: boolean;
}

/**
 * The same component may be open in several places. Without a target, `destroyPlugin` and `detachPlugin` mean the one
 * that was opened last.
 */
export interface ComponentPluginHost extends BundleHost {
  loadPlugin(
    name: string,
    data: MountRecord | PluginConfig,
    handle: unknown,
    emitter: PluginEmitter,
  ): Promise<{ instance: ComponentInstance | null }>;
  destroyPlugin(name: string, targetId?: string): void;
  /** Takes a component out of the page, but keeps it alive. */
  detachPlugin(name: string, targetId?: string): void;
}

export type DashboardKind = 'dashboard' | 'dashboard-filter';

export interface ComponentDashboardHost extends BundleHost {
  loadDashboard(
    kind: DashboardKind,
    config: PluginConfig,
    handle: unknown,
    emitter: PluginEmitter,
  ): Promise<ComponentInstance | null>;
  detachDashboard(kind: DashboardKind, name: string, targetId?: string): void;
  destroyDashboard(kind: DashboardKind, name: string, targetId?: string): void;
  /** Emits the name of a dashboard that shows again. */
  onTabChange: PluginEmitter;
}

/** Data for a component, which is sent as JSON. Each component has keys of its own beside these. */
export interface ComponentData {
  componentName?: string;
  /** Id of the element that the component is put into. */
  targetId?: string;
  /** True, or the text "true": the component stays alive for the next opening, until the session ends. */
  cacheComp?: boolean | string;
  showHeader?: boolean | string;
  userID?: string;
  OBJ_NAME?: string;
  /** Content of a component that was opened from a tile, and the row that it was opened from. */
  data?: unknown;
  feedData?: unknown;
  [key: string]: unknown;
}

/** Events of a dashboard that its screen answers. The screen ignores all others. */
export interface DashboardEvent {
  id: 'title' | 'subtitle' | 'filter';
  value?: string;
}

/** Events of a component that shows the forms of a transaction: a record is saved, by its key, or the user leaves. */
export interface FormEvent {
  id: 'saved' | 'close';
  value?: string;
}
