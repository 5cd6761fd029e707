import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { MatChipsModule } from '@angular/material/chips';
import { mdiCloseCircle } from '@mdi/js';
import { IconComponent } from '../core/icon.ts';

/** Values side by side, each with a button that takes it away. */
@Component({
  selector: 'qv-chips',
  imports: [IconComponent, MatChipsModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-icon {
      width: 18px;
      height: 18px;
    }
    /* A finger needs more room than the icon. */
    [matChipRemove]::after {
      content: '';
      position: absolute;
      inset: -10px;
    }
  `,
  template: `
    <mat-chip-set [attr.aria-label]="label()">
      @for (chip of chips(); track chip) {
        <mat-chip (removed)="removed.emit(chip)">
          {{ chip }}
          <button type="button" matChipRemove [attr.aria-label]="'Remove ' + chip"><qv-icon [path]="cancel" /></button>
        </mat-chip>
      }
    </mat-chip-set>
  `,
})
export class QVChipsComponent {
  readonly label = input('');
  readonly chips = input.required<string[]>();
  readonly removed = output<string>();
  protected readonly cancel = mdiCloseCircle;
}
