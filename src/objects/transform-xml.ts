import { parseXml, writeXml } from '../base/index.ts';

/** Browsers are dropping their own processor. The same engine, loaded when it is first needed, stands in for it. */
async function transformAlone(xml: string, styleSheet: string, isMarkup: boolean): Promise<string> {
  const { XmlDocument, XsltStylesheet } = await import('libxslt-wasm');
  // Its memory is not the page's: what is made there is freed here.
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

/** The same for a sheet that makes another XML document. */
export async function transformToXml(xml: string, styleSheet: string): Promise<string> {
  if (!('XSLTProcessor' in globalThis)) return transformAlone(xml, styleSheet, false);
  const owner = document.implementation.createDocument(null, null);
  return writeXml(transformHere(xml, styleSheet, owner));
}
