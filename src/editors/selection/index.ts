/*
 * Builds the page on which rows of one form are chosen: search tools, a filter, the rows in groups
 * or in plain chunks, and a summary. All row objects are made once in the constructor, while their
 * content is drawn chunk by chunk as it comes near the screen. Transaction events lead back to the
 * rows they concern, and the summary follows in a microtask. Filter and search work through the
 * `hidden` state of the row elements; chunks, groups and summary read that state afterwards, so
 * they must be updated after it is set.
 */
import { getDefaultDisplayName } from '../../base/index.ts';
import { readFieldId, type FormField, type FormView, type TransactionRow } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { isOwn } from '../../objects/index.ts';
import { compileRowPicture, compileRowTitle, type FieldHost } from '../../widgets/index.ts';
import type { FormPage } from '../interfaces/index.ts';
import { describeWorth, ListTools, observeNearScreen } from '../lines/index.ts';
import { findWorth, getEntryFields, type OpenTransaction } from '../transaction/index.ts';
import { addedQuantity, hasAddOption } from './add-option.ts';
import { ChoiceRow, type ChoiceOwner } from './choice-row.ts';
import { ChoiceChunk } from './chunk.ts';
import { ChoiceGroups } from './groups.ts';
import './selection.css';

export * from './open-selection.ts';

/** Largest number of fields on a row itself. Further fields show when the row is opened. */
const mostInline = 3;

const filters: [FormView['filter'], string][] = [
  ['A', 'All'],
  ['S', 'Selected'],
  ['U', 'Unselected'],
];

/** The page of a list in which the user chooses rows and fills them in. Rows can stand in groups or as cards. */
export class SelectionList extends Panel implements FormPage, ChoiceOwner {
  readonly formNo: number;
  readonly host: FieldHost;
  readonly inline: readonly FormField[];
  readonly further: readonly FormField[];
  readonly contents: readonly FormField[];
  readonly hasAddOption: boolean;
  private readonly view: FormView;
  private readonly tools: ListTools;
  private readonly rows: readonly ChoiceRow[];
  private readonly groups: ChoiceGroups | null = null;
  /**
   * Filled once in the constructor, from the groups or from the plain list. Drawing and filtering
   * treat both cases alike through this array.
   */
  private readonly chunks: ChoiceChunk[] = [];
  private readonly summary = h('p', { class: 'line-total choice-total', role: 'status' });
  private readonly drawTitle: ReturnType<typeof compileRowTitle>;
  private readonly drawPicture: ReturnType<typeof compileRowPicture>;
  /** Columns that a row's description leaves out, because its fields or the group's heading show them. */
  private readonly shownElsewhere: Set<string>;
  private filter: FormView['filter'];
  /**
   * The array from which `rowsByNumber` was built. `find` compares it by identity to see whether
   * the index is still current.
   */
  private indexedRows: readonly TransactionRow[] = [];
  private rowsByNumber = new Map<number, TransactionRow>();
  private openRow: ChoiceRow | null = null;
  /**
   * Set from the first `reveal` until the next animation frame. While it is set, a frame is
   * already requested.
   */
  private firstWrong: ChoiceRow | null = null;
  private isUpdatePending = false;

