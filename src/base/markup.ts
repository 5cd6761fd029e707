export type Purify = (markup: string) => DocumentFragment;

const fields = ['input', 'textarea', 'select', 'button'];
const rules = {
  RETURN_DOM_FRAGMENT: true as const,
  // Forms, fields, dialogs and styles from outside could pass for the app itself.
  FORBID_TAGS: ['form', 'dialog', 'style', ...fields],
  // Ids and names from outside get a prefix, so that they never equal those that the app and its pages look for.
  SANITIZE_NAMED_PROPS: true,
  // Popovers lie over everything.
  FORBID_ATTR: ['popover', 'popovertarget', 'popovertargetaction'],
};
/** Prefix that the sanitiser puts before each id and name. */
const outsideIdPrefix = 'user-content-';
/** Returns the name or id that an element had in markup from outside. */
export const originalName = (name: string): string => name.replace(outsideIdPrefix, '');
export const prefixedName = (name: string): string => outsideIdPrefix + name;

const serverHost = () => (window as { hostURL?: string }).hostURL ?? '';

/** Makes a link open in a new window, so that the app stays open behind it. */
export function openOutside(link: Element): void {
  link.setAttribute('target', '_blank');
  link.setAttribute('rel', 'noopener');
}

/**
 * Loads the sanitiser, the only way for markup from outside into the page. It removes everything that runs or that
 * takes the place of the app. The markup may carry the app's own classes, so the element that holds it gets the class
 * "served-markup", which keeps it there. Code that draws many rows loads the sanitiser once, before the first row.
 * `withFields` keeps the fields of a page that the user fills in, such as a survey; the caller reads them.
 */
export async function loadPurifier(withFields = false): Promise<Purify> {
  const { default: purifier } = await import('dompurify');
  const forbidden = rules.FORBID_TAGS.filter((tag) => !withFields || !fields.includes(tag));
  return (markup) => {
    const clean = purifier.sanitize(markup, { ...rules, FORBID_TAGS: forbidden })!;
    // An empty link means the page itself, which is the app here.
    for (const link of clean.querySelectorAll('a[href=""]')) link.setAttribute('href', '#');
    // The markup names pictures and pages of the server, which may have another address than the app.
    for (const name of ['src', 'href'])
      for (const element of clean.querySelectorAll(`[${name}^="/"]:not([${name}^="//"])`))
        element.setAttribute(name, serverHost() + element.getAttribute(name)!);
    for (const link of clean.querySelectorAll('a[href]:not([href^="#"])')) openOutside(link);
    // Links and labels within the markup name their targets by id, which has a prefix now.
    for (const link of clean.querySelectorAll('a[href^="#"]:not([href="#"])'))
      link.setAttribute('href', link.getAttribute('href')!.replace('#', `#${outsideIdPrefix}`));
    for (const label of clean.querySelectorAll('label')) if (label.htmlFor) label.htmlFor = prefixedName(label.htmlFor);
    // An element with a position of its own could cover parts of the app.
    for (const element of clean.querySelectorAll<HTMLElement>('[style]')) element.style.position = '';
    return clean;
  };
}

/** Loads a check that applies the same rules to an attribute whose value is set later. */
export async function loadAttributeCheck(): Promise<(tag: string, name: string, value: string) => boolean> {
  const { default: purifier } = await import('dompurify');
  return (tag, name, value) => purifier.isValidAttribute(tag, name, value);
}

/** Returns only the words of the markup, for callers that cannot wait until the sanitiser has loaded. */
export const wordsOf: Purify = (markup) => {
  const words = document.createDocumentFragment();
  const { body } = new DOMParser().parseFromString(markup.replaceAll('<', ' <'), 'text/html');
  for (const code of body.querySelectorAll('script, style')) code.remove();
  words.append(body.textContent ?? '');
  return words;
};
