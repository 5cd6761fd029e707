import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { SalesDay } from '../../../../contract/index.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { getSVGImage } from '../../engine/pictures.ts';
import { readFigure } from '../../engine/rows.ts';

/** Shows whether the day went as planned. Missed calls, and visits that were not planned, count against it. */
@Component({
  selector: 'qv-call-result',
  imports: [PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    div {
      display: flex;
      gap: var(--space-3);
      align-items: center;
      min-height: 52px;
    }
    qv-picture {
      flex: none;
      width: 40px;
      height: 40px;
    }
  `,
  template: `
    @let text = todaysCallInfo().data.CALL_RESULT_DESCR;
    @if (isAsPlanned()) {
      <div id="asperplan"><qv-picture [src]="pictures.smiley" />{{ text || 'As per plan' }}</div>
    } @else {
      <div id="notasperplan"><qv-picture [src]="pictures.sad" />{{ text }}</div>
    }
  `,
})
export class SummaryComponent {
  /** A tile whose data are a salesperson's day. */
  readonly todaysCallInfo = input.required<{ data: Partial<SalesDay> }>();
  protected readonly pictures = { smiley: getSVGImage('smiley.svg'), sad: getSVGImage('sad_face.svg') };
  /** Number of visits that were not planned; undefined when the day's data lack it. */
  protected readonly planCount = computed(
    () =>
      this.todaysCallInfo().data.VISIT_SUMMARY?.findLast(({ OPTION_NAME }) => OPTION_NAME === 'Unlisted')?.OPTION_VALUE,
  );
  private readonly hasMissedCalls = computed(() =>
    this.todaysCallInfo().data.EVENTS?.some(({ CUST_TYPE_DESCR }) => CUST_TYPE_DESCR === 'MISSED'),
  );
  protected readonly isAsPlanned = computed(() => !readFigure(this.planCount()) && !this.hasMissedCalls());
}
