import type { Constant } from '../../plugins/core/index.ts';
import { enums } from './enums.ts';
import { fail } from './errors.ts';

const typeName = 'tarvex.veltoria.social.client.plugins.misc.MetadataValue';
let values = 0;

/** Holds one value of any kind. */
export class HeldValue {
  private readonly identity = (++values).toString(16);
  constructor(private readonly value: unknown = null) {}
  getValue(): unknown {
    return this.value;
  }
  /** True only for null: an array of the page does not count as one. */
  isArray(): boolean {
    return this.value === null;
  }
  toString(): string {
    return `${typeName}@${this.identity}`;
  }
}

/** Pages call it with or without `new`. */
export function MetadataValue(value?: unknown): HeldValue {
  return new HeldValue(value);
}

/** Options of a plugin: values by key. */
export class MetadataMap extends Map<Constant, HeldValue> {
  override get(key: Constant): HeldValue {
    return super.get(key) ?? new HeldValue();
  }
}

/** Options of a plugin for page scripts. Only valid keys and values can be added. */
export class PluginMetadata {
  private readonly held = new MetadataMap();

  validateKeyValue(key: unknown, value: unknown): void {
    if (!Object.hasOwn(enums.MetadataKey, String(key))) fail('key is not window[defaultNamespace].enums.MetadataKey.');
    if (!value || !String(value).includes(typeName))
      fail('value is not window[defaultNamespace].metadata.MetadataValue.');
  }
  put(key: unknown, value: unknown): void {
    this.validateKeyValue(key, value);
    this.held.set(key as Constant, value as HeldValue);
  }
  get(key: unknown): HeldValue {
    return this.held.get(key as Constant);
  }
  remove(key: unknown): void {
    this.held.delete(key as Constant);
  }
  copy(): PluginMetadata {
    const copy = new PluginMetadata();
    for (const key of this.keys()) copy.put(key, this.get(key));
    return copy;
  }
  keys(): Constant[] {
    return [...this.held.keys()];
  }
  cast(): this {
    return this;
  }
  getObject(): MetadataMap {
    return this.held;
  }
}
