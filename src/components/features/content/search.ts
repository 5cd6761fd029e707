/*
 * Filters the given documents by the search text and shows the hits as one list that starts at
 * full length, or a message if there are none. With an empty text it shows nothing at all.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { ContentRecord } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { ContentListComponent } from './list.ts';
import { SearchByPipe } from './search-by.ts';

/** The documents that a search has found. */
@Component({
  selector: 'content-search',
  imports: [ContentListComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (searchValue()) {
      @if (foundContents().length) {
        <content-list
          refSerDescr="Search Results"
          [isSearchResult]="true"
          [showAll]="false"
          [displayLength]="foundContents().length"
          [contentList]="foundContents()"
        />
      } @else {
        <qv-message empty="No document matches this search." />
      }
    }
  `,
})
export class ContentSearchComponent {
  readonly searchValue = input.required<string>();
  readonly docContents = input.required<readonly ContentRecord[]>();
  private readonly searchBy = new SearchByPipe();
  /**
   * The pipe is called as a plain object, so the result is cached until the documents or the text
   * change, although the template reads it several times.
   */
  protected readonly foundContents = computed(() => this.searchBy.transform(this.docContents(), this.searchValue()));
}
