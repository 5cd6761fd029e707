import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { PlanningGrid } from '../../../contract/index.ts';
import type { FigureSheet } from './figure-sheet.ts';

/** Buttons below a grid of figures, and the result of its last save. */
@Component({
  selector: 'qv-common-footer',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'qv-commom-footer-sales-planning' },
  styles: `
    :host {
      display: block;
      position: sticky;
      z-index: 5;
      bottom: 0;
      background: var(--paper);
    }
    p {
      margin: 0;
      padding: var(--space-2) var(--space-3);
    }
    .qv-figure-fault {
      color: var(--danger);
    }
    .qv-figure-buttons {
      display: flex;
      gap: var(--space-2);
      align-items: center;
      justify-content: end;
      box-sizing: content-box;
      min-height: 40px;
    }
    .qv-figure-buttons ::ng-deep button {
      min-height: 40px;
      margin-right: var(--space-2);
    }
  `,
  template: `
    @if (failure()) {
      <p class="qv-figure-fault" role="alert">{{ failure() }} {{ hint() }}</p>
    } @else if (!sheet().isKept()) {
      <p class="qv-figure-fault" role="alert">
        This device has no room to keep the figures. Please save them before you leave.
      </p>
    } @else if (saved() && !sheet().hasUnsaved()) {
      <p role="status">{{ saved() }}</p>
    }
    <div class="qv-figure-buttons" [style.padding-bottom.px]="paddingBottom()">
      <button type="button" (click)="cancel.emit()">Cancel</button>
      <ng-content />
    </div>
  `,
})
export class QVCommonFooterComponent {
  readonly failure = input('');
  readonly saved = input('');
  readonly sheet = input.required<FigureSheet<PlanningGrid>>();
  readonly paddingBottom = input(8);
  readonly cancel = output<void>();
  protected readonly hint = computed(() =>
    this.sheet().hasUnsaved() && this.sheet().isKept() ? 'The figures that you typed stay on this device.' : '',
  );
}
