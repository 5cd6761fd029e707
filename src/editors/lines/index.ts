import type { TransactionRow } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { taxForm } from '../../objects/index.ts';
import type { FormPage } from '../interfaces/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';
import { CellTable } from './cell-table.ts';
import { describeEmptyList } from './empty-list.ts';
import { LineCards } from './line-cards.ts';
import './lines.css';
import { ListTools } from './list-tools.ts';
import { LongList } from './long-list.ts';
import { ScanLines, type AfterScan } from './scan-lines.ts';
import { TaxOptions } from './tax-options.ts';
import { describeWorth } from './worth.ts';

export { createInfoButton } from './line-cards.ts';
export * from './list-tools.ts';
export * from './near-screen.ts';
export * from './row-links.ts';
export * from './worth.ts';

interface LineListSettings {
  /** Opens a row, by its number. */
  open?(domId: number): unknown;
  afterScan?: AfterScan;
  /** Whether there is room for a table, if the form asks for one. */
  isWide?: boolean;
}

/** The rows of a form as cards; a tap opens a row's page. On a wide screen the form may have a table to type into. */
export class LineList extends Panel implements FormPage {
  readonly formNo: number;
  private readonly tools: ListTools;
  private readonly cards: LongList<TransactionRow> | CellTable;
  private readonly scans: ScanLines | null;
  private readonly summary = h('p', { class: 'line-total', role: 'status' });
  private shownRows: readonly TransactionRow[] = [];

  constructor(
    private readonly transaction: OpenTransaction,
    {
      open = (domId) => transaction.rows.open(domId),
      afterScan = { next() {}, save() {} },
      isWide,
    }: LineListSettings = {},
  ) {
    super(h('div', { class: 'line-list' }));
    const { events, pages } = transaction;
    this.formNo = pages.current.formNo;
    const draw = () => this.draw();
    this.tools = this.add(new ListTools(transaction, draw));
    if (this.formNo === taxForm && !pages.current.domId) this.add(new TaxOptions(transaction));
    this.scans = pages.current.domId ? null : ScanLines.create(transaction, afterScan);
    if (this.scans) this.add(this.scans);
    const cards = new LineCards(transaction, open);
    const hasCells = isWide && transaction.details.getView(this.formNo).hasCells;
    this.cards = this.add(
      hasCells ? new CellTable(transaction, cards, open) : new LongList((row) => cards.create(row)),
    );
    this.element.append(this.summary);
    for (const name of ['fields', 'faults'] as const) this.onDispose(events.on(name, draw));
    draw();
  }

  /** Whether the list has a scan box. The box needs the focus, because a scanner types into it. */
  get takesScans(): boolean {
    return this.scans !== null;
  }

  focusFirst(): void {
    if (this.scans) this.scans.focus();
    else if (this.cards instanceof CellTable) this.cards.focus();
    else this.focusLine(0);
  }
  /** The line that has the focus; -1 when none has it. */
  get focusedLine(): number {
    return this.cards.indexOf(document.activeElement);
  }
  /** Gives the focus to the line with this index, or to the last one. */
  focusLine(index: number): void {
    const line = this.cards.find(Math.min(index, this.shownRows.length - 1));
    line?.querySelector<HTMLElement>('.line-texts')?.focus();
  }
  /** Gives the focus to the row whose page has closed. */
  focusRow(domId: number): void {
    const index = this.shownRows.findIndex((row) => row.domId === domId);
    this.focusLine(Math.max(0, index));
  }
  /** Brings a row into view, where the list stands beside its page. */
  showRow(domId: number): void {
    const index = this.shownRows.findIndex((row) => row.domId === domId);
    if (index >= 0) this.cards.find(index)?.scrollIntoView({ block: 'nearest' });
  }
  check(): boolean {
    return !(this.cards instanceof CellTable) || this.cards.check();
  }

  /**
   * Adds a line, in the table or on a page of its own. Returns false after a failure, and this page if the focus is now
   * in its table.
   */
  async addLine(): Promise<FormPage | boolean> {
    const { cards, transaction } = this;
    if (!(cards instanceof CellTable)) return transaction.rows.add();
    const domId = await transaction.rows.append();
    return domId !== null && (await cards.startLine(domId)) && this;
  }

  private draw(): void {
    const { cards, transaction, tools } = this;
    const rows = transaction.rows.list();
    const { focusedLine } = this;
    tools.follow();
    this.shownRows = tools.isFiltered ? rows.filter((listed) => tools.keeps(listed)) : rows;
    cards.setItems(this.shownRows);
    this.element.classList.toggle('no-lines', !rows.length);
    const all = rows.length === 1 ? '1 line' : `${rows.length} lines`;
    const count = this.shownRows.length < rows.length ? `${this.shownRows.length || 'None'} of ${all}` : all;
    this.summary.replaceChildren(h('span', {}, rows.length ? count : describeEmptyList(transaction)));
    this.summary.append(...describeWorth(transaction, rows));
    if (focusedLine >= 0) this.focusLine(focusedLine);
  }
}
