/*
 * Lists upload jobs with their progress and opens the results of one when it is pressed. The jobs
 * come in through dashboardData, and the component never loads them itself: while one is running,
 * a timer emits refresh, and the parent is expected to pass in new data. When the new data hold no
 * running job, the timer stops. Whether a job runs, has failed or is done is derived anew from its
 * percentage, errorMsg and errorRec.
 */
import { ChangeDetectionStrategy, Component, computed, effect, input, output } from '@angular/core';
import type { BackgroundJob } from '../../../../contract/index.ts';
import { openOverlay } from '../../../core/open-overlay.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { rowsOf } from '../../engine/rows.ts';
import { BackgroundJobDetailComponent } from './job-detail.ts';

/** Milliseconds after which running jobs are asked for again. */
const refreshPause = 5000;

/**
 * An error message ends a job wherever it stands: one at 0 percent with the message "No file." is
 * not running, so it can be pressed and does not keep the timer alive.
 */
const isRunning = ({ percentage, errorMsg }: BackgroundJob) => percentage < 100 && !errorMsg;
/** Number of records that have failed. Without a number, none has. */
const failedRecords = ({ errorRec }: BackgroundJob): number => Number(errorRec) || 0;

/** Uploads that the server works on, with their progress. A press on a finished one shows its results. */
@Component({
  selector: 'background-job-status',
  imports: [PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .uploadStatusDiv {
      max-height: 60vh;
      overflow: auto;
    }
    .noUploadStatus {
      padding: var(--space-4);
      color: var(--ink-soft);
      text-align: center;
    }
    .qv-job {
      display: grid;
      grid-template-columns: 1fr auto;
      gap: 4px var(--space-2);
      align-items: center;
      width: 100%;
      min-height: 52px;
      padding: var(--space-2) 0;
      border: 0;
      border-bottom: 1px solid var(--line);
      color: var(--ink);
      background: none;
      font-size: var(--text-field);
      line-height: 1.3;
      text-align: start;
    }
    .qv-job > * {
      min-width: 0;
    }
    progress {
      grid-column: 1 / -1;
      width: 100%;
      accent-color: var(--mat-sys-primary);
    }
    qv-picture {
      min-width: 20px;
      height: 20px;
      font-size: var(--text-s);
    }
    .qv-job-note {
      grid-column: 1 / -1;
      color: var(--danger);
      font-size: var(--text-s);
    }
  `,
  template: `
    <div class="uploadStatusDiv">
      @for (job of jobs(); track job.jobId) {
        <button
          type="button"
          class="qv-job"
          [disabled]="isRunning(job)"
          (click)="onclick(job.jobId, job.objName, !hasFailed(job))"
        >
          <span>{{ isRunning(job) ? 'Uploading ' : '' }}{{ job.jobTitle }} : {{ job.objDescr }} ({{ job.jobId }})</span>
          @if (hasFailed(job)) {
            <qv-picture alt="Error" src="/tarvex/webqxt/images/Error.svg">Error</qv-picture>
          } @else if (!isRunning(job)) {
            <qv-picture alt="Done" src="/tarvex/webqxt/images/Done.svg">Done</qv-picture>
          }
          <progress max="100" [value]="job.percentage" [attr.aria-label]="job.jobTitle"></progress>
          @if (hasFailed(job)) {
            <span class="qv-job-note">{{
              job.errorMsg ||
                (failedRecords(job) === 1 ? '1 record has failed' : failedRecords(job) + ' records have failed')
            }}</span>
          }
        </button>
      } @empty {
        <div class="noUploadStatus">No Data to display</div>
      }
    </div>
  `,
})
export class BackgroundJobStatusComponent {
  /** A record whose `data` are the jobs. */
  readonly dashboardData = input.required<{ data?: unknown }>();
  /** Asks for the jobs again while one is running. */
  readonly refresh = output<void>();

  /**
   * The cast checks nothing at run time; the fields are taken as the contract names them.
   */
  protected readonly jobs = computed(() => rowsOf(this.dashboardData()) as unknown as BackgroundJob[]);
  protected readonly isRunning = isRunning;
  protected readonly failedRecords = failedRecords;
  /**
   * Failed records count only once the job has ended. With errorRec 3 at 40 percent the job is
   * still shown as uploading, and at 100 percent as failed with "3 records have failed". An
   * errorMsg makes it failed at any percentage.
   */
  protected hasFailed = (job: BackgroundJob): boolean =>
    Boolean(job.errorMsg) || (failedRecords(job) !== 0 && !isRunning(job));
  /**
   * A signal of its own, so that the effect below depends on a plain true or false. New data
   * arrive at each refresh, but as long as the value stays true the effect does not run again and
   * the timer keeps its pace.
   */
  private readonly isAnyRunning = computed(() => this.jobs().some(isRunning));

  constructor() {
    effect((onCleanup) => {
      // When the last job ends, the effect runs once more: the cleanup has already cleared the old
      // timer, and no new one starts.
      if (!this.isAnyRunning()) return;
      // In a hidden browser tab the timer goes on but asks for nothing. The first tick after the
      // tab is shown again asks as usual.
      const timer = setInterval(() => document.hidden || this.refresh.emit(), refreshPause);
      // Runs before the effect's next run and when the component is destroyed. Without it the
      // interval would outlive the tile.
      onCleanup(() => clearInterval(timer));
    });
  }

  /** Shows the results of a job. They need neither its object nor whether all went well. */
  protected onclick(jobId: string, _objName: string, _isDone: boolean): void {
    // Looked up in the current list, which a refresh may have replaced. If the job is not found,
    // its id serves as the title.
    const job = this.jobs().find((one) => one.jobId === jobId);
    // An empty batchId leaves out the download button. The reason is shown in place of the general
    // text when the job has no records.
    openOverlay(BackgroundJobDetailComponent, {
      title: job?.jobTitle ?? jobId,
      inputs: { jobId, batchId: job?.batchId ?? '', reason: job?.errorMsg ?? '' },
    });
  }
}
