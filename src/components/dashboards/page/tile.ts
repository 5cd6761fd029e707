import {
  ChangeDetectionStrategy,
  Component,
  type ComponentRef,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  inputBinding,
  outputBinding,
  signal,
  untracked,
  viewChild,
  ViewContainerRef,
} from '@angular/core';
import { mdiClose, mdiPlus } from '@mdi/js';
import { messageOf, plainAlert, writeLog } from '../../../base/index.ts';
import type {
  DashboardLink,
  DashboardRow,
  FilterDefinition,
  SourceAnswer,
  TileDefinition,
} from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { DashboardService } from '../engine/dashboard-service.ts';
import { currentOf, filterStringOf, filtersFrom } from '../engine/filters.ts';
import { DashboardLinks } from '../engine/links.ts';
import type { OpenDashboard } from '../engine/open-dashboard.ts';
import { rowsOf, textIn } from '../engine/rows.ts';
import { tileKinds, type TileEvent } from '../tiles/kinds.ts';
import { LinksMenuComponent } from './links-menu.ts';

/** What was tapped in a tile. */
export interface DrillDownEvent {
  column: string;
  value: unknown;
  /** Name of the tile that opens. */
  linkMetadata: string;
  link_columns?: string;
  rowData?: DashboardRow;
}

/** What a tile's component gets: its definition with the data, and what it was opened by. */
export type TileData = TileDefinition & { data: SourceAnswer; filterInfo?: DrillDownEvent };

interface Level {
  tile: TileDefinition;
  filters: FilterDefinition[];
  filterInfo?: DrillDownEvent;
}

/** Without it, data that a tile cannot show would keep those after it from being drawn, too. */
function drawAlone({ changeDetectorRef }: ComponentRef<unknown>): void {
  try {
    changeDetectorRef.detectChanges();
  } catch (error) {
    writeLog(`A tile is not drawn: ${messageOf(error)}`);
    throw new Error('The server has sent something that cannot be shown here.', { cause: error });
  }
}

