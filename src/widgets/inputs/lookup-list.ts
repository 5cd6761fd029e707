import { cdata, checkNull, VeltoGlobal } from '../../base/index.ts';
import type { PophelpAnswer, PophelpRow } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { bringsKeyboard } from './focus.ts';
import { getDisplayLabelForPophelp, matchingRows, valueOfRow } from './lookups.ts';
import { addressOf } from './server.ts';
import { VirtualList } from './virtual-list.ts';

/** Picture of a record, where its lookup has some. */
export function thumbnailOf(row: PophelpRow, { thumbImageCol, thumbAltCol }: PophelpAnswer): HTMLElement[] {
  const address = row[thumbImageCol];
  if (!address) return [];
  return [
    h('img', {
      class: 'velto-suggestBoxPopupImage',
      src: addressOf(address),
      alt: row[thumbAltCol] ?? '',
      loading: 'lazy',
    }),
  ];
}

/** A record in two lines: what goes into the field, and the columns that tell most. */
export function drawRecord(row: PophelpRow, answer: PophelpAnswer): HTMLElement[] {
  const value = valueOfRow(row, answer);
  const others = Object.entries(row)
    .filter(([column, text], at) => at !== answer.defaultCol - 1 && column !== answer.thumbImageCol && text)
    .slice(0, 3)
    .map(([, text]) => text);
  const texts = [h('span', { class: 'velto-SuggestBoxValue' }, value)];
  if (others.length) texts.push(h('span', { class: 'recordDetail' }, others.join(' · ')));
  return [...thumbnailOf(row, answer), h('span', { class: 'recordTexts' }, ...texts)];
}

/** A chosen record as XML: one element a column, named after its title. */
export function recordXml(row: PophelpRow): string {
  const columns = Object.entries(row).map(([title, text]) => {
    const name = title.trim().replaceAll(' ', '_').toLowerCase();
    return `<${name}>${cdata(text.trim())}</${name}>`;
  });
  return `<root>${columns.join('')}</root>`;
}

/** Whether a record is among the values that a field holds, separated by commas. */
export function matchWithCSV(source: string | null, match: string, feedValue: string, defaultCol = 1): boolean {
  if (!source || source === 'undefined') return false;
  const wanted = match.trim();
  if (source.includes(',')) return source.split(',').some((part) => checkNull(part) === wanted);
  const value = source.trim();
  if (value !== wanted) return false;
  if (!feedValue.includes('-') || value.includes('-')) return true;
  const parts = feedValue.split('-').map((part) => part.trim());
  return defaultCol <= 1 ? parts[0] === value : parts.includes(value);
}

export interface LookupListSettings {
  /** Values that the field holds, separated by commas. */
  value?: string;
  /** One cell a column, under titles. */
  table?: boolean;
  /** Enter was pressed. */
  done(): void;
}

const rowHeight = 52;

/** Records to choose from, one or several, with a search box. */
export class LookupList extends Widget {
  readonly selected = new Set<PophelpRow>();
  private readonly box = h('input', {
    type: 'search',
    class: 'searchboxinput findboxinput searchInputTextBox subheaderSearch',
    placeholder: 'Search',
    'aria-label': 'Search',
  });
  private readonly all = h('input', { type: 'checkbox', id: 'MVeltoPopHelp_selectAll' });
  private readonly note = h('p', { class: 'lookupNote', role: 'status' });
  private readonly list: VirtualList<PophelpRow>;
  private rows: readonly PophelpRow[];
  private current: PophelpRow | undefined;

  constructor(
    private readonly answer: PophelpAnswer,
    private readonly settings: LookupListSettings,
  ) {
    super(h('div', { class: settings.table ? 'lookupList lookupTable' : 'lookupList' }));
    this.rows = answer.rows;
    this.list = new VirtualList<PophelpRow>(rowHeight, (row) => this.drawRow(row));
    const { element: rows } = this.list;
    const ariaMultiSelectable = String(answer.multiple);
    Object.assign(rows, { role: 'listbox', tabIndex: 0, ariaLabel: answer.title || 'Records', ariaMultiSelectable });
    this.element.append(h('div', { class: 'lookupSearch' }, this.box));
    if (answer.multiple) this.element.append(h('label', { class: 'popHelpLabel' }, this.all, 'Select All'));
    if (settings.table && answer.rows[0]) this.element.append(this.drawTitles(answer.rows[0]));
    this.element.append(this.note, rows);
    for (const row of answer.rows) if (this.isHeld(row)) this.selected.add(row);
    this.box.addEventListener('input', () => this.search(this.box.value));
    this.box.addEventListener('keydown', (event) => this.onKey(event, event.ctrlKey));
    rows.addEventListener('keydown', (event) => this.onKey(event, true));
    this.all.addEventListener('change', () => this.selectAll(this.all.checked));
  }

