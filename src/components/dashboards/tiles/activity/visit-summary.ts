/*
 * Lays the visit counts of a sales day out as blocks in a wrapping row, with the width of a block
 * taken from how many entries there are. The shop icon is passed as content of each picture, to
 * stand in for it. A day without VISIT_SUMMARY draws nothing.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { mdiStorefrontOutline } from '@mdi/js';
import type { SalesDay } from '../../../../contract/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { getSVGImage } from '../../engine/pictures.ts';

/**
 * Width of a block by the number of blocks, up to three. The pixel taken off makes room for the
 * 1px gap: three blocks take 99.99% less 3px, and their two gaps add 2px, so they stay in one row.
 */
const widths: Record<number, string> = {
  1: 'calc(100% - 1px)',
  2: 'calc(50% - 1px)',
  3: 'calc(33.33% - 1px)',
};

/** The number of visits of each kind, each in a block of its own. */
@Component({
  selector: 'qv-visit-summary',
  imports: [IconComponent, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: 1px;
    }
    .qv-visit-block {
      display: grid;
      justify-items: center;
      align-content: start;
      box-sizing: border-box;
      min-width: min-content;
      padding: var(--space-2) 1px;
      overflow-wrap: break-word;
      text-align: center;
    }
    .qv-visit-figure {
      font-size: var(--text-xl);
      font-weight: 600;
    }
    qv-picture {
      width: 32px;
      height: 32px;
    }
  `,
  template: `
    @for (entry of todaysCallInfo().VISIT_SUMMARY; track $index) {
      <div class="qv-visit-block" [style.width]="blockWidth()">
        <span class="qv-visit-figure">{{ entry.OPTION_VALUE }}</span>
        <qv-picture [src]="getImgUrl(entry.OPTION_TYPE)"><qv-icon [path]="shop" /></qv-picture>
        <span class="avatar-sub-text">{{ entry.OPTION_NAME }}</span>
      </div>
    }
  `,
})
export class VisitSummaryComponent {
  readonly todaysCallInfo = input.required<Partial<SalesDay>>();
  protected readonly shop = mdiStorefrontOutline;
  /**
   * Four or more entries get a quarter each, so five wrap into a row of four and a row of one.
   */
  protected readonly blockWidth = computed(
    () => widths[this.todaysCallInfo().VISIT_SUMMARY?.length ?? 0] ?? 'calc(25% - 1px)',
  );

  getImgUrl(kind: string): string {
    return getSVGImage(`cust_type_${kind}.svg`);
  }
}
