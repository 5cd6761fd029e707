import { mdiInformationOutline, mdiTrashCanOutline } from '@mdi/js';
import { getDefaultDisplayName } from '../../base/index.ts';
import type { FormField, TransactionRow } from '../../contract/index.ts';
import { h, icon, Panel, TouchWidget, VeltoAlertBox } from '../../kit/index.ts';
import { isOwn, taxForm } from '../../objects/index.ts';
import { compileRowTitle } from '../../widgets/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';
import { showLinkPopup } from './link-popup.ts';
import { RowLinks } from './row-links.ts';

const shownText = ({ options }: FormField, value = '') => options?.get(value) ?? value;

/** Draws the rows of a form as cards, with buttons that delete a row or lead to its sub-forms. */
export class LineCards {
  private readonly formNo: number;
  private readonly fields: FormField[];
  private readonly drawTitle: ReturnType<typeof compileRowTitle>;

  constructor(
    private readonly transaction: OpenTransaction,
    private readonly open: (domId: number) => unknown,
  ) {
    const { details, pages } = transaction;
    this.formNo = pages.current.formNo;
    // An attachment field is left out, because its value is an id that tells the user nothing.
    const isReadable = ({ editStyle, visible }: FormField) => visible && editStyle !== 'attach';
    this.fields = (details.getLayout(this.formNo)?.fields ?? []).filter(isReadable);
    this.drawTitle = compileRowTitle(details, this.formNo);
  }

  create(row: TransactionRow): Panel {
    const { transaction } = this;
    const title = this.drawTitle(row.values);
    const isShown = (name: string) => row.values[name] && !row.hidden?.includes(name) && !title.columns.includes(name);
    const others = this.fields.filter(({ name }) => isShown(name));
    const fault = [...transaction.faults.all].find(([fieldId]) =>
      fieldId.startsWith(`Detail${row.formNo}.${row.domId}.`),
    )?.[1];
    const texts = h(
      'div',
      { class: 'line-texts' },
      title.element,
      ...others.map((field) =>
        h(
          'span',
          {},
          `${field.label || getDefaultDisplayName(field.name)} `,
          h('b', {}, shownText(field, row.values[field.name])),
        ),
      ),
      ...(fault ? [h('span', { class: 'line-fault' }, fault)] : []),
    );
    const { domId } = transaction.pages.current;
    const card = new Panel(h('li', { class: row.selected === 'Y' ? 'chosen' : '' }));
    const touched = card.add(new TouchWidget(texts, () => void this.open(row.domId)));
    if (domId === row.domId) touched.element.ariaCurrent = 'true';
    // Beside a row's page, cards have no buttons: they only lead to other rows.
    if (domId) return card;
    if (row.values.additional_info) card.element.append(createInfoButton(transaction, row));
    if (!transaction.isReadOnly && isOwn(row) && this.formNo !== taxForm)
      card.element.append(this.createDeleteButton(row, title.element.textContent));
    if (isOwn(row)) card.add(new RowLinks(transaction, row));
    return card;
  }

  createDeleteButton({ domId }: TransactionRow, name: string): HTMLElement {
    const remove = async () => {
      // Not every browser gives a pressed button the focus; keys go on at the next line.
      button.focus({ preventScroll: true });
      if (!(await VeltoAlertBox.getInstance().showConfirm(`Do you want to delete this line?\n${name}`))) return;
      await this.transaction.rows.remove(domId);
    };
    const attributes = { type: 'button', 'aria-label': `Delete ${name}`, onclick: () => void remove() };
    const button = h('button', attributes, icon(mdiTrashCanOutline));
    return button;
  }
}

/** The button that shows the additional information of a row. */
export function createInfoButton({ objName }: OpenTransaction, { values }: TransactionRow): HTMLElement {
  const show = () => void showLinkPopup(objName, values.additional_info!);
  const attributes = { type: 'button', 'aria-label': 'More information', onclick: show };
  return h('button', attributes, icon(mdiInformationOutline));
}
