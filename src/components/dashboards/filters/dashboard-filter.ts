/*
 * Finds or opens the dashboard that the plugin's configuration names and shows its filters, or a
 * message with a retry when its metadata failed to load. The filter screen writes applied filters
 * into the `OpenDashboard` itself, so whoever shares that object sees them. The same list then
 * leaves through `selected` for the surrounding app.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, input, output, untracked } from '@angular/core';
import type { FilterDefinition, PluginConfig } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { DashboardService } from '../engine/dashboard-service.ts';
import { FilterScreenComponent } from './filter-screen.ts';

/** The filters of a dashboard, for a screen of the app that shows them apart from it. */
@Component({
  selector: 'qv-dashboard-filter',
  imports: [FilterScreenComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host,
    .dashboard-filter,
    filter-screen {
      display: flex;
      flex-direction: column;
      height: 100%;
    }
  `,
  template: `
    <div class="dashboard-filter">
      @if (dashboard().failure()) {
        <qv-message [failure]="dashboard().failure()" (retry)="dashboard().load()" />
      } @else {
        <filter-screen
          [dashboard]="dashboard()"
          [deviceType]="deviceType()"
          [dateFormat]="dateFormat()"
          (done)="onFilterDone($event)"
        />
      }
    </div>
  `,
})
export class DashboardFilterComponent implements PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();
  private readonly service = inject(DashboardService);
  protected readonly deviceType = computed(() => String(this.pluginMetadata().get('deviceType') ?? ''));
  /**
   * An empty text in the configuration also falls back to the format of the service.
   */
  protected readonly dateFormat = computed(
    () => (this.pluginMetadata().get('dateFormat') as string | null) || this.service.dateFormat,
  );
  /** The dashboard in the given target, or else the one that was opened last under the name. */
  protected readonly dashboard = computed(() => {
    const name = String(this.pluginMetadata().get('metadataname'));
    const targetId = this.pluginMetadata().get('dashboardTarget') as string | undefined;
    // A given target skips the search by name, because another dashboard of that name may be the
    // one opened last.
    const openDashboard = targetId ? undefined : this.service.findLast(name);
    return openDashboard ?? this.service.open(name, targetId);
  });

  constructor() {
    // Loads only a dashboard without metadata, since `load` would set the filters back to their
    // initial values. The check is untracked: `load` sets `metadata`, and the effect should run
    // again only for another dashboard.
    effect(() => {
      const dashboard = this.dashboard();
      untracked(() => dashboard.metadata() || void dashboard.load());
    });
  }
  onFilterDone(result: FilterDefinition[]): void {
    this.selected.emit(result);
  }
}
