/*
 * Edits the transactions of one kind that a document belongs to, and sends the changes together on
 * "Done". Loading must succeed first: only then does the status open the list, the search and the
 * button. Search results and newly written transactions both enter through changeSelection, and
 * removals go through removePnlHandler. Each record's action and the list of removed ids say what
 * the server still has to learn, and save() sorts them into updates, inserts and deletions. An
 * effect keeps the unsaved state on the device meanwhile.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  signal,
  type OnInit,
} from '@angular/core';
import { MatButtonModule } from '@angular/material/button';
import { mdiArrowLeft, mdiClose, mdiPlus } from '@mdi/js';
import { messageOf, plainAlert, writeLog } from '../../../../base/index.ts';
import { countPages, fileTypeOfContent, hasPages, type AssocTransaction } from '../../../../contract/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { IconComponent } from '../../../core/icon.ts';
import { MarkupDirective } from '../../../core/markup.ts';
import { MessageComponent } from '../../../core/message.ts';
import { ContentSandbox } from '../sandbox.ts';
import { NewTransaction } from './new-transaction.ts';
import { DocumentAssociation, type SelectedTransaction } from './open-association.ts';

/** Milliseconds without typing before a search is sent. */
const searchPause = 300;

/** The transactions of one kind to which the document belongs. The user adds and removes them. */
@Component({
  selector: 'qv-assoc-transactions',
  imports: [IconComponent, MarkupDirective, MatButtonModule, MessageComponent],
  providers: [NewTransaction],
  changeDetection: ChangeDetectionStrategy.OnPush,
  // The user cannot change anything during a save, because it would be lost.
  host: { '[attr.inert]': "saving.isRunning() ? '' : null" },
  styleUrl: './association.css',
  template: `
    <div class="qv-assoc-head">
      <button type="button" class="qv-icon-button" aria-label="Back" (click)="document.goBack()">
        <qv-icon [path]="back" />
      </button>
      <h3>{{ assocObject.title }}</h3>
      <button
        type="button"
        class="qv-main-button"
        [disabled]="saving.isRunning() || status() === ''"
        (click)="onDone()"
      >
        Done
      </button>
    </div>
    @if (status()) {
      <qv-message [loading]="saving.isRunning()" [failure]="saving.failure() || addingFault()" />
    } @else {
      <qv-message [loading]="loading.isRunning()" [failure]="loading.failure()" (retry)="load()" />
    }
    @if (status()) {
      @for (transaction of records(); track transaction['@ref_id']) {
        <div class="qv-assoc-row">
          <button type="button" class="qv-assoc-face" [disabled]="!hasPages" (click)="onFeedClick(transaction)">
            <span [qvMarkup]="transaction.selectedTemplate"></span>
            @if (hasPages) {
              <span class="qv-assoc-note">{{ describePages(transaction) }}</span>
            }
          </button>
          <button
            type="button"
            class="qv-icon-button assc-close-transaction"
            [attr.aria-label]="'Remove ' + transaction['@ref_id']"
            (click)="removePnlHandler($event, transaction['@ref_id'])"
          >
            <qv-icon [path]="close" />
          </button>
        </div>
      } @empty {
        <qv-message empty="The document belongs to none yet." />
      }
      <h4>Add</h4>
      <div class="qv-assoc-buttons">
        <button matButton="outlined" type="button" [disabled]="isOpening()" (click)="addTransaction()">
          New from this document
        </button>
      </div>
      <input
        #box
        type="text"
        role="searchbox"
        class="qv-field"
        style="margin-top: var(--space-2)"
        placeholder="Search existing ones"
        aria-label="Search existing ones"
        (focus)="search(box.value)"
        (input)="search(box.value)"
      />
      <qv-message [failure]="searching.failure()" (retry)="search(box.value)" />
      @for (transaction of addableTransactions(); track transaction['@ref_id']) {
        <button type="button" class="qv-assoc-row" (click)="changeSelection({ detail: transaction })">
          <span class="qv-assoc-face" [qvMarkup]="transaction.template"></span>
          <qv-icon [path]="plus" />
        </button>
      } @empty {
        @if (foundTransactions(); as found) {
          <qv-message
            [empty]="
              found.length
                ? 'Everything that matches this search is associated already.'
                : 'Nothing matches this search.'
            "
          />
        }
      }
    }
  `,
})
export class AssocTransactionsComponent implements OnInit {
  private readonly library = inject(ContentSandbox);
  private readonly newTransaction = inject(NewTransaction);
  protected readonly document = inject(DocumentAssociation);
  /**
   * Kept for the component's whole life, so a late answer works on this list even if the user has
   * opened another kind. It is set before the view changes to this screen.
   */
  private readonly association = this.document.opened()!;
  protected readonly assocObject = this.association.assocObject;
  private readonly content = this.association.content;
  private readonly fileType = fileTypeOfContent(this.content);
  /**
   * Without pages, the rows are disabled and do not lead to the page manager.
   */
  protected readonly hasPages = hasPages(this.content);
  /**
   * The same signal that the page manager changes, so pages chosen there show up here at once.
   */
  protected readonly records = this.association.selectedTranObjects;
  protected readonly back = mdiArrowLeft;
  protected readonly close = mdiClose;
  protected readonly plus = mdiPlus;

