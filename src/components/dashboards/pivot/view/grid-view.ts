import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { mdiArrowDown, mdiArrowUp, mdiChevronDown, mdiChevronRight } from '@mdi/js';
import { endSwipesAtColumns } from '../../../../media/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { textScale } from '../../../core/text-size.ts';
import type { CellData, GridHeader, RowHead, PivotGrid } from '../model/grid.ts';
import type { ReportView } from '../model/report.ts';
import { digitsOf, gridSizesOf, indexOfLastUpTo } from './grid-sizes.ts';

/** A cell while it is drawn. A tile's hook may change it. */
export interface CellBuilder {
  text: string;
  readonly classes: Set<string>;
  /** True for a cell that looks like a link. */
  isLink: boolean;
}
export type CellHook = (cell: CellBuilder, data: CellData) => void;

interface DrawnCell {
  /** Number of the element that draws the cell. Elements are reused. */
  slot: number;
  column: number;
  left: number;
  width: number;
  text: string;
  classes: string;
  isLink: boolean;
  isNumber: boolean;
  /** True for a figure or date that would show only in part. It is hidden, because it would look like another one. */
  isCut: boolean;
}
interface DrawnRow {
  slot: number;
  row: number;
  top: number;
  head: RowHead;
  cells: DrawnCell[];
}

/** Rows and columns that are drawn beyond each edge, so that scrolling does not uncover empty space. */
const [rowsBeyondEdge, columnsBeyondEdge] = [6, 1];
/** Smallest number of rows that have room between header and totals, however low the window is. */
const leastRows = 3;

/** Whether a text is a date or other figure, such as "08/2026". A part of it would look like another one. */
const isFigure = (text: string) => /\d/.test(text) && !/\p{L}/u.test(text);

/** Pixels that stay free between a grid and the lower edge of the window. */
const edgeOfWindow = 16;

function distanceFromTopOf(element: HTMLElement): number {
  let top = element.getBoundingClientRect().top;
  for (let around = element.parentElement; around; around = around.parentElement) top += around.scrollTop;
  return Math.round(top);
}

let grids = 0;

/**
 * Draws a grid, but only the cells that are in sight. The first column does not scroll sideways. The grid takes the
 * focus as a whole: arrow keys move a mark from cell to cell, and Enter presses the marked cell as a finger does.
 */
@Component({
  selector: 'qv-pivot-grid-view',
  imports: [IconComponent, NgTemplateOutlet],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './grid-view.html',
  styleUrl: './grid-view.css',
})
export class GridViewComponent {
  readonly grid = input.required<PivotGrid>();
  readonly label = input('');
  /**
   * Largest height of the grid. By default it may reach down to the lower edge of the window. It is higher only when
   * header and totals would leave no room for rows.
   */
  readonly height = input('');
  readonly customizeCell = input<CellHook>();
  /** Emits the report as it is after a header was pressed, or a group opened or closed. */
  readonly viewChange = output<ReportView>();
  readonly cellClick = output<CellData>();
  /** Emitted when a figure is pressed that was marked already. */
  readonly openRecords = output<{ row: number; column: number }>();

  protected readonly opened = mdiChevronDown;
  protected readonly closed = mdiChevronRight;
  protected readonly rising = mdiArrowUp;
  protected readonly falling = mdiArrowDown;
  private readonly id = `qv-pivot-${++grids}`;
  private readonly scroller = viewChild.required<ElementRef<HTMLElement>>('scroller');
  /** The part of the grid that is in sight, in pixels. */
  private readonly visibleArea = signal({ width: 320, height: 400, left: 0, top: 0 });
  /** Distance of the grid from the upper edge of the window while the page is not scrolled, in pixels. */
  private readonly distanceFromTop = signal(0);
  private readonly visibleWidth = computed(() => this.visibleArea().width);

  /**
   * The cell that was pressed last or reached by the arrow keys. The header's lines have negative rows, of which -1 is
   * the lowest line; the first column is -1.
   */
  readonly markedCell = linkedSignal<PivotGrid, { row: number; column: number } | null>({
    source: this.grid,
    computation: (grid, last) => {
      const cell = last?.value;
      if (!cell || cell.column >= grid.columnCount) return null;
      if (cell.row < 0) {
        // The header has more or fewer lines after its groups were opened or closed.
        const row = cell.row + last.source.lineCount - grid.lineCount;
        return row < 0 ? { ...cell, row } : null;
      }
      // The mark stays on its row when others open, close or change places.
      const row = grid.rowOf(last.source.keyAt(cell.row));
      return row < 0 ? null : { ...cell, row };
    },
  });

