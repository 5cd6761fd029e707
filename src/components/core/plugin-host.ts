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
import type { ComponentData, ComponentInstance, PluginConfig, PluginEmitter } from '../../contract/index.ts';
import { closeOverlaysOf } from './open-overlay.ts';

/** A component that the page can open by its name. */
export interface PluginComponent extends ComponentInstance {
  /** The record that it was opened with: "compData", "target-id" and, for dashboards, "metadataname". */
  pluginMetadata: InputSignal<PluginConfig>;
  /** Events that the page hears. */
  selected: OutputEmitterRef<unknown>;
  /** Runs when it has opened. */
  init?(): void;
}
export type PluginTable = Record<string, () => Promise<Type<PluginComponent>>>;

/** The data that the opener hands to a component. */
export const compDataOf = (config: PluginConfig): ComponentData =>
  (config.get('compData') as ComponentData | undefined) ?? {};

interface Opened {
  name: string;
  targetId: string;
  component: ComponentRef<PluginComponent>;
  element: HTMLElement;
  config: WritableSignal<PluginConfig>;
  emitter: { current: PluginEmitter };
}

/**
 * Opens components in elements of the page. The same component may be open in several places: each opening goes by its
 * name and the id of its target.
 */
export class PluginHost {
  /** Open components in the order in which they were opened. */
  private readonly opened: Opened[] = [];
  /** Openings whose code is on its way. */
  private readonly coming: { name: string; targetId: string }[] = [];

  constructor(
    private readonly application: ApplicationRef,
    private readonly plugins: PluginTable,
  ) {}

  /**
   * Opens a component; one that stayed alive comes back as it was left. Null when it was closed before its code had
   * loaded.
   */
  async open(
    kind: string,
    name: string,
    config: PluginConfig,
    emitter: PluginEmitter,
  ): Promise<PluginComponent | null> {
    const load = Object.hasOwn(this.plugins, kind) ? this.plugins[kind] : undefined;
    if (!load) throw new Error(`"${kind}" is not a part of this version of the app.`);
    const targetId = String(config.get('target-id') ?? '');
    const opening = { name, targetId };
    this.coming.push(opening);
    const type = await load().catch((error: unknown) => {
      this.cancel(opening);
      throw error;
    });
    if (!this.cancel(opening)) return null;
    const target = document.getElementById(targetId);
    if (!target) throw new Error(`"${name}" has no place in the page.`);
    const last = this.find(name, targetId);
    const isDetached = last?.element.parentElement === null;
    if (last && isDetached && config.cacheComp) {
      last.emitter.current = emitter;
      last.config.set(config);
      target.replaceChildren(last.element);
      return last.component.instance;
    }
    if (last && (isDetached || target.contains(last.element))) this.end(last);
    const opened = { name, targetId, ...this.create(type, config, emitter) };
    target.replaceChildren(opened.element);
    this.opened.push(opened);
    this.application.attachView(opened.component.hostView);
    opened.component.instance.init?.();
    return opened.component.instance;
  }

  /** Takes a component out of the page, alive. */
  detach(name: string, targetId?: string): void {
    this.find(name, targetId)?.element.remove();
  }

  /** Ends a component. Without a target it is the one of that name that was opened last. */
  destroy(name: string, targetId?: string): void {
    const isMeant = (one: { name: string; targetId: string }) => one.name === name && one.targetId === targetId;
    const opening = this.coming.findLast(targetId === undefined ? (one) => one.name === name : isMeant);
    if (opening) this.cancel(opening);
    else this.end(this.find(name, targetId));
  }

  /** Ends all components, those that stayed alive too: another user may come. */
  clear(): void {
    this.coming.length = 0;
    for (const one of [...this.opened]) this.end(one);
  }

  private find(name: string, targetId?: string): Opened | undefined {
    return this.opened.findLast((one) => one.name === name && (targetId === undefined || one.targetId === targetId));
  }

  /** Cancels an opening. False when it was cancelled before. */
  private cancel(opening: { name: string; targetId: string }): boolean {
    const place = this.coming.indexOf(opening);
    if (place >= 0) this.coming.splice(place, 1);
    return place >= 0;
  }

  private end(one: Opened | undefined): void {
    if (!one) return;
    this.opened.splice(this.opened.indexOf(one), 1);
    closeOverlaysOf(one.element);
    one.component.destroy();
    one.element.remove();
  }

  private create(type: Type<PluginComponent>, first: PluginConfig, listener: PluginEmitter) {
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
