/*
 * Turns report rows into HTML tables: a grid that sorts when a column head is pressed, and a plain
 * table with group headings. Both first convert figures written as text into numbers, a whole
 * column at a time, and derive alignment and decimals from the rows. They then hand a function
 * that draws one row to `Portions`, which calls it for the first rows at once and for later ones
 * on scrolling. The grid must therefore store its converted rows and decimals before it sorts,
 * because rows drawn later still read them.
 */
import type { ReportComponent, ReportRow, ValueColumn } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { keepFiguresWhole } from '../../media/index.ts';
import { compareCells, decimalsIn, numberOf, formatCell, textOf } from '../data/cells.ts';
import type { TileBody } from './bodies.ts';
import { Portions } from './portions.ts';
import type { ReportTile } from './tile.ts';

/**
 * An explicit `align` wins. Otherwise the first row alone decides, so a column without rows, or
 * with an empty first cell, is not right-aligned.
 */
const isRightAligned = (rows: readonly ReportRow[], { column, align }: ValueColumn): boolean =>
  align ? align === 'right' : typeof rows[0]?.[column] === 'number';

/**
 * Whether a column holds figures that the server has written as texts. Without decimals, texts may be codes or years.
 */
const holdsFigures = (rows: readonly ReportRow[], { column, align }: ValueColumn): boolean => {
  // Empty cells are ignored, so gaps do not stop a column from holding figures.
  const texts = rows.map((row) => textOf(row[column])).filter(Boolean);
  // One text such as "007" or "1,200" keeps the whole column as text.
  const areNumbers = texts.every((text) => /^-?(0|[1-9]\d*)(\.\d+)?$/.test(text));
  // "12" and "7.5" count as figures because of the decimal point; "2024" and "2025" do so only if
  // the column is aligned right.
  return areNumbers && (align === 'right' || texts.some((text) => text.includes('.')));
};

/** Rows whose figures are numbers. */
function withFigures(rows: readonly ReportRow[], columns: readonly ValueColumn[]): readonly ReportRow[] {
  const names = columns.filter((column) => holdsFigures(rows, column)).map(({ column }) => column);
  const figuresOf = (row: ReportRow) => Object.fromEntries(names.map((name) => [name, numberOf(row[name])]));
  // Converted rows are copies, so the caller's rows keep their texts. Without such columns the
  // same array comes back.
  return names.length ? rows.map((row) => ({ ...row, ...figuresOf(row) })) : rows;
}

/** How a plain table shows a column. The server may send its numbers as texts. */
const formatOf = (rows: readonly ReportRow[], value: ValueColumn) => ({
  isNumber: value.align ? value.align === 'right' : numberOf(rows[0]?.[value.column]) !== null,
  decimals: decimalsIn(rows, value.column),
});

/** A table whose rows are sorted by a press on a column's head. */
export class CustomGrid implements TileBody {
  private readonly columns: ValueColumn[];
  private readonly body = h('tbody');
  /**
   * In the order of `columns`; one index serves both, as well as `decimals` and `sortedIndex`.
   */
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
    // Made once per grid, as each instance adds a scroll listener to the container.
    this.portions = new Portions(container);
  }

  draw(rows: readonly ReportRow[]): void {
    this.rows = withFigures(rows, this.columns);
    this.decimals = this.columns.map(({ column }) => decimalsIn(this.rows, column));
    for (const [at, head] of this.heads.entries())
      head.classList.toggle('report-number', isRightAligned(this.rows, this.columns[at]!));
    // Sorting again keeps the user's chosen column and direction when new rows arrive.
    this.sort();
  }

  private sortBy(at: number): void {
    // Must run before `sortedIndex` changes. Pressing column 2 three times gives ascending,
    // descending, ascending; pressing another column starts ascending.
    this.isDescending = at === this.sortedIndex && !this.isDescending;
    this.sortedIndex = at;
    this.sort();
  }

  private sort(): void {
    const { rows, sortedIndex, isDescending } = this;
    // Undefined while the index is -1, which leaves the rows in the server's order.
    const column = this.columns[sortedIndex]?.column;
    const compare = (one: ReportRow, other: ReportRow) =>
      compareCells(one[column!], other[column!]) * (isDescending ? -1 : 1);
    // The copy is needed because `sort` works in place and would lose the server's order. Rows
    // that compare as equal keep that order in both directions.
    const sorted = column ? [...rows].sort(compare) : rows;
    for (const [at, head] of this.heads.entries())
      head.ariaSort = at === sortedIndex ? (isDescending ? 'descending' : 'ascending') : 'none';
    this.portions.start(this.body, sorted.length, (index) => this.drawRow(sorted[index]!));
  }

  private drawRow(row: ReportRow): HTMLTableRowElement {
    const { component, host } = this.tile;
    const cells = this.columns.map((column, at) => {
      const text = formatCell(row[column.column], this.decimals[at]);
      // The person column takes precedence, even when it comes first. Otherwise only the first
      // cell of a pressable tile reacts.
      const press =
        column.column === component.person
          ? () => host.showPerson(textOf(row[column.column]))
          : at === 0 && this.tile.isPressable
            ? ({ currentTarget }: Event) => host.press(this.tile, row, { element: currentTarget as HTMLElement })
            : null;
      // An empty cell gets no button, as there would be nothing to press.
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
  written: readonly ReportRow[],
  portions: Portions,
): HTMLTableElement {
  const rows = withFigures(written, values);
  // Only neighbours merge: groups A, A, B, A give spans of 2, 1 and 1.
  const groups: [name: string, span: number][] = [];
  for (const { group = '' } of values) {
    const last = groups.at(-1);
    if (last?.[0] === group) last[1]++;
    else groups.push([group, 1]);
  }
  const table = h('table', { class: 'FlexTable', 'aria-label': title });
  const head = table.createTHead();
  // If at least one group has a name, unnamed ones still get an empty heading, which keeps the
  // others above their columns.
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
    const cells = values.map(({ column }, at) => {
      const { isNumber, decimals } = formats[at]!;
      // Once set, this holds for the rest of the row: "North", "Total", 12 gives one ordinary cell
      // and two label cells. The match is case-sensitive, so "Subtotal" does not count.
      isSum ||= textOf(row[column]).includes(sumMarker);
      const style = `FlexTable-${isSum ? 'LblCell' : 'Even-Cell'}-${isNumber ? 'Right' : 'Left'}`;
      return h('td', { class: style }, formatCell(row[column], decimals));
    });
    return h('tr', {}, ...cells);
  });
  return table;
}
