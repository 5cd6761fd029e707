import { messageOf, whileBusy, writeLog } from '../../base/index.ts';
import type { BundleWindow, ComponentData } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { loadComponent, loadComponentDashboard, loadComponentFilter, pageFunctions, startBundle } from './loader.ts';

export type ComponentListener = (event: unknown) => void;

/** Opens one component of the bundle in an element of the page, and hears its events. */
export class ComponentLoader {
  /** What the component is told beside its name and place. */
  parameters: ComponentData = {};
  listener: ComponentListener | null = null;
  /** The component's instance, once it is there. */
  component: unknown = null;

  constructor(
    readonly componentName: string,
    readonly targetId: string,
  ) {}

  async load(): Promise<unknown> {
    const { componentName, targetId, parameters } = this;
    const data = JSON.stringify({ cacheComp: 'false', ...parameters, componentName, targetId });
    return (this.component = await loadComponent(data, (event) => this.fire(event)));
  }

  /** What a listener cannot handle must not stop the component. */
  protected fire(event: unknown): void {
    try {
      this.listener?.(event);
    } catch (error) {
      writeLog(`An event of ${this.componentName} was not handled: ${messageOf(error)}`);
    }
  }

  destroy(): void {
    pageFunctions.destroyComponent(this.componentName);
  }
}

/** The same for a dashboard, which goes by the name of its metadata. */
export class DashboardLoader extends ComponentLoader {
  override async load(): Promise<unknown> {
    const { componentName, targetId, parameters } = this;
    const { componentPluginHost } = await startBundle();
    const emitter = new componentPluginHost.pluginEvtEmitter();
    emitter.subscribe((event) => this.fire(event));
    await loadComponentDashboard(componentName, JSON.stringify({ ...parameters, componentName, targetId }), emitter);
    return null;
  }
  override destroy(): void {
    pageFunctions.detroyDashboard(this.componentName);
  }
}

/** The same for the filters of a dashboard, by its name. It tells when they are applied. */
export class FilterLoader extends ComponentLoader {
  override async load(): Promise<unknown> {
    const { componentPluginHost: host } = await startBundle();
    const emitter = new host.pluginEvtEmitter();
    emitter.subscribe((event) => this.fire(event));
    const config = new host.pluginConfig();
    config.put('target-id', this.targetId);
    config.put('deviceType', 'MOBILE');
    config.put('metadataname', this.componentName);
    config.put('dateFormat', localStorage.getItem('APPL_DATE_FORMAT'));
    await loadComponentFilter(config, emitter);
    return null;
  }
  override destroy(): void {
    (window as BundleWindow).componentDashboardHost?.destroyDashboard('dashboard-filter', this.componentName);
  }
}

/** An element that shows a component. Open it once it is in the page; the component ends with it. */
export class ComponentElement extends Widget {
  private isOpen = false;

  constructor(private readonly loader: ComponentLoader) {
    super(h('div', { id: loader.targetId, name: 'qvContentPlugin', class: 'qvContentPlugin' }));
    this.onDispose(() => loader.destroy());
  }

  /** What cannot be opened says so in its place, and can be tried again. */
  async open(): Promise<void> {
    if (this.isOpen) return;
    this.isOpen = true;
    this.element.replaceChildren();
    try {
      await whileBusy(() => this.loader.load());
    } catch (error) {
      this.isOpen = false;
      const again = h('button', { type: 'button', onclick: () => void this.open() }, 'Try again');
      // The bundle's own style sheet may be what is missing.
      const place = { style: 'padding: var(--space-3)' };
      this.element.replaceChildren(h('div', place, h('p', { role: 'alert' }, messageOf(error)), again));
    }
  }
}
