/** The string-keyed map of every parameter list and request envelope. Its text form is also a stored value. */
export class DynamicHashMap<V = string | null> extends Map<string, V> {
  static of<V = string | null>(entries: Record<string, V>): DynamicHashMap<V> {
    return new DynamicHashMap<V>(Object.entries(entries));
  }

  override toString(): string {
    const text = (value: unknown) => (value === this ? '(this Map)' : String(value ?? null));
    return `{${[...this].map(([key, value]) => `${text(key)}=${text(value)}`).join(', ')}}`;
  }
}
