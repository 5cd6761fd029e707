/** One object for all errors of the namespace, with the message of the last one. */
export const JSException = { message: null as string | null };

export function fail(message: string): never {
  JSException.message = message;
  throw JSException;
}