  /**
   * `applyFilter` has to run last, because it walks the tools, rows, chunks and groups that the
   * steps before it create.
   */
  constructor(readonly transaction: OpenTransaction) {
    super(h('div', { class: 'choice-list' }));
    const { details, selection, pages } = transaction;
    const { formNo } = pages.current;
    this.formNo = formNo;
    this.view = details.getView(formNo);
    this.filter = this.view.filter;
    this.host = selection.hostOf(formNo);
    this.hasAddOption = hasAddOption(details, formNo);
    const isField = ({ name }: FormField) => !this.hasAddOption || name !== addedQuantity;
    const fields = getEntryFields(details, formNo).filter(isField);
    // Four fields with a limit of three give a count of 2: two stand on the row and two go to
    // `further`. Three fields all stay on the row. A view that opens its rows gets 0, so all its
    // fields go to `further`.
    const count = this.view.opensRows ? 0 : fields.length > mostInline ? mostInline - 1 : mostInline;
    this.inline = fields.slice(0, count);
    this.further = fields.slice(count);
    const visibleFields = (details.getLayout(formNo)?.fields ?? []).filter(({ visible }) => visible);
    this.contents = visibleFields.filter(({ editStyle, readOnly }) => editStyle === 'attach' && readOnly);
    this.drawTitle = compileRowTitle(details, formNo);
    this.drawPicture = compileRowPicture(details, formNo);
    const worth = findWorth(details, formNo);
    const { group, across } = this.view;
    const inFields = [...fields, ...this.contents].map(({ name }) => name);
    this.shownElsewhere = new Set([...inFields, addedQuantity, worth?.name ?? '', group, across]);

    const placeholder = group ? 'Search Product' : 'Search';
    this.tools = this.add(new ListTools(transaction, () => this.applyFilter(), { placeholder, isChoice: true }));
    this.element.append(this.createFilterOptions());
    // A row is handed its number, not its data; `find` turns the number into the row of the
    // current array. The set of rows is fixed here.
    this.rows = transaction.rows.list().map(({ domId }) => new ChoiceRow(this, domId));
    if (group) {
      this.groups = this.add(new ChoiceGroups(details, formNo, this.view, this.rows));
      this.chunks.push(...this.groups.chunks);
    } else this.addList();
    this.element.append(this.summary);
    // The first chunk is drawn at once, without waiting for the observer to report it. An empty
    // list may have no chunk.
    this.chunks[0]?.draw();
    this.drawWhenNear();

    const choiceRows = new Map(this.rows.map((row) => [row.domId, row]));
    // Gives undefined for a field of another form or an unknown row, and `refreshRows` passes over
    // that.
    const find = (fieldId: string) => {
      const field = readFieldId(fieldId);
      return field?.formNo === formNo ? choiceRows.get(field.domId) : undefined;
    };
    const refreshRows = (changed: Iterable<ChoiceRow | undefined>) => {
      // The set joins repeated rows: three changed fields of one row cause one refresh.
      for (const row of new Set(changed)) row?.refresh();
      this.updateSummarySoon();
    };
    this.onDispose(transaction.events.on('fields', (ids) => refreshRows(ids.map(find))));
    this.onDispose(transaction.events.on('selection', ({ domId }) => refreshRows([choiceRows.get(domId)])));
    // A wrong row must be drawn to show its fault, even far from the screen.
    this.onDispose(
      transaction.events.on('faults', () => {
        for (const id of transaction.faults.all.keys()) {
          const row = find(id);
          row?.draw();
          if (row?.lacksFaultyField) this.reveal(row);
        }
      }),
    );
    this.applyFilter();
  }

  private addList(): void {
    const isCards = this.transaction.details.getTabType(this.formNo) === 'C';
    const list = this.add(new Panel(h('div')));
    // At least one column, even if the view states 0.
    list.element.style.setProperty('--cards', String(Math.max(1, this.view.columns)));
    for (const chunk of ChoiceChunk.of(this.rows, isCards ? 'choice-cards' : 'choice-lines'))
      this.chunks.push(list.add(chunk));
  }

  /**
   * The observer reports elements, so the map leads back to their chunks. A chunk is no longer
   * observed once it was drawn here, and the observer ends with the list.
   */
  private drawWhenNear(): void {
    const chunks = new Map<Element, ChoiceChunk>(this.chunks.map((chunk) => [chunk.element, chunk]));
    const observer = observeNearScreen((element, isNear) => {
      if (!isNear) return;
      chunks.get(element)!.draw();
      observer.unobserve(element);
    });
    for (const element of chunks.keys()) observer.observe(element);
    this.onDispose(() => observer.disconnect());
  }

  // Filters and summary

  private createFilterOptions(): HTMLElement {
    const options = filters.map(([filter, name]) => {
      const choose = () => {
        this.filter = filter;
        this.applyFilter();
      };
      // Radio buttons of one name switch each other off, so the form number keeps the lists of
      // different forms apart.
      const attributes = { type: 'radio', name: `filter-${this.formNo}`, checked: filter === this.filter };
      return h('label', {}, h('input', { ...attributes, onchange: choose }), h('span', {}, name));
    });
    return h('div', { class: 'choice-filter', role: 'radiogroup', 'aria-label': 'Show' }, ...options);
  }

  /**
   * Hides the rows that the filter and the search leave out. A row that is ticked later stays until the user filters
   * again.
   */
  private applyFilter(): void {
    const { filter, groups, tools } = this;
    tools.follow();
    for (const choice of this.rows) {
      const { row } = choice;
      // Under 'U' an unticked row gives `false === false` and is shown; under 'S' the same row
      // gives `false === true` and is hidden.
      const isShown = filter === 'A' || isOwn(row) === (filter === 'S');
      choice.element.hidden = !isShown || !tools.keeps(row, this.getNames(row));
    }
    // Needs the `hidden` state of all rows, as does `updateSummary`, which also lets the groups
    // follow. Found groups are opened after that.
    for (const chunk of this.chunks) chunk.follow();
    this.updateSummary();
    if (tools.isSearching) groups?.openFound();
  }

  /** The name of the row's group, so that the search finds the row by it. */
  private getNames({ values }: TransactionRow): Record<string, string> {
    const { group } = this.view;
    const name = this.transaction.details.getOptions(this.formNo, group)?.get(values[group] ?? '');
    return name ? { [group]: name } : {};
  }

