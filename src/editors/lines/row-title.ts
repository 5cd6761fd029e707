import type { TransactionRow } from '../../contract/index.ts';
import { h, markupBlock } from '../../kit/index.ts';
import type { ObjDetails } from '../../objects/index.ts';

export interface RowTitle {
  element: HTMLElement;
  /** Columns that it tells. */
  columns: string[];
}

/** Names a row as its form's template wants it; a row that does not have that yet by its first value. */
export function drawRowTitle(details: ObjDetails, { formNo, values }: TransactionRow): RowTitle {
  const template = details.getForm(formNo)?.dispMetadata ?? '';
  const columns = [...template.matchAll(/[<{](?!html>)(\w+)[>}]/g)].map(([, name]) => name!);
  if (!values[columns[0] ?? '']) {
    const { name = '' } = details.getLayout(formNo)?.fields.find((field) => field.visible && values[field.name]) ?? {};
    return { element: h('div', { class: 'line-title' }, values[name] || 'New line'), columns: [name] };
  }
  const title = details.getFeedTitle(values, template, (column) => details.getOptions(formNo, column));
  return { element: h('div', { class: 'line-title' }, template.includes('<html>') ? markupBlock(title) : title), columns }; // prettier-ignore
}
