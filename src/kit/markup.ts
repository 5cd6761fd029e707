import { loadPurifier, wordsOf } from '../base/index.ts';
import { h } from './elements.ts';

export { givenName, loadPurifier, ownName, wordsOf, type Purify } from '../base/index.ts';

export async function showMarkup(element: HTMLElement, markup: string): Promise<void> {
  const purify = await loadPurifier().catch(() => wordsOf);
  element.classList.add('served-markup');
  element.replaceChildren(purify(markup));
}

export function markupBlock(markup: string): HTMLElement {
  const block = h('div');
  void showMarkup(block, markup);
  return block;
}
