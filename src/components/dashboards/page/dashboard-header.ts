import { A11yModule } from '@angular/cdk/a11y';
import { OverlayModule } from '@angular/cdk/overlay';
import { ChangeDetectionStrategy, Component, computed, input, output, signal } from '@angular/core';
import { mdiCheck, mdiClose, mdiFilterVariant, mdiRefresh, mdiViewDashboardOutline } from '@mdi/js';
import type { DashboardLink, DashboardView } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import type { OpenDashboard } from '../engine/open-dashboard.ts';
import { FilterScreenComponent } from '../filters/filter-screen.ts';
import { LinksMenuComponent } from './links-menu.ts';

type Panel = 'filterOpt' | 'viewOpt';
/** Width and height of the panels that open below the buttons. */
const sizes: Record<Panel, [width: number, height: number]> = { filterOpt: [320, 400], viewOpt: [200, 200] };

/** Subtitle of a dashboard, and the buttons for its filters, views, links and a refresh. */
@Component({
  selector: 'dashboard-header',
  imports: [A11yModule, FilterScreenComponent, IconComponent, LinksMenuComponent, MessageComponent, OverlayModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      align-items: center;
      min-height: 52px;
    }
    .qv-subtitle {
      flex: 1;
      color: var(--ink-soft);
    }
    .ang-overlay-panel {
      display: flex;
      flex-direction: column;
      width: 100%;
      max-width: calc(100vw - 16px);
      max-height: calc(100vh - 16px);
      margin: 0 auto;
      overflow: auto;
      border-radius: var(--radius);
      background: var(--paper);
      box-shadow: var(--shadow-high);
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
    <span class="qv-subtitle">{{ dashboard().subtitle() }}</span>
    @if (dashboard().filters().length) {
      <button
        #filter="cdkOverlayOrigin"
        id="OPTtrialbalance"
        type="button"
        class="qv-icon-button"
        cdkOverlayOrigin
        title="Click here for search scope"
        aria-label="Filter"
        (click)="isFilterOutside() ? openFilter.emit() : toggleOverlay('filterOpt', filter)"
      >
        <qv-icon [path]="icons.filter" />
      </button>
    }
    @if (data().length > 1) {
      <button
        #view="cdkOverlayOrigin"
        type="button"
        class="qv-icon-button"
        cdkOverlayOrigin
        aria-label="Views"
        (click)="toggleOverlay('viewOpt', view)"
      >
        <qv-icon [path]="icons.view" />
      </button>
    }
    <button
      id="qvRefreshIcon"
      type="button"
      class="qv-icon-button fixed-refresh"
      aria-label="Refresh"
      (click)="refreshComponents()"
    >
      <qv-icon [path]="icons.refresh" />
    </button>
    @if (dashboard().metadata()?.links?.length) {
      <qv-links-menu [links]="dashboard().metadata()!.links!" (choose)="performLinkAction.emit($event)" />
    }
    @if (trigger(); as origin) {
      <ng-template
        cdkConnectedOverlay
        cdkConnectedOverlayHasBackdrop
        cdkConnectedOverlayPush
        cdkConnectedOverlayBackdropClass="dashboard-backdrop"
        [cdkConnectedOverlayOrigin]="origin"
        [cdkConnectedOverlayOpen]="isOverlayOpen()"
        [cdkConnectedOverlayWidth]="size()[0]"
        (backdropClick)="closeOverlay()"
        (detach)="closeOverlay()"
      >
        <div
          class="ang-overlay-panel"
          role="dialog"
          [attr.aria-label]="title()"
          [style.height.px]="size()[1]"
          cdkTrapFocus
          cdkTrapFocusAutoCapture
        >
          <div class="qv-panel-head viewOpt-header">
            <span class="viewTitle">{{ title() }}</span>
            <button
              type="button"
              class="qv-icon-button ang-overlay-close-btn"
              aria-label="Close"
              (click)="closeOverlay()"
            >
              <qv-icon [path]="icons.close" />
            </button>
          </div>
          @if (optSelected() === 'viewOpt') {
            @for (view of data(); track view.name) {
              <button
                type="button"
                class="viewOpt-type"
                [attr.aria-pressed]="isChosen(view)"
                (click)="emitOnSelect(view)"
              >
                <span class="qv-view-mark">
                  @if (isChosen(view)) {
                    <qv-icon [path]="icons.check" />
                  }
                </span>
                {{ view.name }}
              </button>
            }
          } @else {
            @defer {
              <filter-screen class="filterOpt-panel" [dashboard]="dashboard()" (done)="closeOverlay()" />
            } @loading {
              <qv-message [loading]="true" />
            } @error {
              <qv-message failure="The filters could not be loaded. Please check the network." />
            }
          }
        </div>
      </ng-template>
    }
  `,
})
export class DashboardHeaderComponent {
  readonly dashboard = input.required<OpenDashboard>();
  readonly isFilterOutside = input(false);
  readonly openFilter = output<void>();
  readonly performLinkAction = output<DashboardLink>();

  protected readonly icons = {
    filter: mdiFilterVariant,
    view: mdiViewDashboardOutline,
    refresh: mdiRefresh,
    check: mdiCheck,
    close: mdiClose,
  };
  protected readonly data = computed(() => this.dashboard().metadata()?.views ?? []);
  protected readonly optSelected = signal<Panel>('viewOpt');
  protected readonly trigger = signal<never | null>(null);
  protected readonly isOverlayOpen = signal(false);
  protected readonly size = computed(() => sizes[this.optSelected()]);
  protected readonly title = computed(() => (this.optSelected() === 'viewOpt' ? 'View Option' : 'Filter'));
  protected readonly isChosen = (view: DashboardView) => view === this.dashboard().view();

  protected toggleOverlay(kind: Panel, button: unknown): void {
    this.optSelected.set(kind);
    this.trigger.set(button as never);
    this.isOverlayOpen.update((open) => !open);
  }
  protected closeOverlay(): void {
    this.isOverlayOpen.set(false);
  }
  protected emitOnSelect(view: DashboardView): void {
    this.dashboard().view.set(view);
    this.closeOverlay();
  }
  protected refreshComponents(): void {
    this.dashboard().wantedAt.set(Date.now());
  }
}
