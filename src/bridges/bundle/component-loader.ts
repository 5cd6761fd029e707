import { messageOf, pageStore, whileBusy, writeLog } from '../../base/index.ts';
import type { BundleWindow, ComponentData, ComponentInstance } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import {
  loadComponent,
  loadComponentDashboard,
  loadComponentFilter,
  mayCloseComponent,
  pageFunctions,
  startBundle,
} from './loader.ts';

export type ComponentListener = (event: unknown) => void;

/** Opens one component of the bundle in an element of the page, and passes its events to a listener. */
export class ComponentLoader {
  /** Data for the component, besides its name and target. */
  parameters: ComponentData = {};
  listener: ComponentListener | null = null;
  /** Null until it has opened. */
  component: ComponentInstance | null = null;

  /** `targetId` gets another value if the page has an element of that id for a component that is still open. */
  constructor(
    readonly componentName: string,
    public targetId: string,
  ) {}

  /** Whether the component stays alive when its element is removed, and returns at the next opening. */
  get isKept(): boolean {
    return String(this.parameters.cacheComp).trim() === 'true';
  }

  async load(): Promise<ComponentInstance | null> {
    const { componentName, targetId, parameters } = this;
    const data = JSON.stringify({ cacheComp: 'false', ...parameters, componentName, targetId });
    return (this.component = await loadComponent(data, (event) => this.fire(event)));
  }

  /** Passes an event to the listener. An error in the listener must not stop the component. */
  protected fire(event: unknown): void {
    try {
      this.listener?.(event);
    } catch (error) {
      writeLog(`An event of ${this.componentName} was not handled: ${messageOf(error)}`);
    }
  }

  /** Ends the component. */
  destroy(): void {
    pageFunctions.destroyComponent(this.componentName, this.targetId);
  }
  /** Takes the component out of the page. It stays alive, and returns at the next opening. */
  detach(): void {
    pageFunctions.detachComponent(this.componentName, this.targetId);
  }
}

/** Opens a dashboard of the bundle by the name of its metadata. */
export class DashboardLoader extends ComponentLoader {
  override async load(): Promise<ComponentInstance | null> {
    const { componentName, targetId, parameters } = this;
    const { componentPluginHost } = await startBundle();
    const emitter = new componentPluginHost.pluginEvtEmitter();
    emitter.subscribe((event) => this.fire(event));
    const data = JSON.stringify({ ...parameters, componentName, targetId });
    return (this.component = await loadComponentDashboard(componentName, data, emitter));
  }
  override destroy(): void {
    pageFunctions.detroyDashboard(this.componentName, this.targetId);
  }
  override detach(): void {
    pageFunctions.detachDashboard(this.componentName, this.targetId);
  }
}

/** Opens the filters of a dashboard. The listener is called when they are applied. */
export class FilterLoader extends ComponentLoader {
  constructor(
    private readonly dashboard: DashboardLoader,
    targetId: string,
  ) {
    super(dashboard.componentName, targetId);
  }

  override async load(): Promise<ComponentInstance | null> {
    const { componentPluginHost: host } = await startBundle();
    const emitter = new host.pluginEvtEmitter();
    emitter.subscribe((event) => this.fire(event));
    const config = new host.pluginConfig();
    config.put('target-id', this.targetId);
    config.put('deviceType', 'MOBILE');
    config.put('metadataname', this.componentName);
    config.put('dashboardTarget', this.dashboard.targetId);
    config.put('dateFormat', pageStore().getItem('APPL_DATE_FORMAT'));
    return (this.component = await loadComponentFilter(config, emitter));
  }
  override destroy(): void {
    const { componentDashboardHost } = window as BundleWindow;
    componentDashboardHost?.destroyDashboard('dashboard-filter', this.componentName, this.targetId);
  }
}

/**
 * Ids of the elements that hold open components. Some are not in the page now, because another screen shows. The user
 * can go back to them.
 */
const usedTargetIds = new Set<string>();

/** Reserves an id that no other element uses: the given one, or that with a number behind it. */
function reserveTargetId(id: string): string {
  let free = id;
  for (let count = 2; usedTargetIds.has(free); count++) free = `${id}_${count}`;
  usedTargetIds.add(free);
  return free;
}

/**
 * An element that shows a component. Call `open` when it is in the page. The component ends with the element, unless it
 * is kept.
 */
export class ComponentElement extends Widget {
  private isOpen = false;
  private hasFailed = false;

  constructor(private readonly loader: ComponentLoader) {
    const id = (loader.targetId = reserveTargetId(loader.targetId));
    super(h('div', { id, name: 'qvContentPlugin', class: 'qvContentPlugin' }));
    this.listen(window, 'beforeunload', (event) => this.isUnsaved && event.preventDefault());
    this.listen(window, 'online', () => this.hasFailed && this.element.isConnected && void this.open());
    this.onDispose(() => {
      usedTargetIds.delete(id);
      if (loader.isKept && loader.component) loader.detach();
      else loader.destroy();
      loader.component = null;
    });
  }

  /** Whether the component holds entries that the user has not saved yet. */
  get isUnsaved(): boolean {
    return this.loader.component?.isUnsaved?.() ?? false;
  }

  /**
   * Whether the user may go back from the component. False when the component has gone back to a page of its own, or
   * when the user keeps what he has entered.
   */
  async mayGoBack(): Promise<boolean> {
    return !this.loader.component?.goBack?.() && this.mayClose();
  }
  /** Whether the component may close. Asks the user if unsaved entries would be lost. */
  async mayClose(): Promise<boolean> {
    return this.loader.isKept || mayCloseComponent(this.loader.component);
  }

  /**
   * Opens the component. A failure shows in its place, with a button that tries again. It also tries again when the
   * network returns.
   */
  async open(): Promise<void> {
    if (this.isOpen) return;
    this.isOpen = true;
    this.hasFailed = false;
    this.element.replaceChildren();
    try {
      await whileBusy(() => this.loader.load());
    } catch (error) {
      this.isOpen = false;
      this.hasFailed = true;
      const retryButton = h('button', { type: 'button', onclick: () => void this.open() }, 'Try again');
      // An inline style is needed, because the bundle's style sheet may not have loaded.
      const attributes = { style: 'padding: var(--space-3)' };
      this.element.replaceChildren(h('div', attributes, h('p', { role: 'alert' }, messageOf(error)), retryButton));
    }
  }
}
