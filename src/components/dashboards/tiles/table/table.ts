import { SelectionModel } from '@angular/cdk/collections';
import { ScrollingModule } from '@angular/cdk/scrolling';
import { NgTemplateOutlet } from '@angular/common';
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
  type Signal,
} from '@angular/core';
import { MatPaginator } from '@angular/material/paginator';
import { MatSort, MatSortModule } from '@angular/material/sort';
import { MatTableDataSource, MatTableModule } from '@angular/material/table';
import { mdiCheck } from '@mdi/js';
import { figureLanguage, formatDate, parseDate, writeFigure } from '../../../../base/index.ts';
import type { DashboardRow, TableColumn } from '../../../../contract/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { RowsBelowDirective } from '../../../kit/rows-below.ts';
import { MarkupDirective } from '../../../core/markup.ts';
import { MessageComponent } from '../../../core/message.ts';
import { textScale } from '../../../core/text-size.ts';
import { WholeFiguresDirective } from '../../../core/whole-figures.ts';
import { DashboardService } from '../../engine/dashboard-service.ts';
import { columnIn, numberIn, readFigure, textIn } from '../../engine/rows.ts';
import { AttachmentCells } from './attachments.ts';
import { DefinedCellTotals, isPlannedFigure, QVRowTotalPipe, totalRowCount, type GroupTotal } from './totals.ts';

/** A figure that has changed in a planning grid. The row has it already. */
export interface CellChange {
  row: DashboardRow;
  column: string;
  /** Says why the typed text is not taken; empty if it is. */
  refusal: string;
}

/** A cell whose button or link was pressed. */
export interface CellAction {
  row: DashboardRow;
  column: TableColumn;
}

const usualWidthOf = ({ width, inputType }: TableColumn) => width ?? (inputType === 'number' ? '7.5em' : '11em');

/** Length of a figure in digits. Separators are half as wide. */
const lengthOf = (figure: string) => figure.length - (figure.match(/[.,]/g)?.length ?? 0) / 2;

/** Whether a text is a figure, perhaps with a unit: "116%", "12 kg", "08/2026". */
const isFigure = (text: string) => /\d/.test(text) && !/\p{L}{4}/u.test(text);

/** A typed or pasted text widens its column up to this number of characters. No figure is longer. */
const longestTyped = 30;

const quantities = new Intl.NumberFormat(figureLanguage);

/** Sorts texts as people do: "item 2" before "item 10", "Éclair" with the other words on E. */
const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

/** Returns a function that turns a text into a key to sort by: a date as yyyy-MM-dd, any other text as it is. */
function compileSortKey(dateFormat: string): (text: string) => string {
  const sortKeys = new Map<string, string>();
  return (text) => {
    let sortKey = sortKeys.get(text);
    if (sortKey === undefined) {
      sortKey = text;
      try {
        if (/^\d.*\d$/.test(text)) sortKey = formatDate(parseDate(text, dateFormat), 'yyyy-MM-dd');
      } catch {
        // A text that is no date stays as it is.
      }
      sortKeys.set(text, sortKey);
    }
    return sortKey;
  };
}

/** Sorts rows by a column; those that are equal in it keep their order, and those without a figure are the last. */
function sortRows(
  rows: DashboardRow[],
  column: TableColumn,
  isDescending: boolean,
  dateFormat: string,
): DashboardRow[] {
  const sign = isDescending ? -1 : 1;
  if (column.inputType === 'number') {
    const keyed = rows.map((row) => ({ row, key: readFigure(row[column.name]) }));
    const placeOf = (key: number) => (Number.isNaN(key) ? Infinity * sign : key);
    return keyed
      .sort(({ key: one }, { key: other }) => {
        const [first, second] = [placeOf(one), placeOf(other)];
        return first === second ? 0 : first < second ? -sign : sign;
      })
      .map(({ row }) => row);
  }
  const sortKeyOf = compileSortKey(dateFormat);
  return rows
    .map((row) => ({ row, key: sortKeyOf(String(row[column.name] ?? '')) }))
    .sort(({ key: one }, { key: other }) => sign * collator.compare(one, other))
    .map(({ row }) => row);
}

