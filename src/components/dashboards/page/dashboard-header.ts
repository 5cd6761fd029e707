/*
 * Shows the subtitle and a row of buttons, and opens one shared overlay for either the filters or
 * the views. A press stores which panel is wanted and which button it hangs from, toggles the
 * overlay and starts loading the panel's code. Until that code is there, the overlay shows a
 * loading or failure message in the panel's place. Nothing is loaded from the server here: a
 * refresh only changes a signal of the shared `OpenDashboard`, and a chosen link is passed on to
 * the parent.
 */
import { CdkConnectedOverlay, CdkOverlayOrigin } from '@angular/cdk/overlay';
import { ChangeDetectionStrategy, Component, computed, input, output, signal } from '@angular/core';
import { mdiFilterOutline, mdiRefresh, mdiViewDashboardOutline } from '@mdi/js';
import type { DashboardLink } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import type { OpenDashboard } from '../engine/open-dashboard.ts';
import { DashboardPanelComponent } from './dashboard-panel.ts';
import { LinksMenuComponent } from './links-menu.ts';

/** A panel below the buttons: the filters, or the views to choose from. */
type Panel = 'filterOpt' | 'viewOpt';
/** Width and height of the panels, in pixels. */
const panelSizes: Record<Panel, [width: number, height: number]> = { filterOpt: [320, 400], viewOpt: [200, 200] };

/** Subtitle of a dashboard, and the buttons for its filters, views, links and a refresh. */
@Component({
  selector: 'dashboard-header',
  imports: [
    CdkConnectedOverlay,
    CdkOverlayOrigin,
    DashboardPanelComponent,
    IconComponent,
    LinksMenuComponent,
    MessageComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      align-items: center;
      min-height: 52px;
    }
    .qv-subtitle {
      flex: 1;
      padding-block: var(--space-2);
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
        <div class="ang-overlay-panel" [style.height.px]="size()[1]">
          @if (loadedPanels().includes(optSelected())) {
            @defer (on immediate) {
              <dashboard-panel
                [dashboard]="dashboard()"
                [optSelected]="optSelected()"
                (closeOverlay)="closeOverlay()"
              />
            }
          } @else {
            <qv-message [loading]="!loading.failure()" [failure]="loading.failure()" (retry)="loadPanel()" />
          }
        </div>
      </ng-template>
    }
  `,
})
export class DashboardHeaderComponent {
  /**
   * Filters, views, subtitle and links are all read from this object, so the header follows its
   * signals and keeps no copies.
   */
  readonly dashboard = input.required<OpenDashboard>();
  /** True when the screen around the dashboard shows the filters. `openFilter` asks for them then. */
  readonly isFilterOutside = input(false);
  readonly openFilter = output<void>();
  readonly performLinkAction = output<DashboardLink>();

  /**
   * The filter button is drawn only if there are filters, and the views button only from two views
   * on, since a single view leaves nothing to choose.
   */
  protected readonly icons = {
    filter: mdiFilterOutline,
    view: mdiViewDashboardOutline,
    refresh: mdiRefresh,
  };
  /** The dashboard's views. */
  protected readonly data = computed(() => this.dashboard().metadata()?.views ?? []);
  /**
   * The first value is never seen: the overlay's template waits for `trigger`, which is set
   * together with this signal.
   */
  protected readonly optSelected = signal<Panel>('viewOpt');
  /** The pressed button, below which the panel opens. */
  protected readonly trigger = signal<CdkOverlayOrigin | null>(null);
  /**
   * Has to follow the overlay when that is detached by itself. If this stayed true, the next press
   * would turn it to false and open nothing.
   */
  protected readonly isOverlayOpen = signal(false);
  /**
   * For 'filterOpt' this gives [320, 400]: the overlay is 320 pixels wide and the panel in it 400
   * high, unless the window is too small for that.
   */
  protected readonly size = computed(() => panelSizes[this.optSelected()]);
  /** Panels whose code has loaded. */
  protected readonly loadedPanels = signal<readonly Panel[]>([]);
  /**
   * While its failure is empty the overlay shows the loading state. Otherwise it shows the
   * failure, with a retry that calls `loadPanel` again.
   */
  protected readonly loading = new Attempt();

  /**
   * Points the single overlay at the pressed button and opens or closes it. A first press on the
   * filter button gives 'filterOpt', that button as origin, and an open overlay.
   */
  protected toggleOverlay(kind: Panel, button: CdkOverlayOrigin): void {
    this.optSelected.set(kind);
    this.trigger.set(button);
    this.isOverlayOpen.update((open) => !open);
    // Must follow the change of `optSelected`, from which `loadPanel` reads at once which panel to
    // load.
    void this.loadPanel();
  }
  /** Loads the code of the panel before it is drawn, because a `@defer` that has failed once never tries again. */
  protected async loadPanel(): Promise<void> {
    // Kept in a constant, because the user may open the other panel during the load. The code that
    // arrives must be recorded for the panel it was requested for.
    const kind = this.optSelected();
    if (this.loadedPanels().includes(kind)) return;
    const parts = () =>
      Promise.all([
        import('./dashboard-panel.ts'),
        kind === 'filterOpt' && import('../filters/filter-screen.ts'),
      ]).catch(() => {
        throw new Error('This could not be loaded. Please check the network.');
      });
    // Runs only after the imports have succeeded. The list is replaced and not changed in place,
    // as a signal given the same array would not tell the template to swap the message for the
    // panel.
    await this.loading.load(parts, () => this.loadedPanels.update((kinds) => [...kinds, kind]));
  }
  /**
   * Called for a tap beside the panel, for a detached overlay and by the panel itself. A second
   * call changes nothing. `trigger` keeps its button, so the overlay's template stays for the next
   * opening.
   */
  protected closeOverlay(): void {
    this.isOverlayOpen.set(false);
  }
  protected refreshComponents(): void {
    // Tile bodies compare this time with that of the data they hold. Data requested at 1000 are
    // older than a refresh at 5000, so they are loaded again; a tile covered by another one waits
    // until it is in front.
    this.dashboard().refreshedAt.set(Date.now());
  }
}
