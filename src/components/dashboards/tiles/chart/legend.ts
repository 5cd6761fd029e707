/*
 * Draws one list item per label and pairs it with its colour and value by position, so the three
 * inputs must be in the same order. An empty list of values changes the layout too: the names then
 * flow side by side and wrap, instead of standing one below the other.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { figureLanguage } from '../../../../base/index.ts';

/** Names of a chart's colours, as text that can be read and copied. Values stand beside them, if there are any. */
@Component({
  selector: 'qv-chart-legend',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .chart-legend-container {
      margin: 0;
      padding: 0;
      list-style: none;
    }
    .qv-names-alone {
      display: flex;
      flex-wrap: wrap;
      gap: 0 var(--space-4);
    }
    .chart-legend-container > li {
      display: flex;
      align-items: center;
      gap: var(--space-2);
      padding: 2px 0;
    }
    .cust-legend {
      flex: none;
      width: 12px;
      height: 12px;
      border-radius: 3px;
    }
    .cust-legend-txt {
      flex: 1;
      overflow-wrap: anywhere;
    }
  `,
  template: `
    <ul class="chart-legend-container" [class.qv-names-alone]="!values().length">
      @for (label of labels(); track $index) {
        <li>
          <span class="cust-legend" [style.background]="colours()[$index]"></span>
          <span class="cust-legend-txt">{{ label }}</span>
          @if (values()[$index] !== undefined) {
            <b>{{ values()[$index]!.toLocaleString(figureLanguage) }}</b>
          }
        </li>
      }
    </ul>
  `,
})
export class ChartLegendComponent {
  protected readonly figureLanguage = figureLanguage;
  readonly labels = input.required<readonly string[]>();
  readonly colours = input.required<readonly string[]>();
  /**
   * Checked place by place against `undefined`, so a value of 0 is still written, while a label
   * beyond the end of a shorter list stands without a figure.
   */
  readonly values = input<readonly number[]>([]);
}
