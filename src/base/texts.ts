/** Null, the text "undefined" and "null" in any letter case count as no text; any other text stays untouched. */
export function nullToEmpty(text: unknown): string {
  if (text === null || text === undefined) return '';
  const written = String(text);
  return written === 'undefined' || written.toLowerCase() === 'null' ? '' : written;
}

/** Applies the rule of `nullToEmpty` and trims the text. */
export function checkNull(text: unknown): string {
  return nullToEmpty(text).trim();
}
/** Page scripts call `checkNull` by this name, too. */
export const trimNull = checkNull;

export function equalsIgnoreCase(one: unknown, other: unknown): boolean {
  return String(one ?? '').toLowerCase() === String(other ?? '').toLowerCase();
}

/** "true" in any letter case, blanks around it allowed. */
export function isTrue(text: unknown): boolean {
  return equalsIgnoreCase(checkNull(text), 'true');
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
const escapeEntities = (text: string) => text.replace(/[&<>"']/g, (character) => entities[character]!);

/** Escapes a text for markup. Where elements are built, a text node needs no escaping. */
export const escapeHtml = escapeEntities;

// Characters that XML 1.0 cannot hold at all, not even as an entity.
// oxlint-disable-next-line no-control-regex
const unwritable = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g;
export const escapeXml = (text: string) => escapeEntities(text.replace(unwritable, ''));

/** A CDATA section around a text; a "]]>" inside it is split over two sections, so that it does not end the value. */
export function cdata(text: string): string {
  return `<![CDATA[${text.replace(unwritable, '').replaceAll(']]>', ']]]]><![CDATA[>')}]]>`;
}

const reasonOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** Whether code could not be fetched, as browsers and the app's own loader report it. */
export const isCodeMissing = (error: unknown): boolean =>
  /dynamically imported module|importing a module script|unable to preload/i.test(reasonOf(error));

/** Returns the message of an error, for the user or the log. */
export const messageOf = (error: unknown): string =>
  isCodeMissing(error)
    ? 'This part of the app could not be loaded. Please check your network and try again, or load the page anew.'
    : reasonOf(error);
