import { ChangeDetectionStrategy, Component, inject, Injectable, signal } from '@angular/core';
import { MatButtonModule } from '@angular/material/button';
import { MAT_DIALOG_DATA, MatDialog, MatDialogModule, MatDialogRef } from '@angular/material/dialog';
import { BehaviorSubject, type Observable } from 'rxjs';
import { VeltoGlobal } from '../../base/index.ts';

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
  imports: [MatButtonModule, MatDialogModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-alert-text {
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
    <mat-dialog-actions align="end">
      @if (data.summaryData) {
        <button matButton type="button" [attr.aria-expanded]="showSummaryFlag()" (click)="toggleSummary()">
          {{ showSummaryFlag() ? 'Less' : 'Details' }}
        </button>
      }
      @if (data.confirmBox) {
        <button id="popup_cancel" matButton type="button" (click)="onDismiss()">CANCEL</button>
      }
      <button matButton="filled" type="button" cdkFocusInitial (click)="onConfirm()">
        {{ data.confirmBox ? 'YES' : 'OK' }}
      </button>
    </mat-dialog-actions>
  `,
})
export class AlertDialogComponent {
  protected readonly data = inject<AlertDialogData>(MAT_DIALOG_DATA);
  private readonly dialog = inject<MatDialogRef<AlertDialogComponent, AlertAnswer>>(MatDialogRef);
  protected readonly title = this.data.title || 'Error';
  protected readonly message = this.data.message;
  protected readonly successBox = this.title.toLowerCase() === 'success';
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
