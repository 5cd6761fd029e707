/*
 * Fills the header's overlay with a titled dialog that holds either a list of views or the filter
 * screen. A chosen view is written to the shared `OpenDashboard`, from which the page draws its
 * tiles, so it needs no event of its own. The panel can't close itself: it emits `closeOverlay`,
 * and the header then closes the overlay. The keyboard focus moves into the dialog and stays there
 * while it is open.
 */
import { A11yModule } from '@angular/cdk/a11y';
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { mdiCheck, mdiClose } from '@mdi/js';
import type { DashboardView } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import type { OpenDashboard } from '../engine/open-dashboard.ts';
import { FilterScreenComponent } from '../filters/filter-screen.ts';

/** The panel below the header's buttons: the views of a dashboard to choose from, or its filters. */
@Component({
  selector: 'dashboard-panel',
  imports: [A11yModule, FilterScreenComponent, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: contents;
    }
    .qv-panel {
      display: flex;
      flex: 1 1 auto;
      flex-direction: column;
      min-height: 0;
    }
    .filterOpt-panel {
      flex: 1;
      min-height: 0;
    }
    .qv-panel-head {
      display: flex;
      align-items: center;
      padding-left: var(--space-3);
      font-weight: 600;
    }
    .viewTitle {
      flex: 1;
    }
    .viewOpt-type {
      display: flex;
      gap: var(--space-2);
      align-items: center;
      width: 100%;
      min-height: 44px;
      padding: 0 var(--space-3);
      border: 0;
      color: var(--ink);
      background: none;
      text-align: start;
      cursor: pointer;
    }
    .viewOpt-type:hover {
      background: var(--ground);
    }
    .qv-view-mark {
      width: 24px;
    }
  `,
  template: `
    <div class="qv-panel" role="dialog" [attr.aria-label]="title()" cdkTrapFocus cdkTrapFocusAutoCapture>
      <div class="qv-panel-head viewOpt-header">
        <span class="viewTitle">{{ title() }}</span>
        <button
          type="button"
          class="qv-icon-button ang-overlay-close-btn"
          aria-label="Close"
          (click)="closeOverlay.emit()"
        >
          <qv-icon [path]="icons.close" />
        </button>
      </div>
      @if (optSelected() === 'viewOpt') {
        @for (view of dashboard().metadata()?.views; track view.name) {
          <button type="button" class="viewOpt-type" [attr.aria-pressed]="isChosen(view)" (click)="emitOnSelect(view)">
            <span class="qv-view-mark">
              @if (isChosen(view)) {
                <qv-icon [path]="icons.check" />
              }
            </span>
            {{ view.name }}
          </button>
        }
      } @else {
        @defer (on immediate) {
          <filter-screen class="filterOpt-panel" [dashboard]="dashboard()" (done)="closeOverlay.emit()" />
        }
      }
    </div>
  `,
})
export class DashboardPanelComponent {
  readonly dashboard = input.required<OpenDashboard>();
  /**
   * Everything but 'viewOpt' leads to the filter screen, in the template as in `title`.
   */
  readonly optSelected = input.required<'filterOpt' | 'viewOpt'>();
  /**
   * Emitted by the close button, after the choice of a view, and when the filter screen says it is
   * done.
   */
  readonly closeOverlay = output<void>();

  protected readonly icons = { check: mdiCheck, close: mdiClose };
  /**
   * Serves both as the visible heading and as the dialog's name for screen readers.
   */
  protected readonly title = computed(() => (this.optSelected() === 'viewOpt' ? 'View Option' : 'Filter'));
  /**
   * Compares the objects themselves, not their names. The current view must therefore be one of
   * the objects in `metadata().views`; a copy with the same content would get no check mark.
   */
  protected readonly isChosen = (view: DashboardView) => view === this.dashboard().view();

  /**
   * Sets the view before it asks to be closed, so the page below already has the new tiles to draw
   * when the overlay goes away.
   */
  protected emitOnSelect(view: DashboardView): void {
    this.dashboard().view.set(view);
    this.closeOverlay.emit();
  }
}
