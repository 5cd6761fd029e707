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
  viewChildren,
} from '@angular/core';
import { plainAlert } from '../../../base/index.ts';
import type { DashboardRow, FilterDefinition, TileDefinition } from '../../../contract/index.ts';
import { DashboardService } from '../engine/dashboard-service.ts';
import { currentValueOf, filtersFrom, filteredRows } from '../engine/filters.ts';
import { DashboardLinks } from '../engine/links.ts';
import type { OpenDashboard } from '../engine/open-dashboard.ts';
import { textIn } from '../engine/rows.ts';
import type { BoardDrillDownEvent, DrillDownEvent } from '../engine/tile-kind.ts';
import { TileBodyComponent } from './tile-body.ts';

/** A tile that was opened over another one. */
interface OpenedTile {
  tile: TileDefinition;
  event: DrillDownEvent | BoardDrillDownEvent;
  /** The row that was tapped. */
  row: DashboardRow;
  /** Filters of the dashboard that let the row pass when it was tapped. */
  passedFilters: string[];
  focusBefore: Element | null;
  /** Scrolls the page to where it was when the row was tapped. */
  scrollBack: () => void;
  close: () => void;
}

/** Notes how far the elements around an element are scrolled, and returns a function that scrolls them back there. */
function noteScrollPosition(element: Element): () => void {
  const positions: [around: Element, top: number][] = [];
  for (let ancestor = element.parentElement; ancestor; ancestor = ancestor.parentElement)
    if (ancestor.scrollTop) positions.push([ancestor, ancestor.scrollTop]);
  return () => positions.forEach(([ancestor, top]) => (ancestor.scrollTop = top));
}

/** A tile of a dashboard with the tiles that were opened over it. Only the last one is visible. */
@Component({
  selector: 'dashboard-component',
  imports: [TileBodyComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '[class.qv-tile-growing]': 'isGrowing()' },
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
  private readonly bodies = viewChildren(TileBodyComponent);
  protected readonly isGrowing = computed(() => this.bodies().at(-1)?.isGrowing() ?? true);
  private readonly drillDowns = signal<OpenedTile[]>([]);

  /**
   * The tile and those over it, the lowest first. Each gets its filters from the one below it, so that all follow the
   * filters of the dashboard.
   */
  protected readonly levels = computed(() => {
    let filters = this.dashboard().filters();
    const first = { key: 'tile' as unknown, tile: this.tile(), filters, event: null as OpenedTile['event'] | null };
    const others = this.drillDowns().map((openedTile) => {
      filters = this.filtersOf(openedTile, filters);
      return { key: openedTile as unknown, tile: openedTile.tile, filters, event: openedTile.event };
    });
    return [first, ...others];
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => this.removeBackActions(this.drillDowns()));
    // A tile closes when the dashboard no longer shows the row that it was opened from.
    effect(() => {
      const filters = this.dashboard().filters();
      untracked(() => {
        const isExcluded = ({ row, passedFilters: passed }: OpenedTile) =>
          passed.some((name) => !this.letsPass(filters, name, row));
        const index = this.drillDowns().findIndex(isExcluded);
        if (index >= 0) this.closeFrom(index);
      });
    });
  }

  /** Whether the dashboard's filter of this name lets a row pass. */
  private letsPass(filters: FilterDefinition[], name: string, row: DashboardRow): boolean {
    const filter = filters.filter(({ col_name }) => col_name === name);
    return filteredRows([row], filter, this.service.dateFormat).length > 0;
  }

  /** Filters of an opened tile, made of its row and the filters of the tile below it. */
  private filtersOf({ tile, event, row }: OpenedTile, filtersBelow: FilterDefinition[]): FilterDefinition[] {
    const { dateFormat } = this.service;
    const appliedFilters = filtersBelow.map((filter) => ({
      ...filter,
      changedValue: filter.changedValue ?? currentValueOf(filter, dateFormat),
    }));
    const tileFilters = tile.filters?.filter ?? this.dashboard().filters();
    const { filters } = filtersFrom(tileFilters, { rowData: row, _appliedFilters: appliedFilters }, dateFormat);
    if (!('filtercolumn' in event)) return filters;
    const rowFilter = {
      col_name: event.filtercolumn,
      col_descr: '',
      type: '1',
      changedValue: [textIn(row, event.filtercolumn)],
    };
    return [
      ...filters.filter(({ col_name }) => col_name.toUpperCase() !== rowFilter.col_name.toUpperCase()),
      rowFilter,
    ];
  }

  /**
   * Whether a tile is the visible one. Others must not open tiles: the second click of a double click may still reach
   * the tile below.
   */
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
  protected openCompositeDrillDown(event: BoardDrillDownEvent): void {
    if (!event.isDrillDownFromComposite) return this.openDrillDown(event);
    const tile = this.dashboard().metadata()?.drill_downs?.[event.compositeId];
    if (tile) this.open(tile, event, event.rowData);
    else plainAlert(`The dashboard has no part "${event.compositeId}".`);
  }

  private open(tile: TileDefinition, event: OpenedTile['event'], row: DashboardRow): void {
    const filters = this.dashboard().filters();
    const passedFilters = filters.map(({ col_name }) => col_name).filter((name) => this.letsPass(filters, name, row));
    const focusBefore = this.element.contains(document.activeElement) ? document.activeElement : null;
    const close = () => this.closeFrom(this.drillDowns().indexOf(openedTile));
    const openedTile: OpenedTile = {
      tile,
      event,
      row,
      passedFilters,
      focusBefore,
      scrollBack: noteScrollPosition(this.element),
      close,
    };
    this.drillDowns.update((tiles) => [...tiles, openedTile]);
    this.dashboard().backActions.add(close);
    const findHead = () => [...this.element.querySelectorAll('.ang-drilldown-close-btn')].at(-1);
    this.afterDrawing(() => findHead()?.scrollIntoView({ block: 'nearest' }));
    if (focusBefore) this.focus(findHead);
  }

  protected closeDrillDown(): void {
    this.drillDowns().at(-1)?.close();
  }
  private closeFrom(index: number): void {
    const closing = this.drillDowns().slice(index);
    if (!closing.length) return;
    this.removeBackActions(closing);
    const hadFocus = this.element.contains(document.activeElement);
    this.drillDowns.update((tiles) => tiles.slice(0, index));
    this.afterDrawing(closing[0]!.scrollBack);
    if (hadFocus) this.focus(() => closing[0]!.focusBefore);
  }

  private removeBackActions(closing: readonly OpenedTile[]): void {
    for (const { close } of closing) this.dashboard().backActions.delete(close);
  }

  /** Moves the focus after the next drawing, which hides or removes the focused element. */
  private focus(find: () => Element | null | undefined): void {
    this.afterDrawing(() => (find() as HTMLElement | null | undefined)?.focus({ preventScroll: true }));
  }
  private afterDrawing(task: () => void): void {
    afterNextRender(task, { injector: this.injector });
  }
}
