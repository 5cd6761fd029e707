import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { IntentDefinition, ValueEntry } from '../../../contract/index.ts';
import { TouchClickDirective } from './touch-click.ts';

/** A choice above the input: an intent, or a value of an argument. */
@Component({
  selector: 'vxq-chip',
  imports: [TouchClickDirective],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      flex: none;
      max-width: 100%;
    }
    button {
      min-height: 44px;
      max-width: 100%;
      padding: 0 var(--space-3);
      border: 1px solid var(--mat-sys-primary);
      border-radius: 22px;
      color: var(--mat-sys-primary);
      background: var(--paper);
      cursor: pointer;
    }
    button:is(:hover, :active, :focus-visible) {
      background: var(--ground);
    }
    /* In the narrow menu */
    .vxq-small {
      padding: 0 var(--space-2);
    }
  `,
  template: `
    <button type="button" touch-click [class.vxq-small]="callFromMorvaneTessel()" (onTouchClick)="select()">
      {{ ' ' }}<ng-content />{{ ' ' }}
    </button>
  `,
})
export class ChipComponent<Choice extends IntentDefinition | ValueEntry> {
  /** The intent or the value that the chip stands for. */
  readonly intent = input.required<Choice>();
  /** True for an assistant that the app itself shows, which may be in its narrow menu. */
  readonly callFromMorvaneTessel = input(false);
  readonly selected = output<Choice>();

  select(): void {
    this.selected.emit(this.intent());
  }
}
