/** The parts of a header. */
export interface HeaderParts {
  left: Element | null;
  title: string;
  right: Element | null;
}

let drawInShell: ((parts: HeaderParts) => void) | null = null;
let screenParts: HeaderParts | null = null;

/** Lets the native shell draw the header in place of the page. `draw` is called with every change. */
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
 * Shows the parts of a popup's header in the header that the native shell draws. Null shows those of the screen again.
 * False if the page draws its headers itself.
 */
export function lendHeaderBar(parts: HeaderParts | null): boolean {
  const shown = parts ?? screenParts;
  if (shown) drawInShell?.(shown);
  return isHeaderBarReplaced();
}