  /** Width of a bold digit in the page's font, in pixels. */
  private readonly digitWidth = signal(9);
  protected readonly sizes = computed(() => {
    // A row has room for two lines, and for a finger.
    const least = matchMedia('(pointer: coarse)').matches ? 44 : 0;
    const rowHeight = Math.round(Math.max(least, 40 * textScale()));
    return gridSizesOf(this.grid(), this.visibleWidth(), this.digitWidth(), rowHeight);
  });
  protected readonly width = computed(() => this.sizes().firstWidth + this.sizes().offsets.at(-1)!);
  protected readonly headHeight = computed(() => this.grid().lineCount * this.sizes().rowHeight);
  private readonly hasTotalRow = computed(() => {
    const { rowCount } = this.grid();
    return rowCount > 1 && this.grid().rowHeadAt(rowCount - 1).isTotal;
  });
  /** Number of rows without the total, which always shows at the lower edge. */
  protected readonly bodyRowCount = computed(() => this.grid().rowCount - Number(this.hasTotalRow()));
  protected readonly maxHeight = computed(() => {
    const least = this.headHeight() + (leastRows + Number(this.hasTotalRow())) * this.sizes().rowHeight;
    const height = this.height() || `max(60vh, 100vh - ${this.distanceFromTop() + edgeOfWindow}px)`;
    return `max(${height}, ${least + 2}px)`;
  });

  /** Whether rows lie behind the total. */
  protected readonly hasRowsBelow = computed(() => {
    const { rowHeight } = this.sizes();
    const { top, height } = this.visibleArea();
    const space = height - this.headHeight() - Number(this.hasTotalRow()) * rowHeight;
    return this.bodyRowCount() * rowHeight - top - space > 1;
  });

  private readonly columnRange = computed(() => {
    const { offsets, firstWidth } = this.sizes();
    const { left, width } = this.visibleArea();
    const first = Math.max(0, indexOfLastUpTo(offsets, left) - columnsBeyondEdge);
    const last = indexOfLastUpTo(offsets, left + width - firstWidth) + 1 + columnsBeyondEdge;
    return { first, last: Math.min(this.grid().columnCount, last) };
  });

  protected readonly headLines = computed(() => {
    const { first, last } = this.columnRange();
    const { headers, lineCount } = this.grid();
    const visibleHeaders = headers.filter(({ column, columnSpan }) => column < last && column + columnSpan > first);
    return Array.from({ length: lineCount }, (_, line) => ({
      line,
      headers: visibleHeaders.filter((header) => header.line === line),
    }));
  });

  protected readonly rows = computed<DrawnRow[]>(() => {
    const { rowHeight } = this.sizes();
    const { top, height } = this.visibleArea();
    const slotCount = Math.ceil(height / rowHeight) + 2 * rowsBeyondEdge;
    const first = Math.max(0, Math.min(Math.floor(top / rowHeight) - rowsBeyondEdge, this.bodyRowCount() - slotCount));
    const count = Math.min(slotCount, this.bodyRowCount() - first);
    return Array.from({ length: count }, (_, index) => this.drawnRowAt(first + index, (first + index) % slotCount));
  });
  protected readonly totalRow = computed(() =>
    this.hasTotalRow() ? { ...this.drawnRowAt(this.grid().rowCount - 1, 0), top: 0 } : null,
  );

  constructor() {
    const destroyed = inject(DestroyRef);
    afterNextRender(() => {
      const context = document.createElement('canvas').getContext('2d')!;
      const { fontSize, fontFamily } = getComputedStyle(this.scroller().nativeElement);
      context.font = `bold ${fontSize} ${fontFamily}`;
      this.digitWidth.set(context.measureText('0').width);
      const watch = new ResizeObserver(() => this.updateVisibleArea());
      watch.observe(this.scroller().nativeElement);
      endSwipesAtColumns(this.scroller().nativeElement, () => this.distanceToColumn());
      destroyed.onDestroy(() => watch.disconnect());
    });
  }

