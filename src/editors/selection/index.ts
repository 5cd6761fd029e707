import { getDefaultDisplayName } from '../../base/index.ts';
import { readFieldId, type FormField, type FormView, type TransactionRow } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { isOwn } from '../../objects/index.ts';
import { compileRowPicture, compileRowTitle, type FieldHost } from '../../widgets/index.ts';
import type { FormPage } from '../faces/index.ts';
import { describeWorth, ListTools } from '../lines/index.ts';
import { findWorth, getEntryFields, type OpenTransaction } from '../transaction/index.ts';
import { addedQuantity, hasAddOption } from './add-option.ts';
import { ChoiceRow, type ChoiceOwner } from './choice-row.ts';
import { Chunk } from './chunk.ts';
import { ChoiceGroups } from './groups.ts';
import './selection.css';

export * from './offer.ts';

/** Number of fields that stand on a row itself. The others show when the row is opened. */
const mostInline = 3;

const filters: [FormView['filter'], string][] = [
  ['A', 'All'],
  ['S', 'Selected'],
  ['U', 'Unselected'],
];

/** A list in which rows are ticked and filled in where they stand: plain, in groups, or as cards. */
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
  private readonly chunks: Chunk[] = [];
  private readonly summary = h('p', { class: 'line-total choice-total', role: 'status' });
  private readonly drawTitle: ReturnType<typeof compileRowTitle>;
  private readonly drawPicture: ReturnType<typeof compileRowPicture>;
  /** Columns that the title leaves out, because fields or the group's heading show them. */
  private readonly toldElsewhere: Set<string>;
  private filter: FormView['filter'];
  private known: readonly TransactionRow[] = [];
  private byNumber = new Map<number, TransactionRow>();
  private openRow: ChoiceRow | null = null;
  private firstWrong: ChoiceRow | null = null;
  private isTelling = false;

  constructor(readonly transaction: OpenTransaction) {
    super(h('div', { class: 'choice-list' }));
    const { details, selection, way } = transaction;
    const { formNo } = way.place;
    this.formNo = formNo;
    this.view = details.getView(formNo);
    this.filter = this.view.filter;
    this.host = selection.hostOf(formNo);
    this.hasAddOption = hasAddOption(details, formNo);
    const isField = ({ name }: FormField) => !this.hasAddOption || name !== addedQuantity;
    const fields = getEntryFields(details, formNo).filter(isField);
    const count = this.view.opensRows ? 0 : fields.length > mostInline ? mostInline - 1 : mostInline;
    this.inline = fields.slice(0, count);
    this.further = fields.slice(count);
    const shown = (details.getLayout(formNo)?.fields ?? []).filter(({ visible }) => visible);
    this.contents = shown.filter(({ editStyle, readOnly }) => editStyle === 'attach' && readOnly);
    this.drawTitle = compileRowTitle(details, formNo);
    this.drawPicture = compileRowPicture(details, formNo);
    const worth = findWorth(details, formNo);
    const { group, across } = this.view;
    const inFields = [...fields, ...this.contents].map(({ name }) => name);
    this.toldElsewhere = new Set([...inFields, addedQuantity, worth?.name ?? '', group, across]);

    const placeholder = group ? 'Search Product' : 'Search';
    this.tools = this.add(new ListTools(transaction, () => this.narrow(), { placeholder, isChoice: true }));
    this.element.append(this.createFilterOptions());
    this.rows = transaction.rows.list().map(({ domId }) => new ChoiceRow(this, domId));
    if (group) {
      this.groups = this.add(new ChoiceGroups(details, formNo, this.view, this.rows));
      this.chunks.push(...this.groups.chunks);
    } else this.addList();
    this.element.append(this.summary);
    this.chunks[0]?.draw();
    this.drawWhenNear();

    const byNumber = new Map(this.rows.map((row) => [row.domId, row]));
    const find = (fieldId: string) => {
      const field = readFieldId(fieldId);
      return field?.formNo === formNo ? byNumber.get(field.domId) : undefined;
    };
    const follow = (changed: Iterable<ChoiceRow | undefined>) => {
      for (const row of new Set(changed)) row?.refresh();
      this.tellSoon();
    };
    this.onDispose(transaction.events.on('fields', (ids) => follow(ids.map(find))));
    this.onDispose(transaction.events.on('selection', ({ domId }) => follow([byNumber.get(domId)])));
    // A wrong row must be drawn to show its fault, even far from the screen.
    this.onDispose(
      transaction.events.on('faults', () => [...transaction.faults.all.keys()].forEach((id) => find(id)?.draw())),
    );
    this.narrow();
  }

  private addList(): void {
    const isCards = this.transaction.details.getTabType(this.formNo) === 'C';
    const list = this.add(new Panel(h('div')));
    list.element.style.setProperty('--cards', String(Math.max(1, this.view.columns)));
    for (const chunk of Chunk.of(this.rows, isCards ? 'choice-cards' : 'choice-lines'))
      this.chunks.push(list.add(chunk));
  }

  private drawWhenNear(): void {
    const chunks = new Map<Element, Chunk>(this.chunks.map((chunk) => [chunk.element, chunk]));
    // Rows are drawn half a screen ahead, also inside the part of the page that scrolls.
    const margins = { rootMargin: '50%', scrollMargin: '50%' };
    const watch = new IntersectionObserver((seen) => {
      for (const { isIntersecting, target } of seen) {
        if (!isIntersecting) continue;
        chunks.get(target)!.draw();
        watch.unobserve(target);
      }
    }, margins);
    for (const element of chunks.keys()) watch.observe(element);
    this.onDispose(() => watch.disconnect());
  }

  // Filters and summary

  private createFilterOptions(): HTMLElement {
    const options = filters.map(([filter, name]) => {
      const choose = () => {
        this.filter = filter;
        this.narrow();
      };
      const attributes = { type: 'radio', name: `filter-${this.formNo}`, checked: filter === this.filter };
      return h('label', {}, h('input', { ...attributes, onchange: choose }), h('span', {}, name));
    });
    return h('div', { class: 'choice-filter', role: 'radiogroup', 'aria-label': 'Show' }, ...options);
  }

  /**
   * Hides the rows that the filter and the search leave out. A row that is ticked later stays until the user filters
   * again.
   */
  private narrow(): void {
    const { filter, groups, tools } = this;
    tools.follow();
    for (const choice of this.rows) {
      const { row } = choice;
      const isWanted = filter === 'A' || isOwn(row) === (filter === 'S');
      choice.element.hidden = !isWanted || !tools.keeps(row, this.getNames(row));
    }
    for (const chunk of this.chunks) chunk.follow();
    this.tell();
    if (tools.isSearching) groups?.openFound();
  }

  /** The name of the row's group, so that the search finds the row by it. */
  private getNames({ values }: TransactionRow): Record<string, string> {
    const { group } = this.view;
    const name = this.transaction.details.getOptions(this.formNo, group)?.get(values[group] ?? '');
    return name ? { [group]: name } : {};
  }

  /** Updates the summary once, although one key may change a row in several steps. */
  private tellSoon(): void {
    if (this.isTelling) return;
    this.isTelling = true;
    queueMicrotask(() => {
      this.isTelling = false;
      if (!this.disposed) this.tell();
    });
  }

  private tell(): void {
    const { groups, transaction, summary } = this;
    const chosen = this.rows.map(({ row }) => row).filter(isOwn);
    groups?.follow();
    const isEmpty = this.rows.every(({ element }) => element.hidden);
    const words = isEmpty ? this.describeNothing() : `${chosen.length || 'None'} selected`;
    summary.replaceChildren(h('span', {}, words), ...describeWorth(transaction, chosen));
  }

  private describeNothing(): string {
    if (this.rows.length) return 'Nothing here fits.';
    // The server is asked again by any step.
    const isUnseen = this.transaction.server.isAlone;
    return isUnseen
      ? 'This list is not on the device yet. Once you are connected, go back a page and on again to see it.'
      : 'There is nothing to choose from.';
  }

  describe({ values }: TransactionRow): HTMLElement[] {
    const { toldElsewhere, transaction, formNo } = this;
    const named = Object.fromEntries(Object.entries(values).filter(([name]) => !toldElsewhere.has(name)));
    const title = this.drawTitle(named);
    const facts = (transaction.details.getLayout(formNo)?.fields ?? []).filter(
      ({ name, visible }) => visible && named[name] && !title.columns.includes(name),
    );
    const texts = facts.map((field) => {
      const value = field.options?.get(named[field.name]!) ?? named[field.name]!;
      return h('small', {}, `${field.label || getDefaultDisplayName(field.name)} ${value}`);
    });
    return [...this.drawPicture(values), title.element, ...texts];
  }

  // Called by the rows

  /** Finds a row by its number. The index is kept, because every change looks up all rows. */
  find(domId: number): TransactionRow {
    const rows = this.transaction.data.getRows(this.formNo);
    if (rows !== this.known) {
      this.known = rows;
      this.byNumber = new Map(rows.map((row) => [row.domId, row]));
    }
    return this.byNumber.get(domId)!;
  }

  opened(row: ChoiceRow): void {
    const before = this.openRow;
    this.openRow = row;
    if (before && before !== row) before.open = false;
  }

  goOn(from: ChoiceRow, { name }: FormField): boolean {
    const shown = this.rows.filter(({ element }) => element.checkVisibility());
    const next = shown[shown.indexOf(from) + 1];
    next?.focus(name);
    return next !== undefined;
  }

  /** Brings a row into view; of several rows, the first one. */
  reveal(row: ChoiceRow): void {
    if (!this.firstWrong) requestAnimationFrame(() => this.showWrong());
    const isBefore = this.firstWrong && this.rows.indexOf(this.firstWrong) < this.rows.indexOf(row);
    if (!isBefore) this.firstWrong = row;
  }
  private showWrong(): void {
    const row = this.firstWrong!;
    this.firstWrong = null;
    row.element.hidden = false;
    for (const chunk of this.chunks) chunk.follow();
    this.groups?.follow();
    this.groups?.reveal(row);
    row.element.scrollIntoView({ block: 'center' });
  }

  // As a page

  focusFirst(): void {
    this.element.querySelector<HTMLElement>('input[type=search]')?.focus();
  }

  /** Only chosen rows must be complete. */
  check(): boolean {
    return this.rows.filter(({ row }) => isOwn(row)).every((row) => row.check());
  }
}
