import { ChangeDetectionStrategy, Component, inject, Injectable, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialog, MatDialogModule, MatDialogRef } from '@angular/material/dialog';
import { BehaviorSubject, type Observable } from 'rxjs';
import { isDestructive, VeltoGlobal } from '../../base/index.ts';

export interface AlertDialogData {
  title: string;
  message: string;
  /** True for a question, which the user may decline. */
  confirmBox: boolean;
  /** Id of an error, "%%SEP%%" and its trace. */
  summaryData?: string;
}

@Component({
  selector: 'qv-alert-dialog',
  imports: [MatDialogModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  // It looks like the questions of the app, whose sheet draws the answers.
  styles: `
    :host {
      --mat-dialog-headline-padding: 0 0 8px;
      --mat-dialog-subhead-size: var(--text-l);
      --mat-dialog-subhead-weight: bold;
      --mat-dialog-subhead-tracking: normal;
      --mat-dialog-supporting-text-tracking: normal;
      --mat-dialog-content-padding: 0;
      --mat-dialog-with-actions-content-padding: 0;
      --mat-dialog-supporting-text-size: var(--text-field);
      --mat-dialog-supporting-text-color: var(--ink);
      display: block;
      padding: 20px;
    }
    h2::before {
      display: none;
    }
    .qv-alert-text {
      overflow-wrap: anywhere;
      white-space: pre-line;
    }
  `,
  template: `
    <h2 mat-dialog-title id="popup_title">{{ title }}</h2>
    <mat-dialog-content class="qv-alert-text">
      {{ message }}
      @if (showSummaryFlag()) {
        <br /><br />
        <p>
          Message Id-<span id="errorId">{{ errorId }}</span>
          <br />
          <span id="errorTraceid">{{ trace }}</span>
        </p>
      }
    </mat-dialog-content>
    <div class="alert-answers">
      @if (data.summaryData) {
        <button type="button" [attr.aria-expanded]="showSummaryFlag()" (click)="toggleSummary()">
          {{ showSummaryFlag() ? 'Less' : 'Details' }}
        </button>
      }
      @if (data.confirmBox) {
        <button id="popup_cancel" type="button" [attr.cdkFocusInitial]="destroys ? '' : null" (click)="onDismiss()">
          CANCEL
        </button>
      }
      <button
        type="button"
        [attr.cdkFocusInitial]="destroys ? null : ''"
        [class.destroys]="destroys"
        (click)="onConfirm()"
      >
        {{ data.confirmBox ? 'YES' : 'OK' }}
      </button>
    </div>
  `,
})
export class AlertDialogComponent {
  protected readonly data = inject<AlertDialogData>(MAT_DIALOG_DATA);
  private readonly dialog = inject<MatDialogRef<AlertDialogComponent, AlertAnswer>>(MatDialogRef);
  protected readonly title = this.data.title || 'Error';
  protected readonly message = this.data.message;
  protected readonly successBox = this.title.toLowerCase() === 'success';
  protected readonly destroys = this.data.confirmBox && isDestructive('YES', `${this.title} ${this.message}`);
  protected readonly confirmBox = this.data.confirmBox || this.successBox;
  protected readonly errorId = this.data.summaryData?.split('%%SEP%%')[0] ?? '';
  protected readonly trace = this.data.summaryData?.split('%%SEP%%')[1] ?? '';
  protected readonly showSummaryFlag = signal(false);

  onConfirm(): void {
    this.dialog.close(this.confirmBox ? 'YES' : true);
  }
  onDismiss(): void {
    this.dialog.close('NO');
  }
  toggleSummary(): void {
    if (this.data.summaryData) this.showSummaryFlag.update((shown) => !shown);
  }
}

export type AlertAnswer = 'YES' | 'NO' | true;

/**
 * Shows messages and questions of the components, each in its own dialog. The returned stream emits the answer, and
 * completes when the dialog has closed.
 */
@Injectable({ providedIn: 'root' })
export class AlertDialogService {
  private readonly dialog = inject(MatDialog);

  /** Asks a question. The stream begins with an empty text; "YES" or "NO" follows. */
  confirm(title: string, message: string): Observable<'' | AlertAnswer> {
    return this.open({ title, message, confirmBox: true }, '' as const);
  }

  /** Shows a message. The stream begins with false; true follows after OK, or "YES" under the title "Success". */
  alert(title: string, message: string, summaryData?: string): Observable<false | AlertAnswer> {
    return this.open({ title, message, confirmBox: false, summaryData }, false as const);
  }

  /** Only its own buttons close the dialog. */
  private open<First>(data: AlertDialogData, initialAnswer: First): Observable<First | AlertAnswer> {
    const answer = new BehaviorSubject<First | AlertAnswer>(initialAnswer);
    const dialog = this.dialog.open<AlertDialogComponent, AlertDialogData, AlertAnswer>(AlertDialogComponent, {
      data,
      width: '340px',
      maxWidth: 'min(400px, calc(100vw - 32px))',
      disableClose: true,
      closeOnNavigation: false,
    });
    const stopListening = VeltoGlobal.getInstance().events.on('sessionChanged', () => dialog.close());
    dialog.afterClosed().subscribe((closingAnswer) => {
      stopListening();
      if (closingAnswer !== undefined) answer.next(closingAnswer);
      answer.complete();
    });
    return answer;
  }
}
