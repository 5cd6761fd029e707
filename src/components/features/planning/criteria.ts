import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { MessageComponent } from '../../core/message.ts';
import { LookupFieldComponent } from '../../lookup/lookup-field.ts';
import type { AnyFigureForm } from './figure-form.ts';
import { UnsavedSheetsComponent } from './unsaved-sheets.ts';

/** Fields with a look-up: the territory, the period, and the sales person or the customer. */
export type LookupId = 'POS_CODE_DESCR' | 'PRD_CODE_DESCR' | 'SP_NAME';

export interface CriteriaField {
  id: LookupId;
  label: string;
  value: string;
  fault: string;
}

/**
 * First step of the forms for sales plans and stock: fields with look-ups, further fields as its content, the button
 * that opens the grid, and the list of grids with unsaved figures. A `small` element of the content stands before that
 * list.
 */
@Component({
  selector: 'qv-figure-criteria',
  imports: [LookupFieldComponent, MessageComponent, UnsavedSheetsComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: var(--space-3);
    }
    p {
      margin: 0;
      color: var(--danger);
    }
  `,
  template: `
    <qv-message [loading]="form().isLoading()" [failure]="form().loadFailure()" (retry)="form().loadDefaults()" />
    @if (!form().loadFailure() && form().fields()[0]?.value) {
      @for (field of form().fields(); track field.id) {
        <qv-lookup-field
          [label]="field.label"
          [value]="field.value"
          [fault]="field.fault"
          (choose)="form().openSuggest(field.id)"
        />
      }
      <ng-content />
      @if (form().failure()) {
        <p role="alert">{{ form().failure() }}</p>
      }
      <button type="button" class="qv-main-button" (click)="next.emit()">Next</button>
    }
    <ng-content select="small" />
    <qv-unsaved-sheets
      [sheets]="form().sheet.unsaved()"
      (open)="form().openUnsaved($event)"
      (drop)="form().sheet.drop($event)"
    />
  `,
})
export class FigureCriteriaComponent {
  readonly form = input.required<AnyFigureForm>();
  readonly next = output<void>();
}
