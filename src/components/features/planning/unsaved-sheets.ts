/*
 * Shows one row per unsaved sheet, or nothing at all when the record is empty. The record comes in
 * from the parent, is turned into pairs of key and sheet, and leaves again only as events: a click
 * on the title sends the sheet's criteria, and the bin sends the sheet's key once the user has
 * confirmed. The component removes no sheet itself, so a discarded row stays until the parent
 * hands in a record without it.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { mdiTrashCanOutline } from '@mdi/js';
import { IconComponent } from '../../core/icon.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import type { UnsavedSheet } from './figure-sheet.ts';

/** Lists grids with figures that the server does not have yet, so that the user finds them again. */
@Component({
  selector: 'qv-unsaved-sheets',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
    }
    h2 {
      margin: 0;
      font-size: var(--text-m);
      font-weight: 600;
    }
    .qv-unsaved {
      display: flex;
      align-items: center;
      border-bottom: 1px solid var(--line);
    }
    .qv-unsaved-open {
      flex: 1;
      min-height: 44px;
      padding: 0;
      border: 0;
      color: var(--action);
      background: none;
      text-align: start;
      cursor: pointer;
    }
  `,
  template: `
    @if (entries().length) {
      <h2>Not saved yet</h2>
      @for (entry of entries(); track entry.key) {
        <div class="qv-unsaved">
          <button type="button" class="qv-unsaved-open" (click)="open.emit(entry.sheet.criteria)">
            {{ entry.sheet.title }}
          </button>
          <button
            type="button"
            class="qv-icon-button"
            [attr.aria-label]="'Discard ' + entry.sheet.title"
            (click)="discard(entry)"
          >
            <qv-icon [path]="bin" />
          </button>
        </div>
      }
    }
  `,
})
export class UnsavedSheetsComponent {
  readonly sheets = input.required<Record<string, UnsavedSheet>>();
  readonly open = output<Record<string, string>>();
  readonly drop = output<string>();
  protected readonly bin = mdiTrashCanOutline;
  private readonly dialogs = inject(AlertDialogService);
  /**
   * The parent must pass a new record for a change to show; a key added to the same object does
   * not run this again.
   */
  protected readonly entries = computed(() => Object.entries(this.sheets()).map(([key, sheet]) => ({ key, sheet })));

  protected discard({ key, sheet }: { key: string; sheet: UnsavedSheet }): void {
    const question = `The figures for ${sheet.title} are not saved. Do you want to discard them?`;
    // Any answer but YES ends here without an event, and the sheet stays.
    this.dialogs.confirm('Confirm', question).subscribe((answer) => answer === 'YES' && this.drop.emit(key));
  }
}
