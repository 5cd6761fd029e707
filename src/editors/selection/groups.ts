import { mdiCheck } from '@mdi/js';
import type { FormView } from '../../contract/index.ts';
import { h, icon, Panel } from '../../kit/index.ts';
import { isOwn, type ObjDetails } from '../../objects/index.ts';
import { VeltoGroupBox, type GroupBoxOwner } from '../../widgets/index.ts';
import type { ChoiceRow } from './choice-row.ts';
import { ChoiceChunk } from './chunk.ts';

/** Rows that stand together under one heading. */
interface RowGroup {
  rows: ChoiceRow[];
  element: HTMLElement;
  /** Shows that rows are chosen; for a group box, also how many. */
  mark: HTMLElement;
}

const normalize = (text = '') => text.trim().toLowerCase();

/**
 * Groups rows by the values of a column, in the order of the rows. Outer blanks and letter case make no difference.
 */
function groupRows(rows: readonly ChoiceRow[], column: string): Map<string, ChoiceRow[]> {
  const groups = new Map<string, ChoiceRow[]>();
  for (const row of rows) {
    const key = normalize(row.row.values[column]);
    const group = groups.get(key);
    if (group) group.push(row);
    else groups.set(key, [row]);
  }
  return groups;
}

/** The rows of a list in group boxes. Each box can have sections side by side, by the values of a second column. */
export class ChoiceGroups extends Panel implements GroupBoxOwner {
  readonly allowsGroupSelection = true;
  private readonly boxes = new Map<VeltoGroupBox, RowGroup>();
  private readonly parts: RowGroup[] = [];
  readonly chunks: ChoiceChunk[] = [];

  constructor(
    private readonly details: ObjDetails,
    private readonly formNo: number,
    { group, across }: FormView,
    rows: readonly ChoiceRow[],
  ) {
    super(h('div', { class: 'choice-groups' }));
    for (const [key, ownRows] of groupRows(rows, group)) {
      // Rows without a group stand in front.
      if (key) this.addBox(this.nameOf(ownRows, group), ownRows, across);
      else this.insert(this.createPart('', ownRows), 0);
    }
    const [first] = this.boxes.keys();
    if (first) first.open = true;
  }

  private nameOf([first]: ChoiceRow[], column: string): string {
    const value = first!.row.values[column]?.trim() ?? '';
    return this.details.getOptions(this.formNo, column)?.get(value) ?? value;
  }

  private addBox(label: string, rows: ChoiceRow[], across: string): void {
    const content = new Panel(h('div', { class: 'choice-columns' }));
    const parts = across ? [...groupRows(rows, across).values()] : [rows];
    for (const part of parts) content.add(this.createPart(across && this.nameOf(part, across), part));
    const box = this.add(new VeltoGroupBox({ label, content, owner: this }));
    const mark = h('span', { class: 'count-badge' });
    box.element.querySelector('.groupToggle')!.before(mark);
    this.boxes.set(box, { rows, element: box.element, mark });
  }

  private createPart(name: string, rows: ChoiceRow[]): Panel {
    const mark = h('span', { class: 'choice-mark' }, icon(mdiCheck));
    const part = new Panel(h('section', {}, ...(name ? [h('h3', {}, name, mark)] : [])));
    for (const chunk of ChoiceChunk.of(rows)) this.chunks.push(part.add(chunk));
    this.parts.push({ rows, element: part.element, mark });
    return part;
  }

  /** Updates the groups after rows were shown, hidden or chosen. */
  follow(): void {
    for (const { rows, element, mark } of [...this.boxes.values(), ...this.parts]) {
      const chosen = rows.filter(({ row }) => isOwn(row)).length;
      element.hidden = rows.every((row) => row.element.hidden);
      mark.style.visibility = chosen ? 'visible' : 'hidden';
      if (mark.matches('.count-badge')) mark.textContent = String(chosen);
    }
  }

  /** Opens the groups with rows that the search has found. */
  openFound(): void {
    for (const [box, { element }] of this.boxes) if (!element.hidden) box.open = true;
  }
  reveal(row: ChoiceRow): void {
    for (const [box, { rows }] of this.boxes) if (rows.includes(row)) box.open = true;
  }

  // Called by the group boxes

  updateGroupSubForm(): void {
    this.follow();
  }
  closeGroupSubForm(): void {
    this.follow();
  }
}