  /** Updates the summary once, although one key may change a row in several steps. */
  private updateSummarySoon(): void {
    if (this.isUpdatePending) return;
    this.isUpdatePending = true;
    queueMicrotask(() => {
      // Cleared before the update, so that a later change can ask for another one. The list may
      // have been disposed of since the request.
      this.isUpdatePending = false;
      if (!this.disposed) this.updateSummary();
    });
  }

  private updateSummary(): void {
    const { groups, transaction, summary } = this;
    // Counts chosen rows that the filter or the search hides as well.
    const chosen = this.rows.map(({ row }) => row).filter(isOwn);
    groups?.follow();
    // True for a list without rows too, since `every` holds on an empty array. `describeEmptyList`
    // tells the two cases apart.
    const isEmpty = this.rows.every(({ element }) => element.hidden);
    const words = isEmpty ? this.describeEmptyList() : `${chosen.length || 'None'} selected`;
    summary.replaceChildren(h('span', {}, words), ...describeWorth(transaction, chosen));
  }

  private describeEmptyList(): string {
    if (this.rows.length) return 'Nothing matches.';
    // The list may not have been loaded. The next step asks the server again.
    const isNotLoaded = this.transaction.server.isBypassed;
    return isNotLoaded
      ? 'This list is not on the device yet. Once you are connected, go back a page and on again to see it.'
      : 'There is nothing to choose from.';
  }

  describe({ values }: TransactionRow): HTMLElement[] {
    const { shownElsewhere, transaction, formNo } = this;
    // The picture still receives all values; the title and the texts get the reduced ones, so
    // nothing is shown twice.
    const describedValues = Object.fromEntries(Object.entries(values).filter(([name]) => !shownElsewhere.has(name)));
    const title = this.drawTitle(describedValues);
    const otherFields = (transaction.details.getLayout(formNo)?.fields ?? []).filter(
      ({ name, visible }) => visible && describedValues[name] && !title.columns.includes(name),
    );
    const texts = otherFields.map((field) => {
      const value = field.options?.get(describedValues[field.name]!) ?? describedValues[field.name]!;
      return h('small', {}, `${field.label || getDefaultDisplayName(field.name)} ${value}`);
    });
    return [...this.drawPicture(values), title.element, ...texts];
  }

  // Called by the rows

  /** Finds a row by its number. The index is kept, because every change looks up all rows. */
  find(domId: number): TransactionRow {
    const rows = this.transaction.data.getRows(this.formNo);
    // A new array from `getRows` is what renews the index. A row put into the same array would not
    // be found.
    if (rows !== this.indexedRows) {
      this.indexedRows = rows;
      this.rowsByNumber = new Map(rows.map((row) => [row.domId, row]));
    }
    return this.rowsByNumber.get(domId)!;
  }

  rowOpened(row: ChoiceRow): void {
    const before = this.openRow;
    // The new row is noted before the former one is closed. A second call for the same row closes
    // nothing.
    this.openRow = row;
    if (before && before !== row) before.open = false;
  }

  focusNextRow(from: ChoiceRow, { name }: FormField): boolean {
    // Leaves out rows that cannot be seen at the moment. The result is false after the last
    // visible row, where there is nothing to focus.
    const shown = this.rows.filter(({ element }) => element.checkVisibility());
    const next = shown[shown.indexOf(from) + 1];
    next?.focus(name);
    return next !== undefined;
  }

  /** Brings a row into view; of several rows, the first one. */
  reveal(row: ChoiceRow): void {
    // Calls within one frame are gathered: if the rows at positions 5, 2 and 9 are revealed, the
    // frame is requested once and shows position 2.
    if (!this.firstWrong) requestAnimationFrame(() => this.showWrong());
    const isBefore = this.firstWrong && this.rows.indexOf(this.firstWrong) < this.rows.indexOf(row);
    if (!isBefore) this.firstWrong = row;
  }
  /**
   * Undoes whatever may hide the row: the filter, its closed state and its group. Scrolling comes
   * last, because an element that is not displayed has no place to scroll to.
   */
  private showWrong(): void {
    const row = this.firstWrong!;
    this.firstWrong = null;
    row.element.hidden = false;
    if (row.lacksFaultyField) row.open = true;
    for (const chunk of this.chunks) chunk.follow();
    this.groups?.follow();
    this.groups?.reveal(row);
    row.element.scrollIntoView({ block: 'center' });
  }

  // The functions of a `FormPage`

  focusFirst(): void {
    this.element.querySelector<HTMLElement>('input[type=search]')?.focus();
  }

  /** Only chosen rows must be complete. */
  check(): boolean {
    // Stops at the first chosen row that fails, so later ones are not checked in that call. With
    // nothing chosen the page passes.
    return this.rows.filter(({ row }) => isOwn(row)).every((row) => row.check());
  }
}
