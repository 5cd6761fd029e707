/*
 * Shows a document's own fields as rows and, if its record has `extractedData`, the values
 * extracted from it below them. The rows follow the `content` input, while the extracted values
 * are requested on init and again on retry. That request takes no id from here: the service asks
 * for the document selected in the sandbox, so `content` has to be that same document.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, signal, type OnInit } from '@angular/core';
import { getValidDateString } from '../../../base/index.ts';
import { documentDatePattern, type ContentRecord } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { MessageComponent } from '../../core/message.ts';
import { applDateFormat } from '../../core/page.ts';
import { ExtractedFilesService } from './extracted-files.ts';

/** The details of a document, and the values that were extracted from it. */
@Component({
  selector: 'qv-content-details',
  imports: [MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      padding: 0 var(--space-3) var(--space-3);
    }
    h3 {
      margin: var(--space-3) 0 0;
      font-size: var(--text-field);
    }
    dl {
      display: grid;
      grid-template-columns: minmax(6em, auto) 1fr;
      gap: var(--space-2) var(--space-3);
      margin: var(--space-2) 0 0;
    }
    dt {
      color: var(--ink-soft);
    }
    dd {
      margin: 0;
      overflow-wrap: anywhere;
    }
  `,
  template: `
    <dl>
      @for (row of rows(); track row[0]) {
        <dt>{{ row[0] }}</dt>
        <dd>{{ row[1] }}</dd>
      }
    </dl>
    @if (content().extractedData) {
      <h3>Read from the document</h3>
      <qv-message [loading]="loading.isRunning()" [failure]="loading.failure()" (retry)="load()" />
      <dl>
        @for (row of extractedRows(); track row[0]) {
          <dt>{{ row[0] }}</dt>
          <dd>{{ row[1] }}</dd>
        }
      </dl>
    }
  `,
})
export class ContentDetailsComponent implements OnInit {
  readonly content = input.required<ContentRecord>();
  private readonly files = inject(ExtractedFilesService);
  protected readonly loading = new Attempt();
  protected readonly extractedRows = signal<[string, string][] | null>(null);
  protected readonly rows = computed(() => {
    const { shDescr, descr, docName, docType, docPages, createdAt, createdBy, REFERENCES } = this.content();
    // An association without a description falls back to its `refSer`, and underscores become
    // spaces, so "SALES_ORDER" reads "SALES ORDER". Empty parts are dropped before joining, so a
    // lone date or author gets no stray comma.
    const rows: [name: string, value: string | number][] = [
      ['Title', shDescr],
      ['Description', descr],
      ['File', docName],
      ['Type', docType],
      ['Pages', docPages],
      [
        'Added',
        [getValidDateString(createdAt, documentDatePattern, applDateFormat()), createdBy].filter(Boolean).join(', '),
      ],
      [
        'Belongs to',
        REFERENCES.map(({ refSer, refSerDescr }) => (refSerDescr || refSer).replaceAll('_', ' ')).join(', '),
      ],
    ];
    // Drops rows with a falsy value: empty text, a missing field, a page count of 0, or "Belongs
    // to" when there are no references.
    return rows.filter(([, value]) => value);
  });

  /**
   * A required input has no value yet in the constructor, so the check waits until init.
   */
  ngOnInit(): void {
    if (this.content().extractedData) void this.load();
  }

  /**
   * Null becomes an empty text instead of "null", while 0 and false stay visible. Unlike the rows
   * above, empty values keep their row.
   */
  protected async load(): Promise<void> {
    await this.loading.load(
      () => this.files.getData(),
      (values) =>
        this.extractedRows.set(
          Object.entries(values).map(([name, value]) => [name.replaceAll('_', ' '), String(value ?? '')]),
        ),
    );
  }
}
