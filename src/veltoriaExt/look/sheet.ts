/**
 * Adds a style sheet to the page, even if the page's security policy forbids style elements. The build has limited its
 * rules to the module's own widgets.
 */
export function addSheet(text: string): void {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(text);
  document.adoptedStyleSheets.push(sheet);
}
