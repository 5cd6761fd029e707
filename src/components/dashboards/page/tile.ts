import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  Injector,
  input,
  signal,
  untracked,
} from '@angular/core';
import { plainAlert } from '../../../base/index.ts';
import type { DashboardRow, FilterDefinition, TileDefinition } from '../../../contract/index.ts';
import { DashboardService } from '../engine/dashboard-service.ts';
import { currentOf, filtersFrom, suitingRows } from '../engine/filters.ts';
import { DashboardLinks } from '../engine/links.ts';
import type { OpenDashboard } from '../engine/open-dashboard.ts';
import { textIn } from '../engine/rows.ts';
import type { CompositeDrillDownEvent, DrillDownEvent } from '../engine/tile-kind.ts';
import { TileBodyComponent } from './tile-body.ts';

/** A tile that was opened over another one. */
interface OpenedTile {
  tile: TileDefinition;
  event: DrillDownEvent | CompositeDrillDownEvent;
  /** The row that was tapped. */
  row: DashboardRow;
  /** Filters of the dashboard that let the row pass when it was tapped. */
  passed: string[];
  focusBefore: Element | null;
  /** Scrolls the page to where it was when the row was tapped. */
  scrollBack: () => void;
  close: () => void;
}

/** Notes how far the page around an element is scrolled, and returns a function that scrolls it back there. */
function keepPlace(element: Element): () => void {
  const places: [around: Element, top: number][] = [];
  for (let around = element.parentElement; around; around = around.parentElement)
    if (around.scrollTop) places.push([around, around.scrollTop]);
  return () => places.forEach(([around, top]) => (around.scrollTop = top));
}

