import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  inputBinding,
  linkedSignal,
  output,
  outputBinding,
  signal,
  untracked,
  viewChild,
  ViewContainerRef,
  type ComponentRef,
} from '@angular/core';
import { mdiClose, mdiPlus } from '@mdi/js';
import { messageOf, plainAlert, writeLog } from '../../../base/index.ts';
import type { DashboardLink, DashboardRow, FilterDefinition, TileDefinition } from '../../../contract/index.ts';
import { drawBeforePaint } from '../../core/application.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { DashboardService } from '../engine/dashboard-service.ts';
import { filterStringOf } from '../engine/filters.ts';
import { DashboardLinks, type LinkedTile } from '../engine/links.ts';
import type { OpenDashboard } from '../engine/open-dashboard.ts';
import { readFigure, rowsOf, textIn } from '../engine/rows.ts';
import {
  TILE_KINDS,
  type BoardDrillDownEvent,
  type DrillDownEvent,
  type TileData,
  type TileHost,
  type TileKind,
} from '../engine/tile-kind.ts';
import { LinksMenuComponent } from './links-menu.ts';

/** Draws a tile at once, so that an error about its data is thrown here and does not stop the tiles after it. */
function drawOrThrow({ changeDetectorRef }: ComponentRef<unknown>): void {
  try {
    changeDetectorRef.detectChanges();
  } catch (error) {
    writeLog(`A tile is not drawn: ${messageOf(error)}`);
    throw new Error('The server has sent something that cannot be shown here.', { cause: error });
  }
}

/** A tile with its title and links. It loads the data, which the component of the tile's kind draws. */
@Component({
  selector: 'qv-tile-body',
  imports: [IconComponent, LinksMenuComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '[class.qv-tile-opened]': 'event()' },
  templateUrl: './tile-body.html',
  styleUrl: './tile-body.css',
})
export class TileBodyComponent {
  readonly dashboard = input.required<OpenDashboard>();
  readonly tile = input.required<TileDefinition>();
  readonly filters = input.required<FilterDefinition[]>();
  /** The event that has opened the tile over another one; null for a tile of the dashboard itself. */
  readonly event = input<DrillDownEvent | BoardDrillDownEvent | null>(null);
  /** False while another tile lies over this one, which loads no data then. */
  readonly isFront = input(true);
  readonly openDrillDown = output<DrillDownEvent>();
  readonly openCompositeDrillDown = output<BoardDrillDownEvent>();
  readonly closeDrillDown = output<void>();

  protected readonly plus = mdiPlus;
  protected readonly close = mdiClose;
  private readonly service = inject(DashboardService);
  private readonly componentLinks = inject(DashboardLinks);
  private readonly tileKinds = inject(TILE_KINDS);
  private readonly container = viewChild.required('container', { read: ViewContainerRef });
  private readonly frame = viewChild.required<ElementRef<HTMLElement>>('frame');
  private readonly width = signal(0);

  protected readonly compData = signal<TileData | null>(null);
  protected readonly isLoading = signal(true);
  /** False during a reload that the tile itself has asked for, so that a tile that reloads regularly doesn't blink. */
  protected readonly fadesWhileLoading = signal(true);
  protected readonly failure = signal('');
  /** True after a failure, until another filter is chosen. The next try must not take the tiles below out of use. */
  private readonly hasFailed = linkedSignal({ source: () => this.filterParameter(), computation: () => false });
  /** True until the tile has its height for the chosen filters. The tiles below it would move under the finger. */
  readonly isGrowing = computed(() => !this.isDrawn() && !this.isNullData() && !this.hasFailed());
  /** True while an earlier copy of the data shows, because the server is out of reach. */
  protected readonly isCopy = signal(false);
  /** True when the data hold nothing to draw: neither rows nor a record. */
  protected readonly isNullData = computed(() => {
    const tile = this.compData();
    if (!tile || this.kind()?.isDrawnEmpty?.(tile)) return false;
    return !(rowsOf(tile.data).length || (tile.data.data && !Array.isArray(tile.data.data)));
  });
  protected readonly noDataText = computed(() => this.compData()?.data.result?.message || 'No Data');
  protected readonly total = linkedSignal<unknown, string | number | null>({
    source: this.filters,
    computation: () => null,
  });
  protected readonly links = linkedSignal(() => this.tile().links ?? []);
  /** The record that the user has chosen. */
  private readonly feedData = signal<DashboardRow | null>(null);
  private readonly filterParameter = computed(() => filterStringOf(this.filters(), this.service.dateFormat));
  private readonly kind = computed<TileKind | undefined>(() => {
    const { kind } = this.tile();
    return Object.hasOwn(this.tileKinds, kind) ? this.tileKinds[kind] : undefined;
  });

