import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { TileData } from '../../engine/tile-kind.ts';
import { PivotComponent } from '../view/pivot.ts';
import { GridTile } from './grid-tile.ts';

/** A grid of a tile's rows. It differs from the tile "simple-grid" only in the names of its input and its button. */
@Component({
  selector: 'pivot-grid',
  imports: [PivotComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './grid-tile.html',
  styleUrl: './grid-tile.css',
})
export class PivotGridComponent extends GridTile {
  readonly reportData = input.required<TileData>();
  protected readonly buttonClass = 'pgrid-button';
}
