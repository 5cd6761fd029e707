import { afterNextRender, ChangeDetectionStrategy, Component, computed, input, output, viewChild } from '@angular/core';
import { MatMenuModule, MatMenuTrigger } from '@angular/material/menu';
import { mdiDotsVertical, mdiLinkVariant } from '@mdi/js';
import type { DashboardLink } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { PictureComponent } from '../../core/picture.ts';

/**
 * The menu of a `qv-links-menu`, which loads it when its button is first pressed. The menu has a button of its own,
 * which takes the place of that one, and opens as soon as it is drawn.
 */
@Component({
  selector: 'qv-loaded-links-menu',
  imports: [IconComponent, MatMenuModule, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: contents;
    }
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
      (menuClosed)="followChosenLink()"
    >
      <qv-icon [path]="more" />
    </button>
    <mat-menu #menu="matMenu">
      @for (link of links(); track $index) {
        <button mat-menu-item type="button" class="ang-db-Link" (click)="chosenLink = link">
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
export class LoadedLinksMenuComponent {
  readonly links = input.required<DashboardLink[]>();
  readonly label = input.required<string>();
  /** How the button was pressed. Only for the keyboard, the first link is marked. */
  readonly openedBy = input.required<'mouse' | 'keyboard'>();
  readonly choose = output<DashboardLink>();
  private readonly trigger = viewChild.required(MatMenuTrigger);
  protected chosenLink: DashboardLink | null = null;
  protected readonly more = mdiDotsVertical;
  protected readonly fallback = mdiLinkVariant;

  constructor() {
    afterNextRender(() => {
      const trigger = this.trigger();
      trigger.openMenu();
      trigger.menu?.focusFirstItem(this.openedBy());
    });
  }

  /** The suite says by the `FormNo` whether a link has a picture. */
  protected readonly hasPicture = ({ FormNo }: DashboardLink): boolean => FormNo === '1';
  protected readonly hasPictures = computed(() => this.links().some(this.hasPicture));

  /**
   * Follows the chosen link once the menu has closed. Then the focus is at the button again, and returns there when the
   * opened screen closes.
   */
  protected followChosenLink(): void {
    if (this.chosenLink) this.choose.emit(this.chosenLink);
    this.chosenLink = null;
  }

  /** Address of a link's picture. A bare file name is one of the menu pictures. */
  protected getImgSrc({ Image = '' }: DashboardLink): string {
    return Image.includes('/') ? Image : `/tarvex/images/menuImages/mob/${encodeURIComponent(Image)}`;
  }
}
