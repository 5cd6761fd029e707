import type { DashboardRow } from '../../../../contract/index.ts';
import { Axis } from './axis.ts';
import { orderOf, sortBy, toggleGroup, toggleRowOrder } from './changes.ts';
import { calculationOf, calculations, Figures } from './figures.ts';
import { figureFormat, type CellData, type GridHeader, type RowHead, type PivotGrid } from './grid.ts';
import { captionOf, type ReportField, type ReportMeasure, type ReportView } from './report.ts';
import type { DataTable } from './table.ts';

/** Title of a measure for the user: its caption, or "Sum of Amount". */
export function measureTitle(measure: ReportMeasure, view: ReportView): string {
  const { title = measure.aggregation } = calculations[calculationOf(measure) ?? ''] ?? {};
  return measure.caption ?? `${title} of ${captionOf(view, measure)}`;
}

/** A key for a measure. It differs for two measures of the same column. */
const measureKey = (measure: ReportMeasure): string => `${calculationOf(measure)} ${measure.uniqueName}`;

/** An axis as the report shows it: which of its groups are open, and in which order they stand. */
class ReportAxis {
  readonly axis: Axis;
  readonly fields: ReportField[];
  private readonly isLevelOpen: boolean[];
  /** Groups that are closed though their field is open, or the other way round. */
  private readonly toggledGroups: Set<number>;
  /**
   * By level: compares two groups in the order that the report sets; null leaves them in the order of their members.
   */
  private readonly comparisons: (((one: number, other: number) => number) | null)[];

  constructor(
    table: DataTable,
    rows: readonly number[],
    fields: ReportField[],
    private readonly view: ReportView,
  ) {
    // Fields that the data lack are left out.
    this.fields = fields.filter(({ uniqueName }) => table.find(uniqueName) !== undefined);
    const columns = this.fields.map(({ uniqueName }) => table.membersOf(table.find(uniqueName)!));
    this.axis = new Axis(rows, columns);
    const names = this.fields.map(({ uniqueName }) => uniqueName);
    this.isLevelOpen = [true, ...names.map((name) => view.expands.fields.includes(name))];
    this.toggledGroups = new Set(
      view.expands.except.flatMap(([name = '', ...members]) =>
        names.indexOf(name) === members.length - 1 ? (this.axis.find(members) ?? []) : [],
      ),
    );
    this.comparisons = this.fields.map(({ sort, sortOrder }, level) => {
      if (!sort && !sortOrder?.length) return null;
      const { texts } = columns[level]!;
      // Members that the report lists come before all others.
      const listedRanks = new Map([sortOrder || []].flat().map((member, index) => [member.trim(), index - 1e9]));
      const ranks = texts.map((text, index) => listedRanks.get(text.trim()) ?? (sort === 'desc' ? -index : index));
      const rankOf = (group: number) => ranks[this.axis.codeOf(group)]!;
      return (one, other) => rankOf(one) - rankOf(other);
    });
  }

  isOpen(group: number): boolean {
    return this.isLevelOpen[this.axis.levelOf(group)]! !== this.toggledGroups.has(group);
  }
  hasChildren(group: number): boolean {
    return this.axis.levelOf(group) < this.axis.depth;
  }

  /** Groups below a group in their order, or by their `figures` in the given order. */
  childrenOf(group: number, figures?: readonly number[], order?: 'asc' | 'desc'): number[] {
    const [first, last] = this.axis.childrenOf(group);
    const children = Array.from({ length: last - first }, (_, index) => first + index);
    const byMember = this.comparisons[this.axis.levelOf(group)];
    if (byMember) children.sort(byMember);
    if (!figures) return children;
    const sign = order === 'asc' ? 1 : -1;
    return children.sort((one, other) => {
      const [left, right] = [figures[one]!, figures[other]!];
      // Groups without a figure come last in both orders.
      if (Number.isNaN(left) || Number.isNaN(right)) return Number(Number.isNaN(left)) - Number(Number.isNaN(right));
      return sign * (left - right);
    });
  }

