/*
 * Turns a list of tabs into a wrapping row of buttons, and describes the tabs and icons that such
 * a list is made of. A tab with a `menu` becomes the trigger of a menu whose entries run their own
 * handlers; a tab without one runs its `handler` on a click. Empty places in either list are
 * skipped. The component keeps no state: which tabs exist and which are hidden both come in
 * through its inputs.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import {
  mdiArrowCollapseVertical,
  mdiArrowExpandVertical,
  mdiChartBox,
  mdiContentSave,
  mdiFileDownload,
  mdiFolderOpen,
  mdiFormatListBulleted,
  mdiMinusBoxOutline,
  mdiPlusBoxOutline,
  mdiRefresh,
  mdiTable,
} from '@mdi/js';
import { IconComponent } from '../../../core/icon.ts';

export interface ToolbarEntry {
  title: string;
  handler: () => void;
}
export interface ToolbarTab {
  /**
   * Serves twice: as the id of the button element, so it must be unique in the whole page, and as
   * the key that is looked up in `hidden`.
   */
  id: string;
  title: string;
  icon: string;
  /**
   * Called only when the tab has no `menu`. Without either the button still shows and a click does
   * nothing. A returned promise is not awaited, so the handler has to deal with its own failures.
   */
  handler?: () => unknown;
  /** Entries of a menu, in place of a handler. Removed ones leave their place empty. */
  menu?: (ToolbarEntry | undefined)[];
}

export const toolbarIcons = {
  open: mdiFolderOpen,
  save: mdiContentSave,
  export: mdiFileDownload,
  grid: mdiTable,
  charts: mdiChartBox,
  fields: mdiFormatListBulleted,
  refresh: mdiRefresh,
  expandAll: mdiArrowExpandVertical,
  collapseAll: mdiArrowCollapseVertical,
  expand: mdiPlusBoxOutline,
  collapse: mdiMinusBoxOutline,
};

/** The toolbar before it is built. A tile replaces `getTabs` to change the tabs; removed ones leave an empty place. */
export interface PivotToolbar {
  /**
   * A property rather than a method, so that it can be assigned. A replacement can call the former
   * function and change the list that it returns.
   */
  getTabs: () => (ToolbarTab | undefined)[];
  readonly icons: typeof toolbarIcons;
}

/** Buttons above a report, as many in a line as there is room for. */
@Component({
  selector: 'qv-pivot-toolbar',
  imports: [IconComponent, MatMenuModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { role: 'toolbar', 'aria-label': 'Report' },
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: flex-start;
      padding-bottom: var(--space-2);
    }
    .qv-pivot-tab {
      /* Longer titles take two lines. */
      width: min-content;
      min-width: 48px;
      min-height: 48px;
      padding: 4px 2px;
      border: 0;
      border-radius: 8px;
      color: var(--ink-soft);
      background: none;
      font-size: var(--text-xs);
      text-align: center;
      cursor: pointer;
    }
    .qv-pivot-tab:is(:hover, :focus-visible) {
      color: var(--mat-sys-primary);
      background: var(--mat-sys-primary-container);
    }
    /* The title below the icon has room for two lines, because a button with a long one may show later. */
    .qv-pivot-tab span {
      display: block;
      min-height: 2.6em;
      line-height: 1.3;
    }
  `,
  template: `
    @for (tab of tabs(); track $index) {
      @if (tab) {
        @let display = hidden().has(tab.id) ? 'none' : 'inline-block';
        @if (tab.menu) {
          <button type="button" class="qv-pivot-tab" [id]="tab.id" [style.display]="display" [matMenuTriggerFor]="menu">
            <qv-icon [path]="tab.icon" />
            <span>{{ tab.title }}</span>
          </button>
          <mat-menu #menu="matMenu">
            @for (entry of tab.menu; track $index) {
              @if (entry) {
                <button mat-menu-item type="button" (click)="entry.handler()">{{ entry.title }}</button>
              }
            }
          </mat-menu>
        } @else {
          <button type="button" class="qv-pivot-tab" [id]="tab.id" [style.display]="display" (click)="tab.handler?.()">
            <qv-icon [path]="tab.icon" />
            <span>{{ tab.title }}</span>
          </button>
        }
      }
    }
  `,
})
export class PivotToolbarComponent {
  /**
   * Change it by passing a new array: a signal input does not notice an edit in place. Empty
   * places still count for `track $index`, so the buttons after a removed tab keep their elements.
   */
  readonly tabs = input.required<(ToolbarTab | undefined)[]>();
  /** Ids of tabs that don't show. */
  readonly hidden = input<ReadonlySet<string>>(new Set());
}
