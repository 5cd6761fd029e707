import { parseXml, writeXml } from '../base/index.ts';

/**
 * Transforms a document with the library libxslt, which loads on first use: browsers are dropping their own XSLT
 * processor.
 */
async function transformByLibrary(xml: string, styleSheet: string, isMarkup: boolean): Promise<string> {
  const { XmlDocument, XsltStylesheet } = await import('libxslt-wasm');
  // The library's memory is not garbage-collected, so its objects are deleted here.
  const created: { delete(): void }[] = [];
  const keep = <Part extends { delete(): void }>(part: Part): Part => {
    created.push(part);
    return part;
  };
  try {
    const sheet = keep(await XsltStylesheet.fromString(styleSheet.trim()));
    const source = keep(await XmlDocument.fromString(xml.trim()));
    const result = keep(await sheet.apply(source));
    return isMarkup ? result.toHtmlString() : result.toString();
  } finally {
    for (const part of created.reverse()) part.delete();
  }
}

/** Transforms a document with the browser's own XSLT processor. The result belongs to the document `owner`. */
function transformInBrowser(xml: string, styleSheet: string, owner: Document): DocumentFragment {
  const processor = new XSLTProcessor();
  processor.importStylesheet(parseXml(styleSheet));
  const result = processor.transformToFragment(parseXml(xml), owner) as DocumentFragment | null;
  if (!result) throw new Error('Invalid XSLT stylesheet');
  return result;
}

/**
 * Transforms an XML document to markup, by a style sheet (XSLT 1.0). The markup comes from outside: show it by
 * `showMarkup`. Rejects when the document or the sheet is broken.
 */
export async function transformXml(xml: string, styleSheet: string): Promise<string> {
  // In a document apart from the page, the markup loads no pictures and runs no scripts.
  const page = document.implementation.createHTMLDocument();
  if ('XSLTProcessor' in globalThis) page.body.append(transformInBrowser(xml, styleSheet, page));
  else page.body.innerHTML = await transformByLibrary(xml, styleSheet, true);
  return page.body.innerHTML.trim();
}

/** Transforms a document into another XML document. */
export async function transformToXml(xml: string, styleSheet: string): Promise<string> {
  if (!('XSLTProcessor' in globalThis)) return transformByLibrary(xml, styleSheet, false);
  const owner = document.implementation.createDocument(null, null);
  return writeXml(transformInBrowser(xml, styleSheet, owner));
}
