import { parseXml, writeXml } from '../base/index.ts';

/**
 * Transforms a document with libxslt, because browsers are dropping their own XSLT processor. It is loaded when it is
 * first needed.
 */
async function transformAlone(xml: string, styleSheet: string, isMarkup: boolean): Promise<string> {
  const { XmlDocument, XsltStylesheet } = await import('libxslt-wasm');
  // The library's memory is not garbage-collected, so its objects are deleted here.
  const made: { delete(): void }[] = [];
  const keep = <Part extends { delete(): void }>(part: Part): Part => {
    made.push(part);
    return part;
  };
  try {
    const sheet = keep(await XsltStylesheet.fromString(styleSheet.trim()));
    const source = keep(await XmlDocument.fromString(xml.trim()));
    const result = keep(await sheet.apply(source));
    return isMarkup ? result.toHtmlString() : result.toString();
  } finally {
    for (const part of made.reverse()) part.delete();
  }
}

function transformHere(xml: string, styleSheet: string, owner: Document): DocumentFragment {
  const processor = new XSLTProcessor();
  processor.importStylesheet(parseXml(styleSheet));
  const result = processor.transformToFragment(parseXml(xml), owner) as DocumentFragment | null;
  if (!result) throw new Error('Invalid XSLT stylesheet');
  return result;
}

/**
 * The markup that a style sheet (XSLT 1.0) makes of a document. It comes from outside: show it by `showMarkup`. Rejects
 * when either cannot be used.
 */
export async function transformXml(xml: string, styleSheet: string): Promise<string> {
  // In a document of its own nothing of it loads or runs.
  const page = document.implementation.createHTMLDocument();
  if ('XSLTProcessor' in globalThis) page.body.append(transformHere(xml, styleSheet, page));
  else page.body.innerHTML = await transformAlone(xml, styleSheet, true);
  return page.body.innerHTML.trim();
}

/** Transforms a document into another XML document. */
export async function transformToXml(xml: string, styleSheet: string): Promise<string> {
  if (!('XSLTProcessor' in globalThis)) return transformAlone(xml, styleSheet, false);
  const owner = document.implementation.createDocument(null, null);
  return writeXml(transformHere(xml, styleSheet, owner));
}
