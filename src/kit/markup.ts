import { h } from './elements.ts';

export type Purify = (markup: string) => DocumentFragment;

/**
 * The one way by which markup from outside gets into the page: without anything that runs. Who draws many rows gets it
 * once, before the first of them.
 */
export async function loadPurifier(): Promise<Purify> {
  const { default: purifier } = await import('dompurify');
  return (markup) => {
    const clean = purifier.sanitize(markup, { RETURN_DOM_FRAGMENT: true, FORBID_TAGS: ['form'] })!;
    // The app goes on behind whatever a link leads to.
    for (const link of clean.querySelectorAll('a[href]:not([href^="#"])')) {
      link.setAttribute('target', '_blank');
      link.setAttribute('rel', 'noopener');
    }
    return clean;
  };
}

/** The words alone, for those who cannot wait until the network brings the part that cleans markup. */
export const wordsOf: Purify = (markup) => {
  const words = document.createDocumentFragment();
  const { body } = new DOMParser().parseFromString(markup.replaceAll('<', ' <'), 'text/html');
  words.append(body.textContent ?? '');
  return words;
};

export async function showMarkup(element: HTMLElement, markup: string): Promise<void> {
  const purify = await loadPurifier().catch(() => wordsOf);
  element.replaceChildren(purify(markup));
}

export function markupBlock(markup: string): HTMLElement {
  const block = h('div');
  void showMarkup(block, markup);
  return block;
}
