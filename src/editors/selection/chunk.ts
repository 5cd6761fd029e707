import { h, Panel } from '../../kit/index.ts';
import type { ChoiceRow } from './choice-row.ts';

/**
 * Numbers of rows that are drawn together, in a list and as cards. 60 cards leave no gap in the last line, with any
 * number of columns up to six.
 */
const [chunkSize, cardChunkSize] = [10, 60];
/** Assumed height, in pixels, of a row that was not drawn yet. */
let usualHeight = 112;

/**
 * Some rows of a long list, which are drawn together when they come near the screen. Unlike the items of a `LongList`,
 * rows exist before and stay afterwards: they hold the fields that the user fills in.
 */
export class ChoiceChunk extends Panel {
  constructor(
    readonly rows: readonly ChoiceRow[],
    style = '',
  ) {
    super(h('ul', { class: `choice-chunk ${style}` }));
    for (const row of rows) this.add(row);
  }

  static of(rows: readonly ChoiceRow[], style = ''): ChoiceChunk[] {
    const size = style === 'choice-cards' ? cardChunkSize : chunkSize;
    return Array.from(
      { length: Math.ceil(rows.length / size) },
      (_, index) => new ChoiceChunk(rows.slice(index * size, (index + 1) * size), style),
    );
  }

  draw(): void {
    for (const row of this.rows) row.draw();
    const height = this.element.offsetHeight / this.shown.length;
    if (Number.isFinite(height) && height > 0) usualHeight = height;
  }

  private get shown(): readonly ChoiceRow[] {
    return this.rows.filter(({ element }) => !element.hidden);
  }

  /** Updates the chunk after rows were shown or hidden. */
  follow(): void {
    const { length } = this.shown;
    this.element.hidden = !length;
    this.element.style.containIntrinsicHeight = `${length * usualHeight}px`;
  }
}
