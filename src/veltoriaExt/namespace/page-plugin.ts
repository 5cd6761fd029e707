import type { Widget } from '../../kit/index.ts';
import type { Constant, HandlerType, PageHandler, Plugin, PluginData } from '../../plugins/core/index.ts';
import { fail, PluginMetadata, readMetadata } from '../metadata/index.ts';

/** A plugin's functions beyond those that all have, by name. They get the plugin first. */
export type Extras<P> = Record<string, (plugin: P, ...given: never[]) => unknown>;

/** A plugin, as page scripts handle it. */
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
  getEditUI = (): Widget => this.plugin.getEditUI();
  getViewUI = (): Widget => this.plugin.getViewUI();
  setOffline(): void {}
  addHandler(handler?: PageHandler | null, type?: Constant | null): void {
    if (handler && type) this.plugin.addHandler(handler, type.name as HandlerType);
  }
  getWrappedObject = (): P => this.plugin;
  setPluginData(data: PluginData): void {
    this.plugin.setPluginData(data);
  }
}
export type PluginClass<P extends Plugin = Plugin> = new () => PagePlugin<P> &
  Record<string, (...given: unknown[]) => unknown>;

const isOwn = (name: string) => Object.hasOwn(PagePlugin.prototype, name);

/** Offers a plugin under a name. A name that is taken keeps what it has. */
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
    if (isOwn(name)) console.warn(`Method name '${name}' is already in ${exportName}]`);
    else
      Object.defineProperty(Exported.prototype, name, {
        value(this: Exported, ...given: never[]) {
          return run(this.getWrappedObject(), ...given);
        },
      });
  }
  plugins[exportName] = Exported;
}
