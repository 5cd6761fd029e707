import { failureNote } from '../../../widgets/index.ts';

/** Parts of a page that markup has to close. Others, such as paragraphs and cells, often end without a tag. */
const closedParts = ['table', 'div', 'section', 'form', 'fieldset', 'ul', 'ol'];

/** Whether markup ends within a tag, a comment, a table or another block. A whole page may do so if it is untidy. */
export function isIncomplete(markup: string): boolean {
  const visible = markup.replace(/<!--[^]*?-->|<(script|style)\b[^]*?<\/\1\s*>/gi, '');
  const count = (pattern: string) => visible.match(new RegExp(pattern, 'gi'))?.length ?? 0;
  const isOpen = (tag: string) => count(`<${tag}\\b([^>]*[^/>])?>`) > count(`</${tag}\\s*>`);
  return /<!--|<[a-z/][^>]*$/i.test(visible) || closedParts.some(isOpen);
}

/** Note above markup of which a part may be missing. */
export const incompleteNote = (reload: () => unknown): HTMLElement =>
  failureNote('A part of this page may be missing.', null, reload);
