import type { DashboardRow } from '../../../../contract/index.ts';
import { Axis } from './axis.ts';
import { orderOf, sortBy, toggleGroup, turnRows } from './changes.ts';
import { calculationOf, calculations, Figures } from './figures.ts';
import { figureFormat, type CellData, type GridHeader, type GridRow, type PivotGrid } from './grid.ts';
import { captionOf, type ReportField, type ReportMeasure, type ReportView } from './report.ts';
import type { DataTable } from './table.ts';

export function measureTitle(measure: ReportMeasure, view: ReportView): string {
  const { title = measure.aggregation } = calculations[calculationOf(measure) ?? ''] ?? {};
  return measure.caption ?? `${title} of ${captionOf(view, measure)}`;
}

/** A key for a measure. It differs for two measures of the same column. */
const measureKey = (measure: ReportMeasure): string => `${calculationOf(measure)} ${measure.uniqueName}`;

/** The visible groups of an axis, with their order. */
class Side {
  readonly axis: Axis;
  readonly fields: ReportField[];
  private readonly isLevelOpen: boolean[];
  /** Groups that are open or closed against the state of their field. */
  private readonly except: Set<number>;
  private readonly orders: (((one: number, other: number) => number) | null)[];

  constructor(
    table: DataTable,
    rows: Int32Array,
    fields: ReportField[],
    private readonly view: ReportView,
  ) {
    // Fields that the data lack are left out.
    this.fields = fields.filter(({ uniqueName }) => table.find(uniqueName) !== undefined);
    const columns = this.fields.map(({ uniqueName }) => table.membersOf(table.find(uniqueName)!));
    this.axis = new Axis(rows, columns);
    const names = this.fields.map(({ uniqueName }) => uniqueName);
    this.isLevelOpen = [true, ...names.map((name) => view.expands.fields.includes(name))];
    this.except = new Set(
      view.expands.except.flatMap(([name = '', ...members]) =>
        names.indexOf(name) === members.length - 1 ? (this.axis.find(members) ?? []) : [],
      ),
    );
    this.orders = this.fields.map(({ sort, sortOrder }, level) => {
      if (!sort && !sortOrder?.length) return null;
      const { texts } = columns[level]!;
      const first = new Map([sortOrder || []].flat().map((member, place) => [member.trim(), place - 1e9]));
      const places = texts.map((text, place) => first.get(text.trim()) ?? (sort === 'desc' ? -place : place));
      const placeOf = (group: number) => places[this.axis.codeOf(group)]!;
      return (one, other) => placeOf(one) - placeOf(other);
    });
  }

  isOpen(group: number): boolean {
    return this.isLevelOpen[this.axis.levelOf(group)]! !== this.except.has(group);
  }
  hasChildren(group: number): boolean {
    return this.axis.levelOf(group) < this.axis.depth;
  }

  /** Groups below a group in their order; `figures` sorts them by size. */
  childrenOf(group: number, figures?: Float64Array, order?: 'asc' | 'desc'): number[] {
    const [first, last] = this.axis.childrenOf(group);
    const children = Array.from({ length: last - first }, (_, index) => first + index);
    const byMember = this.orders[this.axis.levelOf(group)];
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
  membersOf(group: number): [string, string][] {
    return this.axis.pathOf(group).map((member, level) => [this.fields[level]!.uniqueName, member]);
  }
}

interface GridColumn {
  group: number;
  measure: number;
}

/** A report whose rows and columns are groups, with the figures of each. */
export class GroupedGrid implements PivotGrid {
  readonly headers: GridHeader[] = [];
  readonly lineCount: number;
  readonly caption: string;
  readonly corner: GridHeader;
  private readonly rows: Side;
  private readonly columns: Side;
  private readonly figures: Figures;
  private readonly formats: ((value: number) => string)[];
  private readonly visibleRows: number[] = [];
  private readonly visibleColumns: GridColumn[] = [];
  /** The last row is the total of all. */
  private readonly hasTotalRow: boolean;

  constructor(
    table: DataTable,
    rows: Int32Array,
    private readonly view: ReportView,
  ) {
    const { measures } = view;
    this.rows = new Side(table, rows, view.rows, view);
    this.columns = new Side(table, rows, view.columns, view);
    this.figures = new Figures(table, this.rows.axis, this.columns.axis, measures);
    this.formats = measures.map((_, measure) => figureFormat(this.figures.hasDecimals(measure)));
    this.lineCount = this.layColumns();
    this.hasTotalRow = view.grandTotals.ofColumns || !this.rows.axis.depth;
    this.layRows();
    this.caption = measures.length === 1 && this.columns.axis.depth ? measureTitle(measures[0]!, view) : '';
    this.corner = {
      text: this.nameTitles.join(' / '),
      column: -1,
      columns: 1,
      line: 0,
      lines: this.lineCount,
      order: view.sorting ? undefined : (view.rows[0]?.sort ?? undefined),
      press: () => turnRows(view),
    };
  }

  get rowCount(): number {
    return this.visibleRows.length;
  }
  get columnCount(): number {
    return this.visibleColumns.length;
  }

