/*
 * Loads the list of documents of one transaction and lets the user step through it, choose from it
 * and download from it. The list and an index are the central state; the shown record and the
 * document passed to the view are derived from them. Loading starts in `ngOnInit` and puts the
 * first document in place. After that, the buttons and the select box change the index through
 * `onChangeSelection`, which also reports the new document to the host.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  type OnInit,
} from '@angular/core';
import { mdiChevronLeft, mdiChevronRight, mdiDownload } from '@mdi/js';
import { messageOf, plainAlert } from '../../../../base/index.ts';
import { documentServlet, readDocuments, type DocumentEntry, type PluginConfig } from '../../../../contract/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { IconComponent } from '../../../core/icon.ts';
import { MessageComponent } from '../../../core/message.ts';
import { page } from '../../../core/page.ts';
import { ConfigMap } from '../../../core/plugin-config.ts';
import { compDataOf, type PluginComponent } from '../../../core/plugin-host.ts';
import { DocumentViewComponent } from './document-view.ts';
import { addressOfDocument, downloadDocument, kindOfAttachment } from './shown-document.ts';

/** A document of a transaction, as `selected` reports it. */
export interface AttachmentRecord {
  ID: string;
  FileName: string;
  Type: string;
  /**
   * Filled for the host; the viewer itself passes id, name and type to the document view instead.
   */
  Url: string;
  /**
   * This and the next two fields are copied from the owner, so they are equal in all records of
   * one load.
   */
  OBJ_NAME: string;
  REF_ID: string;
  REF_SER: string;
  isFileTypeImage: boolean;
}

/** The transaction whose documents are shown. */
export interface AttachmentOwner {
  OBJ_NAME: string;
  /** Key of the transaction. */
  REF_ID: string;
  /** Code by which documents name its object: "S-ORD". */
  REF_SER: string;
  /** Module of the suite; may be empty. */
  MODULE: string;
}

