import { h, Panel } from '../../kit/index.ts';
import type { ChoiceRow } from './choice-row.ts';

/**
 * Numbers of rows that are drawn together, in a list and as cards. 60 cards fill their lines with any number of columns
 * up to six.
 */
const [most, mostCards] = [20, 60];
/** Assumed height, in pixels, of a row that was not drawn yet. */
let usual = 112;

/** Some rows of a long list. Far from the screen they cost nothing: neither our work nor the browser's. */
export class Chunk extends Panel {
  constructor(
    readonly rows: readonly ChoiceRow[],
    style = '',
  ) {
    super(h('ul', { class: `choice-chunk ${style}` }));
    for (const row of rows) this.add(row);
  }

  static of(rows: readonly ChoiceRow[], style = ''): Chunk[] {
    const size = style === 'choice-cards' ? mostCards : most;
    return Array.from(
      { length: Math.ceil(rows.length / size) },
      (_, index) => new Chunk(rows.slice(index * size, (index + 1) * size), style),
    );
  }

  draw(): void {
    for (const row of this.rows) row.draw();
    const height = this.element.offsetHeight / this.shown.length;
    if (Number.isFinite(height) && height > 0) usual = height;
  }

  private get shown(): readonly ChoiceRow[] {
    return this.rows.filter(({ element }) => !element.hidden);
  }

  /** Updates the chunk after rows were shown or hidden. */
  follow(): void {
    const { length } = this.shown;
    this.element.hidden = !length;
    this.element.style.containIntrinsicHeight = `${length * usual}px`;
  }
}