  fieldOf(group: number): ReportField | undefined {
    return this.fields[this.axis.levelOf(group) - 1];
  }
  textOf(group: number): string {
    return this.axis.memberOf(group) || this.view.blankText;
  }
  toggle(group: number): ReportView {
    return toggleGroup(this.view, [this.fieldOf(group)!.uniqueName, ...this.axis.pathOf(group)]);
  }
  /** Each field down to the group's own, with the group's member of it. */
  membersOf(group: number): [string, string][] {
    return this.axis.pathOf(group).map((member, level) => [this.fields[level]!.uniqueName, member]);
  }
}

interface GridColumn {
  /** Group of the columns; 0 for the total of all. */
  group: number;
  /** Index of the measure in the report. */
  measure: number;
}

/** A report whose rows and columns are groups, with the figures of each. */
export class GroupedGrid implements PivotGrid {
  readonly headers: GridHeader[] = [];
  /** Number of lines in the header. */
  readonly lineCount: number;
  readonly caption: string;
  readonly corner: GridHeader;
  private readonly rows: ReportAxis;
  private readonly columns: ReportAxis;
  private readonly figures: Figures;
  private readonly formats: ((value: number) => string)[];
  /** The group of each row on screen; 0 for the total of all. */
  private readonly visibleRows: number[] = [];
  private readonly visibleColumns: GridColumn[] = [];
  /** The last row is the total of all. */
  private readonly hasTotalRow: boolean;

  constructor(
    table: DataTable,
    rows: readonly number[],
    private readonly view: ReportView,
  ) {
    const { measures } = view;
    this.rows = new ReportAxis(table, rows, view.rows, view);
    this.columns = new ReportAxis(table, rows, view.columns, view);
    this.figures = new Figures(table, this.rows.axis, this.columns.axis, measures);
    this.formats = measures.map((_, measure) => figureFormat(this.figures.hasDecimals(measure)));
    this.lineCount = this.layOutColumns();
    this.hasTotalRow = view.grandTotals.ofColumns || !this.rows.axis.depth;
    this.layOutRows();
    this.caption = measures.length === 1 && this.columns.axis.depth ? measureTitle(measures[0]!, view) : '';
    this.corner = {
      text: this.rowFieldTitles.join(' / '),
      column: -1,
      columnSpan: 1,
      line: 0,
      lineSpan: this.lineCount,
      order: view.sorting ? undefined : (view.rows[0]?.sort ?? undefined),
      press: () => toggleRowOrder(view),
    };
  }

  get rowCount(): number {
    return this.visibleRows.length;
  }
  get columnCount(): number {
    return this.visibleColumns.length;
  }

  rowHeadAt(row: number): RowHead {
    const group = this.visibleRows[row]!;
    if (!group) return { text: this.rows.axis.depth ? 'Grand Total' : 'Total', indent: 0, isTotal: true };
    return {
      text: this.rows.textOf(group),
      indent: this.rows.axis.levelOf(group) - 1,
      isOpen: this.rows.hasChildren(group) ? this.rows.isOpen(group) : undefined,
      isTotal: false,
    };
  }

  keyAt(row: number): string[] {
    return this.rows.axis.pathOf(this.visibleRows[row]!);
  }
  rowOf(key: unknown): number {
    const group = Array.isArray(key) ? this.rows.axis.find(key as string[]) : undefined;
    return group === undefined ? -1 : this.visibleRows.indexOf(group);
  }

  get rowFieldTitles(): string[] {
    return this.rows.fields.map((field) => captionOf(this.view, field));
  }
  rowMembersAt(row: number): string[] {
    const group = this.visibleRows[row]!;
    return group ? this.rows.axis.pathOf(group) : [this.rowHeadAt(row).text];
  }

