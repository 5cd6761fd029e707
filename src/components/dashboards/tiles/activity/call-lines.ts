/*
 * Renders up to three tables for one call. Products and brands are read straight from the input,
 * while the goods on display go through `displays`, which prepares the path of each picture. Every
 * table is guarded by the length of its list, so a missing list and an empty one both leave
 * nothing behind. Within each picture lies a second one with the `broken` image, for a picture
 * that does not load.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { CustomerCall } from '../../../../contract/index.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { getSVGImage } from '../../engine/pictures.ts';

/**
 * Tables for a call, which is a salesperson's visit at a customer: the ordered products and brands, and pictures of the
 * goods on display. An empty one is left out.
 */
@Component({
  selector: 'qv-call-lines',
  imports: [PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    table {
      width: 100%;
      margin-bottom: var(--space-3);
      border-collapse: collapse;
    }
    th,
    td {
      padding: var(--space-2) 4px;
      border-bottom: 1px solid var(--line);
      overflow-wrap: anywhere;
      text-align: start;
    }
    .qv-call-figure {
      text-align: end;
    }
    .qv-call-picture {
      width: 72px;
      height: 72px;
    }
  `,
  template: `
    @if (call().ORDER_DETAILS?.length) {
      <table>
        <tr>
          <th>Product</th>
          <th class="qv-call-figure">Quantity</th>
          <th class="qv-call-figure">Value</th>
        </tr>
        @for (line of call().ORDER_DETAILS; track $index) {
          <tr>
            <td>{{ line.ITEM_DESCR }}</td>
            <td class="qv-call-figure">{{ line.QUANTITY }}</td>
            <td class="qv-call-figure">{{ line.VALUE }}</td>
          </tr>
        }
      </table>
    }
    @if (call().BRAND_DETAILS?.length) {
      <table>
        <tr>
          <th>Brand</th>
          <th class="qv-call-figure">Actual Order</th>
        </tr>
        @for (line of call().BRAND_DETAILS; track $index) {
          <tr>
            <td>{{ line.BRAND_DESCR ?? line.BRAND }}</td>
            <td class="qv-call-figure">{{ line.ORDER_COUNT ?? line.ACTUAL_ORDER }}</td>
          </tr>
        }
      </table>
    }
    @if (displays().length) {
      <table>
        <tr>
          <th>Display Area</th>
          <th>Display Image</th>
        </tr>
        @for (line of displays(); track $index) {
          <tr>
            <td>{{ line.area }}</td>
            <td>
              <qv-picture class="qv-call-picture" [alt]="line.area" [src]="line.picture">
                <qv-picture class="qv-call-picture" alt="The picture could not be loaded" [src]="broken" />
              </qv-picture>
            </td>
          </tr>
        }
      </table>
    }
  `,
})
export class CallLinesComponent {
  /**
   * Pass a new object to show changed data: `displays` is computed again only when this signal
   * changes.
   */
  readonly call = input.required<CustomerCall>();
  /**
   * Looked up once for the component and shared by all rows.
   */
  protected readonly broken = getSVGImage('broken-image.svg');
  /**
   * Gives each path exactly one leading slash: "img/a.png" and "//img/a.png" both become
   * "/img/a.png". A row without an image gets an empty text instead of a lone "/", and still shows
   * its area.
   */
  protected readonly displays = computed(() =>
    (this.call().DISPLAY_DETAILS ?? []).map(({ DISPLAY_AREA, DISPLAY_IMAGE }) => ({
      area: DISPLAY_AREA,
      // The template puts the host's address before the path.
      picture: DISPLAY_IMAGE ? `/${DISPLAY_IMAGE.replace(/^\/+/, '')}` : '',
    })),
  );
}
