/*
 * Shows a label and the current value as one button, and asks its parent to open a look-up when it
 * is pressed. It keeps no state: the parent passes in the value and the error text. The visible
 * label is hidden from screen readers because the button's own name repeats it, as in "Customer:
 * Choose".
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { mdiMagnify } from '@mdi/js';
import { IconComponent } from '../core/icon.ts';

/** A field whose value is chosen in a look-up, with its error message. */
@Component({
  selector: 'qv-lookup-field',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
    }
    .qv-lookup-fault {
      color: var(--danger);
    }
  `,
  template: `
    <span aria-hidden="true">{{ label() }}</span>
    <button
      type="button"
      class="qv-field"
      [attr.aria-label]="label() + ': ' + (value() || 'Choose')"
      [attr.aria-invalid]="fault() ? true : null"
      (click)="choose.emit()"
    >
      <span>{{ value() || 'Choose' }}</span>
      <qv-icon [path]="search" />
    </button>
    @if (fault()) {
      <span class="qv-lookup-fault" role="alert">{{ fault() }}</span>
    }
  `,
})
export class LookupFieldComponent {
  readonly label = input.required<string>();
  readonly value = input('');
  /**
   * An empty text means no error: the alert is left out and the button is not marked as invalid.
   */
  readonly fault = input('');
  /**
   * Only reports the press. The shown value changes when the parent sets `value`.
   */
  readonly choose = output<void>();
  protected readonly search = mdiMagnify;
}
