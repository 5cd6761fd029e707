import { parseXml } from '../base/index.ts';

/** Browsers are dropping their own processor. The same engine, loaded when it is first needed, stands in for it. */
async function transformAlone(xml: string, styleSheet: string): Promise<string> {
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
    return keep(await sheet.apply(source)).toHtmlString();
  } finally {
    for (const part of made.reverse()) part.delete();
  }
}

/**
 * The markup that a style sheet (XSLT 1.0) makes of a document. It comes from outside: show it by `showMarkup`. Rejects
 * when either cannot be used.
 */
export async function transformXml(xml: string, styleSheet: string): Promise<string> {
  // In a document of its own nothing of it loads or runs.
  const page = document.implementation.createHTMLDocument();
  if ('XSLTProcessor' in globalThis) {
    const processor = new XSLTProcessor();
    processor.importStylesheet(parseXml(styleSheet));
    const result = processor.transformToFragment(parseXml(xml), page) as DocumentFragment | null;
    if (!result) throw new Error('Invalid XSLT stylesheet');
    page.body.append(result);
  } else page.body.innerHTML = await transformAlone(xml, styleSheet);
  return page.body.innerHTML.trim();
}
