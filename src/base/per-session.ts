let session = 0;

/** Called by the shared state whenever somebody signs in or out. */
export const endSessionValues = (): void => void session++;

/**
 * A value that belongs to the signed-in user, such as a cache of what the server has told him: `const titles =
 * perSession(() => new Map<string, string>())`, read as `titles()`. Each session gets a new one.
 */
export function perSession<Value>(create: () => Value): () => Value {
  let held: { session: number; value: Value } | undefined;
  return () => {
    if (held?.session !== session) held = { session, value: create() };
    return held.value;
  };
}
