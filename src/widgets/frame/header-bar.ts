/** What a header shows. */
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

/** The screen that shows tells what its header has by now. */
export function drawHeaderBar(parts: HeaderParts): void {
  screenParts = parts;
  drawInShell?.(parts);
}

/**
 * Lends the native shell's header to what stands in front of the screen, until null gives it back. False where the page
 * draws its headers itself.
 */
export function lendHeaderBar(parts: HeaderParts | null): boolean {
  const shown = parts ?? screenParts;
  if (shown) drawInShell?.(shown);
  return isHeaderBarReplaced();
}