  /** The figure of a cell; NaN for an empty one. */
  private figureAt(row: number, column: number): number {
    const rowGroup = this.visibleRows[row]!;
    const { group: columnGroup, measure } = this.visibleColumns[column]!;
    // The row of an open group holds the subtotals of the columns, if the report has them.
    const isOpen = rowGroup > 0 && this.rows.hasChildren(rowGroup) && this.rows.isOpen(rowGroup);
    if (isOpen && !this.view.subTotals.ofColumns) return NaN;
    return this.figures.ofRow(rowGroup)[measure]![columnGroup]!;
  }
  textAt(row: number, column: number): string {
    return this.formats[this.visibleColumns[column]!.measure]!(this.figureAt(row, column));
  }
  valueAt(row: number, column: number): number | null {
    const figure = this.figureAt(row, column);
    return Number.isNaN(figure) ? null : figure;
  }
  isNumber(): boolean {
    return true;
  }

  cellAt(row: number, column: number): CellData {
    const group = this.visibleRows[row]!;
    const field = this.rows.fieldOf(group);
    const measure = this.view.measures[this.visibleColumns[column]?.measure ?? -1];
    return {
      type: measure ? 'value' : 'header',
      rowIndex: row,
      columnIndex: column,
      label: measure ? this.textAt(row, column) : this.rowHeadAt(row).text,
      hierarchy: field && { uniqueName: field.uniqueName },
      measure: measure && { uniqueName: measure.uniqueName },
      member: this.rows.axis.memberOf(group),
    };
  }

  dataAt(row: number, column: number): DashboardRow | null {
    const columnGroup = this.visibleColumns[column]?.group ?? 0;
    const members = [...this.rows.membersOf(this.visibleRows[row]!), ...this.columns.membersOf(columnGroup)];
    return members.length ? Object.fromEntries(members) : null;
  }

  recordsAt(row: number, column: number): readonly number[] {
    return this.figures.recordsOf(this.visibleRows[row]!, this.visibleColumns[column]?.group ?? 0);
  }

  toggle(row: number): ReportView | null {
    const group = this.visibleRows[row]!;
    return group && this.rows.hasChildren(group) ? this.rows.toggle(group) : null;
  }

  /** Total of the first measure over all rows, as text. */
  get total(): string {
    return this.formats[0]?.(this.figures.ofRow(0)[0]![0]!) ?? '';
  }

  /**
   * Data for a chart: labels of the visible rows, and a series of their figures for each visible column. An open group
   * is left out, since the groups in it are drawn. `members` are the rows' members of the field `rowField`. Round
   * charts draw `total` alone: the first measure over all columns.
   */
  chartData(): {
    rowField: string;
    seriesField: string;
    labels: string[];
    members: string[];
    series: { name: string; values: number[] }[];
    total: { name: string; values: number[] };
  } {
    const isDrawn = (group: number) => !this.rows.hasChildren(group) || !this.rows.isOpen(group);
    const rows = this.visibleRows.filter((group) => (this.rows.axis.depth ? group > 0 && isDrawn(group) : true));
    const isGrandTotal = (group: number) => group === 0 && this.columns.fields.length > 0;
    const columns = this.visibleColumns.filter(
      ({ group }) => !isGrandTotal(group) && !(this.columns.hasChildren(group) && this.columns.isOpen(group)),
    );
    const [first] = this.view.measures;
    return {
      rowField: this.rows.fields[0]?.uniqueName ?? '',
      seriesField: this.columns.fields[0]?.uniqueName ?? '',
      labels: rows.map((group) => (group ? this.rows.axis.pathOf(group).join(', ') || '(blank)' : 'Total')),
      members: rows.map((group) => this.rows.axis.pathOf(group)[0] ?? ''),
      series: columns.map(({ group, measure }) => ({
        name: [
          ...this.columns.axis.pathOf(group),
          ...(this.view.measures.length > 1 || !group ? [measureTitle(this.view.measures[measure]!, this.view)] : []),
        ].join(', '),
        values: rows.map((row) => this.figures.ofRow(row)[measure]![group]!),
      })),
      total: {
        name: first ? measureTitle(first, this.view) : '',
        values: first ? rows.map((row) => this.figures.ofRow(row)[0]![0]!) : [],
      },
    };
  }

