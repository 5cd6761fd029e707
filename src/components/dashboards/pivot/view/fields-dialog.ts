import { CdkDrag, CdkDragHandle, CdkDropList, CdkDropListGroup, type CdkDragDrop } from '@angular/cdk/drag-drop';
import { ChangeDetectionStrategy, Component, inject, input, linkedSignal } from '@angular/core';
import { mdiDragVertical, mdiFilter, mdiFilterOutline } from '@mdi/js';
import { IconComponent } from '../../../core/icon.ts';
import { openOverlay, OpenOverlay } from '../../../core/open-overlay.ts';
import { calculationOf, calculations } from '../model/figures.ts';
import { captionOf, type ReportField, type ReportMeasure, type ReportView } from '../model/report.ts';
import type { DataTable } from '../model/table.ts';
import { PivotFilterComponent } from './filter-dialog.ts';

/** Areas of a report. "filters" has the fields that do not show; some of them filter the rows. */
type Area = 'rows' | 'columns' | 'measures' | 'filters';
interface AreaSettings {
  area: Area;
  title: string;
}

const groupedAreas: AreaSettings[] = [
  { area: 'rows', title: 'Rows' },
  { area: 'columns', title: 'Columns' },
  { area: 'measures', title: 'Values' },
  { area: 'filters', title: 'Not shown' },
];
const flatAreas: AreaSettings[] = [
  { area: 'columns', title: 'Columns' },
  { area: 'measures', title: 'Columns with a total' },
  { area: 'filters', title: 'Not shown' },
];

type FieldsByArea = Record<Area, ReportField[]>;

/** All columns of the data, each in its area. A plain table has no rows to group by, and begins with all columns. */
function fieldsByArea(table: DataTable, { gridType, rows, columns, measures, filters }: ReportView): FieldsByArea {
  const used = [...rows, ...columns, ...measures];
  const find = (fields: ReportField[], name: string) =>
    fields.find(({ uniqueName }) => uniqueName.toUpperCase() === name.toUpperCase());
  const others = table.names
    .filter((name) => !find(used, name))
    .map((name) => find(filters, name) ?? { uniqueName: name });
  if (gridType !== 'flat') return { rows, columns, measures, filters: others };
  return used.length
    ? { rows: [], columns: [...rows, ...columns], measures, filters: others }
    : { rows: [], columns: others, measures: [], filters: [] };
}

/** Matches the calculation in a caption that this dialog has made: "Sum of ". */
const calculationPrefix = new RegExp(
  `^(${Object.values(calculations)
    .map(({ title }) => title)
    .join('|')}) of `,
);

/**
 * Dialog that puts the fields of a report into its rows, columns or values, and sets their filters and calculations.
 */
@Component({
  selector: 'qv-pivot-fields',
  imports: [CdkDrag, CdkDragHandle, CdkDropList, CdkDropListGroup, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './fields-dialog.css',
  templateUrl: './fields-dialog.html',
})
export class PivotFieldsComponent {
  readonly view = input.required<ReportView>();
  readonly table = input.required<DataTable>();
  private readonly overlay = inject<OpenOverlay<ReportView>>(OpenOverlay);

  protected readonly dragIcon = mdiDragVertical;
  protected readonly filterIcon = { on: mdiFilter, off: mdiFilterOutline };
  protected readonly calculations = Object.entries(calculations).map(([name, { title }]) => ({ name, title }));
  protected readonly calculationOf = calculationOf;
  protected readonly areas = () => (this.view().gridType === 'flat' ? flatAreas : groupedAreas);
  protected readonly fields = linkedSignal(() => fieldsByArea(this.table(), this.view()));

  protected captionOf(field: ReportField): string {
    return captionOf(this.view(), field);
  }
  protected hasFilter = ({ filter }: ReportField): boolean => Boolean(filter?.members?.length);

  protected drop({ previousContainer, container, previousIndex, currentIndex }: CdkDragDrop<Area>): void {
    this.move(previousContainer.data, previousIndex, container.data, currentIndex);
  }

  protected move(from: Area, oldIndex: number, to: Area, newIndex = this.fields()[to].length): void {
    this.fields.update((fields) => {
      const next = { ...fields, [from]: fields[from].filter((_, index) => index !== oldIndex) };
      const moved = this.adaptToArea(fields[from][oldIndex]!, from, to);
      return { ...next, [to]: next[to].toSpliced(newIndex, 0, moved) };
    });
  }
  protected moveByKey(event: KeyboardEvent, area: Area, index: number): void {
    const to = index + ({ ArrowUp: -1, ArrowDown: 1 }[event.key] ?? 0);
    if (to === index || !this.fields()[area][to]) return;
    event.preventDefault();
    const button = event.target as HTMLElement;
    this.move(area, index, area, to);
    // The button loses the focus when its row is taken out of the page to be moved.
    setTimeout(() => button.focus());
  }

  /** Adapts a field to its new area. A value begins as a sum, or as a count for texts, which cannot be added up. */
  private adaptToArea(field: ReportField, from: Area, to: Area): ReportField {
    if (from === to || this.view().gridType === 'flat') return field;
    const name = this.table().find(field.uniqueName) ?? '';
    if (to === 'measures') return this.withCalculation(field, this.table().isNumeric(name) ? 'sum' : 'count');
    if (from !== 'measures') return field;
    const { aggregation: _, ...plain } = field as ReportMeasure;
    return { ...plain, caption: plain.caption?.replace(calculationPrefix, '') };
  }
  private withCalculation(field: ReportMeasure, aggregation: string): ReportMeasure {
    const caption = `${calculations[aggregation]!.title} of ${this.captionOf(field).replace(calculationPrefix, '')}`;
    return { ...field, aggregation, caption };
  }

  private replace(area: Area, index: number, field: ReportField): void {
    this.fields.update((fields) => ({ ...fields, [area]: fields[area].with(index, field) }));
  }
  protected setCalculation(index: number, aggregation: string): void {
    this.replace('measures', index, this.withCalculation(this.fields().measures[index]!, aggregation));
  }

  protected async filter(area: Area, index: number): Promise<void> {
    const field = this.fields()[area][index]!;
    const members = this.table().membersOf(this.table().find(field.uniqueName)!).texts;
    const changed = await openOverlay<ReportField>(PivotFilterComponent, {
      title: this.captionOf(field),
      inputs: { field, members },
    }).closed;
    if (changed) this.replace(area, index, changed);
  }

  protected finish(): void {
    const { filters, ...areas } = this.fields();
    // Hidden fields with a caption or a filter stay in the report, so that they have it when they show again.
    const hiddenFields = filters.filter((field) => field.caption || this.hasFilter(field));
    this.overlay.close({ ...this.view(), ...areas, filters: hiddenFields });
  }
}
