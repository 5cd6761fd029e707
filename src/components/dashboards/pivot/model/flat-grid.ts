import type { DashboardRow } from '../../../../contract/index.ts';
import { sortByMember } from './axis.ts';
import { orderOf, sortBy } from './changes.ts';
import { figureFormat, type CellData, type GridHeader, type RowHead, type PivotGrid } from './grid.ts';
import { captionOf, type ReportView } from './report.ts';
import type { DataTable } from './table.ts';

interface FlatColumn {
  /** Name of the column in the report. */
  uniqueName: string;
  /** Name of the column in the rows. */
  name: string;
  caption: string;
  isNumber: boolean;
  /**
   * Formats the figures of a measure. Null for other columns, whose values stay as they are: a year has no separators.
   */
  format: ((value: number) => string) | null;
}

/** The columns that the report names, or all columns when the data have none of them. */
function columnsOf(table: DataTable, view: ReportView): FlatColumn[] {
  const { rows, columns, measures } = view;
  const reportColumns = [...rows, ...columns, ...measures]
    .map(({ uniqueName }) => uniqueName)
    .filter((name) => table.find(name) !== undefined);
  const measureNames = new Set(measures.map(({ uniqueName }) => uniqueName));
  return [...new Set(reportColumns.length ? reportColumns : table.names)].flatMap((uniqueName) => {
    const name = table.find(uniqueName);
    if (name === undefined) return [];
    const isNumber = table.isNumeric(name);
    return {
      uniqueName,
      name,
      caption: captionOf(view, { uniqueName }),
      isNumber,
      format: isNumber && measureNames.has(uniqueName) ? figureFormat(table.hasDecimals(table.numbersOf(name))) : null,
    };
  });
}

/**
 * A report as a plain table: a line for each of its rows, in their own order or in that of a column. As in every grid,
 * the first column has the number -1, and its header is the corner.
 */
export class FlatGrid implements PivotGrid {
  readonly headers: readonly GridHeader[];
  readonly corner: GridHeader;
  readonly lineCount = 1;
  readonly caption = '';
  private readonly columns: FlatColumn[];
  private readonly totals: (number | null)[];

  constructor(
    private readonly table: DataTable,
    private readonly rows: readonly number[],
    private readonly view: ReportView,
  ) {
    this.columns = columnsOf(table, view);
    const [corner, ...headers] = this.columns.map(({ uniqueName, caption, isNumber }, index): GridHeader => ({
      text: caption,
      column: index - 1,
      columnSpan: 1,
      line: 0,
      lineSpan: 1,
      order: orderOf(view.sorting, uniqueName, []),
      press: () => sortBy(view, uniqueName, [], isNumber ? 'desc' : 'asc'),
    }));
    this.corner = corner ?? { text: '', column: -1, columnSpan: 1, line: 0, lineSpan: 1, press: () => view };
    this.headers = headers;
    const sortColumn = this.columns.find(({ uniqueName }) => uniqueName === view.sorting?.measure);
    if (sortColumn) this.rows = this.sort(sortColumn.name);
    this.totals = view.grandTotals.ofColumns ? this.columns.map((column) => this.totalOf(column)) : [];
  }

  get rowCount(): number {
    return this.rows.length + Number(this.hasTotals);
  }
  get columnCount(): number {
    return this.headers.length;
  }
  private get hasTotals(): boolean {
    return this.totals.some((total) => total !== null);
  }

  rowHeadAt(row: number): RowHead {
    return { text: this.textAt(row, -1), indent: 0, isTotal: row === this.rows.length };
  }

  keyAt(row: number): DashboardRow | null {
    return this.dataAt(row);
  }
  rowOf(key: unknown): number {
    return key ? this.rows.findIndex((row) => this.table.rows[row] === key) : -1;
  }

  textAt(row: number, column: number): string {
    const { name, format } = this.columns[column + 1]!;
    if (row === this.rows.length) {
      const total = this.totals[column + 1] ?? null;
      return total !== null && format ? format(total) : column < 0 ? 'Total' : '';
    }
    if (format) return format(this.table.numbersOf(name)[this.rows[row]!]!);
    return this.memberAt(row, name) || this.view.blankText;
  }
  valueAt(row: number, column: number): string | number | null {
    if (row === this.rows.length) return this.totals[column + 1] ?? (this.textAt(row, column) || null);
    const { name, isNumber } = this.columns[column + 1]!;
    const figure = isNumber ? this.table.numbersOf(name)[this.rows[row]!]! : NaN;
    return Number.isNaN(figure) ? this.textAt(row, column) || null : figure;
  }
  get rowFieldTitles(): string[] {
    return [this.corner.text];
  }
  rowMembersAt(row: number): string[] {
    return [this.textAt(row, -1)];
  }
  isNumber(column: number): boolean {
    return this.columns[column + 1]?.isNumber ?? false;
  }

  cellAt(row: number, column: number): CellData {
    const isTotal = row === this.rows.length;
    const { uniqueName, name } = this.columns[column + 1]!;
    return {
      type: 'value',
      rowIndex: row,
      columnIndex: column,
      label: this.textAt(row, column),
      hierarchy: isTotal ? undefined : { uniqueName },
      member: isTotal ? '' : this.memberAt(row, name),
    };
  }

  dataAt(row: number): DashboardRow | null {
    return this.table.rows[this.rows[row] ?? -1] ?? null;
  }
  recordsAt(): null {
    return null;
  }
  toggle(): null {
    return null;
  }

  private memberAt(row: number, name: string): string {
    return String(this.table.rows[this.rows[row]!]![name] ?? '');
  }

  private sort(name: string): readonly number[] {
    const column = this.table.membersOf(name);
    if (this.view.sorting?.order !== 'desc') return sortByMember(this.rows, column);
    // The rows are reversed before and after the sort, so that rows of one member keep their order.
    return sortByMember(this.rows.toReversed(), column).reverse();
  }

  private totalOf({ name, format }: FlatColumn): number | null {
    if (!format) return null;
    const values = this.table.numbersOf(name);
    return this.rows.reduce((sum, row) => sum + (values[row]! || 0), 0);
  }
}
