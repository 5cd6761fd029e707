/*
 * Shows the library's documents below a header with filters, either in sections or as search
 * results. The header emits the search text, which is handed to the search component, and while
 * that text is not empty the sections are left out. The sections come ready from `ContentService`,
 * which the header's filters also change, so nothing is grouped here. Nothing is rendered until
 * the first documents arrive.
 */
import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal, signal } from '@angular/core';
import type { ContentData, ContentReference } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { ContentService } from './content-service.ts';
import { ContentHeaderComponent, searchCanceled } from './header.ts';
import { ContentListComponent } from './list.ts';
import { ContentSandbox } from './sandbox.ts';
import { ContentSearchComponent } from './search.ts';

/**
 * The documents of a library in their sections, or those that a search has found. Projected content goes into the
 * header.
 */
@Component({
  selector: 'content-home',
  imports: [ContentHeaderComponent, ContentListComponent, ContentSearchComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (contents(); as data) {
      <content-header
        [docReferences]="data.userDocContents"
        [references]="references()"
        (onSearch)="setSearchVal($event)"
      >
        <ng-content />
      </content-header>
      <content-search [searchValue]="searchValue()" [docContents]="data.userDocContents" />
      @if (!searchValue()) {
        @for (section of sections(); track section.refSerDescr) {
          <content-list [refSerDescr]="section.refSerDescr" [contentList]="section.contents" />
        } @empty {
          <qv-message
            [empty]="data.userDocContents.length ? 'No document matches these filters.' : 'There are no documents yet.'"
          />
        }
      }
    }
  `,
})
export class ContentHomeComponent {
  private readonly library = inject(ContentSandbox);
  protected readonly sections = inject(ContentService).sections;
  protected readonly searchValue = signal('');
  /** The documents. The earlier ones stay until new ones are loaded. */
  protected readonly contents = linkedSignal<ContentData | null, ContentData | null>({
    source: this.library.contentList$,
    computation: (data, before) => data ?? before?.value ?? null,
  });
  /** Kinds of transactions that the documents belong to, each once. */
  protected readonly references = computed((): ContentReference[] => {
    // A map keeps the position of the first entry for a key but the value of the last: references
    // A, B, A give two entries, A then B, with A's data from its second occurrence.
    const all = this.contents()?.userDocContents.flatMap(({ REFERENCES }) => REFERENCES) ?? [];
    return [...new Map(all.map((reference) => [reference.refSer, reference])).values()];
  });

  /**
   * The header sends a marker instead of blank text when a search ends. It becomes an empty string
   * here, which brings the sections back.
   */
  protected setSearchVal(value: string): void {
    this.searchValue.set(value === searchCanceled ? '' : value);
  }
}
