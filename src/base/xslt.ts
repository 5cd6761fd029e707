import { parseXml } from './xml.ts';

/** Whether this browser still has a processor for style sheets of version 1.0. */
export const canTransformXml = (): boolean => 'XSLTProcessor' in globalThis;

/** The markup that a style sheet makes of a document. It comes from outside: show it by `showMarkup`. */
export function transformXml(xml: string, styleSheet: string): string {
  const processor = new XSLTProcessor();
  processor.importStylesheet(parseXml(styleSheet));
  // In a document of its own nothing of it loads or runs.
  const page = document.implementation.createHTMLDocument();
  page.body.append(processor.transformToFragment(parseXml(xml), page));
  return page.body.innerHTML;
}
