/*
 * Two dialogs for choosing from the content library: one ticks documents or takes a single one,
 * the other chooses pages of one document. The list dialog keeps a map from document id to pages.
 * A tick adds or removes an entry, and the page dialog, opened on top, supplies the new value of
 * one entry. Both hand their result to the close call of their overlay, and both tell that overlay
 * whether the choice differs from the one at the start.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
  type OnInit,
} from '@angular/core';
import { MatButtonModule } from '@angular/material/button';
import { MatCheckboxModule } from '@angular/material/checkbox';
import { countPages, fileTypeOfContent, hasPages, type ContentRecord, type PageInfo } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay, OpenOverlay } from '../../core/open-overlay.ts';
import { PageGridComponent } from './association/page-grid.ts';
import { ContentSandbox } from './sandbox.ts';
import { SearchByPipe } from './search-by.ts';

/** A document that the user has chosen, with the chosen pages. */
export interface ChosenContent extends Pick<ContentRecord, 'docId' | 'docName' | 'docType' | 'shDescr' | 'docPages'> {
  pageInfo: PageInfo;
}

/**
 * Stands for a document without a choice of pages, which the list words as "All pages". The same
 * object is shared by many entries, so it must not be changed in place.
 */
const noPages: PageInfo = { selectedPages: '', importantPages: '' };
/**
 * Compares the texts and not the objects, since a choice can be made anew with equal pages. A
 * missing value differs from noPages, because undefined is not an empty text.
 */
const isSamePages = (one?: PageInfo, other?: PageInfo): boolean =>
  one?.selectedPages === other?.selectedPages && one?.importantPages === other?.importantPages;

