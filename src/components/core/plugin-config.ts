import { EventEmitter } from '@angular/core';
import type { PluginConfig, PluginEmitter } from '../../contract/index.ts';

/** The settings that a component is opened with. */
export class ConfigMap extends Map<string, unknown> implements PluginConfig {
  /** Whether the component stays alive outside the page, and shows again when it is next opened. */
  cacheComp?: boolean;
  put(key: string, value: unknown): void {
    this.set(key, value);
  }
}

/** The page may subscribe and emit; the framework's own emitter does both. */
export const PluginEvents: new () => PluginEmitter = EventEmitter;
