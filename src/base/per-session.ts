let session = 0;

/** Ends the values of the session. The shared state calls it at each sign-in and sign-out. */
export const endSessionValues = (): void => void session++;

/**
 * Returns a function that gives a value of the signed-in user, such as a cache: `const titles = perSession(() => new
 * Map<string, string>())`, read as `titles()`. Each session gets a new value.
 */
export function perSession<Value>(create: () => Value): () => Value {
  let cached: { session: number; value: Value } | undefined;
  return () => {
    if (cached?.session !== session) cached = { session, value: create() };
    return cached.value;
  };
}
