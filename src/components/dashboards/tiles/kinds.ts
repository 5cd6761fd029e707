import type { Type } from '@angular/core';
import type { TileDefinition } from '../../../contract/index.ts';
import { rowsOf } from '../engine/rows.ts';
import type { TileData } from '../page/tile.ts';

/** What a tile can tell its host, which answers by itself. */
export type TileEvent = 'onDrillDown' | 'onRowSelect' | 'onPerformAction' | 'onCellAction';

export interface TileKind {
  load: () => Promise<Type<unknown>>;
  /** Inputs of the component, from the tile's data. */
  inputs: Record<string, (tile: TileData) => unknown>;
  events?: TileEvent[];
}

const tableOf = ({ table }: TileDefinition) => table ?? { columns: [] };

/** Every kind of tile by its element. A new one needs its component and an entry here. */
export const tileKinds: Record<string, TileKind> = {
  'chart-component': {
    load: () => import('./chart/chart.ts').then(({ ChartComponent }) => ChartComponent),
    inputs: { reportData: (tile) => tile, type: (tile) => tile.chart_type ?? '' },
  },
  'kpi-component': {
    load: () => import('./kpi/kpi.ts').then(({ KpiComponent }) => KpiComponent),
    inputs: { data: (tile) => rowsOf(tile.data) },
  },
  'qv-table': {
    load: () => import('./table/table.ts').then(({ QVTableComponent }) => QVTableComponent),
    inputs: {
      ELEMENT_DATA: (tile) => rowsOf(tile.data),
      displayedColumns: (tile) => tableOf(tile).columns,
      groupByRowCol: (tile) => tableOf(tile).group_by ?? '',
      _sumofKeys: (tile) => tableOf(tile).sum ?? [],
      freezColumns: (tile) => tableOf(tile).freeze ?? 0,
      displayPaginator: (tile) => tableOf(tile).paginator ?? false,
      isSelectable: (tile) => Boolean(tile.links?.length),
    },
    events: ['onRowSelect', 'onCellAction'],
  },
};
