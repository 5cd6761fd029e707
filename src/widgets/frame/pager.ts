import { mdiChevronLeft, mdiChevronRight, mdiTableRow } from '@mdi/js';
import type { Events } from '../../base/index.ts';
import { h, icon, VeltoPopupPanel, Widget, widgetOf, type WidgetLike } from '../../kit/index.ts';
import { NavigationGrid } from './navigation-grid.ts';

/** A table that shows its rows page by page. `change` fires when its range or its row count changes. */
export interface PagedTable {
  readonly start: number;
  readonly pageSize: number;
  readonly rowCount: number;
  /** False while there may be more rows than have been counted. */
  readonly isRowCountExact: boolean;
  readonly events: Events<{ change: unknown }>;
  setVisibleRange(start: number, pageSize: number): void;
}

/** Base of the pagers. Each subclass has a look of its own. */
abstract class Pager extends Widget {
  protected table: PagedTable | null = null;
  private stopListening = () => {};

  protected readonly previousButton = this.button('Previous Page', () => this.previousPage());
  protected readonly nextButton = this.button('Next Page', () => this.nextPage());

  /** Shows the state of the table. */
  protected abstract refresh(): void;

  setDisplay(table: PagedTable | null): void {
    this.stopListening();
    this.table = table;
    this.stopListening = table?.events.on('change', () => this.update()) ?? (() => {});
    this.update();
  }

  override dispose(): void {
    this.setDisplay(null);
    super.dispose();
  }

  firstPage(): void {
    this.goTo(0);
  }
  previousPage(): void {
    if (this.table) this.goTo(this.table.start - this.table.pageSize);
  }
  nextPage(): void {
    if (this.table) this.goTo(this.table.start + this.table.pageSize);
  }
  lastPage(): void {
    if (this.table) this.goTo(Math.ceil(this.table.rowCount / this.table.pageSize - 1) * this.table.pageSize);
  }

  protected button(title: string, onclick: () => void): HTMLButtonElement {
    return h('button', { type: 'button', title, onclick });
  }

  private goTo(start: number): void {
    this.table?.setVisibleRange(Math.max(0, start), this.table.pageSize);
  }

  private update(): void {
    const { start = 0, pageSize = 0, rowCount = 0, isRowCountExact = true } = this.table ?? {};
    this.previousButton.disabled = !(start > 0 && rowCount > 0);
    this.nextButton.disabled = isRowCountExact && start + pageSize >= rowCount;
    this.refresh();
  }
}

/** "Displaying records 21-40 of 45" */
function rangeText({ start, pageSize, rowCount, isRowCountExact }: PagedTable): string {
  const first = start + 1;
  const last = Math.max(first, Math.min(rowCount, first + pageSize - 1));
  const [from, to, count] = [first, last, rowCount].map((number) => number.toLocaleString('en-US'));
  return `Displaying records ${from}-${to}${isRowCountExact ? ' of ' : ' of over '}${count}`;
}

/** Pages a data table, and lets the user choose how many rows a page has. */
export class SimplePager extends Pager {
  private readonly range = h('div', { role: 'status' });

  /** `between` is a widget of the caller. It stands between the range and the buttons. */
  constructor(between?: WidgetLike) {
    super(h('div', { class: 'simple-pager' }));
    const rowsButton = this.button('Click here to set no. of rows', () => this.askForRows(rowsButton));
    rowsButton.append(icon(mdiTableRow));
    this.previousButton.append(icon(mdiChevronLeft));
    this.nextButton.append(icon(mdiChevronRight));
    const buttons = h('div', {}, rowsButton, this.previousButton, this.nextButton);
    const middle = between && widgetOf(between);
    if (middle) this.onDispose(() => middle.dispose());
    this.element.append(this.range, ...(middle ? [middle.element] : []), buttons);
  }

  protected refresh(): void {
    this.range.textContent = this.table ? rangeText(this.table) : '';
  }

  private askForRows(rowsButton: Element): void {
    const { table } = this;
    if (!table) return;
    const popup = new VeltoPopupPanel(true, true, 'top');
    const rows = h('input', { type: 'number', min: 1, max: 1000, required: true, value: table.pageSize });
    const label = h('label', { class: 'rangeLabel' }, 'Rows per page', rows);
    const form = h('form', { class: 'pager-rows' }, label, h('button', {}, 'Apply'));
    form.addEventListener('submit', (event) => {
      event.preventDefault();
      table.setVisibleRange(0, rows.valueAsNumber);
      popup.dispose();
    });
    popup.setContent(form);
    popup.showAt(rowsButton, 35, 31);
    rows.select();
  }
}

/** Previous and next, with "No Data" between them where there is none. */
export class PagerBar extends Pager {
  private readonly noData = h('div', {}, 'No Data');

  constructor(table: PagedTable) {
    const grid = new NavigationGrid(3);
    super(grid.element);
    this.onDispose(() => grid.dispose());
    this.previousButton.className = 'prevButtonIcon icon-back';
    this.nextButton.className = 'nextButtonIcon icon-next';
    for (const [index, part] of [this.nextButton, this.previousButton, this.noData].entries())
      grid.setWidget(part, index + 1);
    this.setDisplay(table);
  }

  protected refresh(): void {
    this.noData.hidden = this.table?.rowCount !== 0;
  }
}
