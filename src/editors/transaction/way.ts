import type { Events } from '../../base/index.ts';
import type { FormDataMap } from '../../objects/index.ts';
import type { Place, TransactionNews } from './faces.ts';

/** The open pages: that of a main form, and over it those of a row, its sub-form, and a row of that. */
export class Way {
  private places: Place[] = [{ formNo: 1, domId: 0, earlier: [] }];

  constructor(
    private readonly data: FormDataMap,
    private readonly events: Events<TransactionNews>,
  ) {}

  /** The page at hand. */
  get place(): Place {
    return this.places.at(-1)!;
  }
  /** A main form is at hand: it leads on to others, and to the finish. */
  get isAtMainForm(): boolean {
    return this.places.length === 1;
  }

  /** Opens the page of a main form in place of all others. */
  begin(place: Omit<Place, 'earlier'>): void {
    this.places = [];
    this.enter(place);
  }
  /** Opens a page over the one at hand. */
  enter(place: Omit<Place, 'earlier'>): void {
    const row = this.data.getRow(place.formNo, place.domId);
    this.places.push({ ...place, earlier: row ? [structuredClone(row)] : [] });
    this.arrive();
  }
  /** Back to the page below: from a row to its list, from a sub-form to the row above. */
  leave(): void {
    this.drop();
    this.arrive();
  }
  /** Closes the page without drawing the one below, because another page opens at once. */
  drop(): void {
    if (this.places.length > 1) this.places.pop();
  }
  /** The page at hand is drawn anew. */
  arrive(): void {
    this.events.emit('page', this.place);
  }
}
