import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal } from '@angular/core';
import { messageOf, plainAlert } from '../../../base/index.ts';
import type { ContentRecord } from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { ContentCardComponent } from './card.ts';
import { ContentSandbox } from './sandbox.ts';

/** Number of cards in a collapsed list. */
export const collapsedLength = 10;

/** Documents as cards under a title. A long list is collapsed until the user wants to see all of it. */
@Component({
  selector: 'content-list',
  imports: [ContentCardComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      margin-bottom: var(--space-4);
    }
    .qv-content-head {
      display: flex;
      gap: var(--space-3);
      align-items: center;
      justify-content: space-between;
      min-height: 44px;
    }
    h2 {
      margin: 0;
      font-size: var(--text-l);
    }
    .qv-content-all {
      min-height: 44px;
      border: 0;
      color: var(--mat-sys-primary);
      background: none;
      cursor: pointer;
    }
    .qv-content-cards {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: var(--space-3);
    }
    @container library (min-width: 36rem) {
      .qv-content-cards {
        grid-template-columns: repeat(3, minmax(0, 1fr));
      }
    }
    @container library (min-width: 75rem) {
      .qv-content-cards {
        grid-template-columns: repeat(6, minmax(0, 1fr));
      }
    }
  `,
  template: `
    <div class="qv-content-head">
      <h2 [attr.role]="isSearchResult() ? 'status' : null">{{ refSerDescr().replaceAll('_', ' ') }}</h2>
      @if (contentList().length > collapsedLength) {
        <button type="button" class="qv-content-all" [attr.aria-expanded]="!isCollapsed()" (click)="toggle()">
          {{ isCollapsed() ? 'See all (' + contentList().length + ')' : 'See Less' }}
        </button>
      }
    </div>
    <div class="qv-content-cards">
      @for (content of visibleList(); track content.docId) {
        <content-card [content]="content" [userRights]="userRights()" (onSelect)="preview($event)" />
      }
    </div>
  `,
})
export class ContentListComponent {
  /** True for a list that begins collapsed and offers "See all". */
  readonly showAll = input(true);
  /** Number of cards that are shown at first. */
  readonly displayLength = input(collapsedLength);
  /** The title, with "_" in place of blanks. */
  readonly refSerDescr = input.required<string>();
  readonly contentList = input.required<ContentRecord[]>();
  /** True for a search result: screen readers read out its title when it appears. */
  readonly isSearchResult = input(false);

  private readonly library = inject(ContentSandbox);
  protected readonly collapsedLength = collapsedLength;
  protected readonly userRights = this.library.userRights;
  protected readonly isCollapsed = linkedSignal(() => this.showAll());
  /** Number of cards that are shown at most. */
  private readonly shownCount = linkedSignal(() => this.displayLength());
  protected readonly visibleList = computed(() => this.contentList().slice(0, this.shownCount()));

  protected toggle(): void {
    const isCollapsed = !this.isCollapsed();
    this.isCollapsed.set(isCollapsed);
    this.shownCount.set(isCollapsed ? collapsedLength : this.contentList().length);
  }

  /** Previews a document by a link, which the tile opens, or the library if it is not in a tile. */
  protected preview({ content, done }: { content: ContentRecord; done: () => void }): void {
    this.library.select(content);
    const { docId: ID, docName: NAME } = content;
    // The type "CL" says that the link runs its handler.
    this.library.onFilePreview.next({
      LinkType: 'CL',
      LinkTitle: content.shDescr,
      TargetObject: '',
      handler: () =>
        void page
          .previewMultipleDocuments([{ ID, NAME }])
          .catch((error: unknown) => plainAlert(messageOf(error)))
          .finally(done),
    });
  }
}
