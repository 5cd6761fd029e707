import { getDefaultDisplayName } from '../base/index.ts';
import type { RowValues } from '../contract/index.ts';
import { h, showMarkup, wordsOf, type Purify } from '../kit/index.ts';
import { TitleTemplate, type ObjDetails } from '../objects/index.ts';
import './row-title.css';

export interface RowTitle {
  element: HTMLElement;
  /** Columns that the title shows. */
  columns: readonly string[];
}

/**
 * Shows the plain text at once, and the markup when it has been sanitised. Meant for pages that draw a few rows and
 * don't wait.
 */
const purifySoon: Purify = (markup) => {
  const box = h('div', {}, wordsOf(markup));
  void showMarkup(box, markup);
  const fragment = document.createDocumentFragment();
  fragment.append(box);
  return fragment;
};

/**
 * Returns a function that draws the titles of a form's rows. The work that is the same for all rows is done once. The
 * title of a row that has no value for the template is its first visible value.
 */
export function compileRowTitle(
  details: ObjDetails,
  formNo: number,
  purify: Purify = purifySoon,
  template = details.getForm(formNo)?.dispMetadata ?? '',
): (values: RowValues) => RowTitle {
  const optionsOf = (column: string) => details.getOptions(formNo, column);
  const title = new TitleTemplate(template, optionsOf);
  const { columns, isMarkup } = title;
  const drawFirstValue = (values: RowValues): RowTitle => {
    const field = details.getLayout(formNo)?.fields.find(({ name, visible }) => visible && values[name]);
    if (!field) return { element: h('div', { class: 'row-title' }, h('b', {}, 'New entry')), columns: [] };
    const { name, label, dataType } = field;
    const value = optionsOf(name)?.get(values[name]!) ?? values[name]!;
    const text = dataType === 'char' ? value : `${label || getDefaultDisplayName(name)} ${value}`;
    return { element: h('div', { class: 'row-title' }, h('b', {}, text)), columns: [name] };
  };
  return (values) => {
    const texts = title.write(values);
    if (!texts) return drawFirstValue(values);
    const parts = isMarkup
      ? [purify(texts.text)]
      : [h('b', {}, texts.name), ' ', h('span', { class: 'row-title-more' }, texts.text)];
    return { element: h('div', { class: `row-title ${isMarkup ? 'served-markup' : ''}` }, ...parts), columns };
  };
}
