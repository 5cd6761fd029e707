import { ChangeDetectionStrategy, Component, computed, input, linkedSignal } from '@angular/core';
import { createGrid, type DataTable } from '../model/index.ts';
import type { ReportView } from '../model/report.ts';
import { GridViewComponent } from './grid-view.ts';

/** The records behind a figure, as a plain table. */
@Component({
  selector: 'qv-pivot-records',
  imports: [GridViewComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      padding: var(--space-3);
    }
  `,
  template: `
    <p>{{ records().length.toLocaleString('en-IN') }} {{ records().length === 1 ? 'record' : 'records' }}</p>
    <qv-pivot-grid-view [grid]="grid()" label="Records" height="80vh" (viewChange)="order.set($event)" />
  `,
})
export class RecordsComponent {
  readonly table = input.required<DataTable>();
  readonly records = input.required<Int32Array>();
  /** The report that the records come from. */
  readonly view = input.required<ReportView>();
  protected readonly order = linkedSignal<ReportView>(() => {
    const { rows, columns, measures } = this.view();
    const first = [...rows, ...columns];
    const used = new Set([...first, ...measures].map(({ uniqueName }) => this.table().find(uniqueName)));
    // The measures show the single values, and not their sum or average.
    const figures = measures.map(({ uniqueName }) => ({ uniqueName }));
    const others = this.table().names.filter((name) => !used.has(name));
    return {
      ...this.view(),
      gridType: 'flat',
      rows: first,
      columns: [...figures, ...others.map((uniqueName) => ({ uniqueName }))],
      measures: figures,
      sorting: null,
      grandTotals: { ofRows: false, ofColumns: false },
    };
  });
  protected readonly grid = computed(() => createGrid(this.table(), this.order(), this.records()));
}
