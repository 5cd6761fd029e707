/*
 * Opens a look-up in a modal window and gives the chosen rows back as a promise. The service
 * passes the question to the dialog as its data, the dialog component binds it to the picker, and
 * the rows that the picker emits close the dialog and become its result.
 */
import { Dialog, DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { ChangeDetectionStrategy, Component, inject, Injectable } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { PophelpPickerComponent } from './pophelp-picker.ts';
import type { LookupRequest, LookupRow } from './pophelp-service.ts';

/**
 * All that the dialog needs to know, passed on to the picker's inputs. The title also serves as
 * the accessible name of the window.
 */
interface Question {
  title: string;
  request: LookupRequest;
  isMultiple: boolean;
  /** Keys that are chosen already. */
  chosen: string[];
}

@Component({
  selector: 'qv-lookup-dialog',
  imports: [PophelpPickerComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      height: 100%;
      overflow: hidden;
      border-radius: var(--radius);
      box-shadow: var(--shadow-high);
    }
  `,
  template: `
    <pophelp-picker
      [showSearch]="true"
      [title]="question.title"
      [request]="question.request"
      [multi_opt]="question.isMultiple ? '1' : '0'"
      [filterValue]="question.chosen"
      (onSelectPophelpDetails)="dialog.close($event)"
      (onClose)="dialog.close()"
    />
  `,
})
class LookupDialogComponent {
  /**
   * The very object that `choose` passes as `data`.
   */
  protected readonly question = inject<Question>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<LookupRow[]>>(DialogRef);
}

/** Lets the user choose from a look-up, in a window over the page. */
@Injectable({ providedIn: 'root' })
export class LookupDialog {
  private readonly dialog = inject(Dialog);

  /** The rows that he has chosen; nothing when he leaves it at that. */
  choose(question: Question): Promise<LookupRow[] | undefined> {
    const dialog = this.dialog.open<LookupRow[], Question, LookupDialogComponent>(LookupDialogComponent, {
      data: question,
      width: '500px',
      maxWidth: 'calc(100vw - 16px)',
      height: 'min(560px, 90vh)',
      ariaLabel: question.title,
    });
    // `closed` emits once. Closing without rows, by the picker's own close event or by Escape,
    // gives undefined, so callers must tell that from an empty array.
    return firstValueFrom(dialog.closed);
  }
}
