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
import { IconComponent } from '../../../core/icon.ts';
import { textScale } from '../../../core/text-size.ts';
import type { CellData, GridHeader, GridRow, PivotGrid } from '../model/grid.ts';
import type { ReportView } from '../model/report.ts';
import { measureGrid, placeIn } from './measures.ts';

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
}
interface DrawnRow {
  slot: number;
  row: number;
  top: number;
  head: GridRow;
  cells: DrawnCell[];
}

/** Rows and columns that are drawn beyond the edges, so that a finger finds them there. */
const [rowsAround, columnsAround] = [6, 1];
/** Rows that have room between header and totals, however low the window is. */
const leastRows = 3;

let grids = 0;

/**
 * Draws the cells of a grid that are in sight. The first column stays where it is. It takes the focus as a whole: arrow
 * keys move a mark from cell to cell, and Enter presses it as a finger does.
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
  /** Largest height of the grid. It is higher only when header and totals would leave no room for rows. */
  readonly height = input('60vh');
  readonly customizeCell = input<CellHook>();
  /** The report's view after a header was pressed. */
  readonly viewChange = output<ReportView>();
  readonly cellClick = output<CellData>();
  /** Reports a press on a figure that was marked already. */
  readonly openRecords = output<{ row: number; column: number }>();

  protected readonly opened = mdiChevronDown;
  protected readonly closed = mdiChevronRight;
  protected readonly rising = mdiArrowUp;
  protected readonly falling = mdiArrowDown;
  private readonly id = `qv-pivot-${++grids}`;
  private readonly scroller = viewChild.required<ElementRef<HTMLElement>>('scroller');
  private readonly room = signal({ width: 320, height: 400, left: 0, top: 0 });
  private readonly roomWidth = computed(() => this.room().width);

  /** The cell that was pressed last. Lines of the header have negative rows; the first column is -1. */
  readonly active = linkedSignal<PivotGrid, { row: number; column: number } | null>({
    source: this.grid,
    computation: (grid, last) => {
      const cell = last?.value;
      if (!cell || cell.column >= grid.columnCount) return null;
      if (cell.row < 0) {
        // The header has other lines when its groups open and close.
        const row = cell.row + last.source.lineCount - grid.lineCount;
        return row < 0 ? { ...cell, row } : null;
      }
      // The mark stays on its row when others open, close or change places.
      const row = grid.rowOf(last.source.keyAt(cell.row));
      return row < 0 ? null : { ...cell, row };
    },
  });

  /** Width of a bold figure in the page's font. */
  private readonly letter = signal(9);
  protected readonly measures = computed(() => {
    // A row has room for two lines, and for a finger.
    const least = matchMedia('(pointer: coarse)').matches ? 44 : 0;
    const rowHeight = Math.round(Math.max(least, 40 * textScale()));
    return measureGrid(this.grid(), this.roomWidth(), this.letter(), rowHeight);
  });
  protected readonly width = computed(() => this.measures().firstWidth + this.measures().offsets.at(-1)!);
  protected readonly headHeight = computed(() => this.grid().lineCount * this.measures().rowHeight);
  private readonly hasFoot = computed(() => {
    const { rowCount } = this.grid();
    return rowCount > 1 && this.grid().rowAt(rowCount - 1).isTotal;
  });
  protected readonly bodyRows = computed(() => this.grid().rowCount - Number(this.hasFoot()));
  protected readonly maxHeight = computed(() => {
    const least = this.headHeight() + (leastRows + Number(this.hasFoot())) * this.measures().rowHeight;
    return `max(${this.height()}, ${least + 2}px)`;
  });

  private readonly columnRange = computed(() => {
    const { offsets, firstWidth } = this.measures();
    const { left, width } = this.room();
    const first = Math.max(0, placeIn(offsets, left) - columnsAround);
    const last = placeIn(offsets, left + width - firstWidth) + 1 + columnsAround;
    return { first, last: Math.min(this.grid().columnCount, last) };
  });

  protected readonly headLines = computed(() => {
    const { first, last } = this.columnRange();
    const { headers, lineCount } = this.grid();
    const seen = headers.filter(({ column, columns }) => column < last && column + columns > first);
    return Array.from({ length: lineCount }, (_, line) => ({
      line,
      headers: seen.filter((header) => header.line === line),
    }));
  });

  protected readonly rows = computed<DrawnRow[]>(() => {
    const { rowHeight } = this.measures();
    const { top, height } = this.room();
    const shown = Math.ceil(height / rowHeight) + 2 * rowsAround;
    const first = Math.max(0, Math.min(Math.floor(top / rowHeight) - rowsAround, this.bodyRows() - shown));
    const count = Math.min(shown, this.bodyRows() - first);
    return Array.from({ length: count }, (_, index) => this.draw(first + index, (first + index) % shown));
  });
  protected readonly foot = computed(() =>
    this.hasFoot() ? { ...this.draw(this.grid().rowCount - 1, 0), top: 0 } : null,
  );

  constructor() {
    const destroyed = inject(DestroyRef);
    afterNextRender(() => {
      const context = document.createElement('canvas').getContext('2d')!;
      const { fontSize, fontFamily } = getComputedStyle(this.scroller().nativeElement);
      context.font = `bold ${fontSize} ${fontFamily}`;
      this.letter.set(context.measureText('0').width);
      const watch = new ResizeObserver(() => this.follow());
      watch.observe(this.scroller().nativeElement);
      destroyed.onDestroy(() => watch.disconnect());
    });
  }

  protected follow(): void {
    const {
      clientWidth: width,
      clientHeight: height,
      scrollLeft: left,
      scrollTop: top,
    } = this.scroller().nativeElement;
    if (width) this.room.set({ width, height, left, top });
  }

  private draw(row: number, slot: number): DrawnRow {
    const { offsets, rowHeight } = this.measures();
    const { first, last } = this.columnRange();
    const columns = [-1, ...Array.from({ length: last - first }, (_, index) => first + index)];
    return {
      slot,
      row,
      top: row * rowHeight,
      head: this.grid().rowAt(row),
      cells: columns.map((column) => {
        const left = offsets[column] ?? 0;
        return {
          slot: column < 0 ? -1 : column % (last - first),
          column,
          left: this.measures().firstWidth + left,
          width: offsets[column + 1]! - left,
          isNumber: column >= 0 && this.grid().isNumber(column),
          ...this.build(row, column),
        };
      }),
    };
  }

  private build(row: number, column: number): Pick<DrawnCell, 'text' | 'classes' | 'isLink'> {
    const [grid, hook] = [this.grid(), this.customizeCell()];
    const text = column < 0 ? grid.rowAt(row).text : grid.textAt(row, column);
    if (!hook) return { text, classes: '', isLink: false };
    const cell: CellBuilder = { text, classes: new Set(), isLink: false };
    hook(cell, grid.cellAt(row, column));
    return { ...cell, classes: [...cell.classes].join(' ') };
  }

  protected idOf = (row: number, column: number): string => `${this.id}_${row}_${column}`;

  private headerAt(row: number, column: number): GridHeader | undefined {
    const { corner, headers, lineCount } = this.grid();
    const at = row + lineCount;
    if (column < 0) return corner;
    return headers.find(
      (one) => one.line <= at && at < one.line + one.lines && one.column <= column && column < one.column + one.columns,
    );
  }

  /** The cell that was pressed last. The field of a header is that of its members. */
  selectedCell(): CellData | null {
    const cell = this.active();
    if (!cell || cell.row >= 0) return cell && this.grid().cellAt(cell.row, cell.column);
    const { text = '', field } = this.headerAt(cell.row, cell.column) ?? {};
    const hierarchy = field ? { uniqueName: field } : undefined;
    return { type: 'header', rowIndex: cell.row, columnIndex: cell.column, label: text, member: text, hierarchy };
  }

  protected readonly activeId = computed(() => {
    const cell = this.active();
    if (!cell) return null;
    if (cell.row >= 0) return this.idOf(cell.row, cell.column);
    const header = this.headerAt(cell.row, cell.column);
    return header ? this.idOf(header.line - this.grid().lineCount, header.column) : null;
  });
  protected isActive(row: number, column: number): boolean {
    return this.activeId() === this.idOf(row, column);
  }
  protected isActiveHeader({ line, column }: GridHeader): boolean {
    return this.isActive(line - this.grid().lineCount, column);
  }

  protected sortOf = ({ order }: GridHeader): string | null =>
    order ? (order === 'asc' ? 'ascending' : 'descending') : null;

  protected press(row: number, column: number): void {
    const grid = this.grid();
    const last = this.active();
    this.active.set({ row, column });
    if (row < 0) {
      const header = this.headerAt(row, column);
      return void (header && this.viewChange.emit(header.press()));
    }
    this.cellClick.emit(grid.cellAt(row, column));
    const view = column < 0 ? grid.toggle(row) : null;
    if (view) this.viewChange.emit(view);
    else if (column >= 0 && last?.row === row && last.column === column && !this.build(row, column).isLink)
      this.openRecords.emit({ row, column });
  }

  protected moveByKey(event: KeyboardEvent): void {
    const { rowCount, columnCount, lineCount } = this.grid();
    const { row, column } = this.active() ?? { row: 0, column: -1 };
    const page = Math.max(1, Math.floor(this.room().height / this.measures().rowHeight) - lineCount - 1);
    // A header may span several cells.
    const header = row < 0 ? this.headerAt(row, column) : undefined;
    const [top, left] = header ? [header.line - lineCount, header.column] : [row, column];
    const [bottom, right] = header ? [top + header.lines - 1, left + header.columns - 1] : [row, column];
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
      if (this.active()) this.press(row, column);
      return;
    }
    const next = {
      row: Math.min(Math.max(move![0], -lineCount), rowCount - 1),
      column: Math.min(Math.max(move![1], -1), columnCount - 1),
    };
    // The first press of a key only shows the mark.
    this.active.set(this.active() ? next : { row, column });
    this.reveal(this.active()!);
  }

  /** Scrolls just as far as a cell needs. */
  private reveal({ row, column }: { row: number; column: number }): void {
    const { offsets, rowHeight, firstWidth } = this.measures();
    const { width, height } = this.room();
    const scroller = this.scroller().nativeElement;
    const space = height - this.headHeight() - Number(this.hasFoot()) * rowHeight;
    const near = (now: number, start: number, end: number, room: number) => Math.min(start, Math.max(now, end - room));
    if (row >= 0 && row < this.bodyRows())
      scroller.scrollTop = near(scroller.scrollTop, row * rowHeight, (row + 1) * rowHeight, space);
    if (column >= 0)
      scroller.scrollLeft = near(scroller.scrollLeft, offsets[column]!, offsets[column + 1]!, width - firstWidth);
    this.follow();
  }
}
