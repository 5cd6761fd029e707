/*
 * Draws the rows of a tile as a tree with expandable items. A new tile runs `build`, which first
 * settles the layout, from the tile's own template or a JSON file, and then sets the signals that
 * the page shows. A failure to load appears as a message, from which the user can start `build`
 * again with the same tile.
 */
import { ChangeDetectionStrategy, Component, effect, inject, input, signal, untracked } from '@angular/core';
import { catchError, firstValueFrom } from 'rxjs';
import type { TreeLayoutFile } from '../../../../contract/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { MessageComponent } from '../../../core/message.ts';
import { QVTreeviewComponent, treeOf, type TreeItem } from '../../../kit/treeview.ts';
import { columnIn, rowsOf, textIn } from '../../engine/rows.ts';
import type { TileData } from '../../engine/tile-kind.ts';
import { JsonAssetService } from './json-asset-service.ts';

/** A tree of a tile's rows. Each row stands below the one that it names as its parent. */
@Component({
  selector: 'tree-component',
  imports: [MessageComponent, QVTreeviewComponent],
  providers: [JsonAssetService],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .pophelp-list-container {
      overflow: auto;
    }
  `,
  template: `
    <div class="pophelp-list-container" [style.height.px]="compHeight() ? compHeight()! - 66 : 400">
      <qv-message
        [failure]="loading.failure()"
        [empty]="finalData()?.length === 0 ? 'No data found' : ''"
        (retry)="build(response())"
      />
      @if (finalData()?.length) {
        <qv-treeview
          itemTemplate="multi-key-expand"
          [hasBoxes]="false"
          [items]="finalData()!"
          [itemTemplates]="comphtml()"
          [expansioIconPos]="position()"
        />
      }
    </div>
  `,
})
export class TreeComponent {
  readonly response = input.required<TileData>();
  /** Height that the tile may take, in pixels. */
  readonly compHeight = input<number>();

  /** Undefined until the items are built. */
  protected readonly finalData = signal<TreeItem[] | undefined>(undefined);
  /** Templates of the items, one for each level. */
  protected readonly comphtml = signal<string[]>([]);
  /** Side of an item on which its arrow stands: "left" or "right". */
  protected readonly position = signal('right');
  protected readonly loading = new Attempt();
  private readonly assets = inject(JsonAssetService);

  constructor() {
    // Only `response` may start a new build. Without `untracked`, signals read during the
    // synchronous part of `build` would start it too.
    effect(() => {
      const tile = this.response();
      untracked(() => void this.build(tile));
    });
  }

  /**
   * A template of the tile wins over a layout file, and with neither of them the layout is empty.
   * The signals are set together in the callback, once the layout is there.
   */
  protected async build(tile: TileData): Promise<void> {
    const { tree = { value: 'id', parent: '' }, template } = tile;
    const rows = rowsOf(tile.data);
    const layoutFile = async (): Promise<TreeLayoutFile> =>
      template ? { templates: [template] } : tree.layout ? this.loadLayout(tree.layout) : {};
    await this.loading.load(layoutFile, (layout) => {
      // The columns are looked up in the first row, so a tree that names 'id' also fits rows with
      // ID. Without rows the result is an empty tree, which shows "No data found".
      const [value, parent] = [tree.value, tree.parent].map((name) => columnIn(rows[0], name));
      this.comphtml.set(layout.templates ?? []);
      this.position.set(layout.position ?? 'right');
      // Every item gets an `id` in text form, whatever the column is called: a row with ID 'A'
      // gets id 'A' as well.
      this.finalData.set(
        treeOf(
          rows.map((row) => ({ ...row, id: textIn(row, value!) })),
          { value, parent },
        ),
      );
    });
  }

  /**
   * Reads the layout and turns a failure into a sentence for the user. `handleError` has to come
   * first, as it writes the technical reason to the log before that is replaced here.
   */
  private async loadLayout(name: string): Promise<TreeLayoutFile> {
    const file = this.assets.getJsonData<TreeLayoutFile>(name);
    try {
      return await firstValueFrom(file.pipe(catchError(this.assets.handleError)));
    } catch {
      // The reason is in the log.
      throw new Error('The items could not be drawn. Please check the network.');
    }
  }
}
