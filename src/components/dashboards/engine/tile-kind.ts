import { InjectionToken, type InputSignalWithTransform, type OutputRef, type Type } from '@angular/core';
import type { DashboardLink, DashboardRow, SourceAnswer, TileDefinition } from '../../../contract/index.ts';
import { loadOnce } from '../../core/load-once.ts';

/** Asks for another tile to open for a value that was tapped. */
export interface DrillDownEvent {
  column: string;
  value: unknown;
  /** Name of the tile that opens: an entry of the dashboard's `drill_downs`, or else a dashboard of its own. */
  linkMetadata: string;
  /** Columns of the row that narrow the opened tile too, separated by commas. */
  link_columns?: string;
  rowData?: DashboardRow;
}

/**
 * Asks for another board to open for a row of a board, filtered by the row's value in one column. A board is a tile of
 * several panels. Metadata call it a composite.
 */
export interface BoardDrillDown {
  isDrillDownFromComposite: true;
  filtercolumn: string;
  /** An entry of `drill_downs` whose name begins with "_composite". */
  compositeId: string;
  rowData: DashboardRow;
}
export type BoardDrillDownEvent = BoardDrillDown | (DrillDownEvent & { isDrillDownFromComposite: false });

/** The definition of a tile with its data, and the event that has opened it, if one has. */
export type TileData = TileDefinition & {
  data: SourceAnswer;
  filterInfo?: DrillDownEvent;
  drillDownCompositeInfo?: BoardDrillDownEvent;
};

/**
 * What a tile knows of its dashboard and may ask of it. Its fields read signals, so that computed inputs stay current.
 */
export interface TileHost {
  /** Name of the dashboard in its metadata. */
  readonly dashboardName: string;
  /**
   * What tiles keep while the dashboard is open, under keys with their ids: reports with the user's changes, for
   * instance. After another filter was chosen, a tile is made anew and finds its state here.
   */
  readonly tileStates: Map<string, unknown>;
  /** Functions that each close a page which a tile has opened in itself. Back runs the one that was added last. */
  readonly backActions: Set<() => void>;
  /** Width of the tile in pixels. */
  readonly width: number;
  /** Height that the metadata asks for, in pixels. */
  readonly height: number | undefined;
  /** Filters with which the data were loaded: "REGION=North&MONTH=01%2F2027&". */
  readonly filterParameter: string;
  /** True while the tile's data load. A reload would drop this request and send another one. */
  readonly isLoading: boolean;
  /** Opens the linked tile in the place of this one. */
  openDrillDown(event: DrillDownEvent): void;
  openCompositeDrillDown(event: BoardDrillDownEvent): void;
  /** Chooses the record that the tile's links are for; null when none is chosen. */
  setSelectedFeed(record: DashboardRow | null): void;
  /** Follows a link for the record that it brings as its `feedData`, or else for the selected one. */
  performAction(link: DashboardLink): void;
  /** Follows a link, or the link of the tile that has this title. */
  invokeLink(link: DashboardLink | string, record?: DashboardRow): void;
  /** Asks for the tile's data anew, with the same filters. The tile stays as it is until the answer is there. */
  reload(): void;
  /** Shows a total beside the tile's title; null takes it away. */
  setTotal(total: string | number | null): void;
  /** Shows these links in place of those of the metadata. */
  setLinks(links: DashboardLink[]): void;
}

/** A kind of tile: the component that draws it, and how that is connected to the dashboard. */
export interface TileKind {
  load: () => Promise<Type<unknown>>;
  /** Inputs of the component. They are computed once for each change of the data. */
  inputs: (tile: TileData, host: TileHost) => Record<string, unknown>;
  outputs?: Record<string, (host: TileHost, event: never) => void>;
  /**
   * True for a tile that also draws something without rows. For all others the dashboard says that there is no data.
   */
  isDrawnEmpty?: (tile: TileData) => boolean;
}
export type TileTable = Record<string, TileKind>;

type InputsOf<Component> = {
  [
    Name in keyof Component as Component[Name] extends InputSignalWithTransform<infer _, infer __> ? Name : never
  ]?: Component[Name] extends InputSignalWithTransform<infer _, infer Value> ? Value : never;
};
type OutputsOf<Component> = {
  [Name in keyof Component as Component[Name] extends OutputRef<infer _> ? Name : never]?: (
    host: TileHost,
    event: Component[Name] extends OutputRef<infer Event> ? Event : never,
  ) => void;
};

/** Describes a kind of tile. The compiler checks its inputs and outputs against the component. */
export const defineTile = <Component>(kind: {
  load: () => Promise<Type<Component>>;
  inputs: (tile: TileData, host: TileHost) => InputsOf<Component>;
  outputs?: OutputsOf<Component>;
  isDrawnEmpty?: (tile: TileData) => boolean;
}): TileKind => ({ ...(kind as TileKind), load: loadOnce(kind.load) });

/** All kinds of tile by the `kind` that metadata name. They are injected, so that features can add their own. */
export const TILE_KINDS = new InjectionToken<TileTable>('kinds of tile');
