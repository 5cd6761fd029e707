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
import { afterPaint } from '../../base/index.ts';
import type { ComponentData, ComponentInstance, PluginConfig, PluginEmitter } from '../../contract/index.ts';
import { drawBeforePaint } from './application.ts';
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

interface OpenComponent {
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
  private readonly openComponents: OpenComponent[] = [];
  /** Openings whose code is on its way. */
  private readonly loadingComponents: { name: string; targetId: string }[] = [];
  /** Components that have left the page, and are destroyed after the next paint or before another one opens. */
  private readonly closedComponents = new Set<ComponentRef<PluginComponent>>();

  constructor(
    private readonly application: ApplicationRef,
    private readonly plugins: PluginTable,
  ) {}

  /**
   * Opens a component; one that stayed alive comes back as it was left. The kind finds its code among the plugins; the
   * name tells it apart from others of the same kind, such as dashboards. Null when it was closed before its code had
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
    this.loadingComponents.push(opening);
    const type = await load().catch((error: unknown) => {
      this.removeLoading(opening);
      throw error;
    });
    // The component was closed meanwhile.
    if (!this.removeLoading(opening)) return null;
    const target = document.getElementById(targetId);
    if (!target) throw new Error(`"${name}" has no place in the page.`);
    const previous = this.find(name, targetId);
    const isDetached = previous?.element.parentElement === null;
    if (previous && isDetached && config.cacheComp) {
      previous.emitter.current = emitter;
      previous.config.set(config);
      target.replaceChildren(previous.element);
      return previous.component.instance;
    }
    if (previous && (isDetached || target.contains(previous.element))) this.close(previous);
    // An earlier form drops its kept work when it ends. It must not drop that of the new one.
    this.destroyClosed();
    const opened = { name, targetId, ...this.create(type, config, emitter) };
    target.replaceChildren(opened.element);
    this.openComponents.push(opened);
    this.application.attachView(opened.component.hostView);
    opened.component.instance.init?.();
    drawBeforePaint();
    return opened.component.instance;
  }

  /** Takes a component out of the page, alive. */
  detach(name: string, targetId?: string): void {
    this.find(name, targetId)?.element.remove();
  }

  /**
   * Ends a component. Without a target it is the one of that name that was opened last. Its parts end after the next
   * paint: a board has many, and the screen behind it would wait for them.
   */
  destroy(name: string, targetId?: string): void {
    const isSame = (one: { name: string; targetId: string }) => one.name === name && one.targetId === targetId;
    const opening = this.loadingComponents.findLast(targetId === undefined ? (one) => one.name === name : isSame);
    if (opening) return void this.removeLoading(opening);
    this.close(this.find(name, targetId));
    afterPaint(() => this.destroyClosed());
  }

  /** Ends all components, those that stayed alive too: another user may come. */
  clear(): void {
    this.loadingComponents.length = 0;
    for (const one of [...this.openComponents]) this.close(one);
    this.destroyClosed();
  }

  private find(name: string, targetId?: string): OpenComponent | undefined {
    return this.openComponents.findLast(
      (one) => one.name === name && (targetId === undefined || one.targetId === targetId),
    );
  }

  /** Removes an opening whose code has loaded, has failed, or is no longer wanted. False when it was removed before. */
  private removeLoading(opening: { name: string; targetId: string }): boolean {
    const index = this.loadingComponents.indexOf(opening);
    if (index >= 0) this.loadingComponents.splice(index, 1);
    return index >= 0;
  }

  private close(opened: OpenComponent | undefined): void {
    if (!opened) return;
    this.openComponents.splice(this.openComponents.indexOf(opened), 1);
    closeOverlaysOf(opened.element);
    opened.element.remove();
    this.closedComponents.add(opened.component);
  }

  private destroyClosed(): void {
    for (const component of this.closedComponents) {
      this.closedComponents.delete(component);
      component.destroy();
    }
  }

  private create(type: Type<PluginComponent>, initialConfig: PluginConfig, initialEmitter: PluginEmitter) {
    const element = document.createElement('div');
    const config = signal(initialConfig);
    const emitter = { current: initialEmitter };
    const component = createComponent(type, {
      hostElement: element,
      environmentInjector: this.application.injector,
      bindings: [
        inputBinding('pluginMetadata', config),
        outputBinding('selected', (event) => emitter.current.emit(event)),
      ],
    });
    // Added now, because a component with a class of its own replaces those of the element.
    element.classList.add('qv-root');
    return { component, element, config, emitter };
  }
}
