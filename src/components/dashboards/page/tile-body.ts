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
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { DashboardService } from '../engine/dashboard-service.ts';
import { filterStringOf } from '../engine/filters.ts';
import { DashboardLinks } from '../engine/links.ts';
import type { OpenDashboard } from '../engine/open-dashboard.ts';
import { readFigure, rowsOf, textIn } from '../engine/rows.ts';
import {
  TILE_KINDS,
  type CompositeDrillDownEvent,
  type DrillDownEvent,
  type TileData,
  type TileHost,
  type TileKind,
} from '../engine/tile-kind.ts';
import { LinksMenuComponent } from './links-menu.ts';

/** Draws a tile by itself, so that data that it cannot show do not stop the tiles after it. */
function drawAlone({ changeDetectorRef }: ComponentRef<unknown>): void {
  try {
    changeDetectorRef.detectChanges();
  } catch (error) {
    writeLog(`A tile is not drawn: ${messageOf(error)}`);
    throw new Error('The server has sent something that cannot be shown here.', { cause: error });
  }
}

/** One tile with its title, its links and its data. The component of its kind draws it. */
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
  /** The tap that has opened the tile in the place of another one. */
  readonly event = input<DrillDownEvent | CompositeDrillDownEvent | null>(null);
  /** False while another tile has replaced this one. Then it loads no data. */
  readonly isFront = input(true);
  readonly openDrillDown = output<DrillDownEvent>();
  readonly openCompositeDrillDown = output<CompositeDrillDownEvent>();
  readonly closeDrillDown = output<void>();

  protected readonly plus = mdiPlus;
  protected readonly close = mdiClose;
  private readonly service = inject(DashboardService);
  private readonly componentLinks = inject(DashboardLinks);
  private readonly tileKinds = inject(TILE_KINDS);
  private readonly place = viewChild.required('place', { read: ViewContainerRef });
  private readonly room = viewChild.required<ElementRef<HTMLElement>>('room');
  private readonly width = signal(0);

  protected readonly compData = signal<TileData | null>(null);
  protected readonly loading = signal(true);
  protected readonly failure = signal('');
  /** True while an earlier copy of the data shows, because the server is out of reach. */
  protected readonly isCopy = signal(false);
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

  /** The tapped value that has opened the tile, as a part of its title. Empty for a figure, which names nothing. */
  protected readonly tapped = computed(() => {
    const event = this.event();
    if (!event) return '';
    const value = 'filtercolumn' in event ? textIn(event.rowData, event.filtercolumn) : String(event.value ?? '');
    return Number.isNaN(readFigure(value)) ? value : '';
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
    });
    effect(() => size.observe(this.room().nativeElement));
    effect(() => {
      const question = { tile: this.tile(), filters: this.filterParameter(), wantedAt: this.dashboard().wantedAt() };
      if (this.isFront()) untracked(() => void this.getCompData(question));
    });
    effect(() => {
      const kind = this.compData() && !this.isNullData() ? this.tile().kind : null;
      untracked(() => void this.show(kind));
    });
  }

  private asked = 0;
  private answered: { tile: TileDefinition; filters: string; wantedAt: number } | null = null;

  /** Loads the data of the tile. An answer is dropped when another filter was chosen meanwhile. */
  protected async getCompData(question: NonNullable<typeof this.answered>): Promise<void> {
    const { tile, filters, wantedAt } = question;
    const before = this.answered;
    const isSame = before?.tile === tile && before.filters === filters;
    // The data are still valid when the user comes back from a tile that stood in front.
    if (isSame && before.wantedAt >= wantedAt && !this.failure()) return;
    const place = ++this.asked;
    // The code of the tile's kind loads beside the data. A failure is reported when the tile is drawn.
    this.kind()
      ?.load()
      .catch(() => {});
    this.loading.set(true);
    this.failure.set('');
    // The rows of one filter are never taken for those of another.
    if (!isSame) {
      this.answered = null;
      this.compData.set(null);
    }
    try {
      const { answer, isCopy } = await this.askFor(tile, wantedAt);
      if (place !== this.asked) return;
      this.answered = question;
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
    } catch (error) {
      if (place !== this.asked) return;
      // After a reload that fails, the tile stays as it was.
      this.isCopy.set(false);
      this.failure.set(messageOf(error));
    }
    this.loading.set(false);
  }

  private async askFor(tile: TileDefinition, wantedAt: number) {
    if (!tile.data_source) return { answer: {}, isCopy: false };
    const source = this.dashboard().sourceOf(tile);
    if (!source) throw new Error(`The dashboard has no data source "${tile.data_source}".`);
    return this.service.getData(source, this.filters(), wantedAt);
  }

  protected tryAgain(): void {
    void this.getCompData({ tile: this.tile(), filters: this.filterParameter(), wantedAt: Date.now() });
  }

  private shownKind: string | null = null;
  /** True once the component is drawn. The data may be there before its code. */
  protected readonly isDrawn = signal(false);

  /** Creates the component of the tile's kind. One that shows already follows its inputs. */
  private async show(kind: string | null): Promise<void> {
    if (kind === this.shownKind) return;
    this.shownKind = kind;
    this.place().clear();
    this.isDrawn.set(false);
    if (!kind) return;
    try {
      const known = this.kind();
      if (!known) throw new Error('This part of the dashboard needs a newer version of the app.');
      const type = await known.load();
      if (kind !== this.shownKind) return;
      let last = this.compData();
      // Another filter was chosen meanwhile. Its data will draw the tile.
      if (!last) return void (this.shownKind = null);
      // The component still reads its inputs while it is removed, so the last data stay.
      const data = computed(() => (last = this.compData() ?? last)!);
      const inputs = computed(() => known.inputs(data(), this.host));
      const bindings = [
        ...Object.keys(untracked(inputs)).map((name) => inputBinding(name, () => inputs()[name])),
        ...Object.entries(known.outputs ?? {}).map(([name, hear]) =>
          outputBinding(name, (event) => hear(this.host, event as never)),
        ),
      ];
      drawAlone(this.place().createComponent(type, { bindings }));
      this.isDrawn.set(true);
    } catch (error) {
      if (kind !== this.shownKind) return;
      this.shownKind = null;
      this.place().clear();
      // The next try must wait for new data.
      this.answered = null;
      this.compData.set(null);
      this.failure.set(messageOf(error));
    }
  }

  private createHost(): TileHost {
    const [width, height, filters] = [this.width, computed(() => this.tile().height), this.filterParameter];
    const [dashboard, loading] = [this.dashboard, this.loading];
    return {
      get dashboardName() {
        return dashboard().name;
      },
      get keptReports() {
        return dashboard().keptReports;
      },
      get waysBack() {
        return dashboard().waysBack;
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
        return loading();
      },
      openDrillDown: (event) => event.linkMetadata && this.isFront() && this.openDrillDown.emit(event),
      openCompositeDrillDown: (event) => this.isFront() && this.openCompositeDrillDown.emit(event),
      setSelectedFeed: (record) => this.feedData.set(record),
      performAction: (link) => this.performLinkAction(link, (link.feedData as DashboardRow | undefined) ?? undefined),
      invokeLink: (link, record) => {
        const wanted = typeof link === 'string' ? this.links().find(({ LinkTitle }) => LinkTitle === link) : link;
        if (wanted) this.performLinkAction(wanted, record);
      },
      reload: () => this.tryAgain(),
      setTotal: (total) => this.total.set(total),
      setLinks: (links) => this.links.set(links),
    };
  }

  protected performLinkAction(link: DashboardLink, record = this.feedData()): void {
    const type = String(link.LinkType);
    const objName = this.tile().obj_name ?? '';
    if (type === 'CL') this.componentLinks.invokeClientLink(link);
    else if (type === 'A') this.componentLinks.invokeComponentLink(link, record, this.compData());
    else if (['3', '4', '7'].includes(type)) void this.componentLinks.invokeDashboardLink(link, record, objName);
    else if (!record) plainAlert('Please select a record.');
    else {
      // The record may name its own target. The link itself stays unchanged for other records.
      const own = textIn(record, 'target_obj_name');
      const target = own && own !== '(blank)' ? { ...link, TargetObject: own } : link;
      void this.componentLinks.invokeDashboardLink(target, record, objName);
    }
  }
}
