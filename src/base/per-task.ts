/**
 * Returns a function that reads a value once and keeps it until the next task, also for calls with other arguments.
 * Reading the page's styles is slow, because the browser first works out everything that has changed in the page.
 */
export function perTask<Value, Values extends unknown[]>(read: (...values: Values) => Value) {
  let cached: { value: Value } | undefined;
  return (...values: Values): Value => {
    if (!cached) {
      cached = { value: read(...values) };
      setTimeout(() => (cached = undefined));
    }
    return cached.value;
  };
}
