import { checkNull } from '../../base/index.ts';
import { matchingRows, type PophelpAnswer, type PophelpRow } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { bringsKeyboard } from './focus.ts';
import {
  drawRecord,
  getDisplayLabelForPophelp,
  shownColumnsOf,
  valueOfRow,
  type ShownColumns,
} from './lookup-records.ts';
import { VirtualList } from './virtual-list.ts';

/**
 * Whether a field holds the record. It may hold several values with commas between them. A single one must be the
 * record's first text if `defaultCol` is 1, else any of its texts. `recordTexts` has them all: "C1-Albion".
 */
export function matchWithCSV(
  fieldValue: string | null,
  recordValue: string,
  recordTexts: string,
  defaultCol = 1,
): boolean {
  if (!fieldValue || fieldValue === 'undefined') return false;
  const soughtValue = recordValue.trim();
  if (fieldValue.includes(',')) return fieldValue.split(',').some((part) => checkNull(part) === soughtValue);
  const value = fieldValue.trim();
  if (value !== soughtValue) return false;
  // A value with a dash would not be found among the texts.
  if (!recordTexts.includes('-') || value.includes('-')) return true;
  const texts = recordTexts.split('-').map((text) => text.trim());
  return defaultCol <= 1 ? texts[0] === value : texts.includes(value);
}

export interface LookupListSettings {
  /** Values that the field holds, separated by commas. */
  value?: string;
  columns?: ShownColumns;
  /** Shows a table, with a cell for each column under its title. */
  table?: boolean;
  /** Called when the choice is complete. `LookupList.selected` has the records. */
  onChosen(): void;
}

/** Number of rows by which a key moves through the list. */
const steps: Record<string, number> = {
  ArrowDown: 1,
  ArrowUp: -1,
  PageDown: 8,
  PageUp: -8,
  End: Infinity,
  Home: -Infinity,
};
let listCount = 0;

/** The records of a look-up with a search box. The user chooses one or several. */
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
  private readonly selectAllBox = h('input', { type: 'checkbox', id: 'MVeltoPopHelp_selectAll' });
  private readonly note = h('p', { class: 'lookupNote', role: 'status' });
  private readonly id = `lookupList${++listCount}`;
  private readonly list = new VirtualList<PophelpRow>((row, index) => this.drawRow(row, index));
  private readonly columns: ShownColumns;
  /** Values of all records that the list has shown, also before it was renewed. */
  private readonly everListed = new Set<string>();
  private rows: readonly PophelpRow[] = [];
  /** Index of the record that the arrow keys have reached; -1 for none. */
  private current = -1;

  constructor(
    private readonly answer: PophelpAnswer,
    private readonly settings: LookupListSettings,
  ) {
    super(h('div', { class: settings.table ? 'lookupList lookupTable' : 'lookupList' }));
    this.columns = settings.columns ?? (settings.table ? Object.keys(answer.rows[0] ?? {}) : shownColumnsOf(answer));
    this.setRows(answer.rows);
    const { element: listElement } = this.list;
    const ariaMultiSelectable = String(answer.multiple);
    Object.assign(listElement, {
      id: this.id,
      role: 'listbox',
      tabIndex: 0,
      ariaLabel: answer.title || 'Records',
      ariaMultiSelectable,
    });
    this.element.append(h('div', { class: 'lookupSearch' }, this.box));
    if (answer.multiple) this.element.append(h('label', { class: 'popHelpLabel' }, this.selectAllBox, 'Select All'));
    if (settings.table) this.element.append(this.drawTitles());
    this.element.append(this.note, listElement);
    for (const row of answer.rows) if (this.isInField(row)) this.selected.add(row);
    this.box.addEventListener('input', () => this.search());
    this.box.addEventListener('keydown', (event) => this.onSearchKey(event));
    listElement.addEventListener('keydown', (event) => this.onKey(event));
    this.selectAllBox.addEventListener('change', () => this.selectAll(this.selectAllBox.checked));
  }

  /** Fills the list. Call it when the list is in the page. */
  open(): void {
    this.search();
    const chosen = this.rows.findIndex((row) => this.selected.has(row));
    if (chosen > 0) this.list.scrollTo(chosen);
    if (!bringsKeyboard()) this.box.focus();
  }

  /** Draws the rows again after the popup was enlarged or made smaller. */
  redraw(): void {
    this.list.redraw();
  }

  /** Replaces the records with the server's current ones. Chosen records stay chosen. */
  renew(rows: readonly PophelpRow[]): void {
    const earlierRows = new Map(this.rows.map((row) => [JSON.stringify(row), row]));
    this.setRows(rows.map((row) => earlierRows.get(JSON.stringify(row)) ?? row));
    this.list.update(this.find());
    this.showSelection();
  }

  /** Values of the field that were never in this list. They stay in the field when the user chooses records. */
  get unlistedValues(): string[] {
    const values = (this.settings.value ?? '').split(',').map(checkNull);
    return values.filter((value) => value && !this.everListed.has(value));
  }

  private setRows(rows: readonly PophelpRow[]): void {
    this.rows = rows;
    for (const row of rows) this.everListed.add(checkNull(valueOfRow(row, this.answer)));
  }

  private isInField(row: PophelpRow): boolean {
    const { value: fieldValue } = this.settings;
    if (!fieldValue) return false;
    const value = valueOfRow(row, this.answer);
    return (
      value === fieldValue || matchWithCSV(fieldValue, value, Object.values(row).join('-'), this.answer.defaultCol)
    );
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
        onclick: () => this.onTap(row),
      },
      h('input', { type, checked, inert: true }),
      ...texts,
    );
  }

  /** In a single selection one tap chooses and closes the list. */
  private onTap(row: PophelpRow): void {
    this.onCheckBoxSelected(row);
    if (!this.answer.multiple) this.settings.onChosen();
  }

  /** Selects a record: in a single selection it replaces the earlier one; in a multiple one a second tap removes it. */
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
    this.selectAllBox.checked = chosen > 0 && chosen === items.length;
    this.selectAllBox.indeterminate = chosen > 0 && chosen < items.length;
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
    this.settings.onChosen();
  }
}
