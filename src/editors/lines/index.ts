import { mdiTrashCanOutline } from '@mdi/js';
import { getDefaultDisplayName } from '../../base/index.ts';
import type { FormField, TransactionRow } from '../../contract/index.ts';
import { h, icon, Panel, TouchWidget, VeltoAlertBox, Widget } from '../../kit/index.ts';
import type { EditorSession, FormPage } from '../core/session.ts';
import './lines.css';
import { drawRowTitle } from './row-title.ts';
import { readAutoSearch } from './search.ts';

const shownText = ({ options }: FormField, value = '') => options?.get(value) ?? value;

/** The rows of a form as cards: a tap opens a row's page. */
export class LineList extends Panel implements FormPage {
  private readonly cards = this.add(new Panel(h('ul')));
  private readonly summary = h('p', { class: 'line-total', role: 'status' });
  readonly formNo: number;
  private readonly fields: FormField[];
  private searched = '';

  constructor(private readonly session: EditorSession) {
    super(h('div', { class: 'line-list' }));
    const { details, events, place } = session;
    const { scanMetadata = '' } = details.getForm(place.formNo) ?? {};
    this.formNo = place.formNo;
    this.fields = (details.getLayout(place.formNo)?.fields ?? []).filter(({ visible }) => visible);
    const filter = readAutoSearch(scanMetadata);
    const draw = () => this.draw((row) => !filter || !this.searched || filter(row.values, this.searched));
    if (filter) this.element.prepend(this.createSearchBox(draw));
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

  private createSearchBox(changed: () => void): HTMLElement {
    const box = h('input', { type: 'search', class: 'searchboxinput', placeholder: 'Search', 'aria-label': 'Search the lines' }); // prettier-ignore
    box.addEventListener('input', () => {
      this.searched = box.value.trim();
      changed();
    });
    return h('div', { class: 'searchboxform line-search' }, box);
  }

  private draw(fits: (row: TransactionRow) => boolean): void {
    const rows = this.session.getListRows();
    this.cards.clear();
    for (const row of rows.filter(fits)) this.cards.add(this.createCard(row));
    const count = rows.length === 1 ? '1 line' : `${rows.length || 'No'} lines`;
    this.summary.replaceChildren(h('span', {}, count));
    const worth = this.fields.findLast(({ dataType, readOnly }) => dataType === 'decimal' && readOnly);
    // Without the server nobody has worked it out.
    if (!worth || !rows.some(({ values }) => values[worth.name])) return;
    const total = rows.reduce((sum, { values }) => sum + (Number(values[worth.name]) || 0), 0);
    this.summary.append(h('strong', {}, `${worth.label} ${total.toFixed(worth.precision)}`));
  }

  private createCard(row: TransactionRow): Widget {
    const { session } = this;
    const { details, isReadOnly, faults } = session;
    const title = drawRowTitle(details, row);
    const others = this.fields.filter(({ name }) => row.values[name] && !title.columns.includes(name));
    const fault = [...faults].find(([fieldId]) => fieldId.startsWith(`Detail${row.formNo}.${row.domId}.`))?.[1];
    const texts = h(
      'div',
      { class: 'line-texts' },
      title.element,
      ...others.map(
        (field) =>
        h('span', {}, `${field.label || getDefaultDisplayName(field.name)} `, h('b', {}, shownText(field, row.values[field.name]))), // prettier-ignore
      ),
      ...(fault ? [h('span', { class: 'line-fault' }, fault)] : []),
    );
    const card = new Panel(h('li', { class: row.selected === 'Y' ? 'chosen' : '' }));
    card.add(new TouchWidget(texts, () => void session.openRow(row.domId)));
    if (!isReadOnly && row.selected !== 'N') {
      const name = title.element.textContent;
      const remove = () => void this.remove(row, name);
      card.element.append(
        h('button', { type: 'button', 'aria-label': `Delete ${name}`, onclick: remove }, icon(mdiTrashCanOutline)),
      );
    }
    return card;
  }

  private async remove({ domId }: TransactionRow, name: string): Promise<void> {
    if (await VeltoAlertBox.getInstance().showConfirm(`Do you want to delete this line?\n${name}`))
      await this.session.removeRow(domId);
  }
}
