import { computed, signal } from '@angular/core';
import { messageOf } from '../../../base/index.ts';
import type {
  ComponentDashboard,
  DashboardSource,
  DashboardView,
  FilterDefinition,
  TileDefinition,
} from '../../../contract/index.ts';
import type { DashboardService } from './dashboard-service.ts';
import { getDashboardSubtitle } from './filters.ts';

/** A dashboard as it stands open: which view shows, and what it is filtered by. */
export class OpenDashboard {
  readonly metadata = signal<ComponentDashboard | null>(null);
  readonly failure = signal('');
  readonly view = signal<DashboardView | null>(null);
  /** Each with the value that was applied last. */
  readonly filters = signal<FilterDefinition[]>([]);
  /** When the user has wanted the data afresh. */
  readonly wantedAt = signal(0);
  readonly subtitle = computed(() => {
    const metadata = this.metadata();
    if (!metadata) return '';
    const text = getDashboardSubtitle({ ...metadata, filters: { filter: this.filters() } }, this.service.dateFormat);
    return text.replace(/\s+(?=,|$)/g, '').replace(/\s+/g, ' ');
  });

  /** How many pages show it now. */
  pages = 0;

  constructor(
    readonly name: string,
    private readonly service: DashboardService,
  ) {}

  async load(): Promise<void> {
    this.failure.set('');
    try {
      const metadata = await this.service.getMetadata(this.name);
      this.metadata.set(metadata);
      this.filters.set(metadata.filters?.filter ?? []);
      this.view.set(metadata.views.find(({ selected }) => selected) ?? metadata.views[0] ?? null);
    } catch (error) {
      this.failure.set(messageOf(error));
    }
  }

  /** Null where the metadata names a source that it doesn't have. */
  sourceOf({ data_source }: TileDefinition): DashboardSource | null {
    return this.metadata()?.data_sources.find(({ value }) => value === data_source) ?? null;
  }
}
