/*
 * Shows one of two histories, as `template` selects. Calls are all listed, each with a summary
 * that can be expanded to its tables. Courses are cut to `displayLength`, which follows `showAll`,
 * the state that the button flips. A list that is missing or empty gives a message in place of the
 * entries.
 */
import { ChangeDetectionStrategy, Component, computed, input, signal } from '@angular/core';
import type { CustomerCall, CustomerCourse } from '../../../../contract/index.ts';
import { MessageComponent } from '../../../core/message.ts';
import { CallLinesComponent } from './call-lines.ts';
import { TimelineExpandComponent } from './timeline-expand.ts';

/** Courses that show before the user asks for more. */
const fewCourses = 2;

/** All calls at a customer, or all courses that he has taken. */
@Component({
  selector: 'qv-customer-history',
  imports: [CallLinesComponent, MessageComponent, TimelineExpandComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-history-entry {
      display: grid;
      padding: var(--space-2) 0;
    }
    .customer-callhist-cont > * {
      display: block;
      border-bottom: 1px solid var(--line);
    }
    .qv-history-more {
      min-height: 44px;
      padding: 0;
      border: 0;
      color: var(--action);
      background: none;
    }
  `,
  template: `
    @if (template() === 'COURSE_HISTORY') {
      @if (!courseHistory()?.length) {
        <qv-message empty="No courses yet" />
      } @else {
        <div class="customer-callhist-cont">
          @for (course of courseHistory()!.slice(0, displayLength()); track $index) {
            <div>
              <span class="qv-history-entry">
                <b>{{ course.COURSE_NAME }}</b>
                <span class="avatar-sub-text">{{ textOf(course.COURSE_DATE, course.RESULT) }}</span>
              </span>
            </div>
          }
        </div>
        @if (courseHistory()!.length > 2) {
          <button type="button" class="qv-history-more" (click)="showMore()">
            {{ showAll() ? 'Show Less' : 'Show More' }}
          </button>
        }
      }
    } @else if (!callHistory()?.length) {
      <qv-message empty="No calls yet" />
    } @else {
      <div class="customer-callhist-cont">
        @for (call of callHistory(); track $index) {
          <qv-timeline-expand>
            <span qvSummary class="qv-history-entry">
              <b>{{ call.CALL_DATE }}</b>
              <span class="avatar-sub-text">{{ textOf(call.PURPOSE, call.SALES_PERS) }}</span>
            </span>
            <qv-call-lines [call]="call" />
          </qv-timeline-expand>
        }
      </div>
    }
  `,
})
export class CustomerHistoryComponent {
  /** "COURSE_HISTORY" for the courses; anything else for the calls. */
  readonly template = input('');
  readonly callHistory = input<CustomerCall[]>();
  /**
   * Shown in the given order, so the first two entries are the ones visible at the start.
   */
  readonly courseHistory = input<CustomerCourse[]>();
  /**
   * Belongs to the component and not to the list: it keeps its value when other courses are passed
   * in.
   */
  protected readonly showAll = signal(false);
  /**
   * `slice` accepts Infinity as its end and then returns the whole list. Of three courses, two
   * show at first and three after a click. The template's condition for the button repeats the 2,
   * so change both together.
   */
  protected readonly displayLength = computed(() => (this.showAll() ? Infinity : fewCourses));
  /**
   * Drops missing and empty texts before joining, so that no separator stands alone: "Order" and
   * undefined give "Order".
   */
  protected readonly textOf = (...texts: (string | undefined)[]): string => texts.filter(Boolean).join(' · ');

  showMore(): void {
    this.showAll.update((all) => !all);
  }
}
