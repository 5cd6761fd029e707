/*
 * Counts the objects that each user has opened and draws the counts as horizontal bars. The tile's
 * data pass through `readUsers`, are flattened so that team members get bars of their own, and
 * then split into two parallel lists, names and counts. If the counts add up to zero, or the chart
 * reports a failure, a message takes the chart's place.
 */
import { ChangeDetectionStrategy, Component, computed, input, linkedSignal } from '@angular/core';
import type { UserActivity } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { textScale } from '../../core/text-size.ts';
import { ChartCanvasDirective } from '../../dashboards/tiles/chart/chart-canvas.ts';
import { checkData, readUsers, type ActivityResponse } from './readers.ts';

/**
 * Depth first: each user is followed directly by his team, at any depth. Ann with Bob in her team,
 * then Carl, becomes Ann, Bob, Carl.
 */
const withTeams = (users: UserActivity[]): UserActivity[] =>
  users.flatMap((user) => [user, ...withTeams(user.TEAM ?? [])]);

/**
 * Counts entries, not distinct objects: one opened twice counts twice. Entries with the texts
 * "Items", "null" and "Orders" give 2.
 */
const countObjects = ({ SESSIONS = [] }: UserActivity): number =>
  SESSIONS.flatMap(({ ACTIVITIES = [] }) => ACTIVITIES).filter(({ DESCR }) => checkData(DESCR) !== 'NA').length;

/** A bar chart of the number of objects that each user has opened. */
@Component({
  selector: 'qv-account-activity-graph',
  imports: [ChartCanvasDirective, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (totalData() === 0 || failure()) {
      <qv-message [failure]="failure()" empty="No data found" (retry)="failure.set('')" />
    } @else {
      <div
        qvChartCanvas
        chartType="horizontalBar"
        chartTitle="Opened objects"
        [data]="objectCounts()"
        [labels]="names()"
        [displayTextValue]="true"
        [style.height.px]="(objectCounts().length * 34 + 40) * scale"
        (chartFailed)="failure.set($event)"
      ></div>
    }
  `,
})
export class AccountActivityGraphComponent {
  readonly response = input.required<ActivityResponse>();
  private readonly users = computed(() => withTeams(readUsers(this.response())));
  protected readonly names = computed(() => this.users().map(({ USER_NAME }) => USER_NAME));
  /**
   * Must map the same list as `names`, because bar and label are matched by position. Its length
   * also sets the height: three users need 3 * 34 + 40 = 142 pixels before scaling.
   */
  protected readonly objectCounts = computed(() => this.users().map(countObjects));
  protected readonly totalData = computed(() => this.objectCounts().reduce((sum, count) => sum + count, 0));
  /**
   * A new response clears the failure, so the chart gets another chance. Retry clears it by hand,
   * which creates the chart element anew.
   */
  protected readonly failure = linkedSignal({ source: this.response, computation: () => '' });
  protected readonly scale = textScale();
}