/** Holds one tile of a dashboard: its data, its links, and the tiles that open in its place. */
@Component({
  selector: 'dashboard-component',
  imports: [IconComponent, LinksMenuComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './tile.html',
  styleUrl: './tile.css',
})
export class DashboardComponentComponent {
  readonly dashboard = input.required<OpenDashboard>();
  readonly tile = input.required<TileDefinition>();

  protected readonly plus = mdiPlus;
  protected readonly close = mdiClose;
  private readonly service = inject(DashboardService);
  private readonly links = inject(DashboardLinks);
  private readonly place = viewChild.required('place', { read: ViewContainerRef });

  /** Tiles that were opened over this one, the latest at the end. */
  private readonly drillDowns = signal<Level[]>([]);
  protected readonly isDrillDown = computed(() => this.drillDowns().length > 0);
  protected readonly level = computed<Level>(
    () => this.drillDowns().at(-1) ?? { tile: this.tile(), filters: this.dashboard().filters() },
  );

  protected readonly compData = signal<TileData | null>(null);
  protected readonly loading = signal(true);
  protected readonly failure = signal('');
  /** The server is out of reach, and what shows was seen earlier. */
  protected readonly isCopy = signal(false);
  protected readonly isNullData = computed(() => {
    const answer = this.compData()?.data;
    return Boolean(answer) && !(rowsOf(answer).length || (answer!.data && !Array.isArray(answer!.data)));
  });
  protected readonly noDataText = computed(() => this.compData()?.data.result?.message || 'No Data');
  /** The record that the user has chosen. */
  private readonly feedData = signal<DashboardRow | null>(null);
  private asked = 0;
  private shownAbout = '';

  constructor() {
    // What had to do without the network gets its data as soon as that is back.
    const online = () => (this.isCopy() || this.failure()) && this.tryAgain();
    window.addEventListener('online', online);
    inject(DestroyRef).onDestroy(() => window.removeEventListener('online', online));
    effect(() => {
      const level = this.level();
      const wantedAt = this.dashboard().wantedAt();
      untracked(() => void this.getCompData(level, wantedAt));
    });
    effect(() => {
      const { kind } = this.level().tile;
      const isShown = Boolean(this.compData()) && !this.isNullData() && !this.failure();
      untracked(() => void this.show(isShown ? kind : null));
    });
  }

  /** Another filter or tile may have been chosen before the data came: then it counts no more. */
  protected async getCompData({ tile, filters, filterInfo }: Level, wantedAt: number): Promise<void> {
    const question = ++this.asked;
    // Its code comes beside the data. Where it cannot be had, showing it says so.
    if (Object.hasOwn(tileKinds, tile.kind)) tileKinds[tile.kind]!.load().catch(() => {});
    this.loading.set(true);
    this.failure.set('');
    // Nobody takes the rows of one filter for those of another.
    const about = `${tile.id}?${filterStringOf(filters, this.service.dateFormat)}`;
    if (about !== this.shownAbout) this.compData.set(null);
    this.shownAbout = about;
    try {
      const source = this.dashboard().sourceOf(tile);
      if (!source) throw new Error(`The dashboard has no data source "${tile.data_source}".`);
      const { answer, isCopy } = await this.service.getData(source, filters, wantedAt);
      if (question !== this.asked) return;
      this.feedData.set(null);
      this.compData.set({ ...tile, data: answer, filterInfo });
      this.failure.set('');
      this.isCopy.set(isCopy);
    } catch (error) {
      if (question !== this.asked) return;
      this.compData.set(null);
      this.isCopy.set(false);
      this.failure.set(messageOf(error));
    }
    this.loading.set(false);
  }

  protected tryAgain(): void {
    void this.getCompData(this.level(), Date.now());
  }

  private shownKind: string | null = null;
  /** Its data may be there before its code. */
  protected readonly isDrawn = signal(false);

  /** Creates the component of the tile's kind. One that shows already follows its inputs. */
  private async show(kind: string | null): Promise<void> {
    if (kind === this.shownKind) return;
    this.shownKind = kind;
    this.place().clear();
    this.isDrawn.set(false);
    if (!kind) return;
    try {
      const known = Object.hasOwn(tileKinds, kind) ? tileKinds[kind] : undefined;
      if (!known) throw new Error('This part of the dashboard needs a newer version of the app.');
      const type = await known.load();
      if (kind !== this.shownKind) return;
      let last = this.compData();
      // Another filter was chosen meanwhile: what it brings asks for the tile again.
      if (!last) return void (this.shownKind = null);
      // On its way out of the page it still asks for its inputs.
      const data = computed(() => (last = this.compData() ?? last));
      const inputs = Object.entries(known.inputs).map(([name, read]) => inputBinding(name, () => read(data()!)));
      const events = (known.events ?? []).map((name) => outputBinding(name, (event) => this.answer(name, event)));
      drawAlone(this.place().createComponent(type, { bindings: [...inputs, ...events] }));
      this.isDrawn.set(true);
    } catch (error) {
      if (kind !== this.shownKind) return;
      this.shownKind = null;
      this.place().clear();
      // The next try has to wait for its own.
      this.compData.set(null);
      this.failure.set(messageOf(error));
    }
  }

  private answer(name: TileEvent, event: unknown): void {
    if (name === 'onDrillDown') this.openDrillDown(event as DrillDownEvent);
    else if (name === 'onRowSelect') this.feedData.set(event as DashboardRow | null);
    else if (name === 'onPerformAction') this.performAction(event as DashboardLink & { feedData?: DashboardRow });
    else {
      const { row, column } = event as { row: DashboardRow; column: { link?: string } };
      const link = this.compData()?.links?.find(({ LinkTitle }) => LinkTitle === column.link);
      if (link) this.performLinkAction(link, row);
    }
  }

  /** The linked tile opens in the place of this one; what the dashboard doesn't hold is a dashboard of its own. */
  protected openDrillDown(filterInfo: DrillDownEvent): void {
    const { linkMetadata, column, value, rowData = { [column]: value } } = filterInfo;
    const tile = this.dashboard().metadata()?.drill_downs?.[linkMetadata];
    if (!tile) {
      const link = { LinkType: 'A', LinkForm: 'DASHBOARD', LinkTitle: linkMetadata, TargetObject: linkMetadata };
      return this.links.invokeComponentLink(link, rowData, null);
    }
    const { dateFormat } = this.service;
    const above = this.level().filters.map((filter) => ({ ...filter, changedValue: currentOf(filter, dateFormat) }));
    const wanted = tile.filters?.filter ?? this.dashboard().filters();
    const { filters } = filtersFrom(wanted, { rowData, _appliedFilters: above }, dateFormat);
    this.drillDowns.update((levels) => [...levels, { tile, filters, filterInfo }]);
  }
  protected closeDrillDown(): void {
    this.drillDowns.update((levels) => levels.slice(0, -1));
  }

  /** A card's action brings the record that it is about. */
  private performAction(link: DashboardLink & { feedData?: DashboardRow }): void {
    this.performLinkAction(link, link.feedData ?? this.feedData());
  }

  protected performLinkAction(link: DashboardLink, record = this.feedData()): void {
    const type = String(link.LinkType);
    const objName = this.compData()?.obj_name ?? '';
    if (type === 'CL') this.links.invokeClientLink(link);
    else if (type === 'A') this.links.invokeComponentLink(link, record, this.compData());
    else if (['3', '4', '7'].includes(type)) void this.links.invokeDashboardLink(link, record, objName);
    else if (!record) plainAlert('Please select a record.');
    else {
      // The record may name a target of its own; the next one has the link's again.
      const own = textIn(record, 'target_obj_name');
      const target = own && own !== '(blank)' ? { ...link, TargetObject: own } : link;
      void this.links.invokeDashboardLink(target, record, objName);
    }
  }
}
