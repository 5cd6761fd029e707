import { mdiInformationOutline, mdiTrashCanOutline } from '@mdi/js';
import { getDefaultDisplayName } from '../../base/index.ts';
import type { FormField, TransactionRow } from '../../contract/index.ts';
import { h, icon, Panel, TouchWidget, VeltoAlertBox, type Widget } from '../../kit/index.ts';
import { isOwn, taxForm } from '../../objects/index.ts';
import { compileRowTitle } from '../../widgets/index.ts';
import type { FormPage } from '../faces/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';
import { describeEmptyList } from './empty-list.ts';
import { showLinkPopup } from './link-popup.ts';
import './lines.css';
import { ListTools } from './list-tools.ts';
import { RowLinks } from './row-links.ts';
import { createScanLines } from './scan-lines.ts';
import { TaxOptions } from './tax-options.ts';
import { describeWorth } from './worth.ts';

export * from './link-popup.ts';
export * from './list-tools.ts';
export * from './row-links.ts';
export * from './worth.ts';

const shownText = ({ options }: FormField, value = '') => options?.get(value) ?? value;

/** Keys go on at the line, or at the last one. The page may have been drawn anew, with another list on it. */
function focusLine(index: number): void {
  const lines = document.querySelectorAll<HTMLElement>('.line-list .line-texts');
  (lines[index] ?? lines[lines.length - 1])?.focus();
}

/** The rows of a form as cards: a tap opens a row's page. */
export class LineList extends Panel implements FormPage {
  readonly formNo: number;
  private readonly tools: ListTools;
  private readonly cards: Panel;
  private readonly summary = h('p', { class: 'line-total', role: 'status' });
  private readonly fields: FormField[];
  private readonly drawTitle: ReturnType<typeof compileRowTitle>;

  /** `open` takes a row's number. */
  constructor(
    private readonly transaction: OpenTransaction,
    private readonly open = (domId: number): unknown => transaction.rows.open(domId),
  ) {
    super(h('div', { class: 'line-list' }));
    const { details, events, way } = transaction;
    this.formNo = way.place.formNo;
    this.fields = (details.getLayout(this.formNo)?.fields ?? []).filter(({ visible }) => visible);
    this.drawTitle = compileRowTitle(details, this.formNo);
    const draw = () => this.draw();
    this.tools = this.add(new ListTools(transaction, draw));
    if (this.formNo === taxForm && !way.place.domId) this.add(new TaxOptions(transaction));
    const scan = way.place.domId ? null : createScanLines(transaction);
    if (scan) this.add(scan);
    this.cards = this.add(new Panel(h('ul')));
    this.element.append(this.summary);
    for (const name of ['fields', 'faults'] as const) this.onDispose(events.on(name, draw));
    draw();
  }

  focusFirst(): void {
    this.element.querySelector<HTMLElement>('[role=button], input')?.focus();
  }
  check(): boolean {
    return true;
  }

  private draw(): void {
    const { transaction, tools } = this;
    const rows = transaction.rows.list();
    const focused = this.cards.children.findIndex(({ element }) => element.contains(document.activeElement));
    this.cards.clear();
    tools.follow();
    const shown = rows.filter((listed) => tools.keeps(listed));
    for (const row of shown) this.cards.add(this.createCard(row));
    this.element.classList.toggle('no-lines', !rows.length);
    const all = rows.length === 1 ? '1 line' : `${rows.length} lines`;
    const count = shown.length < rows.length ? `${shown.length || 'None'} of ${all}` : all;
    this.summary.replaceChildren(h('span', {}, rows.length ? count : describeEmptyList(transaction)));
    this.summary.append(...describeWorth(transaction, rows));
    if (focused >= 0) focusLine(focused);
  }

  private createCard(row: TransactionRow): Widget {
    const { transaction } = this;
    const title = this.drawTitle(row.values);
    const others = this.fields.filter(({ name }) => row.values[name] && !title.columns.includes(name));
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
    const { domId } = transaction.way.place;
    const card = new Panel(h('li', { class: row.selected === 'Y' ? 'chosen' : '' }));
    const touched = card.add(new TouchWidget(texts, () => void this.open(row.domId)));
    if (domId === row.domId) touched.element.ariaCurrent = 'true';
    // Beside a row's page the list only leads from one to the next.
    if (domId) return card;
    if (row.values.additional_info) card.element.append(this.createInfoButton(row));
    if (!transaction.isReadOnly && isOwn(row) && this.formNo !== taxForm) {
      const name = title.element.textContent;
      const remove = () => void this.remove(row, name);
      card.element.append(
        h('button', { type: 'button', 'aria-label': `Delete ${name}`, onclick: remove }, icon(mdiTrashCanOutline)),
      );
    }
    if (isOwn(row)) card.add(new RowLinks(transaction, row));
    return card;
  }

  private createInfoButton({ values }: TransactionRow): HTMLElement {
    const show = () => void showLinkPopup(this.transaction.objName, values.additional_info!);
    return h(
      'button',
      { type: 'button', 'aria-label': 'More information', onclick: show },
      icon(mdiInformationOutline),
    );
  }

  private async remove({ domId }: TransactionRow, name: string): Promise<void> {
    if (!(await VeltoAlertBox.getInstance().showConfirm(`Do you want to delete this line?\n${name}`))) return;
    const at = this.transaction.rows.list().findIndex((row) => row.domId === domId);
    await this.transaction.rows.remove(domId);
    focusLine(at);
  }
}
