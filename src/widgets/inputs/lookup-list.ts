import { checkNull } from '../../base/index.ts';
import type { PophelpAnswer, PophelpRow } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { bringsKeyboard } from './focus.ts';
import {
  drawRecord,
  getDisplayLabelForPophelp,
  matchingRows,
  tellingColumns,
  valueOfRow,
  type TellingColumns,
} from './lookup-records.ts';
import { VirtualList } from './virtual-list.ts';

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
  columns?: TellingColumns;
  /** One cell a column, under titles. */
  table?: boolean;
  /** The user has chosen. */
  done(): void;
}

const steps: Record<string, number> = {
  ArrowDown: 1,
  ArrowUp: -1,
  PageDown: 8,
  PageUp: -8,
  End: Infinity,
  Home: -Infinity,
};
let lists = 0;

/** Records to choose from, one or several, with a search box. */
export class LookupList extends Widget {
  readonly selected = new Set<PophelpRow>();
  private readonly box = h('input', {
    type: 'search',
    class: 'searchboxinput findboxinput searchInputTextBox subheaderSearch',
    placeholder: 'Search',
    'aria-label': 'Search',
    enterkeyhint: 'search',
    autocomplete: 'off',
    dir: 'auto',
  });
  private readonly all = h('input', { type: 'checkbox', id: 'MVeltoPopHelp_selectAll' });
  private readonly note = h('p', { class: 'lookupNote', role: 'status' });
  private readonly id = `lookupList${++lists}`;
  private readonly list = new VirtualList<PophelpRow>((row, index) => this.drawRow(row, index));
  private readonly columns: TellingColumns;
  /** Values of all records that the list has shown, also before it was renewed. */
  private readonly listed = new Set<string>();
  private rows: readonly PophelpRow[] = [];
  /** Index of the record that the arrow keys have reached; -1 for none. */
  private current = -1;

  constructor(
    private readonly answer: PophelpAnswer,
    private readonly settings: LookupListSettings,
  ) {
    super(h('div', { class: settings.table ? 'lookupList lookupTable' : 'lookupList' }));
    this.columns = settings.columns ?? (settings.table ? Object.keys(answer.rows[0] ?? {}) : tellingColumns(answer));
    this.take(answer.rows);
    const { element: rows } = this.list;
    const ariaMultiSelectable = String(answer.multiple);
    Object.assign(rows, {
      id: this.id,
      role: 'listbox',
      tabIndex: 0,
      ariaLabel: answer.title || 'Records',
      ariaMultiSelectable,
    });
    this.element.append(h('div', { class: 'lookupSearch' }, this.box));
    if (answer.multiple) this.element.append(h('label', { class: 'popHelpLabel' }, this.all, 'Select All'));
    if (settings.table) this.element.append(this.drawTitles());
    this.element.append(this.note, rows);
    for (const row of answer.rows) if (this.isHeld(row)) this.selected.add(row);
    this.box.addEventListener('input', () => this.search());
    this.box.addEventListener('keydown', (event) => this.onSearchKey(event));
    rows.addEventListener('keydown', (event) => this.onKey(event));
    this.all.addEventListener('change', () => this.selectAll(this.all.checked));
  }

  /** Fills the list. Call it when the list is in the page. */
  open(): void {
    this.search();
    const chosen = this.rows.findIndex((row) => this.selected.has(row));
    if (chosen > 0) this.list.scrollTo(chosen);
    if (!bringsKeyboard()) this.box.focus();
  }

  /** Draws the rows again after a change of the list's size. */
  redraw(): void {
    this.list.redraw();
  }

  /** Replaces the records with newer ones of the server. Chosen records stay chosen. */
  renew(rows: readonly PophelpRow[]): void {
    const known = new Map(this.rows.map((row) => [JSON.stringify(row), row]));
    this.take(rows.map((row) => known.get(JSON.stringify(row)) ?? row));
    this.list.update(this.find());
    this.showSelection();
  }

