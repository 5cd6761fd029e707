import type { Constant } from '../../plugins/core/index.ts';
import { enums } from './enums.ts';
import { fail } from './errors.ts';

/** Name of the type in the text of each value. By it, `PluginMetadata` recognises the values that it accepts. */
const typeName = 'tarvex.veltoria.social.client.plugins.misc.MetadataValue';
let valueCount = 0;

/** The value of one option, which may be of any type. */
export class OptionValue {
  private readonly identity = (++valueCount).toString(16);
  constructor(private readonly value: unknown = null) {}
  getValue(): unknown {
    return this.value;
  }
  /** Returns true only for null. An array of the page does not count as one. */
  isArray(): boolean {
    return this.value === null;
  }
  toString(): string {
    return `${typeName}@${this.identity}`;
  }
}

/** Creates a value of an option. It is a function, because pages call it with or without `new`. */
export function MetadataValue(value?: unknown): OptionValue {
  return new OptionValue(value);
}

/** Options of a plugin: values by key. */
export class MetadataMap extends Map<Constant, OptionValue> {
  override get(key: Constant): OptionValue {
    return super.get(key) ?? new OptionValue();
  }
}

/** Options that the scripts of a page outside the app set for a plugin. Only valid keys and values can be added. */
export class PluginMetadata {
  private readonly values = new MetadataMap();

  validateKeyValue(key: unknown, value: unknown): void {
    if (!Object.hasOwn(enums.MetadataKey, String(key))) fail('key is not window[defaultNamespace].enums.MetadataKey.');
    if (!value || !String(value).includes(typeName))
      fail('value is not window[defaultNamespace].metadata.MetadataValue.');
  }
  put(key: unknown, value: unknown): void {
    this.validateKeyValue(key, value);
    this.values.set(key as Constant, value as OptionValue);
  }
  get(key: unknown): OptionValue {
    return this.values.get(key as Constant);
  }
  remove(key: unknown): void {
    this.values.delete(key as Constant);
  }
  copy(): PluginMetadata {
    const copy = new PluginMetadata();
    for (const key of this.keys()) copy.put(key, this.get(key));
    return copy;
  }
  keys(): Constant[] {
    return [...this.values.keys()];
  }
  cast(): this {
    return this;
  }
  getObject(): MetadataMap {
    return this.values;
  }
}
