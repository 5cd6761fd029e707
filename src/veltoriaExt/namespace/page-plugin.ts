import type { Widget } from '../../kit/index.ts';
import type { Constant, HandlerType, PageHandler, Plugin, PluginData } from '../../plugins/core/index.ts';
import { fail, PluginMetadata, readMetadata } from '../metadata/index.ts';

/** Further functions of a plugin, by name. Their first argument is the plugin. */
export type Extras<P> = Record<string, (plugin: P, ...args: never[]) => unknown>;

/** A plugin for the scripts of a page outside the app. */
class PagePlugin<P extends Plugin> {
  constructor(private readonly plugin: P) {}

  init(metadata: unknown): void {
    if (!(metadata instanceof PluginMetadata))
      return fail('given metadata is not window[defaultNamespace].metadata.PluginMetadata.');
    this.plugin.init(readMetadata(metadata.getObject()));
  }
  dispose(): void {
    this.plugin.dispose();
  }
  getAddUI = (): Widget => this.plugin.getAddUI();
  getEditUI = (): Widget | null => this.plugin.getEditUI();
  getViewUI = (): Widget | null => this.plugin.getViewUI();
  setOffline(): void {}
  addHandler(handler?: PageHandler | null, type?: Constant | null): void {
    // A page removes its handler by setting none.
    if (type) this.plugin.addHandler(typeof handler === 'function' ? handler : () => {}, type.name as HandlerType);
  }
  getWrappedObject = (): P => this.plugin;
  setPluginData(data: PluginData): void {
    this.plugin.setPluginData(data);
  }
}
export type PluginClass<P extends Plugin = Plugin> = new () => PagePlugin<P> &
  Record<string, (...args: unknown[]) => unknown>;

const isTaken = (name: string) => Object.hasOwn(PagePlugin.prototype, name);

/** Adds a plugin's class to `plugins` under a name. If the name is taken already, nothing changes. */
export function exportPlugin<P extends Plugin>(
  plugins: Record<string, unknown>,
  exportName: string,
  create: () => P,
  extras: Extras<P> = {},
): void {
  if (plugins[exportName]) return console.log(`%c"${exportName}" already exported.`, 'color:red;');
  class Exported extends PagePlugin<P> {
    constructor() {
      super(create());
    }
  }
  for (const [name, run] of Object.entries(extras)) {
    if (isTaken(name)) console.warn(`Method name '${name}' is already in ${exportName}]`);
    else
      Object.defineProperty(Exported.prototype, name, {
        value(this: Exported, ...args: never[]) {
          return run(this.getWrappedObject(), ...args);
        },
      });
  }
  plugins[exportName] = Exported;
}
