import { messageOf, plainAlert } from '../../base/index.ts';
import { h, Panel, Slot, type WidgetLike } from '../../kit/index.ts';

/**
 * Column index of each slot, by the number of columns. Callers name the slots by numbers: slot 1 is always the
 * rightmost column, slot 2 the leftmost, and 3 the one in the middle.
 */
const columnsOfSlots = { 2: [1, 0], 3: [2, 0, 1], 5: [4, 0, 2, 3, 1] };
export type GridMode = keyof typeof columnsOfSlots;

/** A row of two, three or five columns for headers, footers and pagers. */
export class NavigationGrid extends Panel {
  private cells: Slot[] = [];

  constructor(private mode: GridMode) {
    super(h('div', { class: 'navigation-grid' }));
    this.setNumberOfColumnForWidget(mode);
  }

  setNumberOfColumnForWidget(mode: GridMode): void {
    try {
      const cells = columnsOfSlots[mode].map(() => new Slot(h('div')));
      this.clear();
      this.cells = cells.map((cell) => this.add(cell));
      this.mode = mode;
      this.element.dataset.columns = String(mode);
      this.element.classList.toggle('navigationFooter', mode === 5);
    } catch (error) {
      plainAlert(`Exception setNumberOfColumnForWidget :${messageOf(error)}`);
    }
  }

  /** Returns the column index of a slot, or -1 if the grid has no such slot. */
  getColumn(slot: number): number {
    return columnsOfSlots[this.mode][slot - 1] ?? -1;
  }

  setWidget(part: WidgetLike | null, slot: number): void {
    this.cells[this.getColumn(slot)]?.put(part);
  }

  /** Whether the buttons are too wide for one row and take two. */
  get isWrapped(): boolean {
    const [first, last] = [this.cells[0]!.element, this.cells.at(-1)!.element];
    return last.offsetTop > first.offsetTop + first.offsetHeight / 2;
  }

  /** The element in a slot. */
  getWidget(slot: number): Element | null {
    return this.cells[this.getColumn(slot)]?.element.firstElementChild ?? null;
  }
}
