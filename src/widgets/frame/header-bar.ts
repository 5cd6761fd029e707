/** The parts of a header. */
export interface HeaderParts {
  left: Element | null;
  title: string;
  right: Element | null;
}

let drawInShell: ((parts: HeaderParts) => void) | null = null;
let screenParts: HeaderParts | null = null;

/** The native shell draws the header from now on, in place of the page. `draw` runs with every change. */
export function replaceHeaderBar(draw: ((parts: HeaderParts) => void) | null): void {
  drawInShell = draw;
}

export const isHeaderBarReplaced = (): boolean => drawInShell !== null;

/** Sets the header of the visible screen. */
export function drawHeaderBar(parts: HeaderParts): void {
  screenParts = parts;
  drawInShell?.(parts);
}

/**
 * Gives the native shell's header to something in front of the screen; null gives it back to the screen. False when the
 * page draws its headers itself.
 */
export function lendHeaderBar(parts: HeaderParts | null): boolean {
  const shown = parts ?? screenParts;
  if (shown) drawInShell?.(shown);
  return isHeaderBarReplaced();
}