  protected updateVisibleArea(): void {
    const {
      clientWidth: width,
      clientHeight: height,
      scrollLeft: left,
      scrollTop: top,
    } = this.scroller().nativeElement;
    if (!width) return;
    this.visibleArea.set({ width, height, left, top });
    this.distanceFromTop.set(distanceFromTopOf(this.scroller().nativeElement));
  }

  private drawnRowAt(row: number, slot: number): DrawnRow {
    const { offsets, rowHeight, firstWidth } = this.sizes();
    const { first, last } = this.columnRange();
    const columns = [-1, ...Array.from({ length: last - first }, (_, index) => first + index)];
    return {
      slot,
      row,
      top: row * rowHeight,
      head: this.grid().rowHeadAt(row),
      cells: columns.map((column) => {
        const left = offsets[column] ?? 0;
        const width = offsets[column + 1]! - left;
        const isNumber = column >= 0 && this.grid().isNumber(column);
        const content = this.cellContentAt(row, column);
        return {
          slot: column < 0 ? -1 : column % (last - first),
          column,
          left: firstWidth + left,
          width,
          isNumber,
          isCut: column >= 0 && (isNumber || isFigure(content.text)) && this.isColumnCut(column, content.text),
          ...content,
        };
      }),
    };
  }

  /** Whether an edge cuts a text, or the longest figure of its column, which would have room beside the first one. */
  private isColumnCut(column: number, text: string): boolean {
    const { offsets, firstWidth, figureWidths } = this.sizes();
    const { left: scrollLeft, width: visibleWidth } = this.visibleArea();
    const [left, right, room] = [offsets[column]!, offsets[column + 1]!, visibleWidth - firstWidth];
    // Figures stand at the right of their cells. The space behind them lies under the fade of the grid's edge.
    const figureWidth = Math.max(figureWidths[column] ?? Infinity, digitsOf(text) * this.digitWidth());
    const start = Math.max(left + 6, right - 8 - figureWidth);
    const isWhole = start > scrollLeft && right < scrollLeft + room + 1;
    return !isWhole && right - left <= room;
  }
  /** Pixels from the nearest column to its place beside the first one; 0 while the grid shows a figure or text. */
  private distanceToColumn(): number {
    const { offsets } = this.sizes();
    const { left } = this.visibleArea();
    const { first, last } = this.columnRange();
    const columns = Array.from({ length: last - first }, (_, index) => first + index);
    if (columns.some((column) => !this.grid().isNumber(column) || !this.isColumnCut(column, ''))) return 0;
    const distances = columns.map((column) => offsets[column]! - left);
    return distances.sort((one, other) => Math.abs(one) - Math.abs(other))[0] ?? 0;
  }
  protected isHeaderCut({ text, column, columnSpan, order }: GridHeader): boolean {
    // The arrow of a sorted column is as wide as two digits.
    return columnSpan === 1 && isFigure(text) && this.isColumnCut(column, order ? `${text}00` : text);
  }

  private cellContentAt(row: number, column: number): Pick<DrawnCell, 'text' | 'classes' | 'isLink'> {
    const [grid, hook] = [this.grid(), this.customizeCell()];
    const text = column < 0 ? grid.rowHeadAt(row).text : grid.textAt(row, column);
    if (!hook) return { text, classes: '', isLink: false };
    const cell: CellBuilder = { text, classes: new Set(), isLink: false };
    hook(cell, grid.cellAt(row, column));
    return { ...cell, classes: [...cell.classes].join(' ') };
  }

  protected idOf = (row: number, column: number): string => `${this.id}_${row}_${column}`;

  private headerAt(row: number, column: number): GridHeader | undefined {
    const { corner, headers, lineCount } = this.grid();
    const line = row + lineCount;
    if (column < 0) return corner;
    return headers.find(
      (one) =>
        one.line <= line &&
        line < one.line + one.lineSpan &&
        one.column <= column &&
        column < one.column + one.columnSpan,
    );
  }