  rowAt(row: number): GridRow {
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

  get nameTitles(): string[] {
    return this.rows.fields.map((field) => captionOf(this.view, field));
  }
  namesAt(row: number): string[] {
    const group = this.visibleRows[row]!;
    return group ? this.rows.axis.pathOf(group) : [this.rowAt(row).text];
  }

  /** The figure of a cell; NaN for an empty one. */
  private figureAt(row: number, column: number): number {
    const group = this.visibleRows[row]!;
    const { group: across, measure } = this.visibleColumns[column]!;
    const isOpen = group > 0 && this.rows.hasChildren(group) && this.rows.isOpen(group);
    if (isOpen && !this.view.subTotals.ofColumns) return NaN;
    return this.figures.ofRow(group)[measure]![across]!;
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
      label: measure ? this.textAt(row, column) : this.rowAt(row).text,
      hierarchy: field && { uniqueName: field.uniqueName },
      measure: measure && { uniqueName: measure.uniqueName },
      member: this.rows.axis.memberOf(group),
    };
  }

  dataAt(row: number, column: number): DashboardRow | null {
    const across = this.visibleColumns[column]?.group ?? 0;
    const members = [...this.rows.membersOf(this.visibleRows[row]!), ...this.columns.membersOf(across)];
    return members.length ? Object.fromEntries(members) : null;
  }

  recordsAt(row: number, column: number): Int32Array {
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
   * Data for a chart: names of the rows that have no open groups, and their figures by column. Rows and series are
   * members of the first fields, if there are any. A round chart has one series: the first measure of all columns.
   */
  chart(): {
    rowField: string;
    seriesField: string;
    labels: string[];
    members: string[];
    series: { name: string; values: number[] }[];
    whole: { name: string; values: number[] };
  } {
    const isDrawn = (group: number) => !this.rows.hasChildren(group) || !this.rows.isOpen(group);
    const rows = this.visibleRows.filter((group) => (this.rows.axis.depth ? group > 0 && isDrawn(group) : true));
    const parents = new Set(this.columns.fields.length ? [0] : []);
    const columns = this.visibleColumns.filter(
      ({ group }) => !parents.has(group) && !(this.columns.hasChildren(group) && this.columns.isOpen(group)),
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
      whole: {
        name: first ? measureTitle(first, this.view) : '',
        values: first ? rows.map((row) => this.figures.ofRow(row)[0]![0]!) : [],
      },
    };
  }

  private layRows(): void {
    const { rows, visibleRows, view } = this;
    const { measure = '', column = [], order } = view.sorting ?? {};
    const at = view.measures.findIndex((one) => measureKey(one) === measure);
    const group = at < 0 ? undefined : this.columns.axis.find(column);
    const figures = group === undefined ? undefined : this.figures.ofColumn(group, at);
    const visit = (parent: number) => {
      for (const child of rows.childrenOf(parent, figures, order)) {
        visibleRows.push(child);
        if (rows.hasChildren(child) && rows.isOpen(child)) visit(child);
      }
    };
    visit(0);
    if (this.hasTotalRow) visibleRows.push(0);
  }

  /** Fills columns and headers, and returns the number of lines. */
  private layColumns(): number {
    const { columns, visibleColumns, headers, view } = this;
    const { measures } = view;
    const hasMeasures = measures.length > 1 || !columns.axis.depth;
    const ends: GridHeader[] = [];
    const addColumns = (group: number, line: number, text: string, isOpen?: boolean): void => {
      const column = visibleColumns.length;
      visibleColumns.push(...measures.map((_, measure) => ({ group, measure })));
      if (!columns.axis.depth || !measures.length) return;
      const header = this.headerOf(group, measures.length === 1 ? 0 : -1);
      const press = isOpen === undefined ? header.press : () => columns.toggle(group);
      const field = columns.fieldOf(group)?.uniqueName;
      ends.push({ ...header, text, column, columns: measures.length, line, lines: 1, isOpen, field, press });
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
          columns: 0,
          line,
          lines: 1,
          isOpen: true,
          field: columns.fieldOf(group)?.uniqueName,
          press: () => columns.toggle(group),
        };
        headers.push(header);
        visit(group, line + 1);
        if (view.subTotals.ofRows) addColumns(group, line + 1, `${text} Total`);
        header.columns = visibleColumns.length - column;
      }
    };
    visit(0, 0);
    if (view.grandTotals.ofRows || !columns.axis.depth) addColumns(0, 0, 'Grand Total');
    const lines = ends.reduce((most, { line }) => Math.max(most, line + 1), 0);
    for (const header of ends) header.lines = lines - header.line;
    headers.push(...ends);
    if (hasMeasures)
      for (const [column, { group, measure }] of visibleColumns.entries())
        headers.push({ ...this.headerOf(group, measure), column, columns: 1, line: lines, lines: 1 });
    return Math.max(1, lines + Number(hasMeasures));
  }

  /** The header of a measure's column, which sorts the rows. Without a measure it does nothing. */
  private headerOf(group: number, measure: number): Pick<GridHeader, 'text' | 'order' | 'press'> {
    const { view } = this;
    const one = view.measures[measure];
    if (!one) return { text: '', press: () => view };
    const path = this.columns.axis.pathOf(group);
    return {
      text: measureTitle(one, view),
      order: orderOf(view.sorting, measureKey(one), path),
      press: () => sortBy(view, measureKey(one), path, 'desc'),
    };
  }
}