  /** Values of the field that are not in this list. They must survive a new selection. */
  get others(): string[] {
    const held = (this.settings.value ?? '').split(',').map(checkNull);
    return held.filter((value) => value && !this.listed.has(value));
  }

  private take(rows: readonly PophelpRow[]): void {
    this.rows = rows;
    for (const row of rows) this.listed.add(checkNull(valueOfRow(row, this.answer)));
  }

  private isHeld(row: PophelpRow): boolean {
    const { value: held } = this.settings;
    if (!held) return false;
    const value = valueOfRow(row, this.answer);
    return value === held || matchWithCSV(held, value, Object.values(row).join('-'), this.answer.defaultCol);
  }

  private find(): readonly PophelpRow[] {
    return matchingRows(this.rows, this.box.value, this.columns);
  }

  private search(): void {
    this.current = -1;
    this.list.items = this.find();
    this.showSelection();
  }

  private drawTitles(): HTMLElement {
    const titles = this.columns.map((column) => h('span', {}, getDisplayLabelForPophelp(column)));
    return h('div', { class: 'lookupTitles', 'aria-hidden': 'true' }, h('span'), ...titles);
  }

  private drawRow(row: PophelpRow, index: number): HTMLElement {
    const { answer, columns, settings } = this;
    const checked = this.selected.has(row);
    const type = answer.multiple ? 'checkbox' : 'radio';
    const texts = settings.table
      ? columns.map((column) => h('span', { title: row[column] }, row[column] ?? ''))
      : drawRecord(row, answer, columns);
    return h(
      'div',
      {
        id: `${this.id}.${index}`,
        class: `item${checked ? ' selectedBorder' : ''}${index === this.current ? ' item-selected' : ''}`,
        role: 'option',
        'aria-selected': String(checked),
        'aria-posinset': index + 1,
        'aria-setsize': this.list.items.length,
        onclick: () => this.pick(row),
      },
      h('input', { type, checked, inert: true }),
      ...texts,
    );
  }

  /** In a single selection one tap chooses and closes the list. */
  private pick(row: PophelpRow): void {
    this.onCheckBoxSelected(row);
    if (!this.answer.multiple) this.settings.done();
  }

  /** In a single selection the new record replaces the old one; in a multiple one a tap toggles. */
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
    this.list.element.setAttribute('aria-activedescendant', this.current < 0 ? '' : `${this.id}.${this.current}`);
  }

  private goTo(index: number): void {
    this.current = Math.max(0, Math.min(this.list.items.length - 1, index));
    this.list.scrollTo(this.current);
    this.showSelection();
  }

  /** Down moves into the list. Enter, the phone's search key, chooses a record only when a single one is left. */
  private onSearchKey(event: KeyboardEvent): void {
    const { items } = this.list;
    if (event.key === 'Enter' && !event.isComposing) {
      if (this.box.value && items.length === 1) this.finish(items[0]!);
      else if (bringsKeyboard()) this.box.blur();
    } else if (event.key === 'ArrowDown' && items.length) {
      this.list.element.focus();
      this.goTo(this.current + 1);
    } else return;
    event.preventDefault();
  }

  private onKey(event: KeyboardEvent): void {
    const { key } = event;
    const row = this.list.items[this.current];
    if (key === 'ArrowUp' && this.current <= 0) this.box.focus();
    else if (key in steps) this.goTo(this.current + steps[key]!);
    else if (key === ' ' && row) this.onCheckBoxSelected(row);
    else if (key === 'Enter' && (row || this.selected.size)) this.finish(row);
    else {
      // Letters typed in the list continue the search.
      if (key.length === 1 && !event.ctrlKey && !event.metaKey) this.box.focus();
      return;
    }
    event.preventDefault();
  }

  private finish(row?: PophelpRow): void {
    if (row && !this.selected.has(row)) this.onCheckBoxSelected(row);
    this.settings.done();
  }
}
