/*
 * Draws one bar chart and one sortable table straight from server rows, with nothing of the
 * dashboards' engine between. After the first render it connects the table's sorting and sends two
 * requests that don't wait for each other. One answer becomes the table's data, the other is
 * turned into labels and a series for the chart. The caller gives the column names and the
 * function that fetches rows, so the page itself knows only the names of its two sources.
 */
import { ScrollingModule } from '@angular/cdk/scrolling';
import { afterNextRender, ChangeDetectionStrategy, Component, ElementRef, input, viewChild } from '@angular/core';
import { MatSort, MatSortModule } from '@angular/material/sort';
import { MatTableDataSource, MatTableModule } from '@angular/material/table';
import { ChartView } from '../../media/index.ts';

type Row = Record<string, string | number>;

/**
 * A table and a chart that are written without the dashboards. The speed of the dashboards is measured against them.
 */
@Component({
  selector: 'direct-page',
  imports: [MatSortModule, MatTableModule, ScrollingModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <div #chart style="height: 400px"></div>
    <cdk-virtual-scroll-viewport itemSize="44" style="height: 60vh">
      <table mat-table matSort style="width: 100%" [dataSource]="source">
        @for (column of columns(); track column) {
          <ng-container [matColumnDef]="column">
            <th *matHeaderCellDef mat-header-cell mat-sort-header>{{ column }}</th>
            <td *matCellDef="let row" mat-cell>{{ row[column] }}</td>
          </ng-container>
        }
        <tr *matHeaderRowDef="columns(); sticky: true" mat-header-row></tr>
        <tr *matRowDef="let row; columns: columns()" mat-row style="height: 44px"></tr>
      </table>
    </cdk-virtual-scroll-viewport>
  `,
})
export class DirectPageComponent {
  readonly columns = input.required<string[]>();
  /** Asks the server for the rows of the chart and of the table. */
  readonly ask = input.required<(source: string) => Promise<Row[]>>();
  protected readonly source = new MatTableDataSource<Row>();
  private readonly chart = viewChild.required<ElementRef<HTMLElement>>('chart');
  private readonly sort = viewChild.required(MatSort);

  /**
   * Reading `sort` or `chart` in the constructor itself would throw, as required view queries have
   * no result until the template is drawn. The callback runs once, so a later change of `ask`
   * loads nothing again.
   */
  constructor() {
    afterNextRender(() => {
      this.source.sort = this.sort();
      void this.ask()('ManyServlet').then((rows) => (this.source.data = rows));
      // A row's values may be text or numbers, so both are converted: an `AMOUNT` of "120" is
      // drawn as 120.
      void this.ask()('FewServlet').then((rows) =>
        new ChartView(this.chart().nativeElement).draw({
          kind: 'horizontalBar',
          title: 'Sales',
          labels: rows.map(({ NAME }) => String(NAME)),
          series: [{ data: rows.map(({ AMOUNT }) => Number(AMOUNT)) }],
          values: true,
        }),
      );
    });
  }
}
