/** A map with text keys, for request parameters. Its text form, `{KEY=value, …}`, is how connections are stored. */
export class DynamicHashMap<V = string | null> extends Map<string, V> {
  static of<V = string | null>(entries: Record<string, V>): DynamicHashMap<V> {
    return new DynamicHashMap<V>(Object.entries(entries));
  }

  override toString(): string {
    const text = (value: unknown) => (value === this ? '(this Map)' : String(value ?? null));
    return `{${[...this].map(([key, value]) => `${text(key)}=${text(value)}`).join(', ')}}`;
  }
}
