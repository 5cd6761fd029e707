/*
 * Lays out a salesperson's day from the data of one tile. `day` unwraps the data and feeds the
 * result line, the visit blocks and the counts; `events` takes the list from it for the entries
 * along the line. The width given by the host decides between two layouts of the time. If a column
 * group has a link, each entry offers a button that reports the customer through `onDrillDown`.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { mdiPhone } from '@mdi/js';
import { columnGroups, type DashboardRow, type DayEvent, type SalesDay } from '../../../../contract/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import type { DrillDownEvent, TileData } from '../../engine/tile-kind.ts';
import { SummaryComponent } from './call-result.ts';
import { SummaryCountPipe } from './summary-count.ts';
import { TimelineExpandComponent } from './timeline-expand.ts';
import { VisitSummaryComponent } from './visit-summary.ts';

/** Width of the tile in pixels from which the time has a column of its own. */
const wideFrom = 480;

/**
 * The order here is the order on the page. A label shows only if its column has a truthy value, so
 * an empty text or a number 0 leaves out the whole pair. The type ties the columns to the fields
 * of DayEvent, so a misspelt one does not compile.
 */
const details: [label: string, column: keyof DayEvent][] = [
  ['Town', 'CITY'],
  ['Purpose', 'PURPOSE'],
  ['Order', 'ORDER_VALUE'],
  ['Remarks', 'REMARKS'],
];

/** A salesperson's day: how it went against the plan, the visits by kind, and the events along a line. */
@Component({
  selector: 'summary-timeline',
  imports: [IconComponent, SummaryComponent, SummaryCountPipe, TimelineExpandComponent, VisitSummaryComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-day-counts {
      margin: var(--space-3) 0 var(--space-2);
      color: var(--ink-soft);
    }
    ol {
      margin: 0;
      padding: 0;
      list-style: none;
    }
    li {
      position: relative;
      padding-left: 28px;
    }
    /* The line that the events lie on */
    li::before {
      position: absolute;
      top: 0;
      bottom: 0;
      left: 9px;
      border-left: 2px solid var(--line);
      content: '';
    }
    .listed-call {
      position: absolute;
      top: 12px;
      left: 0;
      border-radius: 50%;
      background: var(--paper);
    }
    .listed-call .qv-icon {
      width: 20px;
      height: 20px;
    }
    .qv-event-line {
      display: grid;
      padding: var(--space-2) 0;
      overflow-wrap: anywhere;
    }
    .qv-event-wide {
      grid-template-columns: 6em 1fr auto;
      gap: var(--space-3);
      align-items: baseline;
    }
    dl {
      display: grid;
      grid-template-columns: auto 1fr;
      gap: var(--space-2) var(--space-3);
      margin: var(--space-3) 0;
      overflow-wrap: anywhere;
    }
    dt {
      color: var(--ink-soft);
    }
    dd {
      margin: 0;
    }
    .qv-event-link {
      min-height: 44px;
      padding: 0;
      border: 0;
      color: var(--action);
      background: none;
      text-align: start;
    }
  `,
  template: `
    <qv-call-result [todaysCallInfo]="{ data: day() }" />
    <qv-visit-summary [todaysCallInfo]="day()" />
    @if (events() | summaryCount: day().COUNTED_TYPES : 'CUST_TYPE' : 'CUST_TYPE_DESCR'; as counts) {
      <p class="qv-day-counts">{{ counts }}</p>
    }
    <ol>
      @for (event of events(); track $index) {
        <li>
          <qv-icon class="listed-call" [path]="phone" [style.color]="markColour(event)" />
          <qv-timeline-expand [fullLineShow]="isWide()">
            <span qvSummary class="qv-event-line" [class.qv-event-wide]="isWide()">
              <span>
                <span [class]="isWide() ? 'meetTime' : 'meetTimeRes'">{{ clockOf(event) }}</span><span
                  [class]="isWide() ? 'amPm' : 'amPmRes'"
                  >{{ halfOf(event) }}</span
                >
              </span>
              <b>{{ event.CUST_NAME }}</b>
              <span class="avatar-sub-text">{{ event.CUST_TYPE_DESCR }}</span>
            </span>
            <dl>
              @for (detail of details; track $index) {
                @if (event[detail[1]]) {
                  <dt>{{ detail[0] }}</dt>
                  <dd>{{ event[detail[1]] }}</dd>
                }
              }
            </dl>
            @if (link()) {
              <button type="button" class="qv-event-link" (click)="openCustomer(event)">
                More about {{ event.CUST_NAME }}
              </button>
            }
          </qv-timeline-expand>
        </li>
      }
    </ol>
  `,
})
export class SummaryTimelineComponent {
  readonly dashboardData = input.required<TileData>();
  /**
   * Stays 0 when the host gives no width, which means the narrow layout.
   */
  readonly elWidth = input(0);
  readonly onDrillDown = output<DrillDownEvent>();

  protected readonly phone = mdiPhone;
  /**
   * A template reaches only members of its class, so the constant of the module is repeated as a
   * field.
   */
  protected readonly details = details;
  /**
   * A tile without data becomes an empty day, so everything that reads it must cope with missing
   * fields, as the type says.
   */
  protected readonly day = computed(() => (this.dashboardData().data.data ?? {}) as Partial<SalesDay>);
  /**
   * The added row type lets an event be read by a column name that is known only from the
   * metadata, and lets the pipe count the events.
   */
  protected readonly events = computed(() => (this.day().EVENTS ?? []) as (DayEvent & DashboardRow)[]);
  /**
   * The limit itself is wide: 480 has the column for the time, 479 does not.
   */
  protected readonly isWide = computed(() => this.elWidth() >= wideFrom);
  /** The tile that opens for a customer, and the column that names him. */
  protected readonly link = computed(() => columnGroups(this.dashboardData()).find((group) => group.link_metadata));

  /** "10:30" of "10:30 AM"; `halfOf` is the rest. */
  protected readonly clockOf = ({ EVENT_TIME }: DayEvent): string => EVENT_TIME?.slice(0, 5) ?? '';
  /**
   * Keeps the blank in front, " AM" for "10:30 AM". Both parts together always give back the full
   * text, so the template must not put white space between their elements.
   */
  protected readonly halfOf = ({ EVENT_TIME }: DayEvent): string => EVENT_TIME?.slice(5) ?? '';
  /**
   * Grey for a missed call and green for the rest. It tests the description and not CUST_TYPE,
   * just as the result line does when it looks for missed calls.
   */
  protected readonly markColour = ({ CUST_TYPE_DESCR }: DayEvent): string =>
    CUST_TYPE_DESCR === 'MISSED' ? '#aeaeae' : '#30d030';

  /**
   * Called only from the button that the template renders when `link` has found a group, which is
   * what makes the assertion below hold.
   */
  protected openCustomer(event: DayEvent & DashboardRow): void {
    const { id: column, link_metadata: linkMetadata } = this.link()!;
    // The column name from the metadata picks the value: with the column CUST_CODE, an event of
    // customer C1 sends "C1". The whole event goes along as the row, so the receiver can use its
    // other fields too.
    this.onDrillDown.emit({ column, value: event[column], linkMetadata, rowData: event });
  }
}
