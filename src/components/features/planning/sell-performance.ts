import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { figureLanguage } from '../../../base/index.ts';
import type { DashboardRow, SourceAnswer } from '../../../contract/index.ts';
import { WholeFiguresDirective } from '../../core/whole-figures.ts';
import { numberIn, rowsOf, textIn } from '../../dashboards/engine/rows.ts';
import type { GroupTotal } from '../../dashboards/tiles/table/totals.ts';

const monthNames = [
  'January', 'February', 'March', 'April', 'May', 'June',
  'July', 'August', 'September', 'October', 'November', 'December',
]; // prettier-ignore

const _sumofKeys = ['SELL_OUT_MONTH_QTY', 'SELL_OUT_MONTH_VALUE', 'SELL_OUT_YTD_QTY', 'SELL_OUT_YTD_VALUE'] as const;

const columns = [
  { name: 'GROUP_DESCR', display: 'Item Group' },
  { name: 'SELL_OUT_MONTH_QTY', display: 'Quantity' },
  { name: 'SELL_OUT_MONTH_VALUE', display: 'Value (000)' },
  { name: 'MTH_ACHIEVEMENT', display: 'Achieved' },
  { name: 'SELL_OUT_YTD_QTY', display: 'Quantity' },
  { name: 'SELL_OUT_YTD_VALUE', display: 'Value (000)' },
  { name: 'YTD_ACHIEVEMENT', display: 'Achieved' },
];

const formatOf = (digits: number) =>
  new Intl.NumberFormat(figureLanguage, { minimumFractionDigits: digits, maximumFractionDigits: digits });
const [whole, decimals] = [formatOf(0), formatOf(2)];

const isAchievement = (column: string) => column.endsWith('_ACHIEVEMENT');

/** Amounts have two decimals, quantities none, achievements are percentages. */
function formatFigure(column: string, value: number): string {
  if (isAchievement(column)) return `${whole.format(value)}%`;
  return (column.endsWith('_VALUE') ? decimals : whole).format(value);
}

const isTotal = (row: DashboardRow) => textIn(row, 'GROUP_CODE').includes('_TOTAL');
/** Whether a row counts in the grand total: total rows do, and groups without a main group. */
const isTotalled = (row: DashboardRow) => isTotal(row) || textIn(row, 'MAIN_GRP').trim() === 'LN';

/** The actual figure in percent of the target; 0 without a target. */
const percentOf = (actual: number, target: number) => (target ? (actual * 100) / target : 0);

/**
 * Writes the achievements of a row in percent of its targets: by its values, which are in thousands while targets are
 * not, or by its quantities.
 */
function setAchievements(row: DashboardRow, byValue: boolean): void {
  const actual = (period: string) =>
    byValue ? 1000 * numberIn(row, `SELL_OUT_${period}_VALUE`) : numberIn(row, `SELL_OUT_${period}_QTY`);
  row.MTH_ACHIEVEMENT = percentOf(actual('MONTH'), numberIn(row, 'MONTH_TRGT'));
  row.YTD_ACHIEVEMENT = percentOf(actual('YTD'), numberIn(row, 'YTD_TRGT'));
}

/** Writes the sums of the main group of `row` into its total row, which stands below the rows that count. */
export function calculateMainGrpTotal(rows: readonly DashboardRow[], row: DashboardRow, byValue: boolean): void {
  const mainGroup = textIn(row, 'MAIN_GRP');
  const members = rows.filter((one) => textIn(one, 'MAIN_GRP') === mainGroup);
  const totalIndex = members.findIndex((one) => textIn(one, 'GROUP_CODE') === `${mainGroup}_TOTAL`);
  const total = members[totalIndex];
  if (!total) return;
  for (const key of _sumofKeys)
    total[key] = members.slice(0, totalIndex).reduce((sum, one) => sum + numberIn(one, key), 0);
  setAchievements(total, byValue);
}

/** Copies of the rows with the current plan of the month. */
export function updateActualMonthTotal(
  rows: readonly DashboardRow[],
  planned: Readonly<Record<string, GroupTotal>>,
): DashboardRow[] {
  const updated = rows.map((row) => ({ ...row }));
  for (const row of updated) {
    const plan = planned[textIn(row, 'GROUP_CODE')];
    if (!plan) continue;
    const month = { QTY: plan.TOTAL_QTY, VALUE: plan.TOTAL / 1000 };
    for (const [key, value] of Object.entries(month)) {
      row[`SELL_OUT_YTD_${key}`] =
        numberIn(row, `SELL_OUT_YTD_${key}`) - numberIn(row, `SELL_OUT_MONTH_${key}`) + value;
      row[`SELL_OUT_MONTH_${key}`] = value;
    }
    // The suite measures groups of the format "Q" by their quantities.
    const byValue = plan.MKTR !== 'Q';
    setAchievements(row, byValue);
    calculateMainGrpTotal(updated, row, byValue);
  }
  return updated;
}

/** Sums over the main groups; of achievements it is the average. */
export function getGrandTotal(rows: readonly DashboardRow[], column: string): number {
  const counted = rows.filter(isTotalled);
  const sum = counted.reduce((total, row) => total + numberIn(row, column), 0);
  return isAchievement(column) && counted.length ? Math.round(sum / counted.length) : sum;
}

/** The month in a dashboard's filters, "PRD_CODE=202703&"; none where its digits are no month. */
export function monthIn(filterParameter: string): string {
  const code = /(?:^|&)PRD_CODE=([^&]*)/i.exec(filterParameter)?.[1] ?? '';
  return monthNames[Number(code.slice(4, 6)) - 1] ?? '';
}

/** Sell-out by item group in a month and in the year so far, as a tile and beside a plan. */
@Component({
  selector: 'sell-performance',
  imports: [WholeFiguresDirective],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './sell-performance.css',
  templateUrl: './sell-performance.html',
})
export class SellPerformanceComponent {
  /** The data of a tile, and the filters that they were loaded with. */
  readonly dashboardData = input<SourceAnswer>({});
  readonly filterParameter = input('');
  /** Rows of a form, and its month: "March 2027". */
  readonly ELEMENT_DATA = input<DashboardRow[]>([]);
  readonly period = input('');
  /** Planned totals of the month, by item group. */
  readonly definedCellTotalJson = input<Readonly<Record<string, GroupTotal>>>({});

  protected readonly columns = columns;
  protected readonly isTotal = isTotal;
  protected readonly textIn = textIn;
  protected readonly selMonth = computed(() => {
    if (!this.ELEMENT_DATA().length) return monthIn(this.filterParameter());
    const period = this.period();
    return period.slice(0, Math.max(0, period.indexOf(' ')));
  });
  protected readonly rows = computed(() => {
    const formRows = this.ELEMENT_DATA();
    return updateActualMonthTotal(
      formRows.length ? formRows : rowsOf(this.dashboardData()),
      this.definedCellTotalJson(),
    );
  });
  protected readonly grandTotalMap = computed(() =>
    columns.map(({ name }, index) => (index === 0 ? 'Total' : formatFigure(name, getGrandTotal(this.rows(), name)))),
  );

  protected cellOf(row: DashboardRow, column: string): { text: string; isGreen: boolean; isRed: boolean } {
    const value = numberIn(row, column);
    const isColoured = isAchievement(column);
    return { text: formatFigure(column, value), isGreen: isColoured && value > 99, isRed: isColoured && value < 100 };
  }
}