/** Shows the documents of a transaction, one at a time. */
@Component({
  selector: 'attachments-viewer',
  imports: [DocumentViewComponent, IconComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      height: 100%;
    }
    .qv-attachments-bar {
      display: flex;
      align-items: center;
      gap: var(--space-1);
      padding: var(--space-1);
    }
    .qv-attachments-bar > select {
      flex: 1;
    }
    .qv-icon-button:disabled {
      opacity: 0.4;
    }
    .qv-attachments-place {
      flex: 1 1 auto;
      min-height: 0;
    }
  `,
  template: `
    @if (currentRecord(); as record) {
      <div class="qv-attachments-bar">
        <button
          type="button"
          class="qv-icon-button"
          aria-label="Previous document"
          [disabled]="currentIndex() === 0"
          (click)="onClickLeft()"
        >
          <qv-icon [path]="icons.left" />
        </button>
        <select #choice class="qv-field" aria-label="Document" (change)="onChangeSelection(choice.selectedIndex)">
          @for (one of attachmentsData(); track one.ID) {
            <option [selected]="one === record">{{ one.FileName }}</option>
          }
        </select>
        <button
          type="button"
          class="qv-icon-button"
          aria-label="Next document"
          [disabled]="currentIndex() === attachmentsData().length - 1"
          (click)="onClickRight()"
        >
          <qv-icon [path]="icons.right" />
        </button>
        <button
          type="button"
          class="qv-icon-button"
          aria-label="Download"
          [disabled]="isDownloading()"
          (click)="downloadFiles()"
        >
          <qv-icon [path]="icons.download" />
        </button>
      </div>
      <div class="qv-attachments-place">
        <qv-document-view [document]="document()!" />
      </div>
    } @else {
      <qv-message
        [loading]="loading.isRunning()"
        [failure]="loading.failure()"
        [empty]="noFilesToView() ? 'There are no documents yet.' : ''"
        (retry)="getAttachments()"
      />
    }
  `,
})
export class AttachmentsViewerComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input<PluginConfig>(new ConfigMap());
  /** The transaction, if another component contains this one. Otherwise it is named in the metadata. */
  readonly transaction = input<AttachmentOwner>();
  /** Emits the shown document and the list of all documents. */
  readonly selected = output<unknown>();

  /**
   * Tells `getAttachments` whether the component has ended while it waited for the answer.
   */
  private readonly destroyRef = inject(DestroyRef);
  protected readonly icons = { left: mdiChevronLeft, right: mdiChevronRight, download: mdiDownload };
  protected readonly attachmentsData = signal<readonly AttachmentRecord[]>([]);
  /**
   * Counted from 0. It stays below the length of the list, except that it is 0 for an empty list.
   */
  protected readonly currentIndex = signal(0);
  protected readonly loading = new Attempt();
  /**
   * One flag for the whole viewer: while a download runs, no other document can be downloaded
   * either.
   */
  protected readonly isDownloading = signal(false);
  /**
   * This also holds after a first load that failed, because the list is still empty then. The
   * message gets the failure as well.
   */
  protected readonly noFilesToView = computed(() => !this.loading.isRunning() && !this.attachmentsData().length);
  /**
   * Undefined for an empty list; the template then shows the message instead of the viewer.
   */
  protected readonly currentRecord = computed(() => this.attachmentsData()[this.currentIndex()]);
  /**
   * The same object is passed on until the record changes. This matters because the document view
   * loads its file again for each new object.
   */
  protected readonly document = computed(() => {
    const record = this.currentRecord();
    return record && { id: record.ID, name: record.FileName, type: record.Type };
  });

  /**
   * The inputs are not set before this point, so the constructor could not start the load. A later
   * change of the inputs starts none.
   */
  ngOnInit(): void {
    void this.getAttachments();
  }

  /**
   * Also called by the message's retry. The list is replaced only after the answer has been read,
   * so a failed load leaves the former records in place.
   */
  async getAttachments(): Promise<void> {
    await this.loading.run(async () => {
      const owner = (this.transaction() ?? compDataOf(this.pluginMetadata())) as Partial<AttachmentOwner>;
      // A key that the owner lacks is sent as an empty text. `MODULE` is needed for the request
      // only and does not go into the records.
      const { OBJ_NAME = '', REF_ID = '', REF_SER = '', MODULE = '' } = owner;
      const parameters = { ACTION: 'DOCUMENT_GET_DATA', OBJ_NAME, REF_ID, REF_SER, MODULE };
      const text = await page.askSuite({
        servlet: documentServlet,
        method: 'POST',
        parameters,
        isRepeatable: true,
        quiet: true,
      });
      // Without this check, a late answer would reach `viewImage`, and Angular throws an error if
      // an output emits after its component is destroyed.
      if (this.destroyRef.destroyed) return;
      // Deleted documents are dropped first, so they count neither for the index nor for the total
      // that the host receives.
      const records = readDocuments(text)
        .filter(({ isDeleted }) => !isDeleted)
        .map((entry) => this.buildAttachmentsData(entry, { OBJ_NAME, REF_ID, REF_SER }));
      this.attachmentsData.set(records);
      this.currentIndex.set(0);
      // List and index must be set by now, because `viewImage` reads both. For an empty list,
      // nothing is emitted.
      if (records.length) this.viewImage();
    });
  }

  private buildAttachmentsData(
    { id, name, fileType }: DocumentEntry,
    owner: Omit<AttachmentOwner, 'MODULE'>,
  ): AttachmentRecord {
    const Url = addressOfDocument({ id, name, type: fileType });
    const isFileTypeImage = kindOfAttachment(fileType) === 'image';
    return { ID: id, FileName: name, Type: fileType, Url, ...owner, isFileTypeImage };
  }

  protected onChangeSelection(index: number): void {
    // The index comes first, because `viewImage` reports the record at the current index.
    this.currentIndex.set(index);
    this.viewImage();
  }
  protected onClickLeft(): void {
    if (this.currentIndex() > 0) this.onChangeSelection(this.currentIndex() - 1);
  }
  protected onClickRight(): void {
    // With three documents, index 1 moves to 2, but 2 stays, since 2 is not less than 3 - 1.
    if (this.currentIndex() < this.attachmentsData().length - 1) this.onChangeSelection(this.currentIndex() + 1);
  }

  private viewImage(): void {
    const totalContent = this.attachmentsData();
    // The host receives the array of the signal itself, not a copy, so it must not change it.
    this.selected.emit({
      currentFileData: this.currentRecord() ?? {},
      totalNoOfAttachments: totalContent.length,
      totalContent,
    });
  }

  protected async downloadFiles(): Promise<void> {
    // Kept in a constant, so that the download concerns this document even if the user moves on
    // meanwhile.
    const document = this.document();
    if (!document || this.isDownloading()) return;
    this.isDownloading.set(true);
    // The failure is caught here so that the next line still runs; otherwise the button would stay
    // disabled.
    await downloadDocument(document).catch((error) => plainAlert(messageOf(error)));
    this.isDownloading.set(false);
  }
}
