import { h } from '../../kit/index.ts';
import { Tooltip } from './tooltip.ts';

/** Column and row, from 0. */
export type Cell = readonly [column: number, row: number];
export type Path = readonly Cell[];
type Point = readonly [x: number, y: number];

/** A place of the warehouse, with the way that leads to it. */
export interface LocationNode {
  /** "2, 3": column and row. */
  LOC_ID?: string;
  FLOW_PATH?: Path;
  TOOLTIP_DATA?: string;
}

/** Room for the numbers of rows and columns, and the aisle behind each column. */
const [margin, aisle] = [12, 8];
const colours = {
  line: '#7bc6ff',
  point: '#ff0000',
  count: '#777777',
  labels: '#AA0000',
  cell: '#ededed',
  end: '#fff29d',
};

/** Whether a path leads from one column to another. */
export const isCrossingColumn = (path: Path): boolean =>
  path.some(([column], at) => at > 0 && column !== path[at - 1]![0]);
const isColliding = (previous: Path, path: Path): boolean =>
  path.some(([column, row]) => previous.some((other) => other[0] === column && other[1] === row));

/** The shelves of a warehouse as a grid, and over it the way that its picker walks from place to place. */
export class WHMap {
  private readonly table = h('table', { 'aria-hidden': 'true' });
  private readonly canvas = h('canvas');
  /** Invisible buttons over the cells, so that the keyboard reaches the tips. */
  private readonly stops = h('div', { class: 'warehouseStops' });
  private readonly pen = this.canvas.getContext('2d')!;
  /** Markup of the tips by "column,row". */
  private readonly tips = new Map<string, string>();
  private readonly tip = new Tooltip();
  private spacing = 4;
  private x: number[] = [];
  private y: number[] = [];
  private pathCount = 0;
  private previousPath: Path | null = null;
  /** Whether the last path was drawn a little further out, because it runs along the same edge as the one before. */
  private isCollisionHandled = false;
  private shownMarkup = '';

  constructor(
    container: HTMLElement,
    private readonly cellWidth: number,
    private readonly cellHeight: number,
    private readonly rows: number,
    private readonly columns: number,
  ) {
    container.replaceChildren(h('div', { class: 'warehouseMap' }, this.table, this.canvas, this.stops));
    this.addEventsToCanvas();
    this.tip.scrolled = () => this.followStop();
  }

  /** Moves the tip to the place that has the focus, because keys can scroll the page. */
  private followStop(): void {
    const stop = this.stops.querySelector(':focus');
    if (!stop) return this.hideToolTip();
    const { right, top } = stop.getBoundingClientRect();
    this.tip.update(right, top);
  }

  /** Sets the space between the cells. Call it before `init`. */
  setCellSpacing(spacing: number): void {
    this.spacing = spacing;
  }

  init(): void {
    const { table, spacing, columns, rows } = this;
    Object.assign(table, { cellSpacing: String(spacing), cellPadding: '0', border: '0' });
    const style = (column: number) =>
      `width: ${this.cellWidth}px; height: ${this.cellHeight}px; background: ${colours.cell}; margin-right: ${column < columns - 1 ? aisle : 0}px`;
    const draw = (_: unknown, column: number) => h('td', {}, h('div', { style: style(column) }));
    table.replaceChildren(...Array.from({ length: rows }, () => h('tr', {}, ...Array.from({ length: columns }, draw))));
    this.setElememtsDim();
    this.calcCord();
    this.drawColumnLabels();
    this.drawRowLabels();
  }

  setElememtsDim(): void {
    const { table, canvas, rows, columns, cellWidth, cellHeight, spacing } = this;
    const height = rows * cellHeight + (rows + 1) * spacing + margin;
    const width = columns * cellWidth + (columns + 1) * spacing + (columns - 1) * aisle + margin;
    Object.assign(canvas, { width, height: height + 5 });
    canvas.style.marginTop = `${-height}px`;
    table.style.cssText = `width: ${width}px; height: ${height}px; padding: ${margin}px 0 0 ${margin}px`;
  }

  calcCord(): void {
    const { columns, rows, cellWidth, cellHeight, spacing } = this;
    const begin = spacing + margin;
    this.x = Array.from({ length: columns }, (_, column) => column * (cellWidth + spacing + aisle) + begin);
    this.y = Array.from({ length: rows }, (_, row) => row * (cellHeight + spacing) + begin);
  }

