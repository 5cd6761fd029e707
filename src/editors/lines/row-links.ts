/*
 * Draws a button for each sub-form of a row: a click opens the sub-form for that row, and a long
 * press shows the titles of the rows in it. The sub-forms are read once, in the constructor, so a
 * count or title that changes later needs new links.
 */
import type { TransactionRow } from '../../contract/index.ts';
import { h, onLongPress, Panel, VeltoPopupPanel, Widget } from '../../kit/index.ts';
import { compileRowTitle } from '../../widgets/index.ts';
import type { OpenTransaction, SubForm } from '../transaction/index.ts';

/** Links from a row to its sub-forms, with the number of rows there. A long press on a link lists these rows. */
export class RowLinks extends Panel {
  constructor(
    private readonly transaction: OpenTransaction,
    private readonly row: TransactionRow,
  ) {
    super(h('div', { class: 'row-links' }));
    for (const subForm of transaction.subForms.of(row)) this.add(this.createLink(subForm));
    // A row without sub-forms shows no empty bar.
    this.element.hidden = !this.children.length;
  }

  private createLink(subForm: SubForm): Widget {
    const { formNo, title, isLocked, count } = subForm;
    const open = () => void this.transaction.subForms.open(formNo, this.row);
    const link = new Widget(
      h(
        'button',
        { type: 'button', class: 'chip', disabled: isLocked, onclick: open },
        title,
        ...(count ? [h('span', { class: 'count-badge' }, String(count))] : []),
      ),
    );
    // With no rows there is nothing to list, so the link gets neither a tooltip nor a long press.
    if (!count) return link;
    // Drawn once and used twice: the texts become the tooltip, one line per row, and the elements
    // themselves go into the popup.
    const titles = this.drawTitles(subForm);
    link.element.title = titles.map(({ textContent }) => textContent).join('\n');
    onLongPress(link, () => this.showTitles(link, titles));
    return link;
  }

  private drawTitles(subForm: SubForm): HTMLElement[] {
    const { details, subForms } = this.transaction;
    const drawTitle = compileRowTitle(details, subForm.formNo);
    return subForms.getRows(subForm, this.row).map(({ values }) => drawTitle(values).element);
  }

  private showTitles(link: Widget, titles: HTMLElement[]): void {
    const popup = new VeltoPopupPanel();
    popup.setContent(h('div', { class: 'row-link-titles' }, ...titles));
    popup.showAt(link.element);
  }
}
