import { computed, signal } from '@angular/core';
import { messageOf } from '../../../base/index.ts';
import type {
  ComponentDashboard,
  DashboardRow,
  DashboardSource,
  DashboardView,
  FilterDefinition,
  TileDefinition,
} from '../../../contract/index.ts';
import type { DashboardService } from './dashboard-service.ts';
import { filtersFrom, getDashboardSubtitle } from './filters.ts';

/** The state of an open dashboard: its view and its filters. */
export class OpenDashboard {
  readonly metadata = signal<ComponentDashboard | null>(null);
  readonly failure = signal('');
  readonly view = signal<DashboardView | null>(null);
  /** The filters, each with the value that was applied last. */
  readonly filters = signal<FilterDefinition[]>([]);
  /** Time at which the user has last asked for new data. */
  readonly wantedAt = signal(0);
  readonly subtitle = computed(() => {
    const metadata = this.metadata();
    if (!metadata) return '';
    const text = getDashboardSubtitle({ ...metadata, filters: { filter: this.filters() } }, this.service.dateFormat);
    return text.replace(/\s+(?=,|$)/g, '').replace(/\s+/g, ' ');
  });
  /** Functions that each close a tile which has replaced another one. The latest is the last. */
  readonly waysBack = new Set<() => void>();
  /** Reports as the user has left them, by the ids of their tiles. */
  readonly keptReports = new Map<string, unknown>();

  constructor(
    readonly name: string,
    private readonly service: DashboardService,
    /** The row that it was opened from: its values are the first ones of the filters. */
    private readonly row: DashboardRow | null = null,
  ) {}

  async load(): Promise<void> {
    this.failure.set('');
    try {
      const metadata = await this.service.getMetadata(this.name);
      this.metadata.set(metadata);
      this.filters.set(this.firstFilters);
      this.view.set(metadata.views.find(({ selected }) => selected) ?? metadata.views[0] ?? null);
    } catch (error) {
      this.failure.set(messageOf(error));
    }
  }

  /** The filters as they are when it opens. */
  get firstFilters(): FilterDefinition[] {
    const filters = this.metadata()?.filters?.filter ?? [];
    return this.row ? filtersFrom(filters, { rowData: this.row }, this.service.dateFormat).filters : filters;
  }

  /** Closes the tile that was opened last in the place of another one. False when there is none. */
  goBack(): boolean {
    const last = [...this.waysBack].at(-1);
    last?.();
    return last !== undefined;
  }

  /** Null where the metadata names a source that it doesn't have. */
  sourceOf({ data_source }: TileDefinition): DashboardSource | null {
    return this.metadata()?.data_sources.find(({ value }) => value === data_source) ?? null;
  }
}