  drawColumnLabels(): void {
    this.pen.fillStyle = colours.labels;
    this.x.forEach((x, column) => {
      const label = String(column + 1);
      this.pen.fillText(label, x + this.cellWidth / 2 - 4 * label.length, margin - 4);
    });
  }
  drawRowLabels(): void {
    this.pen.fillStyle = colours.labels;
    this.y.forEach((y, row) => this.pen.fillText(String(row + 1), 0, y + this.spacing + this.cellHeight / 2));
  }

  private cellAt([column, row]: Cell): HTMLElement | null {
    return (this.table.rows[row]?.cells[column]?.firstElementChild as HTMLElement | null) ?? null;
  }
  selectCell(column: number, row: number): void {
    const cell = this.cellAt([column, row]);
    if (cell) cell.style.background = colours.end;
  }

  private pointOf([column, row]: Cell): Point {
    return [this.x[column] ?? 0, this.y[row] ?? 0];
  }

  drawPoint(cell: Cell): void {
    const { pen } = this;
    pen.beginPath();
    pen.arc(...this.pointOf(cell), 3, 0, 2 * Math.PI);
    Object.assign(pen, { fillStyle: colours.point, strokeStyle: colours.line, lineWidth: 2 });
    pen.fill();
    pen.stroke();
  }
  drawCount(cell: Cell, count: number): void {
    const [x, y] = this.pointOf(cell);
    this.pen.fillStyle = colours.count;
    this.pen.fillText(String(count), x + 3, y + 10);
  }
  line(from: Point, to: Point, colour = colours.line): void {
    const { pen } = this;
    pen.beginPath();
    pen.moveTo(...from);
    pen.lineTo(...to);
    Object.assign(pen, { strokeStyle: colour, lineWidth: 2 });
    pen.stroke();
  }

  drawWHMapNode(node: LocationNode): void {
    const { LOC_ID = '', FLOW_PATH, TOOLTIP_DATA = '' } = node;
    this.drawPickPath(FLOW_PATH);
    this.addToolTipInfo(LOC_ID, TOOLTIP_DATA);
    this.setLocationId(LOC_ID);
  }

  addToolTipInfo(locationId: string, markup: string): void {
    this.tips.set(locationId.replace(/\s/g, ''), markup);
  }

  /** Marks the cell of a location, and adds a button for the keyboard. */
  setLocationId(locationId: string): void {
    const [column = -1, row = -1] = locationId.split(',').map(Number);
    const cell = this.cellAt([column, row]);
    if (!cell) return;
    cell.dataset.locCode = locationId;
    const [left, top] = this.pointOf([column, row]);
    const label = `Column ${column + 1}, row ${row + 1}`;
    const style = `left: ${left}px; top: ${top}px; width: ${this.cellWidth}px; height: ${this.cellHeight}px`;
    const stop = h('button', { type: 'button', 'aria-label': label, style });
    const show = () => {
      const box = stop.getBoundingClientRect();
      void this.setToolTip(box.right, box.top, this.tips.get(`${column},${row}`) ?? '');
    };
    stop.addEventListener('focus', show);
    stop.addEventListener('blur', () => this.hideToolTip());
    this.stops.append(stop);
  }

  /**
   * The direction in which a path to another column leaves the shelves: up over the first row, or down under the last.
   */
  getDirection([first, second]: Path): 'U' | 'D' {
    const [from, to] = [first?.[1] ?? 0, second?.[1] ?? 0];
    const last = this.rows - 1;
    return to > from || (from === last && to === last) ? 'D' : 'U';
  }

  drawPickPath(path: Path | undefined): void {
    if (!Array.isArray(path) || !path.length) {
      this.previousPath = null;
      return;
    }
    const [column, row] = path.at(-1) as Cell;
    // A first path that ends at the first cell is not drawn.
    const isFirst = this.pathCount === 0;
    const endsAtFirstCell = column === 0 && row === 0;
    if (!isFirst || !endsAtFirstCell) {
      this.pathCount ||= 1;
      if (isCrossingColumn(path)) {
        const collides = !isFirst && this.previousPath !== null && isColliding(this.previousPath, path);
        this.isCollisionHandled = collides && !this.isCollisionHandled;
        const direction = this.getDirection(path);
        this.drawCrossingPath(this.splitPath(path, direction), direction, this.isCollisionHandled);
      } else if (isFirst) this.drawStartPath(path);
      else this.drawStraightPath(path);
      this.drawPointCount(path[0] as Cell, path.at(-1) as Cell);
    }
    this.pathCount++;
    this.previousPath = path;
  }

