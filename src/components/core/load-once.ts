/**
 * Returns a function that loads code once, and again after a failure. It keeps the loaded code, because each further
 * `import()` of the same module takes as long as drawing a component.
 */
export function loadOnce<Part>(load: () => Promise<Part>): () => Promise<Part> {
  let loading: Promise<Part> | undefined;
  return () =>
    (loading ??= load().catch((error: unknown) => {
      loading = undefined;
      throw error;
    }));
}
