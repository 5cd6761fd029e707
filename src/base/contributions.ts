/** Puts functions on the window, for page scripts, the component bundle and the native shell. */
export function exportToWindow(functions: Record<string, unknown>): void {
  Object.assign(window, functions);
}
