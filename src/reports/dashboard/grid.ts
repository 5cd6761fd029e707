import type { Cell, ReportComponent, ReportRow, ValueColumn } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { keepFiguresWhole } from '../../media/index.ts';
import { compareCells, decimalsIn, numberOf, formatCell, textOf } from '../data/cells.ts';
import type { TileBody } from './bodies.ts';
import { Portions } from './portions.ts';
import type { ReportTile } from './tile.ts';

const isRightAligned = (rows: readonly ReportRow[], { column, align }: ValueColumn): boolean =>
  align ? align === 'right' : typeof rows[0]?.[column] === 'number';

/** A cell as its column shows it. In columns at the right, the server may write numbers as texts. */
const cellOf = (row: ReportRow, { column, align }: ValueColumn): Cell | undefined =>
  align === 'right' ? (numberOf(row[column]) ?? row[column]) : row[column];
const cellsOf = (rows: readonly ReportRow[], value: ValueColumn) => rows.map((row) => cellOf(row, value));

/** How a plain table shows a column. The server may send its numbers as texts. */
const formatOf = (rows: readonly ReportRow[], value: ValueColumn) => ({
  isNumber: value.align ? value.align === 'right' : numberOf(rows[0]?.[value.column]) !== null,
  decimals: decimalsIn(cellsOf(rows, value)),
});

/** A table whose rows are sorted by a press on a column's head. */
export class CustomGrid implements TileBody {
  private readonly columns: ValueColumn[];
  private readonly body = h('tbody');
  private readonly heads: HTMLTableCellElement[];
  private rows: readonly ReportRow[] = [];
  /** Number of decimals of each column. */
  private decimals: number[] = [];
  /** Index of the column that the rows are sorted by; -1 for the order of the server. */
  private sortedIndex = -1;
  private isDescending = false;
  private readonly portions: Portions;

  constructor(
    container: HTMLElement,
    private readonly tile: ReportTile,
  ) {
    const { component } = tile;
    this.columns = component.values ?? [];
    this.heads = this.columns.map(({ title }, at) =>
      h('th', { scope: 'col' }, h('button', { type: 'button', onclick: () => this.sortBy(at) }, title)),
    );
    const table = h(
      'table',
      { class: 'data-table', 'aria-label': component.title },
      h('thead', {}, h('tr', {}, ...this.heads)),
    );
    table.append(this.body);
    container.classList.add('datagrid-data-LayoutPanel', 'fades-sideways');
    container.replaceChildren(table);
    keepFiguresWhole(container);
    this.portions = new Portions(container);
  }

  draw(rows: readonly ReportRow[]): void {
    this.rows = rows;
    this.decimals = this.columns.map((column) => decimalsIn(cellsOf(rows, column)));
    for (const [at, head] of this.heads.entries())
      head.classList.toggle('report-number', isRightAligned(rows, this.columns[at]!));
    this.sort();
  }

  private sortBy(at: number): void {
    this.isDescending = at === this.sortedIndex && !this.isDescending;
    this.sortedIndex = at;
    this.sort();
  }

  private sort(): void {
    const { rows, sortedIndex, isDescending } = this;
    const column = this.columns[sortedIndex]?.column;
    const compare = (one: ReportRow, other: ReportRow) =>
      compareCells(one[column!], other[column!]) * (isDescending ? -1 : 1);
    const sorted = column ? [...rows].sort(compare) : rows;
    for (const [at, head] of this.heads.entries())
      head.ariaSort = at === sortedIndex ? (isDescending ? 'descending' : 'ascending') : 'none';
    this.portions.start(this.body, sorted.length, (index) => this.drawRow(sorted[index]!));
  }

  private drawRow(row: ReportRow): HTMLTableRowElement {
    const { component, host } = this.tile;
    const cells = this.columns.map((column, at) => {
      const text = formatCell(cellOf(row, column), this.decimals[at]);
      const press =
        column.column === component.person
          ? () => host.showPerson(textOf(row[column.column]))
          : at === 0 && this.tile.isPressable
            ? ({ currentTarget }: Event) => host.press(this.tile, row, { element: currentTarget as HTMLElement })
            : null;
      const content =
        press && text ? h('button', { type: 'button', class: 'complianceLable', onclick: press }, text) : text;
      return h('td', { class: isRightAligned(this.rows, column) && 'report-number' }, content);
    });
    return h('tr', {}, ...cells);
  }
}

/** Word that marks a sum: the cell that contains it and the cells after it look like headings. */
const sumMarker = 'Total';

/** A plain table with headings over neighbouring columns. */
export function creatFlxTbl(
  { title, values = [] }: ReportComponent,
  rows: readonly ReportRow[],
  portions: Portions,
): HTMLTableElement {
  const groups: [name: string, span: number][] = [];
  for (const { group = '' } of values) {
    const last = groups.at(-1);
    if (last?.[0] === group) last[1]++;
    else groups.push([group, 1]);
  }
  const table = h('table', { class: 'FlexTable', 'aria-label': title });
  const head = table.createTHead();
  if (groups.some(([name]) => name))
    head.append(
      h('tr', {}, ...groups.map(([name, colspan]) => h('th', { colspan, class: 'FlexTable-ColumnHeaderCell' }, name))),
    );
  const formats = values.map((value) => formatOf(rows, value));
  const titles = values.map((value, at) =>
    h(
      'th',
      { scope: 'col', class: `FlexTable-ColumnLabel${formats[at]!.isNumber ? ' report-number' : ''}` },
      value.title,
    ),
  );
  head.append(h('tr', {}, ...titles));
  const body = table.createTBody();
  portions.start(body, rows.length, (index) => {
    const row = rows[index]!;
    let isSum = false;
    const cells = values.map((value, at) => {
      const { isNumber, decimals } = formats[at]!;
      isSum ||= textOf(row[value.column]).includes(sumMarker);
      const style = `FlexTable-${isSum ? 'LblCell' : 'Even-Cell'}-${isNumber ? 'Right' : 'Left'}`;
      return h('td', { class: style }, formatCell(cellOf(row, value), decimals));
    });
    return h('tr', {}, ...cells);
  });
  return table;
}