  drawStraightPath(path: Path): void {
    this.line(this.pointOf(path[0]!), this.pointOf(path.at(-1)!));
  }
  drawStartPath(path: Path): void {
    path.slice(1).forEach((cell, at) => this.line(this.pointOf(path[at]!), this.pointOf(cell)));
  }

  /** Cells of a path to another column: its start, the edge of the first column, the edge of the other, and its end. */
  splitPath(path: Path, direction: 'U' | 'D'): [Cell, Cell, Cell, Cell] {
    const edge = direction === 'U' ? 0 : this.rows - 1;
    const [first, last] = [path[0]!, path.at(-1)!];
    return [first, [first[0], edge], [last[0], edge], last];
  }

  /** Draws a path to another column: out into the aisle on the left, along the edge of the shelves, and in again. */
  drawCrossingPath(cells: readonly [Cell, Cell, Cell, Cell], direction: 'U' | 'D', isShifted: boolean): void {
    const [start, out, back, end] = cells.map((cell) => this.pointOf(cell)) as [Point, Point, Point, Point];
    const isCorner = cells[0][0] === 0 && cells[0][1] === 0;
    const left = isCorner ? 0 : (aisle + this.spacing) / 2;
    const shift = isShifted ? 5 : 0;
    const edgeOffset = direction === 'D' ? this.cellHeight + shift : -shift;
    const corners: Point[] = [
      start,
      [start[0] - left, start[1]],
      [out[0] - left, out[1] + edgeOffset],
      [back[0], back[1] + edgeOffset],
      end,
    ];
    corners.slice(1).forEach((point, at) => this.line(corners[at]!, point));
  }

  drawPointCount(first: Cell, last: Cell): void {
    for (const cell of [first, last]) this.selectCell(...cell);
    this.drawCount(first, this.pathCount);
    this.drawCount(last, this.pathCount + 1);
    for (const cell of [first, last]) this.drawPoint(cell);
  }

  /** Shows tips under a mouse and after a tap, but not under a finger that slides. */
  addEventsToCanvas(): void {
    const { canvas } = this;
    const showTip = ({ clientX, clientY }: MouseEvent) => {
      const { left, top } = canvas.getBoundingClientRect();
      const cell = this.getLocationCord(clientX - left, clientY - top);
      const markup = this.tips.get(cell.join(','));
      if (cell.length < 2) this.hideToolTip();
      else if (markup) void this.setToolTip(clientX, clientY, markup);
    };
    canvas.addEventListener('click', showTip);
    canvas.addEventListener('pointermove', (event) => event.pointerType === 'mouse' && showTip(event));
    canvas.addEventListener('pointerleave', (event) => event.pointerType === 'mouse' && this.hideToolTip());
    canvas.addEventListener('pointerdown', (event) => event.pointerType !== 'mouse' && this.hideToolTip());
  }

  /** Column and row at a point of the drawing; fewer numbers between the cells. */
  getLocationCord(x: number, y: number): number[] {
    const column = this.x.findIndex((left) => left <= x && x <= left + this.cellWidth);
    const row = this.y.findIndex((top) => top <= y && y <= top + this.cellHeight);
    return [column, row].filter((index) => index >= 0);
  }

  async setToolTip(x: number, y: number, markup: string): Promise<void> {
    if (this.tip.isAttach() && this.shownMarkup === markup) return this.tip.update(x, y);
    this.shownMarkup = markup;
    await this.tip.setHTML(markup);
    // The pointer may have left while the sanitiser was on its way.
    if (this.shownMarkup === markup && this.canvas.isConnected) this.tip.show(x, y);
  }
  hideToolTip(): void {
    this.shownMarkup = '';
    this.tip.hide();
  }

  getDataURL(): string {
    return this.canvas.toDataURL();
  }
}
