import { ChangeDetectionStrategy, Component, computed, input, output, signal } from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import { mdiClose, mdiDotsVertical } from '@mdi/js';
import type { DashboardRow } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { PictureComponent } from '../../core/picture.ts';
import { getSVGImage } from '../../dashboards/engine/pictures.ts';
import type { GroupTotal } from '../../dashboards/tiles/table/totals.ts';
import { SellPerformanceComponent } from './sell-performance.ts';

/** Something that the pane can show beside a form. */
export interface PaneOption {
  title: string;
  image: string;
  _opened: boolean;
}

/** Shows the sales beside the plan while the pane is open. */
@Component({
  selector: 'sell-option-panel',
  imports: [SellPerformanceComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (_opened()) {
      <sell-performance
        [ELEMENT_DATA]="dashBoardData()"
        [period]="period()"
        [definedCellTotalJson]="definedCellTotalJson()"
      />
    }
  `,
})
export class SellOptionPanelComponent {
  readonly _opened = input(false);
  readonly dashBoardData = input<DashboardRow[]>([]);
  readonly definedCellTotalJson = input<Readonly<Record<string, GroupTotal>>>({});
  readonly period = input('');
}

/** Offers the options of a form as pictures, or in a menu where there is little room, and shows the open option. */
@Component({
  selector: 'sell-side-pane',
  imports: [IconComponent, MatMenuModule, PictureComponent, SellOptionPanelComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './side-pane.css',
  template: `
    @if (selectedOpt(); as option) {
      <header class="qv-pane-head">
        <h2>{{ option.title }}</h2>
        <button type="button" class="qv-pane-close" (click)="_toggleSidebar(option)">
          <qv-icon [path]="cross" />
          Close
        </button>
      </header>
      <sell-option-panel
        [_opened]="option._opened"
        [dashBoardData]="dashBoardData()"
        [definedCellTotalJson]="definedCellTotalJson()"
        [period]="period()"
      />
    } @else {
      <div class="qv-pane-icons">
        @for (option of options(); track option.title) {
          <button
            type="button"
            class="qv-icon-button"
            [title]="option.title"
            [attr.aria-label]="option.title"
            [class.sidepane-opened]="option._opened"
            (click)="_toggleSidebar(option)"
          >
            <qv-picture class="qv-pane-picture" [src]="pictureOf(option.image)" />
          </button>
        }
      </div>
      <button type="button" class="qv-icon-button qv-pane-more" aria-label="More" [matMenuTriggerFor]="menu">
        <qv-icon [path]="more" />
      </button>
      <mat-menu #menu="matMenu">
        @for (option of options(); track option.title) {
          <button mat-menu-item type="button" (click)="_toggleSidebar(option)">{{ option.title }}</button>
        }
      </mat-menu>
    }
  `,
})
export class SellSidePaneComponent {
  /** Sell-out by item group, and the planned totals that take the place of the month's figures in it. */
  readonly dashBoardData = input<DashboardRow[]>([]);
  readonly definedCellTotalJson = input<Readonly<Record<string, GroupTotal>>>({});
  /** "March 2027" */
  readonly period = input('');
  /** Emits whether an option is open now. */
  readonly optionChange = output<boolean>();

  protected readonly cross = mdiClose;
  protected readonly more = mdiDotsVertical;
  protected readonly pictureOf = getSVGImage;
  protected readonly options = signal<PaneOption[]>([
    { title: 'Sell-out performance', image: 'target.svg', _opened: false },
  ]);
  protected readonly selectedOpt = computed(() => this.options().find(({ _opened }) => _opened));

  /** Opens an option in place of another one, and closes the open one. */
  _toggleSidebar({ title, _opened }: PaneOption): void {
    this.options.update((options) => options.map((one) => ({ ...one, _opened: one.title === title && !_opened })));
    this.optionChange.emit(!_opened);
  }

  /** False when nothing is open. */
  close(): boolean {
    const option = this.selectedOpt();
    if (option) this._toggleSidebar(option);
    return Boolean(option);
  }
}
