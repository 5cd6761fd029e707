/*
 * Turns the configuration of a plugin into an open dashboard, and draws its failure, its header
 * with tiles, or a loading message. The service opens the dashboard, an effect loads it, and the
 * same effect closes it when another takes its place or the component is destroyed. Header and
 * tiles get the same `OpenDashboard` object, whose signals carry the chosen view and the time of
 * the last refresh between them. Whatever the surrounding screen should know leaves through the
 * single output `selected`.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  output,
  untracked,
} from '@angular/core';
import type { DashboardEvent, DashboardLink, DashboardRow, PluginConfig } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { DashboardService } from '../engine/dashboard-service.ts';
import { DashboardLinks } from '../engine/links.ts';
import { DashboardHeaderComponent } from './dashboard-header.ts';
import { DashboardComponentComponent } from './tile.ts';

/** A whole dashboard: its header, and the tiles of the chosen view. */
@Component({
  selector: 'qv-dashboard',
  imports: [DashboardComponentComponent, DashboardHeaderComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      container-type: inline-size;
      min-height: 100%;
      padding: 0 var(--space-3) var(--space-4);
      background: var(--ground);
    }
    .viewContainer-panel {
      display: flex;
      flex-wrap: wrap;
      align-items: flex-start;
      gap: var(--space-3);
    }
    .viewContainer-panel > * {
      flex: 1 1 340px;
    }
    .viewContainer-panel > .qv-tile-full {
      flex-basis: 100%;
    }
    /* Nothing moves after it can be tapped. Only a slow tile lets those after it show before it has its height. */
    .viewContainer-panel > .qv-tile-growing ~ * {
      animation: qv-tile-waiting 3s step-end;
    }
    @keyframes qv-tile-waiting {
      from {
        visibility: hidden;
      }
    }
  `,
  template: `
    @if (dashboard().failure()) {
      <qv-message [failure]="dashboard().failure()" (retry)="dashboard().load()" />
    } @else if (dashboard().view(); as view) {
      <dashboard-header
        [dashboard]="dashboard()"
        [isFilterOutside]="isFilterOutside()"
        (openFilter)="emitEvent({ id: 'filter' })"
        (performLinkAction)="performLinkAction($event)"
      />
      <div class="viewContainer-panel">
        @for (tile of view.tiles; track tile.id) {
          <dashboard-component [class.qv-tile-full]="tile.width === 'full'" [dashboard]="dashboard()" [tile]="tile" />
        }
      </div>
    } @else {
      <qv-message [loading]="true" />
    }
  `,
})
export class DashboardComponent implements PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  /**
   * Carries events told apart by their `id`: 'title' and 'subtitle' with a value, and 'filter'
   * when the surrounding screen should show the filters.
   */
  readonly selected = output<unknown>();
  private readonly service = inject(DashboardService);
  private readonly links = inject(DashboardLinks);
  private readonly compData = computed(() => compDataOf(this.pluginMetadata()));
  /**
   * Opens a dashboard anew whenever the configuration changes. This only obtains the object; the
   * loading is left to the effect in the constructor, because a computed value should not start
   * work that sets signals.
   */
  protected readonly dashboard = computed(() => {
    const [name, targetId] = ['metadataname', 'target-id'].map((key) => String(this.pluginMetadata().get(key)));
    const row = (this.compData().feedData as DashboardRow | undefined) ?? {};
    // A missing record and an empty one are treated alike: both {} and undefined become null,
    // while a record with at least one field is passed on as it is.
    return this.service.open(name!, targetId, Object.keys(row).length ? row : null);
  });
  /** True when the screen around the dashboard shows the filters. On a phone they need the whole screen. */
  protected readonly isFilterOutside = computed(() => this.compData().filterOutside === 'true');

  constructor() {
    // Without a network a dashboard fails to open. It opens by itself when the network is back, as its tiles do.
    const online = () => this.dashboard().failure() && void this.dashboard().load();
    window.addEventListener('online', online);
    // Needs the very function that was added, which is why it has a name. Otherwise the window
    // would keep the listener, and through it this component, after the component is gone.
    inject(DestroyRef).onDestroy(() => window.removeEventListener('online', online));
    // Only a change of the dashboard itself may run this again. `load` is untracked, since signals
    // that it reads would otherwise restart the effect. The constant matters for the cleanup: by
    // then `this.dashboard()` may already be the next dashboard, and the earlier one is to be
    // closed.
    effect((onCleanup) => {
      const dashboard = this.dashboard();
      untracked(() => void dashboard.load());
      onCleanup(() => this.service.close(dashboard));
    });
    // Says nothing until the metadata are there. After that, a change of either the metadata or
    // the subtitle sends both events again, so a listener must accept a title it already has.
    effect(() => {
      const { metadata, subtitle } = this.dashboard();
      if (!metadata()) return;
      this.emitEvent({ id: 'title', value: metadata()!.title });
      this.emitEvent({ id: 'subtitle', value: subtitle() });
    });
  }

  /**
   * Leaves the decision to the open dashboard and returns its answer unchanged.
   */
  goBack(): boolean {
    return this.dashboard().goBack();
  }

  protected emitEvent(event: DashboardEvent): void {
    this.selected.emit(event);
  }
  /** Follows a link of the whole dashboard: "CL" runs a function, "A" opens a component, others open a screen. */
  protected performLinkAction(link: DashboardLink): void {
    // No tile and no record belong to such a link, hence the null arguments and the empty object
    // name. A link of type '3', for example, ends in the last branch. Links of a tile take a
    // similar path in `TileBodyComponent`, which adds the chosen record and may ask the user to
    // select one first.
    if (link.LinkType === 'CL') this.links.invokeClientLink(link);
    else if (link.LinkType === 'A') this.links.invokeComponentLink(link, null, null);
    else void this.links.invokeDashboardLink(link, null, '');
  }
}
