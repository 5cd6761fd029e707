import { plainAlert } from './alert.ts';
import { DynamicHashMap } from './maps.ts';
import { debugLog, debugTraceLog } from './log.ts';
import { cdata, checkNull, escapeXml, messageOf, nullToEmpty } from './texts.ts';

/** Whether the text is a web page. A network that requires a sign-in answers every request with its own page. */
export const isWebPage = (text: string): boolean => /^\s*(<\?xml[^>]*>\s*)?<(!doctype\s+html|html)\b/i.test(text);

/** Message for the user when a web page came in the place of an answer. */
export const webPageMessage = 'A web page came in the place of the answer. The network may want you to sign in to it.';

/** Throws an error with a message for the user if the text is a web page. */
export function throwIfWebPage(text: string): void {
  if (isWebPage(text)) throw new Error(webPageMessage);
}

export function parseXml(text: string): Document {
  throwIfWebPage(text);
  const document = new DOMParser().parseFromString(text.trim(), 'text/xml');
  const problem = document.getElementsByTagName('parsererror')[0];
  // The inner element holds the reason; the browser's general words around it are left out.
  const reason = (problem?.querySelector('div') ?? problem)?.textContent?.trim().slice(0, 200);
  if (problem) throw new Error('The answer cannot be read. Please try again.', { cause: reason });
  return document;
}

export function writeXml(node: Node): string {
  return new XMLSerializer().serializeToString(node);
}

/** Returns one element as text: attributes are escaped, texts become CDATA, ready-made XML stays as it is. */
export function xmlElement(
  name: string,
  attributes: Record<string, string | number | boolean | null | undefined>,
  content: string | { xml: string } = '',
): string {
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== null && value !== undefined)
    .map(([key, value]) => ` ${key}="${escapeXml(String(value))}"`)
    .join('');
  const inner = typeof content === 'string' ? content && cdata(content) : content.xml;
  return `<${name}${written}>${inner}</${name}>`;
}

/** Returns the text of the first element with that name, or the empty text if there is none. */
export function getValueByTagName(node: Document | Element, tag: string): string {
  const first = node.getElementsByTagName(tag)[0]?.firstChild;
  if (!first) return '';
  // A value with "]]>" in it is written as two CDATA sections, which are joined here. A comment is no part of it.
  let value = '';
  for (let part: ChildNode | null = first; part && part.nodeValue !== null; part = part.nextSibling)
    if (part.nodeType !== part.COMMENT_NODE) value += part.nodeValue;
  return value;
}

// Page scripts call the functions below, as members of `VeltoCommonUtils`.

/** Writes the fields of one form as `<Root><DetailN>…</DetailN></Root>`. `detailSuffix` is the N. */
export function parseMapToXML(detailSuffix: string, map: DynamicHashMap | null | undefined): string {
  if (!map) return '';
  const fields = [...map].map(([key, value]) => `<${key}>${cdata(nullToEmpty(value))}</${key}>`).join('');
  const dataXml = `<Root><Detail${detailSuffix}>${fields}</Detail${detailSuffix}></Root>`;
  debugTraceLog(() => `parseMapToXML :: dataXml : [${dataXml}]`);
  return dataXml;
}

/**
 * Sets an attribute of the text's first "attribute" element, which holds the state of a form's row, if it has that
 * attribute. Returns this element as a text.
 */
export function setAttribValue(xml: string, name: string, value: string): string {
  if (!nullToEmpty(xml)) return xml;
  try {
    const element = parseXml(xml).getElementsByTagName('attribute')[0];
    if (!element) throw new Error('no attribute element');
    if (element.hasAttribute(name)) element.setAttribute(name, value);
    return writeXml(element);
  } catch (error) {
    plainAlert(`Exception : setAttribValue :${messageOf(error)}`);
    return xml;
  }
}

/** Returns the texts of the root's child elements, by tag name; null for an element that has elements itself. */
export function xmlStringToMap(xml: string): DynamicHashMap {
  const map = new DynamicHashMap();
  try {
    for (const element of parseXml(xml).documentElement.children) {
      const hasElements = element.children.length > 0;
      if (hasElements) map.set(element.tagName, null);
      else if (element.textContent?.trim()) map.set(element.tagName, element.textContent);
    }
  } catch (error) {
    debugLog(`Exception in xmlStringToMap: ${messageOf(error)}`);
  }
  return map;
}

/** Returns the attributes of each "Total" element, in document order. */
export function getTotalAttributeMaps(xml: string): DynamicHashMap[] {
  const totals = [...parseXml(xml).getElementsByTagName('Total')];
  debugLog(`detailNodeList length::[${totals.length}]`);
  const maps = totals
    .filter((total) => total.attributes.length > 0)
    .map((total) => new DynamicHashMap([...total.attributes].map(({ name, value }) => [name, value])));
  debugLog(() => `attributeMapList::[${maps.join(', ')}]`);
  return maps;
}

/** Returns the texts of a JSON object and of the objects in it, by their names. */
export function jsonStringToMap(json: string): DynamicHashMap {
  const map = new DynamicHashMap();
  const collect = (value: unknown) => {
    if (!value || typeof value !== 'object' || Array.isArray(value)) return;
    for (const [key, member] of Object.entries(value)) {
      if (typeof member === 'string') map.set(key, member);
      else collect(member);
    }
  };
  try {
    collect(JSON.parse(json));
  } catch (error) {
    debugLog(`Exception in jsonStringToMap: ${messageOf(error)}`);
  }
  return map;
}

/** Maps display texts to ids, from a "DETAILS" list or a bare list of `{id, value}`. */
export function parseDataModelJsonToOptionMap(json: string): DynamicHashMap<string> {
  const options = new DynamicHashMap<string>();
  try {
    const data = JSON.parse(json) as { DETAILS?: unknown } | unknown[];
    const details = Array.isArray(data) ? data : data.DETAILS;
    if (!Array.isArray(details)) throw new Error('no DETAILS');
    for (const detail of details as ({ id?: unknown; value?: unknown } | null)[]) {
      if (!detail || typeof detail !== 'object') throw new Error('an option is not an object');
      if (detail.id === undefined || detail.value === undefined) continue;
      if ([detail.id, detail.value].some((text) => !['string', 'number'].includes(typeof text)))
        throw new Error('an option is not a text');
      options.set(checkNull(detail.value), checkNull(detail.id));
    }
  } catch (error) {
    debugTraceLog(`Exception inside parseDataModelJsonToOptionMap::[${messageOf(error)}]`);
  }
  return options;
}