  /** Once the list stands in the page. */
  open(): void {
    this.search('');
    const chosen = this.rows.findIndex((row) => this.selected.has(row));
    if (chosen > 0) this.list.scrollTo(chosen);
    if (!bringsKeyboard()) this.box.focus();
  }

  /** There is room for more rows, or fewer. */
  redraw(): void {
    this.list.redraw();
  }

  /** The server has other records by now. What is chosen stays chosen. */
  renew(rows: readonly PophelpRow[]): void {
    const known = new Map(this.rows.map((row) => [JSON.stringify(row), row]));
    this.rows = rows.map((row) => known.get(JSON.stringify(row)) ?? row);
    this.list.update(matchingRows(this.rows, this.box.value));
    this.showSelection();
  }

  private isHeld(row: PophelpRow): boolean {
    const { value: held } = this.settings;
    if (!held) return false;
    const value = valueOfRow(row, this.answer);
    return value === held || matchWithCSV(held, value, Object.values(row).join('-'), this.answer.defaultCol);
  }

  private search(text: string): void {
    VeltoGlobal.getInstance().findText = text;
    this.current = undefined;
    this.list.items = matchingRows(this.rows, text);
    this.showSelection();
  }

  private drawTitles(row: PophelpRow): HTMLElement {
    const titles = Object.keys(row).map((column) => h('span', {}, getDisplayLabelForPophelp(column)));
    return h('div', { class: 'lookupTitles', 'aria-hidden': 'true' }, h('span'), ...titles);
  }

  private drawRow(row: PophelpRow): HTMLElement {
    const { answer, settings } = this;
    const checked = this.selected.has(row);
    const mark = h('input', {
      type: answer.multiple ? 'checkbox' : 'radio',
      checked,
      tabindex: -1,
      'aria-hidden': 'true',
    });
    const texts = settings.table
      ? Object.values(row).map((text) => h('span', { title: text }, text))
      : drawRecord(row, answer);
    return h(
      'div',
      {
        class: `item${checked ? ' selectedBorder' : ''}${row === this.current ? ' item-selected' : ''}`,
        role: 'option',
        'aria-selected': String(checked),
        style: `height:${rowHeight}px`,
        onclick: () => this.onCheckBoxSelected(row),
      },
      mark,
      ...texts,
    );
  }

  /** A tap on a record. Where one may be chosen, it takes the place of the other. */
  onCheckBoxSelected(row: PophelpRow): void {
    const { multiple } = this.answer;
    if (!multiple) this.selected.clear();
    if (multiple && this.selected.has(row)) this.selected.delete(row);
    else this.selected.add(row);
    this.showSelection();
  }

  private selectAll(on: boolean): void {
    for (const row of this.list.items) {
      if (on) this.selected.add(row);
      else this.selected.delete(row);
    }
    this.showSelection();
  }

  private showSelection(): void {
    const { items } = this.list;
    const chosen = items.filter((row) => this.selected.has(row)).length;
    this.note.textContent = items.length ? '' : 'Nothing found';
    this.all.checked = chosen > 0 && chosen === items.length;
    this.all.indeterminate = chosen > 0 && chosen < items.length;
    this.list.redraw();
  }

  /** The search box has the arrows for itself: there they count with Ctrl. A blank is typed as long as no row is current. */
  private onKey(event: KeyboardEvent, moves: boolean): void {
    const { items } = this.list;
    const at = this.current ? items.indexOf(this.current) : -1;
    if (event.key === 'Enter') {
      // Whoever has searched until one record is left means that one.
      const meant = this.current ?? (this.box.value && items.length === 1 ? items[0] : undefined);
      if (meant && !this.selected.has(meant)) this.onCheckBoxSelected(meant);
      this.settings.done();
    } else if (event.key === ' ' && this.current) this.onCheckBoxSelected(this.current);
    else if (moves && (event.key === 'ArrowDown' || event.key === 'ArrowUp')) {
      const next = Math.max(0, Math.min(items.length - 1, at + (event.key === 'ArrowDown' ? 1 : -1)));
      this.current = items[next];
      this.list.redraw();
      this.list.scrollTo(next);
    } else return;
    event.preventDefault();
  }
}