/** Height of the window in pixels. It changes when the keyboard opens on the screen. */
function windowHeightSignal(): Signal<number> {
  const resizes = signal(0);
  const follow = () => resizes.update((count) => count + 1);
  addEventListener('resize', follow);
  inject(DestroyRef).onDestroy(() => removeEventListener('resize', follow));
  return computed(() => (resizes(), innerHeight));
}

/**
 * A table with markup is paged when it has more rows than these, because all rows of a page are drawn, also those out
 * of sight.
 */
const mostUnpagedRows = 100;

/**
 * A table of any length: only the rows in sight are in the page. With `definedCellTotalUpdates` it is a planning grid,
 * whose last four rows are totals. Totals find their rows by index, so a planning grid is neither sorted nor paged.
 */
@Component({
  selector: 'qv-table',
  imports: [
    IconComponent,
    MarkupDirective,
    MatPaginator,
    MatSortModule,
    MatTableModule,
    MessageComponent,
    NgTemplateOutlet,
    RowsBelowDirective,
    ScrollingModule,
    WholeFiguresDirective,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './table.html',
  styleUrl: './table.css',
})
export class QVTableComponent {
  readonly ELEMENT_DATA = input.required<DashboardRow[]>();
  readonly displayedColumns = input<TableColumn[]>([]);
  /** Column whose value shows only once where neighbouring rows have the same one. */
  readonly groupByRowCol = input('');
  /** Columns with a total under the table. */
  readonly _sumofKeys = input<string[]>([]);
  /** Number of columns at the left that do not scroll sideways. */
  readonly freezColumns = input(0);
  readonly displayPaginator = input(false);
  /** Height of a row in pixels, at the usual text size. */
  readonly bodyRowHeight = input(44);
  /** True for a planning grid. */
  readonly definedCellTotalUpdates = input(false);
  /** Labels of the two groups of rows that a planning grid totals. */
  readonly groupSumOfKeys = input<string[]>([]);
  /** True when rows can be chosen. */
  readonly isSelectable = input(false);
  readonly onCellAction = output<CellAction>();
  /** The chosen row, or null when the user has taken the choice back. */
  readonly onRowSelect = output<DashboardRow | null>();
  /** New totals of a product group in a planning grid. */
  readonly upDatedDefinedCellTotal = output<GroupTotal>();
  readonly cellChange = output<CellChange>();

  /** The first column always stays, since it says what a row is about. */
  protected readonly fixedColumns = computed(() => Math.max(this.freezColumns(), 1));
  protected readonly check = mdiCheck;
  protected readonly isFigure = isFigure;
  protected readonly selection = new SelectionModel<DashboardRow>();
  private readonly attachments = inject(AttachmentCells);
  private readonly service = inject(DashboardService);
  private readonly sort = viewChild(MatSort);
  private readonly paginator = viewChild<MatPaginator>('paginator');

  /** The columns under their names in the rows, without the column for choosing. */
  protected readonly _displayedColumns = computed(() => {
    const first = this.ELEMENT_DATA()[0];
    const columns = this.displayedColumns().filter(({ name }) => name !== 'select');
    return columns.map((column) => ({ ...column, name: columnIn(first, column.name) }));
  });
  protected readonly displayColNameLst = computed(() => this._displayedColumns().map(({ name }) => name));
  protected readonly grandTotal = computed(() => this._sumofKeys().length > 0);
  /** True when cells show markup. Its height is unknown, so all rows are drawn, each as high as its content. */
  protected readonly hasMarkup = computed(() => this._displayedColumns().some(({ cell }) => cell === 'html'));
  protected readonly isPaged = computed(
    () =>
      (this.displayPaginator() || (this.hasMarkup() && this.ELEMENT_DATA().length > mostUnpagedRows)) &&
      !this.definedCellTotalUpdates(),
  );
  private readonly table = viewChild.required<string, ElementRef<HTMLElement>>('table', { read: ElementRef });
  private readonly tableHeight = signal(0);
  private readonly visibleColumns = computed(() => this._displayedColumns().filter(({ visible }) => visible !== 'N'));
  /** Names of the columns that have cells. Cells for hidden ones would slow down typing. */
  protected readonly shownColumns = computed(() => this.visibleColumns().map(({ name }) => name));
  /** Each total of a planning grid has columns of its own. */
  protected readonly totalColumns = computed(() =>
    this.gridTotals().map((_, index) => this.shownColumns().map((name) => `total${index}${name}`)),
  );
  /** Rows grow with the user's text size. All are of one height, since the scroller counts them by it. */
  protected readonly rowHeight = computed(() => Math.round(this.bodyRowHeight() * textScale()));
  /** Totals of a planning grid: they stand below its other rows. */
  protected readonly gridTotals = computed(() => (this.totals() ? this.ELEMENT_DATA().slice(-totalRowCount) : []));
  private readonly bodyRows = computed(() =>
    this.totals() ? this.ELEMENT_DATA().slice(0, -totalRowCount) : this.ELEMENT_DATA(),
  );
  private readonly windowHeight = windowHeightSignal();
  /** True when the totals stay in sight, because the window has room for them and the rows. */
  protected readonly hasFixedTotals = computed(() => this.windowHeight() >= 600 * textScale());
  private readonly totalsHeight = computed(
    () => ((this.grandTotal() ? 1 : 0) + this.gridTotals().length) * this.rowHeight(),
  );
  /** Height at the lower edge that fixed totals cover, so that a focused row scrolls above them. */
  protected readonly coveredHeight = computed(() =>
    this.gridTotals().length && !this.hasFixedTotals() ? 0 : this.totalsHeight(),
  );
  /** Height of the header and the totals. */
  protected readonly fixedHeight = computed(() => this.rowHeight() + this.totalsHeight());
  protected readonly pageSize = signal(10);
  /** Height of the table. A last page is as high as the others, so that the buttons below it keep their place. */
  protected readonly height = computed(() => {
    if (this.hasMarkup()) return this.tableHeight() + 2;
    const { length } = this.bodyRows();
    const rows = this.isPaged() ? Math.min(length, this.pageSize()) : length;
    return rows * this.rowHeight() + this.fixedHeight() + 2;
  });
  protected readonly dataSource = computed(() => new MatTableDataSource(this.bodyRows()));
  protected readonly rowIndexes = computed(() => new Map(this.ELEMENT_DATA().map((row, index) => [row, index])));
  protected readonly totals = computed(() =>
    this.definedCellTotalUpdates()
      ? new DefinedCellTotals(this.ELEMENT_DATA(), this._displayedColumns(), this.groupSumOfKeys(), (total) =>
          this.upDatedDefinedCellTotal.emit(total),
        )
      : null,
  );
  /** Indexes of a planning grid's columns with values, and of those with quantities. */
  protected readonly valueColumns = computed(() => this.totals()?.defineCellsTotalIndxArr ?? []);
  protected readonly quantityColumns = computed(() => this.valueColumns().map((column) => column + 1));
  /** The text that was typed last. Row totals read it, so that the template draws them again. */
  protected readonly currentChangeValue = linkedSignal({ source: this.ELEMENT_DATA, computation: () => '' });

  /** Rows with the same value as the row above them in the grouping column. */
  private readonly rowsLikeAbove = computed(() => {
    const rows = this.ELEMENT_DATA();
    const column = this.groupByRowCol() && columnIn(rows[0], this.groupByRowCol());
    return new Set(column ? rows.filter((row, index) => row[column] === rows[index - 1]?.[column]) : []);
  });

  constructor() {
    effect(() => {
      const source = this.dataSource();
      const [columns, { dateFormat }] = [this._displayedColumns(), this.service];
      source.sortData = (rows, { active, direction }) => {
        const column = direction ? columns.find(({ name }) => name === active) : undefined;
        return column ? sortRows(rows, column, direction === 'desc', dateFormat) : rows;
      };
      source.sort = this.definedCellTotalUpdates() ? null : (this.sort() ?? null);
      source.paginator = this.paginator() ?? null;
    });
    const size = new ResizeObserver(([entry]) => this.tableHeight.set(entry!.target.clientHeight));
    inject(DestroyRef).onDestroy(() => size.disconnect());
    effect(() => {
      if (this.hasMarkup()) size.observe(this.table().nativeElement);
      else size.disconnect();
    });
  }

  protected beginEntry(field: HTMLInputElement, row: DashboardRow, columnIndex: number): void {
    this.editedCell.set({ row, columnIndex, text: field.value });
    field.select();
  }

  /** The cell in which the user types. It shows his text until he leaves it, while the row already has the figure. */
  private readonly editedCell = signal<{ row: DashboardRow; columnIndex: number; text: string } | null>(null);

  protected enteredText(row: DashboardRow, columnIndex: number): string {
    const editedCell = this.editedCell();
    return editedCell?.row === row && editedCell.columnIndex === columnIndex
      ? editedCell.text
      : String(row[this.displayColNameLst()[columnIndex]!] ?? '');
  }

  /**
   * Puts a typed figure into the row. A text that is no figure counts as 0, which the cell shows once the user leaves
   * it.
   */
  protected setTypedText(text: string, row: DashboardRow, columnIndex: number): void {
    this.editedCell.set({ row, columnIndex, text });
    this.setChangeValue(text, row, columnIndex);
    const { name, display, inputType } = this._displayedColumns()[columnIndex]!;
    const cell = `${row[this.displayColNameLst()[0]!]}: ${display}`;
    const refusal =
      inputType === 'number' && !isPlannedFigure(text)
        ? `${cell} is 0, because "${text}" is not taken. Please enter a figure that is not below 0.`
        : '';
    this.cellChange.emit({ row, column: name, refusal });
  }
  protected leaveCell(): void {
    this.editedCell.set(null);
  }

  setChangeValue(value: string, row: DashboardRow, columnIndex: number): void {
    this.totals()?.setChangeValue(value, this.rowIndexes().get(row)!, columnIndex);
    this.currentChangeValue.set(value);
  }

  /** The lowest and highest figure of each number column. Columns with decimals show two of them in every row. */
  private readonly figureRanges = computed(() => {
    const rangeOf = (name: string) => {
      const range = { lowest: 0, highest: 0, hasDecimals: false };
      for (const row of this.bodyRows()) {
        const figure = readFigure(row[name]);
        if (figure < range.lowest) range.lowest = figure;
        if (figure > range.highest) range.highest = figure;
        if (figure % 1) range.hasDecimals = true;
      }
      return range;
    };
    const numbers = this._displayedColumns().filter(({ inputType }) => inputType === 'number');
    return new Map(numbers.map(({ name }) => [name, rangeOf(name)]));
  });

  /** Length of the longest figure in each visible number column, in digits. */
  private readonly figureLengths = computed(() => {
    const columns = this.visibleColumns().filter(({ inputType }) => inputType === 'number');
    return new Map(columns.map((column) => [column.name, Math.max(...this.longFiguresOf(column).map(lengthOf))]));
  });
  protected readonly longestFigure = computed(() => Math.max(0, ...this.figureLengths().values()));

  /** Texts of a number column. The longest one is among them. */
  private longFiguresOf(column: TableColumn): string[] {
    const { name, cell } = column;
    const { lowest, highest } = this.figureRanges().get(name)!;
    const index = this.displayColNameLst().indexOf(name);
    const texts = [lowest, highest].map((figure) => this.textOf({ [name]: figure }, column));
    texts.push(this.totalTexts()[index]!);
    if (!this.totals()) return texts;
    // Typed figures change the rows of a planning grid in place.
    const editedCell = this.editedCell();
    if (editedCell?.columnIndex === index) texts.push(editedCell.text.slice(0, longestTyped));
    for (const row of this.bodyRows()) texts.push(String(row[name] ?? ''));
    for (const total of this.gridTotals())
      texts.push(cell === 'total' ? this.rowTotalOf(total) : this.totalTextOf(total, column));
    return texts;
  }

  /** Width of a column. A longer figure widens it, because a part of a figure reads like another amount. */
  protected widthOf = (column: TableColumn): string => {
    const length = this.figureLengths().get(column.name);
    return length ? `max(${usualWidthOf(column)}, ${length + 1}ch + 28px)` : usualWidthOf(column);
  };

  protected textOf(row: DashboardRow, { name, inputType }: TableColumn): string {
    const value = row[name];
    if (value === null || value === undefined || value === '') return '';
    const figure = inputType === 'number' ? readFigure(value) : NaN;
    if (Number.isNaN(figure)) return String(value);
    return this.write(figure, name);
  }

  /** Writes a figure with the decimals of its column. */
  private write(figure: number, column: string): string {
    return writeFigure(figure, this.figureRanges().get(column)?.hasDecimals ? 2 : 0);
  }

  protected readonly totalTexts = computed(() => {
    const sums = new Set(this._sumofKeys().map((key) => key.toUpperCase()));
    return this._displayedColumns().map((column, index) => {
      if (!sums.has(column.name.toUpperCase())) return index === 0 ? 'Total' : '';
      const sum = this.ELEMENT_DATA().reduce((total, row) => total + numberIn(row, column.name), 0);
      return this.textOf({ [column.name]: sum }, { ...column, inputType: 'number' });
    });
  });

  protected isRepeating = (row: DashboardRow, { name }: TableColumn): boolean =>
    name.toUpperCase() === this.groupByRowCol().toUpperCase() &&
    !this.sort()?.direction &&
    this.rowsLikeAbove().has(row);

  private readonly rowTotals = new QVRowTotalPipe();
  /** The total of a row, with separators. */
  protected rowTotalOf(row: DashboardRow): string {
    const total = this.rowTotals.transform(
      this.currentChangeValue(),
      this.rowIndexes().get(row)!,
      this.ELEMENT_DATA(),
      this.valueColumns(),
      this.displayColNameLst(),
      this.freezColumns(),
      this.definedCellTotalUpdates(),
      this.quantityColumns(),
    );
    return typeof total === 'number' ? quantities.format(total) : writeFigure(Number(total), 2);
  }

  protected totalTextOf(row: DashboardRow, { name }: TableColumn): string {
    const figure = readFigure(row[name]);
    if (Number.isNaN(figure)) return String(row[name] ?? '');
    return this.write(figure, name);
  }

  protected toggle(row: DashboardRow): void {
    if (!this.isSelectable()) return;
    this.selection.toggle(row);
    this.onRowSelect.emit(this.selection.selected[0] ?? null);
  }

  /** Chooses a row by key. Buttons and links inside the row handle their own keys. */
  protected toggleByKey(event: Event, row: DashboardRow): void {
    const { key, target, currentTarget } = event as KeyboardEvent;
    if (target !== currentTarget || (key !== 'Enter' && key !== ' ')) return;
    event.preventDefault();
    this.toggle(row);
  }

  /** Markup of a cell. The row has it in a column of its own, "REMARKS_html" for the column "REMARKS". */
  protected htmlOf = (row: DashboardRow, { name }: TableColumn): string => textIn(row, `${name}_html`);

  protected showAttachmentPlugin(html: string): void {
    this.attachments.show(html);
  }
}
