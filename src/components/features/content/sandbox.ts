import { computed, Injectable, signal } from '@angular/core';
import { Subject } from 'rxjs';
import { messageOf, perSession, writeLog } from '../../../base/index.ts';
import {
  contentLibraryPath,
  type AssocObject,
  type AssociationChange,
  type AssocTransaction,
  type ContentRecord,
  type DashboardLink,
  type LinkAnswer,
  type PageInfo,
  type TransactionDetail,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { askForJson } from '../../core/server.ts';
import { LibraryDocuments } from './documents.ts';

/** A transaction that the selected document is associated with. */
export interface SelectedTransaction {
  /** Markup that shows the transaction. */
  selectedTemplate: string;
  '@page_info': PageInfo;
  '@ref_id': string;
  /** "I" for a new association, "U" for one whose pages have changed. */
  action?: 'I' | 'U';
  /** True once a new association was sent. The server may have saved it, even if its answer got lost. */
  wasSent?: boolean;
}

/** The unsaved state of an association, as the device keeps it. */
interface AssociationWork {
  records: SelectedTransaction[];
  /** Ids of transactions. */
  removed: string[];
}

/** The pages that are selected for one transaction. */
export interface PageSelectionDetails {
  /** Number of selected pages. */
  selectedPages: number;
  /** "1-3,5" */
  selectedPagesSeq: string;
  importantPagesSeq: string;
  /** True for a new association. */
  isAdd: boolean;
}

/** Screens of the association in their order: kinds of transactions, transactions, pages. */
export type AssociationView = 'assocObjects' | 'assocTransactions' | 'ManagerComponent';

const noPages: PageInfo = { selectedPages: '', importantPages: '' };

/** The document that the user has selected last, and its library. */
const selected = perSession(() => ({ content: null as ContentRecord | null, library: null as ContentSandbox | null }));

/**
 * The state of one library: its documents, the selected one, and the association that is open for it. Each library has
 * its own instance, so that a tile and a library over it do not disturb each other. Services of the whole bundle get
 * another instance, which only tells the selected document.
 */
@Injectable({ providedIn: 'root' })
export class ContentSandbox extends LibraryDocuments {
  /** Settings of a library that is opened as a screen. */
  pluginMetadata: unknown;

  readonly onLinksCreation = new Subject<DashboardLink[]>();
  /** Emits a link that previews a document. */
  readonly onFilePreview = new Subject<DashboardLink>();
  /** True opens the association, false closes it. */
  readonly onAssocOption = new Subject<boolean>();

  getHostUrl(): string {
    return page.getQVHostURL();
  }
  getSelectedContent(): ContentRecord | null {
    return selected().content;
  }
  select(content: ContentRecord): void {
    Object.assign(selected(), { content, library: this });
  }

  // Association of the selected document

  readonly assocView = signal<AssociationView>('assocObjects');
  readonly objList = signal<AssocObject[]>([]);
  readonly assocObject = signal<AssocObject | null>(null);
  /** Transactions of the association, the newest first. */
  readonly selectedTranObjects = signal<SelectedTransaction[]>([]);
  /** Ids of removed transactions that must also be removed at the server. */
  readonly removed = signal<string[]>([]);
  pageSelectionDetails: PageSelectionDetails | null = null;
  /** Id of the transaction whose pages are selected, and the markup that shows it. */
  selectedId = '';
  selectedTemplate = '';
  /** True if the association starts with a new transaction, filled with the document's values. */
  startsWithNewTransaction = false;

  readonly isUnsaved = computed(
    () => this.removed().length > 0 || this.selectedTranObjects().some(({ action }) => action),
  );

  /** Opens the association of a document. */
  associate(content: ContentRecord, startsWithNewTransaction = false): void {
    this.select(content);
    this.startsWithNewTransaction = startsWithNewTransaction;
    this.objList.set([]);
    this.leaveObject();
    this.onAssocOption.next(true);
  }
  /** Goes to the previous screen. Returns false on the first one. */
  goBack(): boolean {
    const view = this.assocView();
    if (view === 'ManagerComponent') this.assocView.set('assocTransactions');
    else if (view === 'assocTransactions')
      void page.mayCloseComponent(this).then((mayLeave) => mayLeave && this.leaveObject());
    return view !== 'assocObjects';
  }
  chooseObject(object: AssocObject): void {
    this.assocObject.set(object);
    this.assocView.set('assocTransactions');
  }
  /** Returns to the kinds of transactions, and drops unsaved changes. */
  leaveObject(): void {
    if (this.assocObject()) this.keepWork(false);
    this.assocObject.set(null);
    this.selectedTranObjects.set([]);
    this.removed.set([]);
    this.assocView.set('assocObjects');
  }

  /** Name under which the device keeps unsaved changes of an association, also after the session has ended. */
  private get workName(): string {
    return `association ${this.getSelectedContent()?.docId} ${this.assocObject()?.ref_ser}`;
  }
  /** Stores unsaved changes on the device. If there are none, it removes earlier ones. */
  keepWork(isUnsaved = this.isUnsaved()): void {
    const work: AssociationWork = { records: this.selectedTranObjects(), removed: this.removed() };
    (isUnsaved ? page.keepWork(this.workName, work) : page.dropWork(this.workName)).catch((error: unknown) =>
      writeLog(`The association is not kept: ${messageOf(error)}`),
    );
  }

  private ask<Answer>(name: string, parameters: Record<string, string>): Promise<Answer> {
    return askForJson<Answer>({ servlet: contentLibraryPath + name, parameters });
  }

  private async askForList<Row>(name: string, parameters: Record<string, string>): Promise<Row[]> {
    const rows = await this.ask<Row[]>(name, parameters);
    if (!Array.isArray(rows)) throw new Error('The server has refused this. Please try again.');
    return rows;
  }

  async loadObjects(): Promise<void> {
    this.objList.set(await this.askForList<AssocObject>('objects', { docId: this.getSelectedContent()!.docId }));
  }
  async loadTransactions(refSer: string): Promise<void> {
    const { docId } = this.getSelectedContent()!;
    const transactions = await this.askForList<AssocTransaction>('transactions', { docId, refSer });
    this.selectedTranObjects.set(
      transactions.map((one) => ({
        selectedTemplate: one.template,
        '@ref_id': one['@ref_id'],
        '@page_info': { ...noPages, ...one['@page_info'] },
      })),
    );
    const work = await page.findWork<AssociationWork>(this.workName).catch(() => null);
    if (!work) return;
    this.selectedTranObjects.set(work.records);
    this.removed.set(work.removed);
  }
  findTransactions(refSer: string, text: string): Promise<AssocTransaction[]> {
    return this.askForList('search', { refSer, text });
  }
  getObjLinksDetails(kind: string, objName: string): Promise<LinkAnswer> {
    return this.ask('link', { kind, objName });
  }
  getTransactionDetails(parameters: Record<string, string>): Promise<TransactionDetail> {
    return this.ask('transaction', parameters);
  }
  /** Saves the changes of an association. If the server refuses, it throws an error with a message for the user. */
  updateDocTransPageInfo(change: AssociationChange, reference: string): Promise<void> {
    return this.send('association', change, reference);
  }

  /** Whether a transaction is selected. Ids are compared, because two transactions may have the same template. */
  getSelectedTranObjectsByTemmplet(transaction: AssocTransaction): boolean {
    return this.selectedTranObjects().some((one) => one['@ref_id'] === transaction['@ref_id']);
  }

  /** Sets the pages of the transaction `selectedId`. */
  setPages(info: PageInfo): void {
    this.selectedTranObjects.update((all) =>
      all.map((one) =>
        one['@ref_id'] === this.selectedId ? { ...one, '@page_info': info, action: one.action ?? 'U' } : one,
      ),
    );
  }
}

/** Provides components in an overlay with the library that opened it. */
export const provideLibrary = {
  provide: ContentSandbox,
  useFactory: (): ContentSandbox => selected().library ?? new ContentSandbox(),
};
