import { mdiClose } from '@mdi/js';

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

/** Draws an icon in the colour of the text. `path` is the data of an SVG path on a square of 24 by 24. */
export function icon(path: string): SVGSVGElement {
  const create = <Tag extends keyof SVGElementTagNameMap>(tag: Tag) =>
    document.createElementNS('http://www.w3.org/2000/svg', tag);
  const [picture, line] = [create('svg'), create('path')];
  picture.setAttribute('viewBox', '0 0 24 24');
  picture.setAttribute('class', 'icon');
  picture.setAttribute('aria-hidden', 'true');
  line.setAttribute('d', path);
  picture.append(line);
  return picture;
}

/** The button that closes a popup, or a part that was opened on its own. */
export const createCloseButton = (run: () => void, attributes?: Record<string, Attribute>): HTMLButtonElement =>
  h(
    'button',
    { type: 'button', class: 'closing-cross', 'aria-label': 'Close', onclick: run, ...attributes },
    icon(mdiClose),
  );
