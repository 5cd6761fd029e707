import { readOptions, type MetadataKey, type PluginOptions } from '../core/index.ts';
import { enums } from './enumerations.ts';

/** One object for all errors of the namespace, with the message of the last one. */
export const JSException = { message: null as string | null };

export function fail(message: string): never {
  JSException.message = message;
  throw JSException;
}

/** Holds one value of any kind. */
export class MetadataValue {
  constructor(private readonly value: unknown = null) {}
  getValue(): unknown {
    return this.value;
  }
}

/** Options of a plugin for page scripts: values by the constants of `MetadataKey`. */
export class PluginMetadata {
  private readonly values = new Map<string, MetadataValue>();

  validateKeyValue(key: unknown, value: unknown): void {
    if (!Object.hasOwn(enums.MetadataKey, String(key))) fail('key is not window[defaultNamespace].enums.MetadataKey.');
    if (!(value instanceof MetadataValue)) fail('value is not window[defaultNamespace].metadata.MetadataValue.');
  }
  put(key: unknown, value: MetadataValue): void {
    this.validateKeyValue(key, value);
    this.values.set(String(key), value);
  }
  /** An absent key has the value null. */
  get(key: unknown): MetadataValue {
    return this.values.get(String(key)) ?? new MetadataValue();
  }
  remove(key: unknown): MetadataValue | null {
    const removed = this.values.get(String(key)) ?? null;
    this.values.delete(String(key));
    return removed;
  }
  keys(): unknown[] {
    return [...this.values.keys()].map((name) => enums.MetadataKey[name]);
  }
  copy(): PluginMetadata {
    const copy = new PluginMetadata();
    for (const [key, value] of this.values) copy.values.set(key, value);
    return copy;
  }
  getObject(): this {
    return this;
  }

  /** Converts the values into options of the plugins. */
  read(): PluginOptions {
    return readOptions([...this.values].map(([key, value]) => [key as MetadataKey, value.getValue()]));
  }
}