/** One place of a dashboard: a tile, and those that were opened over it. Only the last one is visible. */
@Component({
  selector: 'dashboard-component',
  imports: [TileBodyComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      min-width: 0;
      padding: 0 var(--space-3) var(--space-3);
      border-radius: var(--radius);
      background: var(--paper);
      box-shadow: var(--shadow);
    }
  `,
  template: `
    @for (level of levels(); track level.key) {
      <qv-tile-body
        [hidden]="!$last"
        [isFront]="$last"
        [dashboard]="dashboard()"
        [tile]="level.tile"
        [filters]="level.filters"
        [event]="level.event"
        (openDrillDown)="isFront(level.key) && openDrillDown($event)"
        (openCompositeDrillDown)="isFront(level.key) && openCompositeDrillDown($event)"
        (closeDrillDown)="closeDrillDown()"
      />
    }
  `,
})
export class DashboardComponentComponent {
  readonly dashboard = input.required<OpenDashboard>();
  readonly tile = input.required<TileDefinition>();
  private readonly service = inject(DashboardService);
  private readonly links = inject(DashboardLinks);
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly drillDowns = signal<OpenedTile[]>([]);

  /** Each opened tile is filtered by the one below it, so that all follow the filters of the dashboard. */
  protected readonly levels = computed(() => {
    let filters = this.dashboard().filters();
    const first = { key: 'tile' as unknown, tile: this.tile(), filters, event: null as OpenedTile['event'] | null };
    const others = this.drillDowns().map((opened) => {
      filters = this.filtersOf(opened, filters);
      return { key: opened as unknown, tile: opened.tile, filters, event: opened.event };
    });
    return [first, ...others];
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => this.closeFrom(0));
    // A tile closes when the dashboard no longer shows the row that it was opened from.
    effect(() => {
      const filters = this.dashboard().filters();
      untracked(() => {
        const isExcluded = ({ row, passed }: OpenedTile) => passed.some((name) => !this.lets(filters, name, row));
        const place = this.drillDowns().findIndex(isExcluded);
        if (place >= 0) this.closeFrom(place);
      });
    });
  }

  private lets(filters: FilterDefinition[], name: string, row: DashboardRow): boolean {
    const filter = filters.filter(({ col_name }) => col_name === name);
    return suitingRows([row], filter, this.service.dateFormat).length > 0;
  }

  private filtersOf({ tile, event, row }: OpenedTile, below: FilterDefinition[]): FilterDefinition[] {
    const { dateFormat } = this.service;
    const above = below.map((filter) => ({
      ...filter,
      changedValue: filter.changedValue ?? currentOf(filter, dateFormat),
    }));
    const wanted = tile.filters?.filter ?? this.dashboard().filters();
    const { filters } = filtersFrom(wanted, { rowData: row, _appliedFilters: above }, dateFormat);
    if (!('filtercolumn' in event)) return filters;
    const own = {
      col_name: event.filtercolumn,
      col_descr: '',
      type: '1',
      changedValue: [textIn(row, event.filtercolumn)],
    };
    return [...filters.filter(({ col_name }) => col_name.toUpperCase() !== own.col_name.toUpperCase()), own];
  }

  /** Whether a tile is the last one. The second click of a double click may still reach the tile below it. */
  protected isFront(key: unknown): boolean {
    return this.levels().at(-1)!.key === key;
  }

  /** Opens the linked tile over this one. A name that the dashboard doesn't hold opens as a dashboard of its own. */
  protected openDrillDown(event: DrillDownEvent): void {
    const { linkMetadata, column, value, rowData: row = { [column]: value } } = event;
    const tile = this.dashboard().metadata()?.drill_downs?.[linkMetadata];
    if (tile) return this.open(tile, event, row);
    const link = { LinkType: 'A', LinkForm: 'DASHBOARD', LinkTitle: linkMetadata, TargetObject: linkMetadata };
    this.links.invokeComponentLink(link, row, null);
  }
  protected openCompositeDrillDown(event: CompositeDrillDownEvent): void {
    if (!event.isDrillDownFromComposite) return this.openDrillDown(event);
    const tile = this.dashboard().metadata()?.drill_downs?.[event.compositeId];
    if (tile) this.open(tile, event, event.rowData);
    else plainAlert(`The dashboard has no part "${event.compositeId}".`);
  }

  private open(tile: TileDefinition, event: OpenedTile['event'], row: DashboardRow): void {
    const filters = this.dashboard().filters();
    const passed = filters.map(({ col_name }) => col_name).filter((name) => this.lets(filters, name, row));
    const focusBefore = this.element.contains(document.activeElement) ? document.activeElement : null;
    const close = () => this.closeFrom(this.drillDowns().indexOf(opened));
    const opened: OpenedTile = { tile, event, row, passed, focusBefore, scrollBack: keepPlace(this.element), close };
    this.drillDowns.update((tiles) => [...tiles, opened]);
    this.dashboard().waysBack.add(close);
    const findHead = () => [...this.element.querySelectorAll('.ang-drilldown-close-btn')].at(-1);
    this.afterDrawing(() => findHead()?.scrollIntoView({ block: 'nearest' }));
    if (focusBefore) this.focus(findHead);
  }

  protected closeDrillDown(): void {
    this.drillDowns().at(-1)?.close();
  }
  private closeFrom(place: number): void {
    const closing = this.drillDowns().slice(place);
    if (!closing.length) return;
    for (const { close } of closing) this.dashboard().waysBack.delete(close);
    const hadFocus = this.element.contains(document.activeElement);
    this.drillDowns.update((tiles) => tiles.slice(0, place));
    this.afterDrawing(closing[0]!.scrollBack);
    if (hadFocus) this.focus(() => closing[0]!.focusBefore);
  }

  /** Moves the focus after the next drawing, which hides or removes the focused element. */
  private focus(find: () => Element | null | undefined): void {
    this.afterDrawing(() => (find() as HTMLElement | null | undefined)?.focus({ preventScroll: true }));
  }
  private afterDrawing(task: () => void): void {
    afterNextRender(task, { injector: this.injector });
  }
}
