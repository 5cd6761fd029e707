/*
 * Shows the result table of one job and offers the file of its batch. Setting jobId starts the
 * loading; the answer goes into context, and isContext then tells an empty result from one that
 * has not come yet. Loading and fetching the file are separate attempts, each with its own
 * message, so a failed download leaves the table in place.
 */
import { ChangeDetectionStrategy, Component, effect, inject, input, signal, untracked } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { BackgroundJobResult } from '../../../../contract/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { MessageComponent } from '../../../core/message.ts';
import { BackgroundjobService } from './job-service.ts';

/** Whether a cell tells of an error or a success, by the words that the server writes into it. Cells may be numbers. */
export const resultKindOf = (cell: string | number | null): 'error' | 'success' | 'plain' =>
  /ERROR|Exception|EXCEPTION/.test(`${cell}`) ? 'error' : `${cell}`.includes('SUCCESS') ? 'success' : 'plain';

/** The results of a job, record by record. */
@Component({
  selector: 'background-job-detail',
  imports: [MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      padding: 0 var(--space-3) var(--space-3);
    }
    table {
      width: 100%;
      border-collapse: collapse;
    }
    th,
    td {
      padding: var(--space-2) 4px;
      border-bottom: 1px solid var(--line);
      text-align: start;
      overflow-wrap: anywhere;
    }
    .detailtr {
      height: 25px;
    }
    .qv-job-error {
      color: var(--danger);
    }
    .qv-job-success {
      color: var(--good);
    }
    .qv-job-file {
      padding-top: var(--space-3);
      border: 0;
      text-align: end;
    }
  `,
  template: `
    <qv-message
      [loading]="loading.isRunning()"
      [failure]="loading.failure()"
      [empty]="isContext() && !context().rows?.length ? reason() || 'This job has no records' : ''"
      (retry)="load(jobId())"
    />
    @if (context().rows?.length || batchId()) {
      <table>
        <tr>
          @for (heading of context().cols; track $index) {
            <th>{{ heading }}</th>
          }
        </tr>
        @for (row of context().rows; track $index) {
          <tr class="detailtr">
            @for (text of row; track $index) {
              <td [class]="'tdClass qv-job-' + resultKindOf(text) + ' ' + (context().colStyle?.[$index] ?? '')">
                {{ text }}
              </td>
            }
          </tr>
        }
        @if (batchId() && isContext()) {
          <tr>
            <td class="qv-job-file" [attr.colspan]="context().cols?.length">
              <button
                id="download"
                type="button"
                class="qv-main-button"
                [disabled]="fetching.isRunning()"
                (click)="download()"
              >
                Download File
              </button>
              <qv-message [failure]="fetching.failure()" />
            </td>
          </tr>
        }
      </table>
    }
  `,
})
export class BackgroundJobDetailComponent {
  /**
   * A change of this input loads the new job's results, through the effect in the constructor.
   */
  readonly jobId = input.required<string>();
  /** Batch whose file can be fetched. */
  readonly batchId = input('');
  /** The reason why the job has ended before it came to its records. */
  readonly reason = input('');
  /** The results, a table. It is empty until they have loaded, which `isContext` tells. */
  protected readonly context = signal<Partial<BackgroundJobResult>>({});
  /**
   * Needed because an empty context has two meanings. While this is false, the template shows
   * neither the text about missing records nor the download button.
   */
  protected readonly isContext = signal(false);
  protected readonly loading = new Attempt();
  /**
   * Disables the button while a file is on its way, and its failure is written beside that button.
   */
  protected readonly fetching = new Attempt();
  /**
   * The template builds a class name from the result, such as qv-job-error. Errors are tested
   * first, so "java.Exception: SUCCESS" is drawn as an error.
   */
  protected readonly resultKindOf = resultKindOf;
  private readonly service = inject(BackgroundjobService);

  constructor() {
    effect(() => {
      const jobId = this.jobId();
      // Only jobId may start a new load. Without untracked, signals that load reads before its
      // first wait would become triggers too.
      untracked(() => void this.load(jobId));
    });
  }

  protected async load(jobId: string): Promise<void> {
    // A function and not a promise, so that calling it sends a new request. The service wraps a
    // single answer in an observable, and firstValueFrom turns it back into a promise.
    const ask = () => firstValueFrom(this.service.getBackgroundjobStatus(jobId));
    await this.loading.load(ask, (result) => {
      // A job that the server no longer has comes back as an empty object, which is no failure by
      // itself. Throwing here turns it into one, so the user reads this text, and isContext stays
      // false.
      if (!result.cols) throw new Error('The server no longer knows this job.');
      this.context.set(result);
      this.isContext.set(true);
    });
  }

  protected async download(): Promise<void> {
    // The service both fetches the file and hands it over, so a failure of either step appears in
    // the same message.
    await this.fetching.run(() => this.service.getDownloadStatus(this.batchId()));
  }
}
