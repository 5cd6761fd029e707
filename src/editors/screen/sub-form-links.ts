/*
 * Shows a button for each sub-form of the transaction and draws them all anew when the transaction
 * reports a change to its fields. A click passes the sub-form's number to the callback from the
 * constructor, which decides what opens.
 */
import { h, Widget } from '../../kit/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';

/** The bar under a row's page that leads to its sub-forms. A locked one opens nothing. */
export class SubFormLinks extends Widget {
  private readonly bar = h('div', { class: 'freeForm-subFeedPanel' });

  constructor(
    private readonly transaction: OpenTransaction,
    private readonly open: (formNo: number) => void,
  ) {
    super(h('nav', { class: 'feedFlowPanel editor-sub-forms', 'aria-label': 'Belongs to this' }));
    this.element.append(this.bar);
    // Titles, locks and counts can change with what the user enters, so the buttons are replaced
    // as a whole.
    this.onDispose(transaction.events.on('fields', () => this.draw()));
    this.draw();
  }

  private draw(): void {
    const links = this.transaction.subForms
      .of()
      .map(({ formNo, title, isLocked, count }) =>
        h(
          'button',
          { type: 'button', class: 'wizardSubFeed', disabled: isLocked, onclick: () => this.open(formNo) },
          title,
          ...(count ? [h('span', { class: 'count-badge' }, String(count))] : []),
        ),
      );
    this.bar.replaceChildren(...links);
    // With no sub-forms the whole bar is hidden, so no empty navigation area stays on the page.
    this.element.hidden = !links.length;
  }
}
