import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import { mdiDotsVertical, mdiLinkVariant } from '@mdi/js';
import type { DashboardLink } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { PictureComponent } from '../../core/picture.ts';

/** A button with the links of a tile, or of the whole dashboard. */
@Component({
  selector: 'qv-links-menu',
  imports: [IconComponent, MatMenuModule, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .actionIcons {
      width: 24px;
      height: 24px;
      margin: 0;
      padding: 0;
    }
    .qv-link-picture {
      display: inline-block;
      width: 24px;
      margin-right: var(--space-3);
      vertical-align: middle;
    }
  `,
  template: `
    <button
      type="button"
      class="qv-icon-button"
      [attr.aria-label]="label()"
      [matMenuTriggerFor]="menu"
      (menuClosed)="follow()"
    >
      <qv-icon [path]="more" />
    </button>
    <mat-menu #menu="matMenu">
      @for (link of links(); track $index) {
        <button mat-menu-item type="button" class="ang-db-Link" (click)="chosen = link">
          @if (hasPictures()) {
            <span class="qv-link-picture">
              @if (hasPicture(link)) {
                <qv-picture class="actionIcons" [src]="getImgSrc(link)"><qv-icon [path]="fallback" /></qv-picture>
              }
            </span>
          }
          <span class="dashboard-link-title">{{ link.LinkTitle }}</span>
        </button>
      }
    </mat-menu>
  `,
})
export class LinksMenuComponent {
  readonly links = input.required<DashboardLink[]>();
  /** Name of the button for screen readers. */
  readonly label = input('Links');
  readonly choose = output<DashboardLink>();
  protected chosen: DashboardLink | null = null;
  protected readonly more = mdiDotsVertical;
  protected readonly fallback = mdiLinkVariant;

  protected readonly hasPicture = ({ FormNo }: DashboardLink): boolean => FormNo === '1';
  protected readonly hasPictures = computed(() => this.links().some(this.hasPicture));

  /**
   * Follows the chosen link once the menu has closed. Then the focus is at the button again, and returns there when the
   * opened screen closes.
   */
  protected follow(): void {
    if (this.chosen) this.choose.emit(this.chosen);
    this.chosen = null;
  }

  /** A bare file name is a picture of the menus. */
  protected getImgSrc({ Image = '' }: DashboardLink): string {
    return Image.includes('/') ? Image : `/tarvex/images/menuImages/mob/${encodeURIComponent(Image)}`;
  }
}
