import { computed, signal } from '@angular/core';
import type {
  ComponentDashboard,
  DashboardRow,
  DashboardSource,
  DashboardView,
  FilterDefinition,
  TileDefinition,
} from '../../../contract/index.ts';
import { drawBeforePaint } from '../../core/application.ts';
import { Attempt } from '../../core/attempt.ts';
import type { DashboardService } from './dashboard-service.ts';
import { filtersFrom, getDashboardSubtitle } from './filters.ts';

/** The state of an open dashboard, which its tiles and its filter panel share. */
export class OpenDashboard {
  readonly metadata = signal<ComponentDashboard | null>(null);
  private readonly loading = new Attempt();
  readonly failure = this.loading.failure.asReadonly();
  readonly view = signal<DashboardView | null>(null);
  /** The filters, each with the value that was applied last. */
  readonly filters = signal<FilterDefinition[]>([]);
  /** Time at which the user last asked for new data, in milliseconds. Tiles load data that are older again. */
  readonly refreshedAt = signal(0);
  readonly subtitle = computed(() => {
    const metadata = this.metadata();
    if (!metadata) return '';
    const text = getDashboardSubtitle({ ...metadata, filters: { filter: this.filters() } }, this.service.dateFormat);
    return text.replace(/\s+(?=,|$)/g, '').replace(/\s+/g, ' ');
  });
  /** Functions that each close a tile which was opened over another one. Back runs the one that was added last. */
  readonly backActions = new Set<() => void>();
  /** States that tiles keep while the dashboard is open, such as reports with the user's changes. */
  readonly tileStates = new Map<string, unknown>();

  constructor(
    readonly name: string,
    private readonly service: DashboardService,
    /** The row that the dashboard was opened from. The filters begin with its values. */
    private readonly row: DashboardRow | null = null,
  ) {}

  async load(): Promise<void> {
    const ask = () => this.service.getMetadata(this.name);
    await this.loading.load(ask, (metadata) => {
      this.metadata.set(metadata);
      this.filters.set(this.initialFilters);
      this.view.set(metadata.views.find(({ selected }) => selected) ?? metadata.views[0] ?? null);
    });
    drawBeforePaint();
  }

  /** The filters with the values that they have when the dashboard opens. */
  get initialFilters(): FilterDefinition[] {
    const filters = this.metadata()?.filters?.filter ?? [];
    return this.row ? filtersFrom(filters, { rowData: this.row }, this.service.dateFormat).filters : filters;
  }

  /** Closes the tile that was opened last over another one. Returns false when there is none. */
  goBack(): boolean {
    const last = [...this.backActions].at(-1);
    last?.();
    return last !== undefined;
  }

  /** The data source of a tile; null when the metadata have no source of that name. */
  sourceOf({ data_source }: TileDefinition): DashboardSource | null {
    return this.metadata()?.data_sources.find(({ value }) => value === data_source) ?? null;
  }
}
