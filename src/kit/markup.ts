import { loadPurifier, wordsOf } from '../base/index.ts';

export { originalName, loadPurifier, prefixedName, wordsOf, type Purify } from '../base/index.ts';

/** Shows sanitised markup in an element, or only its words if the sanitiser can't be loaded. */
export async function showMarkup(element: HTMLElement, markup: string): Promise<void> {
  const purify = await loadPurifier().catch(() => wordsOf);
  element.classList.add('served-markup');
  element.replaceChildren(purify(markup));
}
