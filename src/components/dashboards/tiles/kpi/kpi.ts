/*
 * Flattens the details of all key figures into one list and draws a box for each, with an optional
 * picture, the value and the name. The colour of a box comes with the data, so its text colour is
 * worked out from that background each time it is drawn.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { KeyFigure } from '../../../../contract/index.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { rgbOf } from '../../engine/colours.ts';
import { pictureOf } from '../../engine/pictures.ts';

/** Black or white, whichever can be read on this background colour. */
function textColourOn(ground = ''): string | null {
  const [red, green, blue] = rgbOf(ground);
  // Weighted brightness: the weights add up to 1, with green counting most, as the eye sees it
  // brightest. Red 255 alone gives 76.5, below 140, so the text is white; green 255 alone gives
  // 150.45, so it is black. A part that is no number makes the comparison false, which also gives
  // black.
  return red! * 0.3 + green! * 0.59 + blue! * 0.11 < 140 ? '#fff' : '#000';
}

/** Key figures as boxes, side by side. */
@Component({
  selector: 'kpi-component',
  imports: [PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .kpi-container {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-2);
    }
    .detail-box {
      display: grid;
      flex: 1 1 7em;
      grid-template-columns: auto 1fr;
      align-content: center;
      align-items: center;
      padding: var(--space-3);
      border-radius: 8px;
      background: var(--ground);
    }
    .kpi-icon {
      grid-row: span 2;
      width: 32px;
      height: 32px;
      margin: 0 var(--space-2) 0 0;
    }
    .detail-box-kpi-value {
      grid-column: -2;
      font-size: var(--text-xl);
      font-weight: 700;
    }
    .detail-box-kpi-name {
      grid-column: -2;
    }
  `,
  template: `
    <div class="db-kpi-container">
      <div class="kpi-container">
        @for (detail of figures(); track $index) {
          <div class="detail-box" [style.background-color]="detail.color" [style.color]="textColourOn(detail.color)">
            @if (detail.image) {
              <qv-picture class="kpi-icon" [src]="sourceOf(detail.image)" />
            }
            <span class="detail-box-kpi-value">{{ detail.keyValue }}</span>
            <span class="detail-box-kpi-name">{{ detail.keyName }}</span>
          </div>
        }
      </div>
    </div>
  `,
})
export class KpiComponent {
  readonly data = input.required<KeyFigure[]>();
  /**
   * An entry that is null or has no `detail` adds no box. Entries with two, no and three details
   * give five boxes, in that order.
   */
  protected readonly figures = computed(() => this.data().flatMap((entry) => entry?.detail ?? []));
  protected readonly textColourOn = textColourOn;
  protected readonly sourceOf = pictureOf;
}
