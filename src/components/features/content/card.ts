/*
 * Draws one record of the content library as a card: a large button that opens the document, a
 * pin, and a menu whose entries depend on the user's rights and on the lock of the document.
 * Opening is left to the listener of the output, and the card shows a busy state until that
 * listener reports back through a callback. The menu entries go to the injected ContentSandbox
 * instead, which selects, deactivates or associates the record. The icon and the note are computed
 * from the input, so they follow when the parent passes another record.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, output, signal } from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import {
  mdiDotsVertical,
  mdiFileDocumentOutline,
  mdiFileImageOutline,
  mdiFilePdfBox,
  mdiFileVideoOutline,
  mdiFolderZipOutline,
} from '@mdi/js';
import { getValidDateString, messageOf, plainAlert } from '../../../base/index.ts';
import { documentDatePattern, fileTypeOfContent, type ContentRecord } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { openOverlay } from '../../core/open-overlay.ts';
import { applDateFormat } from '../../core/page.ts';
import { PictureComponent } from '../../core/picture.ts';
import { getSVGImage } from '../../dashboards/engine/pictures.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { ContentDetailsComponent } from './details.ts';
import { ContentPinComponent } from './pin.ts';
import { ContentSandbox } from './sandbox.ts';

/**
 * The keys must be spelled exactly as fileTypeOfContent returns a type. A type without an entry
 * gives undefined, and fileIconOf then falls back to the plain document icon.
 */
const fileIcons: Record<string, string> = {
  pdf: mdiFilePdfBox,
  zip: mdiFolderZipOutline,
  mp4: mdiFileVideoOutline,
  png: mdiFileImageOutline,
  jpg: mdiFileImageOutline,
  jpeg: mdiFileImageOutline,
};

/** Icon for the type of a document's file. */
export const fileIconOf = (content: Pick<ContentRecord, 'docName'>): string =>
  fileIcons[fileTypeOfContent(content)] ?? mdiFileDocumentOutline;

/** One document, with its pin and its menu. */
@Component({
  selector: 'content-card',
  imports: [ContentPinComponent, IconComponent, MatMenuModule, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './card.css',
  template: `
    @let document = content();
    <button
      type="button"
      class="qv-content-face"
      [disabled]="document.isLocked"
      [attr.aria-busy]="downLoadInProgress()"
      (click)="open()"
    >
      <qv-icon class="qv-content-kind" [path]="fileIcon()" />
      <span class="qv-content-words">
        <span class="qv-content-title">{{ document.shDescr || document.docName }}</span>
        <span class="qv-content-note">{{ document.descr }}</span>
        <span class="qv-content-note">{{ note() }}</span>
      </span>
      @if (document.isLocked) {
        <span class="qv-content-lock">
          <qv-picture alt="Not allowed" [src]="getSVGImage('not_allowed.svg')">Not allowed</qv-picture>
        </span>
      }
      @if (downLoadInProgress()) {
        <span class="qv-content-lock" role="status" aria-label="Loading"><span class="qv-loader"></span></span>
      }
    </button>
    <div class="qv-content-tools">
      @if (document.isShared) {
        <qv-picture class="qv-content-shared" alt="Shared" [src]="getSVGImage('shared.svg')">Shared</qv-picture>
      }
      <qv-content-pin [content]="document" />
      <button
        type="button"
        class="qv-icon-button"
        [attr.aria-label]="'More: ' + document.shDescr"
        [matMenuTriggerFor]="menu"
      >
        <qv-icon [path]="moreIcon" />
      </button>
    </div>
    <mat-menu #menu="matMenu">
      <button mat-menu-item type="button" (click)="showDetails()">View File Details</button>
      @if (hasRight('D')) {
        <button mat-menu-item type="button" (click)="deactivate()">Deactivate</button>
      }
      @if (hasRight('A')) {
        <button mat-menu-item type="button" (click)="goToAssocScreen()">Associate</button>
      }
      @if (hasRight('I') && document.extractedData) {
        <button mat-menu-item type="button" (click)="importOrders()">Import Order</button>
      }
    </mat-menu>
  `,
})
export class ContentCardComponent {
  readonly content = input.required<ContentRecord>();
  /** Letters for what the user may do: A associates documents, D deactivates them, I imports orders from them. */
  readonly userRights = input('');
  /** Asks to open the document. The listener calls `done` when the document is shown, or could not be opened. */
  readonly onSelect = output<{ content: ContentRecord; done: () => void }>();

  private readonly library = inject(ContentSandbox);
  private readonly dialogs = inject(AlertDialogService);
  protected readonly moreIcon = mdiDotsVertical;
  /**
   * A template reaches only members of its class, so the imported function is held in a field.
   */
  protected readonly getSVGImage = getSVGImage;
  /**
   * True from a press on the card until the listener calls `done`. A listener that never calls it
   * leaves the card busy and deaf to further presses.
   */
  protected readonly downLoadInProgress = signal(false);
  protected readonly fileIcon = computed(() => fileIconOf(this.content()));
  /**
   * A page count of 0 or undefined passes through the `&&` unchanged and is dropped by the filter,
   * as is an empty date, so no separator is left over. With docPages 12 the note starts with "12
   * pages", with 1 it starts with "1 page".
   */
  protected readonly note = computed(() => {
    const { docPages, createdAt } = this.content();
    const pages = docPages && (docPages === 1 ? '1 page' : `${docPages} pages`);
    return [pages, getValidDateString(createdAt, documentDatePattern, applDateFormat())].filter(Boolean).join(' · ');
  });

  /**
   * A locked document grants no right at all, which leaves "View File Details" as its only menu
   * entry. Otherwise the letter is looked up as it stands: 'ADI' contains 'D', while the default
   * empty text contains none of the letters.
   */
  protected hasRight(right: string): boolean {
    return !this.content().isLocked && this.userRights().includes(right);
  }

  protected open(): void {
    // The button is marked as busy but not disabled during loading, so a second press still
    // arrives here and has to be ignored.
    if (this.downLoadInProgress()) return;
    // Must come before the emit: listeners run synchronously, and one that calls `done` at once
    // would otherwise have its false overwritten by this true.
    this.downLoadInProgress.set(true);
    this.onSelect.emit({ content: this.content(), done: () => this.downLoadInProgress.set(false) });
  }

  protected showDetails(): void {
    this.library.select(this.content());
    openOverlay(ContentDetailsComponent, { title: 'File details', inputs: { content: this.content() } });
  }

  protected deactivate(): void {
    // Read before the question is asked, so the answer applies to the document that the question
    // named, even if the input has changed by then.
    const { docId, shDescr } = this.content();
    this.dialogs.confirm('Deactivate', `Remove "${shDescr}" from the library?`).subscribe((answer) => {
      if (answer === 'YES') this.library.deactivate(docId).catch((error) => plainAlert(messageOf(error)));
    });
  }

  /**
   * Takes the same way through the library as "Import Order", but without the flag that
   * importOrders passes as second argument.
   */
  protected goToAssocScreen(): void {
    this.library.associate(this.content());
  }
  /** Creates an order with the values that were extracted from the document. */
  protected importOrders(): void {
    this.library.associate(this.content(), true);
  }
}
