/*
 * Shows a customer's name, a chart of the calls and the details of one call, or nothing while
 * there is no customer. The chart reads CALL_HISTORY from the tile, the details come from
 * `customerInfo`, so both inputs must describe the same customer. The first call is taken as the
 * latest without sorting, which relies on the order of the data.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { CustomerCard } from '../../../../contract/index.ts';
import type { TileData } from '../../engine/tile-kind.ts';
import { ChartComponent } from '../chart/chart.ts';
import { CallLinesComponent } from './call-lines.ts';

/** A customer's calls as a chart, and the latest one with what was ordered. */
@Component({
  selector: 'qv-customer-info',
  imports: [CallLinesComponent, ChartComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    chart-component {
      display: block;
      width: calc(100% - 10px);
      max-height: 400px;
      overflow: auto;
    }
  `,
  template: `
    @if (customerInfo(); as customer) {
      <h3 class="custProfile">{{ customer.CUST_NAME }}</h3>
      <div class="custCallHistory">
        <chart-component
          #chart
          dataArrayInput="CALL_HISTORY"
          [reportData]="dashboardData()"
          [style.min-height.px]="chart.chartContHeight()"
        />
        @if (customer.CALL_HISTORY?.[0]; as call) {
          <h3>Latest call: {{ call.CALL_DATE }}</h3>
          <qv-call-lines [call]="call" />
        }
      </div>
    }
  `,
})
export class CustomerInfoComponent {
  /**
   * Null, the default, leaves the whole component empty, including the chart.
   */
  readonly customerInfo = input<CustomerCard | null>(null);
  /** The tile, whose data hold the calls for the chart. */
  readonly dashboardData = input.required<TileData>();
}