  /** The values that narrow an opened tile, as a part of its title: "Dairy, West". Figures name nothing. */
  protected readonly openingValues = computed(() => {
    const event = this.event();
    if (!event) return '';
    const { rowData = {} } = event;
    const values =
      'filtercolumn' in event
        ? [textIn(rowData, event.filtercolumn)]
        : [
            String(event.value ?? ''),
            ...(event.link_columns ?? '').split(',').map((name) => textIn(rowData, name.trim())),
          ];
    return [...new Set(values)].filter((value) => value && Number.isNaN(readFigure(value))).join(', ');
  });

  private readonly host: TileHost = this.createHost();

  constructor() {
    // A tile with a copy or a failure loads its data as soon as the network is back.
    const online = () => this.isFront() && (this.isCopy() || this.failure()) && this.tryAgain();
    window.addEventListener('online', online);
    const size = new ResizeObserver(([entry]) => entry!.contentRect.width && this.width.set(entry!.contentRect.width));
    inject(DestroyRef).onDestroy(() => {
      window.removeEventListener('online', online);
      size.disconnect();
      // A component whose code is still on its way would live on without an end.
      this.shownKind = null;
    });
    effect(() => size.observe(this.frame().nativeElement));
    effect(() => {
      const request = {
        tile: this.tile(),
        filters: this.filterParameter(),
        refreshedAt: this.dashboard().refreshedAt(),
      };
      if (this.isFront()) untracked(() => void this.getCompData(request));
    });
    effect(() => {
      const kind = this.compData() && !this.isNullData() ? this.tile().kind : null;
      untracked(() => void this.show(kind));
    });
  }

  /** Number of the latest load. The answers of earlier ones are ignored. */
  private lastLoad = 0;
  /** The request that the data on screen answer. */
  private loadedRequest: { tile: TileDefinition; filters: string; refreshedAt: number } | null = null;

  /** Loads the data of the tile, unless it has them. `isByTile` is true for a reload that the tile has asked for. */
  protected async getCompData(request: NonNullable<typeof this.loadedRequest>, isByTile = false): Promise<void> {
    const { tile, filters, refreshedAt } = request;
    const earlierRequest = this.loadedRequest;
    const isSame = earlierRequest?.tile === tile && earlierRequest.filters === filters;
    // The data are still valid when the user comes back from a tile that lay over this one.
    if (isSame && earlierRequest.refreshedAt >= refreshedAt && !this.failure()) return;
    const load = ++this.lastLoad;
    // The code of the tile's kind loads beside the data. A failure is reported when the tile is drawn.
    this.kind()
      ?.load()
      .catch(() => {});
    this.isLoading.set(true);
    this.fadesWhileLoading.set(!isByTile);
    if (!isByTile) this.failure.set('');
    // Rows of the earlier filters must not show under the new ones.
    if (!isSame) {
      this.loadedRequest = null;
      this.compData.set(null);
    }
    try {
      const { answer, isCopy } = await this.dataOf(tile, refreshedAt);
      if (load !== this.lastLoad) return;
      this.loadedRequest = request;
      this.feedData.set(null);
      const event = this.event();
      const isComposite = event !== null && 'isDrillDownFromComposite' in event;
      this.compData.set({
        ...tile,
        data: answer,
        ...(isComposite ? { drillDownCompositeInfo: event } : {}),
        ...(event && 'column' in event ? { filterInfo: event } : {}),
      });
      this.isCopy.set(isCopy);
      this.failure.set('');
    } catch (error) {
      if (load !== this.lastLoad) return;
      // After a reload that fails, the tile stays as it was.
      this.isCopy.set(false);
      this.fail(error);
    }
    this.isLoading.set(false);
    drawBeforePaint();
  }

  private async dataOf(tile: TileDefinition, refreshedAt: number) {
    if (!tile.data_source) return { answer: {}, isCopy: false };
    const source = this.dashboard().sourceOf(tile);
    if (!source) throw new Error(`The dashboard has no data source "${tile.data_source}".`);
    return this.service.getData(source, this.filters(), refreshedAt);
  }

