export type Purify = (markup: string) => DocumentFragment;

const fields = ['input', 'textarea', 'select', 'button'];
const rules = {
  RETURN_DOM_FRAGMENT: true as const,
  // What asks or restyles would pass for the app itself.
  FORBID_TAGS: ['form', 'dialog', 'style', ...fields],
  // Nor may it carry the ids that the app and its pages look for: they get a beginning of their own.
  SANITIZE_NAMED_PROPS: true,
  // Popovers lie over everything.
  FORBID_ATTR: ['popover', 'popovertarget', 'popovertargetaction'],
};
const ownIds = 'user-content-';
/** The name or id that an element had in markup from outside. */
export const givenName = (name: string): string => name.replace(ownIds, '');
export const ownName = (name: string): string => ownIds + name;

/** The app goes on behind the page that a link opens. */
export function openOutside(link: Element): void {
  link.setAttribute('target', '_blank');
  link.setAttribute('rel', 'noopener');
}

/**
 * The one way by which markup from outside gets into the page: without anything that runs, or that takes the place of
 * the app. It may carry the app's own classes, so the element that holds it gets the class "served-markup", which keeps
 * it there. Who draws many rows gets it once, before the first of them. A page that the suite lets the user fill in, a
 * survey for instance, keeps its fields; whoever shows it reads them.
 */
export async function loadPurifier(withFields = false): Promise<Purify> {
  const { default: purifier } = await import('dompurify');
  const forbidden = rules.FORBID_TAGS.filter((tag) => !withFields || !fields.includes(tag));
  return (markup) => {
    const clean = purifier.sanitize(markup, { ...rules, FORBID_TAGS: forbidden })!;
    for (const link of clean.querySelectorAll('a[href]:not([href^="#"])')) openOutside(link);
    for (const link of clean.querySelectorAll('a[href^="#"]'))
      link.setAttribute('href', link.getAttribute('href')!.replace('#', `#${ownIds}`));
    for (const label of clean.querySelectorAll('label')) if (label.htmlFor) label.htmlFor = ownName(label.htmlFor);
    for (const element of clean.querySelectorAll<HTMLElement>('[style]')) element.style.position = '';
    return clean;
  };
}

/** The same rules for an attribute that gets its value later. */
export async function loadAttributeCheck(): Promise<(tag: string, name: string, value: string) => boolean> {
  const { default: purifier } = await import('dompurify');
  return (tag, name, value) => purifier.isValidAttribute(tag, name, value);
}

/** The words alone, for those who cannot wait until the network brings the part that cleans markup. */
export const wordsOf: Purify = (markup) => {
  const words = document.createDocumentFragment();
  const { body } = new DOMParser().parseFromString(markup.replaceAll('<', ' <'), 'text/html');
  words.append(body.textContent ?? '');
  return words;
};
