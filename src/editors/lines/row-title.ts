import type { TransactionRow } from '../../contract/index.ts';
import { h, markupBlock } from '../../kit/index.ts';
import type { ObjDetails } from '../../objects/index.ts';

/** Names a row as its form's template wants it; a row that has none of that yet by its first value. */
export function drawRowTitle(details: ObjDetails, { formNo, values }: TransactionRow): HTMLElement {
  const template = details.getForm(formNo)?.dispMetadata ?? '';
  const [, first = ''] = /[<{](?!html>)(\w+)[>}]/.exec(template) ?? [];
  if (!values[first]) {
    const shown = details.getLayout(formNo)?.fields.find(({ name, visible }) => visible && values[name]);
    return h('div', { class: 'line-title' }, (shown && values[shown.name]) || 'New line');
  }
  const title = details.getFeedTitle(values, template, (column) => details.getOptions(formNo, column));
  return h('div', { class: 'line-title' }, template.includes('<html>') ? markupBlock(title) : title);
}
