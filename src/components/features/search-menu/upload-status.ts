/*
 * Asks the server which Excel uploads have run since a chosen day and hands the jobs to the job
 * list. The question starts on opening, on a change of the day, on a retry and on a refresh. The
 * answer arrives as text, which the service turns into jobs. One flag decides whether the template
 * shows the waiting message or the list.
 */
import { ChangeDetectionStrategy, Component, inject, input, signal, type OnInit } from '@angular/core';
import { formatDate, messageOf, writeLog } from '../../../base/index.ts';
import type { BackgroundJob } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay } from '../../core/open-overlay.ts';
import { BackgroundJobStatusComponent } from '../../dashboards/tiles/background-jobs/job-status.ts';
import { QVDateInputComponent } from '../../kit/date-input.ts';
import { SearchMenuService } from './search-menu-service.ts';

/** Lists the uploads of an object, or of all objects, since a day that the user chooses. */
@Component({
  selector: 'qv-upload-status',
  imports: [BackgroundJobStatusComponent, MessageComponent, QVDateInputComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      padding: 0 var(--space-3) var(--space-3);
    }
  `,
  template: `
    <span aria-hidden="true">Since</span>
    <qv-date-input label="Since" [dateFormat]="dateFormat" [qvValue]="fromDate()" (qvChange)="changeDay($event)" />
    <qv-message [loading]="loading.isRunning() && !isUploadStatus()" [failure]="loading.failure()" (retry)="load()" />
    @if (isUploadStatus() && (!loading.failure() || responseData().data.length)) {
      <background-job-status [dashboardData]="responseData()" (refresh)="loading.isRunning() || load()" />
    }
  `,
})
export class UploadStatusComponent implements OnInit {
  /** Empty for all objects. */
  readonly objName = input('');

  private readonly service = inject(SearchMenuService);
  protected readonly dateFormat = this.service.getDateFormat();
  /**
   * Needs `dateFormat`, so it must stay below it: fields are initialized from top to bottom.
   */
  protected readonly fromDate = signal(formatDate(new Date(), this.dateFormat));
  protected readonly responseData = signal<{ data: readonly BackgroundJob[] }>({ data: [] });
  /** True once an answer has come for the chosen day. */
  protected readonly isUploadStatus = signal(false);
  protected readonly loading = new Attempt();

  ngOnInit(): void {
    void this.load();
  }

  protected changeDay(day: string): void {
    // Clearing the date box means today, so the question has a day even then.
    this.fromDate.set(day || formatDate(new Date(), this.dateFormat));
    // While this is false, a running load shows the waiting message. A refresh from the list
    // leaves it true, so the old rows stay visible meanwhile.
    this.isUploadStatus.set(false);
    void this.load();
  }

  /** Loads the uploads. The earlier ones stay when the answer is empty or cannot be read. */
  protected async load(): Promise<void> {
    // Without an object the key `obj_name` is left out of the question altogether, not sent as an
    // empty text.
    const objectParameter: Record<string, string> = this.objName() ? { obj_name: this.objName() } : {};
    const question = { ...objectParameter, from_date: this.fromDate(), action: 'fromExcel' };
    await this.loading.load(
      () => this.service.uploadStatus(question),
      (text) => {
        // Set before the text is read, so that an unreadable answer counts as an answer too. The
        // list then appears beside the failure only if it still has earlier rows.
        this.isUploadStatus.set(true);
        try {
          const data = this.service.readJobs(text);
          if (data) this.responseData.set({ data });
        } catch (error) {
          writeLog(`Exception while emiting..... ${messageOf(error)}`);
          const [reason] = this.service.getErrorData(text);
          // Thrown out of the callback so that `loading` has to deal with it; the template shows
          // the text from `loading.failure()`.
          throw new Error(reason || 'The answer of the server cannot be read. Please try again.');
        }
      },
    );
  }
}

/**
 * A title "Orders" gives the heading "Uploads: Orders"; without a title it is just "Uploads".
 */
export const openUploadStatus = (objName = '', title = ''): void =>
  void openOverlay(UploadStatusComponent, { title: title ? `Uploads: ${title}` : 'Uploads', inputs: { objName } });
