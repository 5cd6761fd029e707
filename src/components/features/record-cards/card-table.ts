/*
 * Turns a list of line descriptions and one record into table rows. Each line's functions read
 * their texts from the record while the template renders, so the same lines serve any record. The
 * left text is computed first, because it also decides whether an optional line appears. A picture
 * takes the right cell before a right text does, and with neither the left cell spans both
 * columns.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { mdiAccountOutline } from '@mdi/js';
import type { DashboardRow } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { PictureComponent } from '../../core/picture.ts';
import { textIn } from '../../dashboards/engine/rows.ts';
import type { CardLine } from './cards.ts';

/** Lines of a card over its record. */
@Component({
  selector: 'qv-card-table',
  imports: [IconComponent, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    table {
      width: 100%;
      border-collapse: collapse;
      background: var(--paper);
    }
    td {
      padding: var(--space-2) var(--space-3);
      border-bottom: 1px solid var(--line);
      overflow-wrap: anywhere;
      text-align: start;
      vertical-align: middle;
    }
    /* A long word at the right gives way before a label does. */
    td:first-child:not([colspan]) {
      overflow-wrap: break-word;
    }
    tr:last-child > td {
      border-bottom: 0;
    }
    td + td {
      text-align: end;
      white-space: pre-line;
    }
    b {
      display: block;
      font-weight: 600;
    }
    .qv-card-warning {
      color: var(--danger);
    }
    qv-picture {
      overflow: hidden;
      width: 56px;
      height: 56px;
      border-radius: 50%;
      color: var(--mat-sys-primary);
      background: var(--mat-sys-primary-container);
    }
  `,
  template: `
    <table>
      @for (line of lines(); track $index) {
        @let left = line.left?.(record()) ?? '';
        @if (!line.isOptional || left) {
          <tr>
            <td [attr.colspan]="line.right || line.picture ? null : 2">
              @if (line.label) {
                <span class="avatar-sub-text">{{ line.label }}</span>
              }
              @if (line.left) {
                <b [class.qv-card-warning]="line.isWarning">{{ left || '-' }}</b>
              }
            </td>
            @if (line.picture) {
              <td>
                <qv-picture [alt]="line.pictureText ?? ''" [src]="textIn(record(), line.picture)">
                  <qv-icon [path]="person" />
                </qv-picture>
              </td>
            } @else if (line.right) {
              <td>
                @if (line.isPlain?.(record())) {
                  {{ line.right(record()) }}
                } @else {
                  <b>{{ line.right(record()) || '-' }}</b>
                }
              </td>
            }
          </tr>
        }
      }
    </table>
  `,
})
export class CardTableComponent {
  /**
   * `isOptional` looks at the left text alone: an address line with an empty `ADDR2` gives no row,
   * while the same line without the flag shows "-". An optional line with only a right text would
   * never appear.
   */
  readonly lines = input.required<CardLine[]>();
  readonly record = input.required<DashboardRow>();
  /**
   * A template reaches only members of its class, so the imported function and the icon path are
   * repeated as fields.
   */
  protected readonly textIn = textIn;
  protected readonly person = mdiAccountOutline;
}
