import { ChangeDetectionStrategy, Component, computed, input, linkedSignal } from '@angular/core';
import { figureLanguage } from '../../../../base/index.ts';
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
    <p>
      {{ rowNumbers().length.toLocaleString(figureLanguage) }} {{ rowNumbers().length === 1 ? 'record' : 'records' }}
    </p>
    <qv-pivot-grid-view [grid]="grid()" label="Records" height="80vh" (viewChange)="flatReport.set($event)" />
  `,
})
export class RecordsComponent {
  protected readonly figureLanguage = figureLanguage;
  readonly table = input.required<DataTable>();
  /** Numbers of the records' rows in the table. */
  readonly rowNumbers = input.required<readonly number[]>();
  /** The report that shows the figure. */
  readonly report = input.required<ReportView>();
  /** The same report as a plain table: first the fields of the groups, then the measures, then all other columns. */
  protected readonly flatReport = linkedSignal<ReportView>(() => {
    const { rows, columns, measures } = this.report();
    const groupFields = [...rows, ...columns];
    const reportColumns = new Set([...groupFields, ...measures].map(({ uniqueName }) => this.table().find(uniqueName)));
    const otherColumns = this.table().names.filter((name) => !reportColumns.has(name));
    return {
      ...this.report(),
      gridType: 'flat',
      rows: groupFields,
      columns: [...measures, ...otherColumns.map((uniqueName) => ({ uniqueName }))],
      sorting: null,
      grandTotals: { ofRows: false, ofColumns: false },
    };
  });
  protected readonly grid = computed(() => createGrid(this.table(), this.flatReport(), this.rowNumbers()));
}
