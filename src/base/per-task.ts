/**
 * Keeps a value until the next task, as reading the page's styles makes the browser work out all that has changed in
 * it. What is drawn together reads them once.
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
