import { h } from './elements.ts';

export type Purify = (markup: string) => DocumentFragment;

/**
 * The one way by which markup from outside gets into the page: without anything that runs. Who draws many rows gets it
 * once, before the first of them.
 */
export async function loadPurifier(): Promise<Purify> {
  const { default: purifier } = await import('dompurify');
  return (markup) => purifier.sanitize(markup, { RETURN_DOM_FRAGMENT: true })!;
}

export async function showMarkup(element: HTMLElement, markup: string): Promise<void> {
  const purify = await loadPurifier();
  element.replaceChildren(purify(markup));
}

export function markupBlock(markup: string): HTMLElement {
  const block = h('div');
  void showMarkup(block, markup);
  return block;
}
