/*
 * Draws a tile's rows as a plain grid on the base class GridTile, taking the tile in
 * `dashboardData`.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { TileData } from '../../engine/tile-kind.ts';
import { PivotComponent } from '../view/pivot.ts';
import { GridTile } from './grid-tile.ts';

@Component({
  selector: 'simple-grid',
  imports: [PivotComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './grid-tile.html',
  styleUrl: './grid-tile.css',
})
export class SimpleGridComponent extends GridTile {
  readonly dashboardData = input.required<TileData>();
  /**
   * The same signal under a second name, so both give one tile.
   */
  readonly reportData = this.dashboardData;
  protected readonly buttonClass = 'sgrid-button';
}
