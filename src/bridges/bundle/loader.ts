import address from 'virtual:component-bundle';
import { exportToWindow, messageOf, pageStore, plainAlert, writeLog } from '../../base/index.ts';
import type {
  BundleWindow,
  ComponentData,
  ComponentInstance,
  PluginConfig,
  PluginEmitter,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { pageGlue } from './page-glue.ts';

const page = window as BundleWindow & { _getHostURL?: () => string };

let started: Promise<Required<BundleWindow>> | undefined;

/** Loads the bundle when the first component opens. After a failure, the next call tries again. */
export function startBundle(): Promise<Required<BundleWindow>> {
  exportToWindow(pageFunctions);
  started ??= Promise.all([import(/* @vite-ignore */ address), pageGlue.load()])
    .then(() => page as Required<BundleWindow>)
    .catch((error: unknown) => {
      started = undefined;
      throw error;
    });
  return started;
}

let hostUrl = '';

/** Tells the bundle's components where the server is, for their pictures. */
export function setQVHostURL(): void {
  try {
    hostUrl = page._getHostURL?.() ?? pageStore().getItem('hostUrl') ?? '';
    pageStore().setItem('HOST_URL', hostUrl);
  } catch (error) {
    writeLog(`The host's address is not kept: ${messageOf(error)}`);
  }
}
export const getQVHostURL = (): string => hostUrl;

/** Reads a component's data from JSON. Null for a text that is no JSON object. */
export function readComponentData(text: string): ComponentData | null {
  try {
    const data = JSON.parse(text) as ComponentData | null;
    return typeof data === 'object' && !Array.isArray(data) ? data : null;
  } catch {
    return null;
  }
}

/**
 * Opens a component and returns its instance. `text` is its data in JSON, which names the element as well, or only the
 * component's name. `onEvent` gets all its events.
 */
export async function loadComponent(
  text: string,
  onEvent?: (event: unknown) => void,
): Promise<ComponentInstance | null> {
  setQVHostURL();
  const { componentPluginHost: host } = await startBundle();
  const parsed = readComponentData(text);
  const data = parsed ?? {};
  if (typeof data.cacheComp === 'string') data.cacheComp = data.cacheComp.trim() === 'true';
  const emitter = new host.pluginEvtEmitter();
  // Metadata may hold something else than a function here.
  if (typeof onEvent === 'function') emitter.subscribe(onEvent);
  const record = { 'target-id': data.targetId, compData: data, cacheComp: Boolean(data.cacheComp) };
  const name = parsed ? (parsed.componentName ?? '') : text;
  return (await host.loadPlugin(name, record, host.pluginMI, emitter)).instance;
}

/** Opens a dashboard by the name of its metadata: in the element that its data names, else in the one of that name. */
export async function loadComponentDashboard(
  name: string,
  text = '',
  emitter?: PluginEmitter,
): Promise<ComponentInstance | null> {
  setQVHostURL();
  const { componentDashboardHost: host } = await startBundle();
  const parsed = readComponentData(text);
  const data = parsed?.targetId ? parsed : { targetId: name, cacheComp: 'false', componentName: name };
  const config = new host.pluginConfig();
  config.put('compData', data);
  config.put('target-id', data.targetId);
  config.put('cacheComp', Boolean(data.cacheComp));
  config.put('metadataname', name);
  // A dashboard that was detached shows again when it is next opened.
  config.cacheComp = true;
  return host.loadDashboard('dashboard', config, host.pluginMI, emitter ?? new host.pluginEvtEmitter());
}

export async function loadComponentFilter(
  config: PluginConfig,
  emitter: PluginEmitter,
): Promise<ComponentInstance | null> {
  const { componentDashboardHost: host } = await startBundle();
  config.cacheComp = true;
  return host.loadDashboard('dashboard-filter', config, host.pluginMI, emitter);
}

/** Whether a component may close. Asks the user if it holds unsaved work. */
export const mayCloseComponent = async (component: ComponentInstance | null): Promise<boolean> =>
  !component?.isUnsaved?.() ||
  VeltoAlertBox.getInstance().showConfirm('Do you want to discard what you have entered here?');

/**
 * Wraps a function that markup and components call, so that a failure is shown to the user. The callers do not wait for
 * the result.
 */
const showingFailures =
  <Args extends unknown[], Result>(run: (...args: Args) => Promise<Result>) =>
  (...args: Args): Promise<Result | undefined> =>
    run(...args).catch((error: unknown) => {
      plainAlert(messageOf(error));
      return undefined;
    });

/**
 * Functions of the page that open and close components. Closing does nothing before the bundle has loaded, as no
 * component is open then. `destroy…` ends a component; `detach…` takes it out of the page and leaves it alive.
 */
export const pageFunctions = {
  setQVHostURL,
  getQVHostURL,
  // The text names the target as well.
  loadComponent: showingFailures((_targetId: string, text: string, onEvent?: (event: unknown) => void) =>
    loadComponent(text, onEvent),
  ),
  loadComponentDashboard: showingFailures(loadComponentDashboard),
  loadComponentFilter: showingFailures(loadComponentFilter),
  mayCloseComponent,
  destroyComponent: (name: string, targetId?: string) => page.componentPluginHost?.destroyPlugin(name, targetId),
  detachComponent: (name: string, targetId?: string) => page.componentPluginHost?.detachPlugin(name, targetId),
  /** The same as `detachComponent`: callers use both names. */
  detachPlugin: (name: string, targetId?: string) => page.componentPluginHost?.detachPlugin(name, targetId),
  detachDashboard: (name: string, targetId?: string) =>
    page.componentDashboardHost?.detachDashboard('dashboard', name, targetId),
  /** Callers use this name, which lacks the "s" of "destroy". */
  detroyDashboard: (name: string, targetId?: string) =>
    page.componentDashboardHost?.destroyDashboard('dashboard', name, targetId),
  onTabChange: (name: string) => page.componentDashboardHost?.onTabChange.emit(name),
};
