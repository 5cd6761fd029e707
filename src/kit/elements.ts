type Attribute = string | number | boolean | null | undefined | EventListener;

/**
 * Builds an element. Texts become text nodes, so nothing that comes from outside is read as markup.
 * A function under `onclick` and the like is a listener; false, null and undefined leave an attribute out.
 */
export function h<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes?: Record<string, Attribute>,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes ?? {})) {
    if (typeof value === 'function') element.addEventListener(name.replace(/^on/, ''), value);
    else if (value !== null && value !== undefined && value !== false)
      element.setAttribute(name, value === true ? '' : String(value));
  }
  element.append(...children);
  return element;
}

/** Adds and removes style classes given as one text, as the style sheets name them. */
export function toggleClasses(element: Element, classes: string, on: boolean): void {
  for (const name of classes.split(/\s+/)) if (name) element.classList.toggle(name, on);
}
