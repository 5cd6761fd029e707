/*
 * Shows the pages of a document as buttons and turns clicks into page sequences. The selection
 * lives only as text in the pageInfo model: computed signals read it into numbers, and each click
 * writes both sequences anew through setPages. Pictures are an extra for PDF files. One effect
 * loads the file, a second one watches which pages come near the visible area and draws those.
 * Important pages are kept a subset of the selected ones by every handler that changes them.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  model,
  signal,
} from '@angular/core';
import { MatSlideToggleModule } from '@angular/material/slide-toggle';
import { mdiStar } from '@mdi/js';
import { messageOf, writeLog } from '../../../../base/index.ts';
import {
  documentRequest,
  documentServlet,
  fileTypeOfContent,
  readPages,
  writePages,
  type ContentRecord,
  type PageInfo,
} from '../../../../contract/index.ts';
import { openPagePictures, type PagePictures } from '../../../../media/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { MessageComponent } from '../../../core/message.ts';
import { page } from '../../../core/page.ts';

/** Width of a page's picture in pixels. */
const pictureWidth = 240;

/** The pages of a document, which can be selected and marked as important. For a zip archive, they are its files. */
@Component({
  selector: 'qv-page-grid',
  imports: [IconComponent, MatSlideToggleModule, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './page-grid.css',
  template: `
    <mat-slide-toggle
      labelPosition="before"
      [checked]="totalPages() > 0 && selected().length === totalPages()"
      [disabled]="!totalPages()"
      (change)="onSelectAllChange($event)"
    >
      Select All
    </mat-slide-toggle>
    <span role="status">{{ selected().length }} of {{ totalPages() }} selected</span>
    <qv-message [failure]="fault()" />
    <div class="qv-pages">
      @for (pageNumber of pages(); track pageNumber) {
        <div class="qv-page" [class.selected]="selected().includes(pageNumber)">
          <button
            type="button"
            class="qv-page-face"
            [attr.data-page]="pageNumber"
            [attr.aria-pressed]="selected().includes(pageNumber)"
            (click)="toggle(pageNumber)"
          >
            <span class="qv-page-picture" aria-hidden="true"></span>
            {{ fileType() === 'zip' ? 'File' : 'Page' }} {{ pageNumber }}
          </button>
          <button
            type="button"
            class="qv-page-star"
            [attr.aria-pressed]="important().includes(pageNumber)"
            [attr.aria-label]="'Important: page ' + pageNumber"
            (click)="onImportantClicked(pageNumber)"
          >
            <qv-icon [class.important]="important().includes(pageNumber)" [path]="star" />
            Important
          </button>
        </div>
      }
    </div>
  `,
})
export class PageGridComponent {
  readonly content = input.required<Pick<ContentRecord, 'docId' | 'docName' | 'docPages'>>();
  /**
   * The one source of the selection. The parent hears of each new value through pageInfoChange.
   */
  readonly pageInfo = model.required<PageInfo>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly star = mdiStar;
  protected readonly fault = signal('');
  /**
   * Stays null for files other than PDF and after a failure. The grid then counts pages by the
   * library's record.
   */
  private readonly pictures = signal<PagePictures | null>(null);
  protected readonly fileType = computed(() => fileTypeOfContent(this.content()));
  /** Number of pages in the file, or in the library's record until the file is loaded. */
  protected readonly totalPages = computed(() => this.pictures()?.count ?? this.content().docPages);
  /**
   * Page numbers start at 1, so a count of 3 gives [1, 2, 3].
   */
  protected readonly pages = computed(() => Array.from({ length: this.totalPages() }, (_, index) => index + 1));
  /** Reads page numbers such as "1-3,5". Those beyond the last page are left out. */
  private readonly readSelectable = (sequence: string) => readPages(sequence).filter((one) => one <= this.totalPages());
  /**
   * Follows the page count too: "1-3,5" in a file of 4 pages gives [1, 2, 3]. The text keeps its 5
   * until the next click writes the sequence again.
   */
  protected readonly selected = computed(() => this.readSelectable(this.pageInfo().selectedPages));
  protected readonly important = computed(() => this.readSelectable(this.pageInfo().importantPages));

  constructor() {
    // The file may arrive after the component is destroyed, when onDestroy has found no pictures
    // to dispose of. The flag makes the late answer dispose of them itself.
    let isGone = false;
    inject(DestroyRef).onDestroy(() => {
      isGone = true;
      this.pictures()?.dispose();
    });
    effect(() => {
      if (this.fileType() !== 'pdf') return;
      const parameters = documentRequest(this.content().docId, 'pdf');
      // Both handlers stand in the last step, so a failed request and a file that cannot be opened
      // end in the same message.
      page
        .askFile({ servlet: documentServlet, parameters, quiet: true })
        .then(openPagePictures)
        .then(
          (pictures) => (isGone ? pictures.dispose() : this.pictures.set(pictures)),
          // Without pictures, pages can still be selected by their numbers.
          (error: unknown) => this.fault.set(`The pages cannot be shown. ${messageOf(error)}`),
        );
    });
    // Pictures are drawn when their pages are scrolled near. `pages()` is read to observe new pages as well.
    effect((onCleanup) => {
      // Reading the signal makes this effect run again when the file has been opened; before that
      // there is nothing to draw.
      const pictures = this.pictures();
      this.pages();
      if (!pictures) return;
      const observer = new IntersectionObserver(
        (entries) => {
          // The observer also reports pages that are out of reach, first of all right after
          // observe(). Those stay observed until they come near.
          for (const { target, isIntersecting } of entries) {
            if (!isIntersecting) continue;
            // Without this, a page would be drawn again each time it is scrolled back into reach.
            observer.unobserve(target);
            void this.draw(pictures, target as HTMLElement);
          }
        },
        { rootMargin: '200px' },
      );
      // The effect can run before the template has rendered buttons for a new page count. The
      // timer delays the query until they exist.
      const timer = setTimeout(() => {
        for (const face of this.element.querySelectorAll('[data-page]')) observer.observe(face);
      });
      // Runs before the next run of the effect and on destruction, so an old observer does not go
      // on drawing beside the new one.
      onCleanup(() => {
        clearTimeout(timer);
        observer.disconnect();
      });
    });
  }

  private async draw(pictures: PagePictures, face: HTMLElement): Promise<void> {
    // The caller does not wait for this promise, so errors must end here. One page that fails
    // leaves the others untouched.
    try {
      const picture = await pictures.draw(Number(face.dataset.page), pictureWidth);
      // Replaces an earlier picture instead of adding a second one, for when the effect has run
      // again.
      face.querySelector('.qv-page-picture')?.replaceChildren(picture);
    } catch (error) {
      writeLog(`Page ${face.dataset.page} is not drawn: ${messageOf(error)}`);
    }
  }

  private setPages(selected: number[], important: number[]): void {
    // Callers append clicked pages at the end: [1, 3] with page 2 arrives as [1, 3, 2] and is
    // sorted here. toSorted copies, which matters because some of these arrays are the cached
    // values of computed signals.
    const write = (pages: number[]) =>
      writePages(
        pages.toSorted((one, other) => one - other),
        this.fileType(),
      );
    // Both sequences are set in one step, so the parent never sees a mark without its selection.
    this.pageInfo.set({ selectedPages: write(selected), importantPages: write(important) });
  }

  protected onSelectAllChange({ checked }: { checked: boolean }): void {
    // Selecting all keeps the existing marks. Deselecting all clears them, since an important page
    // must be selected.
    this.setPages(checked ? this.pages() : [], checked ? this.important() : []);
  }

  /** Selects a page, or deselects it. Then it is no longer important either. */
  protected toggle(pageNumber: number): void {
    const others = this.selected().filter((one) => one !== pageNumber);
    // An equal length means that the page was not selected. From [1, 3], a click on 2 removes
    // nothing and adds it, while a click on 3 leaves [1].
    if (others.length === this.selected().length) this.setPages([...others, pageNumber], this.important());
    else
      this.setPages(
        others,
        this.important().filter((one) => one !== pageNumber),
      );
  }

  /** Marks a page as important, which also selects it, or removes the mark. */
  protected onImportantClicked(pageNumber: number): void {
    const others = this.important().filter((one) => one !== pageNumber);
    // A shorter list means that the mark was there; it goes, and the page stays selected.
    // Otherwise the Set keeps a page that is selected already from being listed twice.
    if (others.length < this.important().length) this.setPages(this.selected(), others);
    else this.setPages([...new Set([...this.selected(), pageNumber])], [...others, pageNumber]);
  }
}
