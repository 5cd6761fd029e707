/**
 * Returns a function that reads a value once and keeps it until the next task. Reading the page's styles is slow,
 * because the browser first works out everything that has changed in the page.
 */
export function perTask<Value, Values extends unknown[]>(read: (...values: Values) => Value) {
  let known: { value: Value } | undefined;
  return (...values: Values): Value => {
    if (!known) {
      known = { value: read(...values) };
      setTimeout(() => (known = undefined));
    }
    return known.value;
  };
}