  protected tryAgain(isByTile = false): void {
    void this.getCompData({ tile: this.tile(), filters: this.filterParameter(), refreshedAt: Date.now() }, isByTile);
  }

  private shownKind: string | null = null;
  /** True once the component is drawn. The data may be there before its code. */
  protected readonly isDrawn = signal(false);

  /** Creates the component of a kind of tile; null removes it. One that exists already gets new data by its inputs. */
  private async show(kind: string | null): Promise<void> {
    if (kind === this.shownKind) return;
    this.shownKind = kind;
    this.container().clear();
    this.isDrawn.set(false);
    if (!kind) return;
    try {
      const tileKind = this.kind();
      if (!tileKind) throw new Error('This part of the dashboard needs a newer version of the app.');
      const type = await tileKind.load();
      if (kind !== this.shownKind) return;
      let lastData = this.compData();
      // Another filter was chosen meanwhile. Its data will draw the tile.
      if (!lastData) return void (this.shownKind = null);
      // The component still reads its inputs while it is removed, so the last data stay.
      const data = computed(() => (lastData = this.compData() ?? lastData)!);
      const inputs = computed(() => tileKind.inputs(data(), this.host));
      const bindings = [
        ...Object.keys(untracked(inputs)).map((name) => inputBinding(name, () => inputs()[name])),
        ...Object.entries(tileKind.outputs ?? {}).map(([name, handle]) =>
          outputBinding(name, (event) => handle(this.host, event as never)),
        ),
      ];
      drawOrThrow(this.container().createComponent(type, { bindings }));
      this.isDrawn.set(true);
    } catch (error) {
      if (kind !== this.shownKind) return;
      this.shownKind = null;
      this.container().clear();
      // The next try must wait for new data.
      this.loadedRequest = null;
      this.compData.set(null);
      this.fail(error);
    }
  }

  private fail(error: unknown): void {
    this.failure.set(messageOf(error));
    this.hasFailed.set(true);
  }

  private createHost(): TileHost {
    const [width, height, filters] = [this.width, computed(() => this.tile().height), this.filterParameter];
    const [dashboard, isLoading] = [this.dashboard, this.isLoading];
    return {
      get dashboardName() {
        return dashboard().name;
      },
      get tileStates() {
        return dashboard().tileStates;
      },
      get backActions() {
        return dashboard().backActions;
      },
      get width() {
        return width();
      },
      get height() {
        return height();
      },
      get filterParameter() {
        return filters();
      },
      get isLoading() {
        return isLoading();
      },
      openDrillDown: (event) => event.linkMetadata && this.isFront() && this.openDrillDown.emit(event),
      openCompositeDrillDown: (event) => this.isFront() && this.openCompositeDrillDown.emit(event),
      setSelectedFeed: (record) => this.feedData.set(record),
      performAction: (link) => this.performLinkAction(link, (link.feedData as DashboardRow | undefined) ?? undefined),
      invokeLink: (link, record) => {
        const namedLink = typeof link === 'string' ? this.links().find(({ LinkTitle }) => LinkTitle === link) : link;
        if (namedLink) this.performLinkAction(namedLink, record);
      },
      reload: () => this.tryAgain(true),
      setTotal: (total) => this.total.set(total),
      setLinks: (links) => this.links.set(links),
    };
  }

  private readonly linkedTile: LinkedTile = {
    data: this.compData,
    failure: this.failure,
    tryAgain: () => this.tryAgain(),
  };
  /**
   * Follows a link by its type. "CL" runs a function, "A" opens a component, and all others open a screen of the app.
   * Of these, only 3, 4 and 7 do without a record.
   */
  protected performLinkAction(link: DashboardLink, record = this.feedData()): void {
    const type = String(link.LinkType);
    const objName = this.tile().obj_name ?? '';
    if (type === 'CL') this.componentLinks.invokeClientLink(link);
    else if (type === 'A') this.componentLinks.invokeComponentLink(link, record, this.linkedTile);
    else if (['3', '4', '7'].includes(type)) void this.componentLinks.invokeDashboardLink(link, record, objName);
    else if (!record) plainAlert('Please select a record.');
    else {
      // The record may name its own target. The link itself stays unchanged for other records.
      const ownTarget = textIn(record, 'target_obj_name');
      const target = ownTarget && ownTarget !== '(blank)' ? { ...link, TargetObject: ownTarget } : link;
      void this.componentLinks.invokeDashboardLink(target, record, objName);
    }
  }
}