  /** The marked cell as tiles receive it. */
  selectedCell(): CellData | null {
    const cell = this.markedCell();
    if (!cell || cell.row >= 0) return cell && this.grid().cellAt(cell.row, cell.column);
    const { text = '', field } = this.headerAt(cell.row, cell.column) ?? {};
    const hierarchy = field ? { uniqueName: field } : undefined;
    return { type: 'header', rowIndex: cell.row, columnIndex: cell.column, label: text, member: text, hierarchy };
  }

  protected readonly markedId = computed(() => {
    const cell = this.markedCell();
    if (!cell) return null;
    if (cell.row >= 0) return this.idOf(cell.row, cell.column);
    const header = this.headerAt(cell.row, cell.column);
    return header ? this.idOf(header.line - this.grid().lineCount, header.column) : null;
  });
  protected isMarked(row: number, column: number): boolean {
    return this.markedId() === this.idOf(row, column);
  }
  protected isMarkedHeader({ line, column }: GridHeader): boolean {
    return this.isMarked(line - this.grid().lineCount, column);
  }

  protected sortOf = ({ order }: GridHeader): string | null =>
    order ? (order === 'asc' ? 'ascending' : 'descending') : null;

  protected press(row: number, column: number): void {
    const grid = this.grid();
    const earlierCell = this.markedCell();
    this.markedCell.set({ row, column });
    if (row < 0) {
      const header = this.headerAt(row, column);
      return void (header && this.viewChange.emit(header.press()));
    }
    this.cellClick.emit(grid.cellAt(row, column));
    const view = column < 0 ? grid.toggle(row) : null;
    if (view) this.viewChange.emit(view);
    else if (
      column >= 0 &&
      earlierCell?.row === row &&
      earlierCell.column === column &&
      !this.cellContentAt(row, column).isLink
    )
      this.openRecords.emit({ row, column });
  }

  protected moveByKey(event: KeyboardEvent): void {
    const { rowCount, columnCount, lineCount } = this.grid();
    const { row, column } = this.markedCell() ?? { row: 0, column: -1 };
    const page = Math.max(1, Math.floor(this.visibleArea().height / this.sizes().rowHeight) - lineCount - 1);
    // A header may span several cells.
    const header = row < 0 ? this.headerAt(row, column) : undefined;
    const [top, left] = header ? [header.line - lineCount, header.column] : [row, column];
    const [bottom, right] = header ? [top + header.lineSpan - 1, left + header.columnSpan - 1] : [row, column];
    const moves: Record<string, [row: number, column: number]> = {
      ArrowUp: [top - 1, column],
      ArrowDown: [bottom + 1, column],
      ArrowLeft: [row, left - 1],
      ArrowRight: [row, right + 1],
      PageUp: [Math.max(0, row - page), column],
      PageDown: [row + page, column],
      Home: [event.ctrlKey ? 0 : row, -1],
      End: [event.ctrlKey ? rowCount - 1 : row, columnCount - 1],
    };
    const move = moves[event.key];
    const isPress = event.key === 'Enter' || event.key === ' ';
    if (!move && !isPress) return;
    event.preventDefault();
    if (isPress) {
      if (this.markedCell()) this.press(row, column);
      return;
    }
    const next = {
      row: Math.min(Math.max(move![0], -lineCount), rowCount - 1),
      column: Math.min(Math.max(move![1], -1), columnCount - 1),
    };
    // The first press of a key only shows the mark.
    this.markedCell.set(this.markedCell() ? next : { row, column });
    this.reveal(this.markedCell()!);
  }

  /** Scrolls a cell into sight, no further than needed. */
  private reveal({ row, column }: { row: number; column: number }): void {
    const { offsets, rowHeight, firstWidth } = this.sizes();
    const { width, height } = this.visibleArea();
    const scroller = this.scroller().nativeElement;
    const space = height - this.headHeight() - Number(this.hasTotalRow()) * rowHeight;
    const nearestScroll = (now: number, start: number, end: number, available: number) =>
      Math.min(start, Math.max(now, end - available));
    if (row >= 0 && row < this.bodyRowCount())
      scroller.scrollTop = nearestScroll(scroller.scrollTop, row * rowHeight, (row + 1) * rowHeight, space);
    if (column >= 0)
      scroller.scrollLeft = nearestScroll(
        scroller.scrollLeft,
        offsets[column]!,
        offsets[column + 1]!,
        width - firstWidth,
      );
    this.updateVisibleArea();
  }
}
