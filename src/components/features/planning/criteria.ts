import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { MessageComponent } from '../../core/message.ts';
import { LookupFieldComponent } from '../../lookup/lookup-field.ts';

export type LookupId = 'POS_CODE_DESCR' | 'PRD_CODE_DESCR' | 'SP_NAME';

export interface CriteriaField {
  id: LookupId;
  label: string;
  value: string;
  fault: string;
}

/** Criteria of a grid: fields with look-ups, further fields as its content, and the button that opens the grid. */
@Component({
  selector: 'qv-figure-criteria',
  imports: [LookupFieldComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: grid;
      gap: var(--space-3);
    }
    p {
      margin: 0;
      color: var(--danger);
    }
  `,
  template: `
    <qv-message [loading]="isLoading()" [failure]="loadFailure()" (retry)="retry.emit()" />
    @if (!loadFailure() && fields()[0]?.value) {
      @for (field of fields(); track field.id) {
        <qv-lookup-field
          [label]="field.label"
          [value]="field.value"
          [fault]="field.fault"
          (choose)="choose.emit(field.id)"
        />
      }
      <ng-content />
      @if (failure()) {
        <p role="alert">{{ failure() }}</p>
      }
      <button type="button" class="qv-main-button" (click)="next.emit()">Next</button>
    }
  `,
})
export class FigureCriteriaComponent {
  readonly fields = input.required<CriteriaField[]>();
  readonly isLoading = input(false);
  readonly loadFailure = input('');
  readonly failure = input('');
  readonly retry = output<void>();
  readonly choose = output<LookupId>();
  readonly next = output<void>();
}