  private layOutRows(): void {
    const { rows, visibleRows, view } = this;
    const { measure = '', column = [], order } = view.sorting ?? {};
    const sortingMeasure = view.measures.findIndex((one) => measureKey(one) === measure);
    const sortingColumn = sortingMeasure < 0 ? undefined : this.columns.axis.find(column);
    const figures = sortingColumn === undefined ? undefined : this.figures.ofColumn(sortingColumn, sortingMeasure);
    const visit = (parent: number) => {
      for (const child of rows.childrenOf(parent, figures, order)) {
        visibleRows.push(child);
        if (rows.hasChildren(child) && rows.isOpen(child)) visit(child);
      }
    };
    visit(0);
    if (this.hasTotalRow) visibleRows.push(0);
  }

  /** Fills columns and headers, and returns the number of the header's lines. */
  private layOutColumns(): number {
    const { columns, visibleColumns, headers, view } = this;
    const { measures } = view;
    const hasMeasureLine = measures.length > 1 || !columns.axis.depth;
    const lowestHeaders: GridHeader[] = [];
    const addColumns = (group: number, line: number, text: string, isOpen?: boolean): void => {
      const column = visibleColumns.length;
      visibleColumns.push(...measures.map((_, measure) => ({ group, measure })));
      if (!columns.axis.depth || !measures.length) return;
      const header = this.headerOf(group, measures.length === 1 ? 0 : -1);
      const press = isOpen === undefined ? header.press : () => columns.toggle(group);
      const field = columns.fieldOf(group)?.uniqueName;
      lowestHeaders.push({
        ...header,
        text,
        column,
        columnSpan: measures.length,
        line,
        lineSpan: 1,
        isOpen,
        field,
        press,
      });
    };
    const visit = (parent: number, line: number) => {
      for (const group of columns.childrenOf(parent)) {
        const text = columns.textOf(group);
        if (!columns.hasChildren(group) || !columns.isOpen(group)) {
          addColumns(group, line, text, columns.hasChildren(group) ? false : undefined);
          continue;
        }
        const column = visibleColumns.length;
        const header = {
          text,
          column,
          columnSpan: 0,
          line,
          lineSpan: 1,
          isOpen: true,
          field: columns.fieldOf(group)?.uniqueName,
          press: () => columns.toggle(group),
        };
        headers.push(header);
        visit(group, line + 1);
        if (view.subTotals.ofRows) addColumns(group, line + 1, `${text} Total`);
        header.columnSpan = visibleColumns.length - column;
      }
    };
    visit(0, 0);
    if (view.grandTotals.ofRows || !columns.axis.depth) addColumns(0, 0, 'Grand Total');
    const lines = lowestHeaders.reduce((most, { line }) => Math.max(most, line + 1), 0);
    for (const header of lowestHeaders) header.lineSpan = lines - header.line;
    headers.push(...lowestHeaders);
    if (hasMeasureLine)
      for (const [column, { group, measure }] of visibleColumns.entries())
        headers.push({ ...this.headerOf(group, measure), column, columnSpan: 1, line: lines, lineSpan: 1 });
    return Math.max(1, lines + Number(hasMeasureLine));
  }

  /** Text and action of a measure's header, which sorts the rows. Without such a measure it does nothing. */
  private headerOf(group: number, measureIndex: number): Pick<GridHeader, 'text' | 'order' | 'press'> {
    const { view } = this;
    const measure = view.measures[measureIndex];
    if (!measure) return { text: '', press: () => view };
    const path = this.columns.axis.pathOf(group);
    return {
      text: measureTitle(measure, view),
      order: orderOf(view.sorting, measureKey(measure), path),
      press: () => sortBy(view, measureKey(measure), path, 'desc'),
    };
  }
}
