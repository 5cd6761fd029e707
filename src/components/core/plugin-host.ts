import {
  createComponent,
  inputBinding,
  outputBinding,
  signal,
  type ApplicationRef,
  type ComponentRef,
  type InputSignal,
  type OutputEmitterRef,
  type Type,
  type WritableSignal,
} from '@angular/core';
import type { PluginConfig, PluginEmitter } from '../../contract/index.ts';

/** What every component has that the page can open by its name. */
export interface PluginComponent {
  /** The record that it was opened with: "compData", "target-id" and, for dashboards, "metadataname". */
  pluginMetadata: InputSignal<PluginConfig>;
  /** Whatever it tells the page. */
  selected: OutputEmitterRef<unknown>;
  /** Runs when it has opened. */
  init?(): void;
}
export type PluginTable = Record<string, () => Promise<Type<PluginComponent>>>;

interface Opened {
  component: ComponentRef<PluginComponent>;
  element: HTMLElement;
  config: WritableSignal<PluginConfig>;
  emitter: { current: PluginEmitter };
}

/** Opens components in elements of the page, each under a name of its own. */
export class PluginHost {
  /** One name may be open several times, one over the other: the last one is in front. */
  private readonly opened = new Map<string, Opened[]>();
  /** Names of those whose code is on its way. */
  private readonly coming = new Set<{ name: string }>();

  constructor(
    private readonly application: ApplicationRef,
    private readonly plugins: PluginTable,
  ) {}

  /** A component that stayed alive comes back as it was left. Null for one that was closed before it came. */
  async open(
    kind: string,
    name: string,
    config: PluginConfig,
    emitter: PluginEmitter,
  ): Promise<PluginComponent | null> {
    const load = Object.hasOwn(this.plugins, kind) ? this.plugins[kind] : undefined;
    if (!load) throw new Error(`"${kind}" is not a part of this version of the app.`);
    const opening = { name };
    this.coming.add(opening);
    const type = await load().catch((error: unknown) => {
      this.coming.delete(opening);
      throw error;
    });
    if (!this.coming.delete(opening)) return null;
    const target = document.getElementById(String(config.get('target-id') ?? ''));
    if (!target) throw new Error(`"${name}" has no place in the page.`);
    const last = this.opened.get(name)?.at(-1);
    if (last && config.cacheComp && !last.element.isConnected) {
      last.emitter.current = emitter;
      last.config.set(config);
      target.replaceChildren(last.element);
      return last.component.instance;
    }
    if (last && target.contains(last.element)) this.end(name);
    const opened = this.create(type, config, emitter);
    target.replaceChildren(opened.element);
    this.opened.set(name, [...(this.opened.get(name) ?? []), opened]);
    this.application.attachView(opened.component.hostView);
    opened.component.instance.init?.();
    return opened.component.instance;
  }

  /** Takes a component out of the page, alive. */
  detach(name: string): void {
    this.opened.get(name)?.at(-1)?.element.remove();
  }

  destroy(name: string): void {
    const opening = [...this.coming].findLast((one) => one.name === name);
    if (opening) this.coming.delete(opening);
    else this.end(name);
  }

  private end(name: string): void {
    const last = this.opened.get(name)?.pop();
    if (!this.opened.get(name)?.length) this.opened.delete(name);
    last?.component.destroy();
    last?.element.remove();
  }

  private create(type: Type<PluginComponent>, first: PluginConfig, listener: PluginEmitter): Opened {
    const element = Object.assign(document.createElement('div'), { className: 'qv-root' });
    const config = signal(first);
    const emitter = { current: listener };
    const component = createComponent(type, {
      hostElement: element,
      environmentInjector: this.application.injector,
      bindings: [
        inputBinding('pluginMetadata', config),
        outputBinding('selected', (event) => emitter.current.emit(event)),
      ],
    });
    return { component, element, config, emitter };
  }
}