  /** "loaded" once the transactions are shown, "failed" after a save that failed, empty before. */
  protected readonly status = signal<'' | 'loaded' | 'failed'>('');
  /**
   * Loading, saving and searching have an attempt each, so that a failed search does not replace
   * the message of a failed save.
   */
  protected readonly loading = new Attempt();
  protected readonly saving = new Attempt();
  protected readonly searching = new Attempt();
  protected readonly isOpening = signal(false);
  /** Says that a new transaction was saved, but does not belong to the document. */
  protected readonly addingFault = signal('');
  /** Result of the search; null before the first search. */
  protected readonly foundTransactions = signal<AssocTransaction[] | null>(null);
  /** Found transactions to which the document does not belong yet. */
  protected readonly addableTransactions = computed(() =>
    (this.foundTransactions() ?? []).filter((one) => !this.association.getSelectedTranObjectsByTemmplet(one)),
  );
  private timer = 0;
  private isClosed = false;

  constructor() {
    effect(() => {
      // While the status is empty, the records are not loaded yet. Storing then would find nothing
      // unsaved and drop the work that an earlier page has left. Afterwards, changes to the
      // records or the removed ids run this again.
      if (this.status()) this.association.keepWork();
    });
    inject(DestroyRef).onDestroy(() => {
      // addNewTranfeed may still be waiting for the server, and checks this flag when it
      // continues.
      this.isClosed = true;
      clearTimeout(this.timer);
      this.association.end();
    });
  }
  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    // After a failure the status stays empty, so "Done" is disabled and the message offers a
    // retry.
    if (!(await this.loading.run(() => this.library.loadTransactions(this.association)))) return;
    this.status.set('loaded');
    if (this.document.startsWithNewTransaction) void this.addTransaction();
    // Cleared only after a successful load: a retry still opens the editor, but a list that is
    // opened later does not.
    this.document.startsWithNewTransaction = false;
  }

  /** Searches when the user pauses typing. */
  protected search(text: string): void {
    // Each key cancels the search that is still waiting. Typing "a" and, 200 ms later, "ab" sends
    // only "ab", 300 ms after the second key. Focus starts a search too, even with an empty text.
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => {
      const find = () => this.library.findTransactions(this.assocObject.ref_ser, text.trim());
      void this.searching.load(find, (found) => this.foundTransactions.set(found));
    }, searchPause);
  }

  // New transactions

  /** Opens an editor with the values that were extracted from the document. */
  protected async addTransaction(): Promise<void> {
    // A second editor would replace the function that the first one calls when it has saved.
    if (this.isOpening()) return;
    this.isOpening.set(true);
    try {
      // The callback can run long after open() has returned. Its errors do not reach the catch
      // below, so addNewTranfeed handles them itself.
      await this.newTransaction.open(this.content, this.assocObject, (tranId) => this.addNewTranfeed(tranId));
    } catch (error) {
      plainAlert(messageOf(error));
    }
    // The catch above does not throw again, so the button is released after a failure as well.
    this.isOpening.set(false);
  }

  /** Adds a saved transaction to the association. A transaction that waits on the device has no id yet. */
  private async addNewTranfeed(tranId: string): Promise<void> {
    const { docId, docType } = this.content;
    const { ref_ser: refSer, table_name: tableName, trand_id_col } = this.assocObject;
    const linkKey = `ASSOCIATE_TRANSACTION:${refSer}`;
    const tranIdCol = trand_id_col.toUpperCase();
    try {
      // Each obstacle is thrown, so that the catch below can explain it in one way: the
      // transaction exists, only its link to the document is missing.
      if (!tranId) throw new Error('It waits on this device. Please associate it when it has been sent.');
      const parameters = { docId, docType, refSer, linkKey, tableName, tranIdCol, tranId };
      const { result, detail, error } = await this.library.getTransactionDetails(parameters);
      if (result !== 'success' || !detail) throw new Error(error);
      // Checked after the request, because the user may have left during it. A record added to a
      // closed list could no longer be saved with "Done".
      if (this.isClosed) throw new Error(`Please associate it with "${this.content.shDescr}" by hand.`);
      // This only adds a row. The server learns of the association with the next save.
      this.changeSelection({ detail });
    } catch (error) {
      writeLog(`${tranId} does not join the association: ${messageOf(error)}`);
      const fault = `The new transaction ${tranId} was saved, but not added here. ${messageOf(error)}`;
      // A closed list has no place left for the message, so an alert shows it instead.
      if (this.isClosed) plainAlert(fault);
      else this.addingFault.set(fault);
    }
  }

  // The selection

  /** Adds a transaction to the association, with all pages of the document. */
  changeSelection({ detail }: { detail: AssocTransaction }): void {
    // The id decides. A second click on the same result, or a new transaction that is listed
    // already, adds no second row.
    if (this.association.getSelectedTranObjectsByTemmplet(detail)) return;
    this.status.set('loaded');
    const { docPages } = this.content;
    // A PDF of 5 pages gives "1-5", and one of a single page gives "1". Other files, and a PDF
    // without a page count, start with no selected pages.
    const selectedPages = this.fileType === 'pdf' && docPages ? (docPages === 1 ? '1' : `1-${docPages}`) : '';
    const id = detail['@ref_id'];
    // A transaction that was removed before still belongs to the document on the server.
    const isAtServer = this.association.removed().includes(id);
    // Otherwise save() would send the same id both as an update and as a deletion. It must come
    // after isAtServer is read, which looks for the id in this list.
    this.association.removed.update((removed) => removed.filter((one) => one !== id));
    const record: SelectedTransaction = {
      selectedTemplate: detail.template,
      '@page_info': { selectedPages, importantPages: '' },
      '@ref_id': id,
      action: isAtServer ? 'U' : 'I',
    };
    this.records.update((records) => [record, ...records]);
  }

  protected removePnlHandler(event: Event, id: string): void {
    event.stopPropagation();
    const record = this.records().find((one) => one['@ref_id'] === id);
    // Only what the server may know must be deleted there. A new record that was never sent just
    // disappears, while a sent one is listed for deletion even if its save seemed to fail.
    if (record && (record.action !== 'I' || record.wasSent))
      this.association.removed.update((removed) => [...removed, id]);
    // For an unknown id, record is undefined and no row is dropped.
    this.records.update((records) => records.filter((one) => one !== record));
  }

  protected getPageCountFromPageSequence(sequence: string): string {
    return String(countPages(sequence, this.fileType));
  }
  /**
   * In a PDF, "1-3,5" reads "4 pages: 1-3,5" and "2" reads "1 page: 2".
   */
  protected describePages({ '@page_info': { selectedPages } }: SelectedTransaction): string {
    const count = this.getPageCountFromPageSequence(selectedPages);
    return count === '0' ? 'No pages selected' : `${count === '1' ? '1 page' : `${count} pages`}: ${selectedPages}`;
  }

  protected onFeedClick(record: SelectedTransaction): void {
    const { selectedPages, importantPages } = record['@page_info'];
    // The page manager reads these plain fields once, when it is created. They must be filled
    // before the view changes, because later changes would not reach it.
    this.association.pageSelectionDetails = {
      selectedPages: Number(this.getPageCountFromPageSequence(selectedPages)),
      selectedPagesSeq: selectedPages,
      importantPagesSeq: importantPages,
      isAdd: record.action === 'I',
    };
    this.association.selectedId = record['@ref_id'];
    this.association.selectedTemplate = record.selectedTemplate;
    this.document.assocView.set('ManagerComponent');
  }

  protected async onDone(): Promise<void> {
    // The button is disabled during a save, but a quick second click can come before that is
    // rendered.
    if (this.saving.isRunning()) return;
    // Without changes there is no request, and listeners of onContentAttached are not told.
    if (!this.association.isUnsaved()) {
      writeLog(' Nothing to Update or save');
      return this.document.leaveObject(this.association);
    }
    this.addingFault.set('');
    const isSaved = await this.saving.run(() => this.save());
    // The list stays open with its changes, and the failure is shown above it. The next "Done"
    // sends them again.
    if (!isSaved) return this.status.set('failed');
    const { ref_ser } = this.assocObject;
    // Removed transactions have left the records already, so their length is the new count. It is
    // written into objList because the screen of kinds does not load a filled list again.
    const ref_ser_count = this.records().length;
    this.document.objList.update((all) =>
      all.map((one) => (one.ref_ser === ref_ser ? { ...one, ref_ser_count } : one)),
    );
    // Does nothing if another list has been opened meanwhile.
    this.document.leaveObject(this.association);
    this.library.onContentAttached.next();
  }

  private save(): Promise<void> {
    // Records without an action are unchanged and are not sent at all.
    const changesOf = (action: string) =>
      this.records()
        .filter((one) => one.action === action)
        .map((one) => ({ ref_id: one['@ref_id'], '@page_info': one['@page_info'] }));
    // With A changed, B new, C removed and D untouched, the update holds A, the insert B and the
    // deletion C; D is missing.
    const change = {
      doc_id: this.content.docId,
      ref_ser: this.assocObject.ref_ser,
      doc_type_attach: this.content.docType,
      update_data_arr: changesOf('U'),
      insert_data_arr: changesOf('I'),
      delete_data_arr: this.association.removed().map((ref_id) => ({ ref_id })),
    };
    // Marked before the request, because the answer may get lost after the server has saved. The
    // action stays "I", so another attempt inserts the record again, under the same reference.
    this.records.update((records) => records.map((one) => (one.action === 'I' ? { ...one, wasSent: true } : one)));
    return this.library.updateDocTransPageInfo(change, this.association.reference);
  }
}
