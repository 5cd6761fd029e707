/*
 * Lays out projected content in a column: unmarked nodes fill the growing upper part, and those
 * with a `footer` attribute go below. With no such nodes the footer is `:empty` and takes no
 * space.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/** A card with a content, and with actions that are marked by `footer`. */
@Component({
  selector: 'selectable-card',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '[class.qv-selected]': 'selected()' },
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      min-width: 0;
      border: 2px solid transparent;
      border-radius: var(--radius);
      background: var(--paper);
      box-shadow: var(--shadow);
    }
    :host(.qv-selected) {
      border-color: var(--mat-sys-primary);
    }
    .qv-card-content {
      flex: 1 1 auto;
      min-width: 0;
    }
    .qv-card-footer {
      padding: 0 var(--space-3) var(--space-2);
      overflow-wrap: anywhere;
    }
    .qv-card-footer:empty {
      display: none;
    }
  `,
  template: `
    <div class="qv-card-content"><ng-content /></div>
    <div class="qv-card-footer"><ng-content select="[footer]" /></div>
  `,
})
export class SelectableCardComponent {
  /**
   * The parent owns this state; the card only turns it into the border colour.
   */
  readonly selected = input(false);
}
