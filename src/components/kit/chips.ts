/*
 * Shows chosen entries as a list of chips, each with a small badge for its picture. The chips
 * component holds no state: entries come in through chips, a press reports an index through
 * removed, and the row goes away once the parent passes a shorter list. The badge, by contrast,
 * writes to the entry it is given, so a failed picture is remembered by the entry and not by the
 * component.
 */
import { booleanAttribute, ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { mdiCloseCircle } from '@mdi/js';
import { IconComponent } from '../core/icon.ts';
import { PictureComponent } from '../core/picture.ts';
import type { SuggestItem } from './suggestions.ts';

/** The picture of an entry. If it cannot be loaded, the first letter of the entry's name replaces it from then on. */
@Component({
  selector: 'qv-entry-badge',
  imports: [PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    qv-picture {
      width: 24px;
      height: 24px;
      overflow: hidden;
      border-radius: 50%;
    }
    .iconChip,
    .iconChipCapsule {
      color: var(--mat-sys-on-primary);
      background: var(--mat-sys-primary);
    }
    .imageChipCapsule,
    .iconChipCapsule {
      width: 32px;
      height: 32px;
      margin-right: var(--space-2);
      vertical-align: middle;
    }
  `,
  template: `
    @if (item().image; as image) {
      <qv-picture
        [class]="(image === 'ERROR' ? 'iconChip' : 'imageChip') + suffix()"
        [src]="image === 'ERROR' ? '' : HOST_URL() + image"
        (failed)="item().image = 'ERROR'"
      >
        {{ item().displaySuggestText.trim().charAt(0) }}
      </qv-picture>
    }
  `,
})
export class EntryBadgeComponent {
  /**
   * A failed load overwrites image with 'ERROR' in this very object, so whatever else shows the
   * same entry finds the mark too and does not ask for the picture again. The change does not
   * notify the signal; the view is redrawn because its own event listener ran. An entry without an
   * image gets no badge at all.
   */
  readonly item = input.required<SuggestItem>();
  /**
   * Put directly before the image name with no separator: '/img/' and 'a.png' give '/img/a.png',
   * while '/img' would give '/imga.png'.
   */
  readonly HOST_URL = input('');
  /** "Capsule" in a list of suggestions. */
  readonly suffix = input('');
}

/** Entries side by side, each with a button that removes it. */
@Component({
  selector: 'qv-chips',
  imports: [EntryBadgeComponent, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    ul {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-2);
      max-height: 300px;
      margin: 0;
      padding: 0;
      overflow: auto;
      list-style: none;
    }
    li {
      display: flex;
      align-items: center;
      gap: 4px;
      max-width: 100%;
      min-height: 32px;
      padding-left: var(--space-3);
      border: 1px solid transparent;
      border-radius: 16px;
      background: var(--mat-sys-primary-container);
    }
    /* "UX1" shows plain texts, and "UX2" shows the entries below each other. */
    [data-design='UX1'] > li {
      padding-left: 0;
      background: none;
    }
    [data-design='UX2'] > li {
      width: 100%;
      border-radius: 6px;
    }
    .qv-chip-marked {
      border-color: var(--danger);
    }
    span {
      flex: 1;
      overflow-wrap: anywhere;
    }
    button {
      position: relative;
      display: inline-flex;
      align-items: center;
      justify-content: center;
      min-width: 28px;
      min-height: 28px;
      padding: 0;
      border: 0;
      color: var(--ink-soft);
      background: none;
    }
    /* A finger needs more room than the icon. */
    button::after {
      content: '';
      position: absolute;
      inset: -8px -4px;
    }
    qv-icon {
      scale: 0.75;
    }
  `,
  template: `
    @if (chips().length && ['UX1', 'UX2', 'UX3'].includes(uxDesign())) {
      <ul [attr.data-design]="uxDesign()" [attr.aria-label]="label()">
        @for (chip of chips(); track $index) {
          <li [class.qv-chip-marked]="$last && chip.value === marked()">
            <qv-entry-badge [item]="chip" [HOST_URL]="HOST_URL()" />
            <span>{{ chip.displayChipText }}</span>
            @if (!qvDisabled()) {
              <button type="button" [attr.aria-label]="'Remove ' + chip.displayChipText" (click)="removed.emit($index)">
                <qv-icon [path]="cancel" />
              </button>
            }
          </li>
        }
      </ul>
    }
  `,
})
export class QVChipsComponent {
  readonly uxDesign = input<string>('UX3');
  readonly label = input('');
  /**
   * Rows are tracked by index, so equal entries may occur twice. When index 1 of A, B, C is
   * removed, the second row is reused for C and the third is dropped, which keeps the focus on the
   * button in the second place.
   */
  readonly chips = input.required<readonly SuggestItem[]>();
  /** Value of the chip that the next press of a key removes. */
  readonly marked = input('');
  readonly HOST_URL = input('');
  /**
   * Takes the remove buttons away instead of greying them out, so the chips stay readable.
   */
  readonly qvDisabled = input(false, { transform: booleanAttribute });
  /** Reports the index of the chip whose button was pressed. */
  readonly removed = output<number>();
  protected readonly cancel = mdiCloseCircle;
}
