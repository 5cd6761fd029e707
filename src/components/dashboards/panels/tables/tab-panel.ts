/*
 * Turns the rows of a panel into tabs, each with a chart, a legend and an optional summary. A
 * computed signal picks the tabs and their rows from the two inputs, and passes each through one
 * method that prepares datasets and legend and has the summary totalled. The template only draws
 * the result, so a change of either input rebuilds the tabs. Compiled summary expressions are kept
 * outside the class and shared by its instances.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { MatTabsModule } from '@angular/material/tabs';
import { compileValue } from '../../../../base/index.ts';
import type { DashboardRow, PanelDefinition, PanelTab, TabSummary } from '../../../../contract/index.ts';
import { DynamicTemplateComponent } from '../../../core/dynamic-template.ts';
import { MessageComponent } from '../../../core/message.ts';
import { textIn } from '../../engine/rows.ts';
import { ChartLegendComponent } from '../../tiles/chart/legend.ts';
import { legendOf, processDataSets, type ChartLegend } from '../charts/chart-data.ts';
import { QVCustomChartComponent } from '../charts/custom-chart.ts';
import { shareRing } from '../charts/share-ring.ts';
import { formatCurrency } from '../cards/currency-format.ts';
import { GROUP_BY_KEYS, SUM } from '../model/composite-utils.ts';

/** A tab with its values. */
interface ProcessedTab extends Pick<PanelTab, 'title' | 'chartConfig' | 'datasets' | 'labels'> {
  /**
   * The chart and the legend below it both take their colours from here, which keeps them matched.
   */
  legend: ChartLegend;
  /** `chartdata` is the percentage in the small chart; `totals` is a row with the sums over all rows of the tab. */
  summary?: TabSummary & { chartdata?: number; totals: DashboardRow };
}

/** Compiled expressions of summaries, by their texts. */
const compiledExpressions = new Map<string, ReturnType<typeof compileValue>>();
/**
 * A number is returned as it stands, while the result of an expression is rounded, so 62.6 becomes
 * 63. A result that is not a number, such as 0 / 0, becomes 0. Expressions read their columns from
 * the totals of the tab, not from single rows.
 */
function valueOf(expression: number | string, totals: DashboardRow): number {
  if (typeof expression === 'number') return expression;
  let evaluate = compiledExpressions.get(expression);
  if (!evaluate) compiledExpressions.set(expression, (evaluate = compileValue(expression)));
  return Math.round(Number(evaluate(totals))) || 0;
}

/** The small chart of a summary. */
const summaryChart = { type: 'doughnut', labels: ['%'] };
/**
 * The wide cutout leaves room in the middle of the ring for the text, "63%" for 63.
 */
const summaryOptions = (value: number) => ({
  chartCenterText: `${value}%`,
  cutout: '75%',
});