/** Lets the user choose pages of one document. */
@Component({
  selector: 'qv-page-chooser',
  imports: [PageGridComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './chooser.css',
  template: `
    <qv-page-grid [content]="content()" [(pageInfo)]="pageInfo" />
    <footer>
      <button type="button" class="qv-main-button" (click)="overlay.close(pageInfo())">Done</button>
    </footer>
  `,
})
export class PageChooserComponent {
  readonly content = input.required<Pick<ContentRecord, 'docId' | 'docName' | 'docPages'>>();
  readonly chosen = input.required<PageInfo>();
  protected readonly overlay = inject(OpenOverlay);
  /**
   * A writable copy that starts with the input. Edits leave `chosen` as it was, so the two can be
   * compared for unsaved changes.
   */
  protected readonly pageInfo = linkedSignal(() => this.chosen());

  constructor() {
    this.overlay.isUnsaved = () => !isSamePages(this.pageInfo(), this.chosen());
  }
}

/**
 * The default also applies when undefined is passed, so a caller can hand over a map lookup that
 * found nothing.
 */
export const openPageChooser = (
  content: Pick<ContentRecord, 'docId' | 'docName' | 'docPages'>,
  chosen = noPages,
): Promise<PageInfo | undefined> =>
  openOverlay<PageInfo>(PageChooserComponent, { title: content.docName, size: 'page', inputs: { content, chosen } })
    .closed;

/** Lets the user tick documents of the library, or press a single one. */
@Component({
  selector: 'qv-content-chooser',
  imports: [MatButtonModule, MatCheckboxModule, MessageComponent],
  providers: [ContentSandbox],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './chooser.css',
  template: `
    <input
      #box
      type="text"
      role="searchbox"
      class="qv-field"
      aria-label="Search documents"
      placeholder="Search documents"
      (input)="searchText.set(box.value)"
    />
    <qv-message
      [loading]="!library.contentList$() && library.loading.isRunning()"
      [failure]="library.loading.failure()"
      [empty]="library.contentList$() && !foundContents().length ? 'No document matches this search.' : ''"
      (retry)="load()"
    />
    @for (content of foundContents(); track content.docId) {
      @if (isSingle()) {
        <button type="button" class="qv-choice" (click)="done([content.docId])">{{ content.shDescr }}</button>
      } @else {
        <div class="qv-choice">
          <mat-checkbox [checked]="pages().has(content.docId)" (change)="tick(content, $event.checked)">
            {{ content.shDescr }}
          </mat-checkbox>
          @if (pages().has(content.docId) && hasPages(content)) {
            <button matButton type="button" (click)="choosePagesOf(content)">{{ describe(content) }}</button>
          }
        </div>
      }
    }
    @if (!isSingle()) {
      <footer>
        <button
          type="button"
          class="qv-main-button"
          [disabled]="!library.contentList$()"
          (click)="done([...pages().keys()])"
        >
          Done
        </button>
      </footer>
    }
  `,
})
export class ContentChooserComponent implements OnInit {
  readonly chosen = input.required<Pick<ChosenContent, 'docId' | 'pageInfo'>[]>();
  /** True if a press on a document chooses it and closes the library. */
  readonly isSingle = input(false);
  private readonly overlay = inject(OpenOverlay);
  protected readonly library = inject(ContentSandbox);
  protected readonly searchText = signal('');
  private readonly searchBy = new SearchByPipe();
  /**
   * Empty until the list has arrived. As done() also goes through this list, a locked document
   * cannot get into the result, even if it was in `chosen`.
   */
  private readonly contents = computed(() =>
    (this.library.contentList$()?.userDocContents ?? []).filter(({ isLocked }) => !isLocked),
  );
  protected readonly foundContents = computed(() =>
    this.searchText() ? this.searchBy.transform(this.contents(), this.searchText().trim()) : this.contents(),
  );
  /** Pages of the ticked documents, by their ids. */
  protected readonly pages = linkedSignal(() => this.initialPages());
  /**
   * The field above refers to this one before it is set. That works because its function runs on
   * the first read, when the constructor has finished the fields. If an id occurs twice in
   * `chosen`, the later pages win.
   */
  private readonly initialPages = computed(
    () => new Map(this.chosen().map(({ docId, pageInfo }) => [docId, pageInfo] as const)),
  );

  constructor() {
    this.overlay.isUnsaved = () => {
      const [pages, initial] = [this.pages(), this.initialPages()];
      // The sizes catch a document added or removed. If one was exchanged for another, the sizes
      // agree, but the lookup gives undefined for the new id, which counts as a difference.
      return pages.size !== initial.size || [...pages].some(([docId, info]) => !isSamePages(info, initial.get(docId)));
    };
  }
  ngOnInit(): void {
    void this.load();
  }
  protected load(): Promise<void> {
    return this.library.loadContentList();
  }

  protected readonly hasPages = hasPages;

  protected tick({ docId }: ContentRecord, isTicked: boolean): void {
    this.pages.update((pages) => {
      // A signal notifies its readers only if it gets another object, so the map is copied and not
      // changed in place.
      const next = new Map(pages);
      // Unticking forgets the chosen pages: a document that is ticked again starts with all pages.
      if (isTicked) next.set(docId, noPages);
      else next.delete(docId);
      return next;
    });
  }
  /**
   * A sequence that counts no pages reads as "All pages", while '2' gives "Pages 2".
   */
  protected describe(content: ContentRecord): string {
    const sequence = this.pages().get(content.docId)?.selectedPages ?? '';
    const count = countPages(sequence, fileTypeOfContent(content));
    return count ? `Pages ${sequence}` : 'All pages';
  }
  protected async choosePagesOf(content: ContentRecord): Promise<void> {
    const info = await openPageChooser(content, this.pages().get(content.docId));
    // Without "Done" the result is undefined, and the earlier pages stay.
    if (info) this.pages.update((pages) => new Map(pages).set(content.docId, info));
  }

  /**
   * Goes through the unfiltered list, so ticked documents that the search hides are returned too.
   * The result has the order of the library, not the order of ticking.
   */
  protected done(docIds: string[]): void {
    this.overlay.close(
      this.contents().flatMap(({ docId, docName, docType, shDescr, docPages }) => {
        const pageInfo = this.pages().get(docId) ?? noPages;
        return docIds.includes(docId) ? [{ docId, docName, docType, shDescr, docPages, pageInfo }] : [];
      }),
    );
  }
}
