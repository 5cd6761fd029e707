import { ChangeDetectionStrategy, Component, computed, DestroyRef, ElementRef, inject, input } from '@angular/core';
import type { AnyFigureForm } from './figure-form.ts';

/** Scrolls the cell in which the user types out from under the footer. A message with large text makes it high. */
function uncoverCell(footer: HTMLElement): void {
  const cell = document.activeElement;
  if (!(cell instanceof HTMLInputElement) || !cell.matches('.qv-editable-text')) return;
  if (cell.getBoundingClientRect().bottom <= footer.getBoundingClientRect().top) return;
  cell.style.scrollMarginBottom = `${footer.offsetHeight + 8}px`;
  cell.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  cell.style.scrollMarginBottom = '';
}

/** Buttons below the grid of a sales plan or of a customer's stock, and the result of its last save. */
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
      flex-wrap: wrap;
      gap: var(--space-2) 0;
      align-items: center;
      justify-content: end;
      box-sizing: content-box;
      min-height: 44px;
      padding-top: var(--space-2);
    }
    .qv-figure-buttons ::ng-deep button {
      min-height: 44px;
      margin-right: var(--space-2);
    }
  `,
  template: `
    @if (form().failure()) {
      <p class="qv-figure-fault" role="alert">{{ form().failure() }} {{ hint() }}</p>
    } @else if (!form().sheet.isKept()) {
      <p class="qv-figure-fault" role="alert">
        This device has no room to keep the figures. Please save them before you leave.
      </p>
    } @else if (form().savedMessage() && !form().sheet.hasUnsaved()) {
      <p role="status">{{ form().savedMessage() }}</p>
    }
    @if (form().refusedEntry(); as entry) {
      <p class="qv-figure-fault" role="alert">{{ entry.refusal }}</p>
    }
    <div class="qv-figure-buttons" [style.padding-bottom.px]="form().size.buttonPadding()">
      <button type="button" (click)="form().onCancel()">Cancel</button>
      <ng-content />
    </div>
  `,
})
export class QVCommonFooterComponent {
  readonly form = input.required<AnyFigureForm>();
  protected readonly hint = computed(() => {
    const { hasUnsaved, isKept } = this.form().sheet;
    return hasUnsaved() && isKept() ? 'The figures that you typed stay on this device.' : '';
  });

  constructor() {
    const footer = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const size = new ResizeObserver(() => uncoverCell(footer));
    size.observe(footer);
    // The browser first scrolls a cell that gets the focus into the window, where the footer may cover it.
    const followFocus = () => requestAnimationFrame(() => uncoverCell(footer));
    document.addEventListener('focusin', followFocus);
    inject(DestroyRef).onDestroy(() => {
      size.disconnect();
      document.removeEventListener('focusin', followFocus);
    });
  }
}