/** Tabs with a chart and a summary each: those of the metadata, or one for each value of a column. */
@Component({
  selector: 'qv-custom-tab-panel',
  imports: [ChartLegendComponent, DynamicTemplateComponent, MatTabsModule, MessageComponent, QVCustomChartComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-tab {
      padding: var(--space-3) 0;
    }
    .qv-tab-chart {
      height: 15rem;
    }
    .qv-summary {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--space-3);
      margin-top: var(--space-3);
    }
    .qv-summary-chart {
      width: 6rem;
      height: 6rem;
    }
    .qv-summary-texts {
      flex: 1 1 10em;
    }
    .qv-summary-texts > * {
      display: block;
    }
  `,
  template: `
    <mat-tab-group mat-stretch-tabs="false" animationDuration="150ms">
      @for (tab of tabs(); track $index) {
        <mat-tab [label]="tab.title">
          <ng-template matTabContent>
            <div class="qv-tab">
              @if (!tab.datasets?.length) {
                <qv-message empty="No Data" />
              } @else if (tab.chartConfig) {
                <div class="qv-tab-chart">
                  <qv-custom-chart
                    [chartType]="tab.chartConfig.chartType ?? 'bar'"
                    [chartTitle]="tab.title"
                    [datasets]="tab.datasets!"
                    [labels]="tab.labels ?? []"
                    [options]="tab.chartConfig.options"
                    [colors]="tab.legend.colours"
                  />
                </div>
                <qv-chart-legend
                  [labels]="tab.legend.labels"
                  [colours]="tab.legend.colours"
                  [values]="tab.legend.values"
                />
              }
              @if (tab.summary; as summary) {
                <div class="qv-summary">
                  @if (summary.chartdata !== undefined) {
                    <div class="qv-summary-chart">
                      <qv-custom-chart
                        [chartType]="summaryChart.type"
                        [chartTitle]="tab.title"
                        [datasets]="shareRing(summary.chartdata)"
                        [labels]="summaryChart.labels"
                        [options]="summaryOptions(summary.chartdata)"
                        [parentData]="summary.totals"
                      />
                    </div>
                  }
                  <div class="qv-summary-texts">
                    <dynamic-template
                      [template]="summary.summary_info_text ?? ''"
                      [context]="summary.totals"
                      [functions]="functions"
                    />
                    <dynamic-template
                      [template]="summary.summary_subinfo_text ?? ''"
                      [context]="summary.totals"
                      [functions]="functions"
                    />
                  </div>
                </div>
              }
            </div>
          </ng-template>
        </mat-tab>
      }
    </mat-tab-group>
  `,
})
export class QVCustomTabPanelComponent {
  readonly tabDataSource = input.required<DashboardRow[]>();
  readonly tabConfig = input.required<Pick<PanelDefinition, 'tabs' | 'tab_column'>>();

  /**
   * A template reaches only members of its class, so these constants and functions of the module
   * are repeated as fields.
   */
  protected readonly summaryChart = summaryChart;
  protected readonly shareRing = shareRing;
  protected readonly summaryOptions = summaryOptions;
  /** Names that the texts of a summary may call. */
  protected readonly functions = { amount: formatCurrency };

  protected readonly tabs = computed((): ProcessedTab[] => {
    const { tabs = [], tab_column } = this.tabConfig();
    const rows = this.tabDataSource();
    // Without a column to split by, every tab gets the same full list of rows, and the tabs differ
    // only by their definitions.
    if (!tab_column) return tabs.map((tab) => this.process(tab, rows));
    // The first tab of the metadata is the model for the tabs of all values.
    const [model] = tabs;
    // Rows with the values N, S, N give two tabs: N with two rows, then S with one. The title
    // comes after the model's fields in the spread, so the value replaces the model's own title.
    // No rows means no tabs, even if the metadata has a model.
    return GROUP_BY_KEYS(rows, tab_column).map((group) =>
      this.process({ ...model, title: textIn(group[0]!, tab_column) }, group),
    );
  });

  private process({ title, chartConfig, summary, ...series }: PanelTab, rows: DashboardRow[]): ProcessedTab {
    // Fields of the tab itself are spread last and so win over fields of the same name in its
    // chart configuration.
    const { datasets, labels } = processDataSets({ ...chartConfig, ...series }, rows);
    // One dataset with a point is enough to keep them all. Otherwise the list is emptied below,
    // because the template shows "No Data" by the length of the list and does not look inside the
    // datasets.
    const hasData = datasets.some(({ data }) => data?.length);
    // The default type must agree with the one in the template, or the legend would be made for
    // another type than the chart that is drawn.
    const chart = { chartType: chartConfig?.chartType ?? 'bar', datasets, labels, rows };
    const legend = legendOf(chart, chartConfig?.label_column ?? title);
    return {
      title,
      chartConfig,
      datasets: hasData ? datasets : [],
      labels,
      legend,
      summary: summary && this.summarise(summary, rows),
    };
  }

  private summarise({ chartdata, sum = '', ...texts }: TabSummary, rows: DashboardRow[]) {
    // SUM takes the list as a single group and writes the totals into its first row, so it gets
    // copies. With the rows themselves, amounts of 10 and 20 would leave 30 in the first row, and
    // the next rebuild would give 50. Columns that are not summed keep the values of the first
    // row, and without rows the totals are an empty object.
    const [totals = {}] = rows.length ? SUM([rows.map((row) => ({ ...row }))], sum) : [];
    // An absent figure stays undefined rather than 0, since the template leaves out the ring only
    // for undefined; a figure of 0 still draws one.
    return { ...texts, chartdata: chartdata === undefined ? undefined : valueOf(chartdata, totals), totals };
  }
}
