import {
  openOutside,
  originalName,
  prefixedName,
  runCalls,
  writeLog,
  type loadAttributeCheck,
  type PageFunction,
} from '../../base/index.ts';
import { pictureAddress } from './page.ts';

export type AttributeCheck = Awaited<ReturnType<typeof loadAttributeCheck>>;

export const textOf = (value: unknown): string =>
  value === null || value === undefined || typeof value === 'object' ? '' : String(value);

/** Style properties by their names in small letters, as the browser reads attributes. */
let styleNames: Map<string, string> | undefined;

/** "background-color" or "backgroundColor", with a unit behind a dot: "width.px". */
function setStyle({ style }: HTMLElement, [name = '', unit = '']: string[], value: string): void {
  if (!styleNames) {
    styleNames = new Map();
    for (const key in style) styleNames.set(key.toLowerCase(), key);
  }
  const key = styleNames.get(name.replaceAll('-', '').toLowerCase()) ?? '';
  const property = key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
  // A template must not lie over other parts of the app.
  if (property !== 'position') style.setProperty(property, value && value + unit);
}

/** Sets what a template has bound: `class.NAME`, `style.NAME`, `attr.NAME`, or an attribute that markup may have. */
export function setAttribute(element: HTMLElement, name: string, value: unknown, isValid: AttributeCheck): void {
  const [kind = '', ...path] = name.split('.');
  if (kind === 'class' && path.length) return void element.classList.toggle(path.join('.'), Boolean(value));
  if (kind === 'style' && path.length) return setStyle(element, path, textOf(value));
  const attribute = kind === 'attr' ? path.join('.') : kind;
  if (value === null || value === undefined || value === false) return element.removeAttribute(attribute);
  const text = value === true ? '' : textOf(value);
  // The app finds its own elements by id and name, so those of a template have a prefix.
  if (attribute === 'id' || attribute === 'name') return element.setAttribute(attribute, prefixedName(text));
  if (!isValid(element.localName, attribute, text))
    return writeLog(`The template's attribute "${attribute}" is left out: "${text}"`);
  element.setAttribute(attribute, attribute === 'src' ? pictureAddress(text) : text);
  if (attribute === 'style') element.style.position = '';
  if (attribute === 'href') openOutside(element);
}

/** Makes an element a button that keys can reach and press, too. Rows and entries of a list keep their role. */
export function listenToClick(element: HTMLElement, run: (event: Event) => void): void {
  element.addEventListener('click', run);
  if (element.matches('a[href], button')) return;
  element.style.cursor = 'pointer';
  element.tabIndex = 0;
  if (!element.matches('tr, td, th, li')) element.role ??= 'button';
  element.addEventListener('keydown', (event) => {
    if (event.target !== element || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    run(event);
  });
}

/** Functions of the window that the markup of a dashboard may call. */
const markupFunctions = [
  'updateApptStatus',
  'updateMyApptStatus',
  'updateMyApptStatusDelete',
  'updatePatientFamilyStatus',
  'showAttachment',
  'displayUsageDetailsLog',
  'callOpenTransaction',
  'openSurveyInApp',
  'openSurveyLINK',
  'closeExtractTemplate',
  'removeClass',
];

/** Whether an `onclick` attribute calls one of these functions. */
export const hasMarkupCall = (text: string): boolean => markupFunctions.some((name) => text.includes(`${name}(`));

/**
 * Runs the calls of an `onclick` attribute. The functions get the element with its id and name as the suite wrote them.
 */
export function callFromMarkup(calls: string, element: HTMLElement, event: Event): void {
  const page = window as unknown as Record<string, PageFunction | undefined>;
  const functions = markupFunctions.flatMap((name) => (page[name] ? [[name, page[name]] as const] : []));
  const written = element.cloneNode() as HTMLElement;
  for (const name of ['id', 'name'])
    if (element.hasAttribute(name)) written.setAttribute(name, originalName(element.getAttribute(name)!));
  if (runCalls(calls, written, Object.fromEntries(functions), event).isPrevented) event.preventDefault();
}
