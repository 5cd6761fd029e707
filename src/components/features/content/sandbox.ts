import { computed, Injectable, signal } from '@angular/core';
import { Subject } from 'rxjs';
import { messageOf, perSession, plainAlert, writeLog } from '../../../base/index.ts';
import {
  componentCopies,
  contentLibraryPath,
  contentLibrarySource,
  readContents,
  type AssocObject,
  type AssociationChange,
  type AssocTransaction,
  type ContentAnswer,
  type ContentData,
  type ContentRecord,
  type ContentResult,
  type DashboardLink,
  type LinkAnswer,
  type PageInfo,
  type TransactionDetail,
} from '../../../contract/index.ts';
import { page, userName } from '../../core/page.ts';
import { askForJson, isOutOfReach } from '../../core/server.ts';

/** A transaction that the document is associated with. */
export interface SelectedTransaction {
  /** Markup that shows the transaction. */
  selectedTemplate: string;
  '@page_info': PageInfo;
  '@ref_id': string;
  /** "I" for a new association, "U" for one whose pages have changed. */
  action?: 'I' | 'U';
  /** The new association was sent. The server may have it, even if its answer got lost. */
  wasSent?: boolean;
}

/** Changes of an association that are not saved. */
interface AssociationWork {
  records: SelectedTransaction[];
  removed: string[];
}

export interface PageSelectionDetails {
  /** How many pages are selected. */
  selectedPages: number;
  selectedPagesSeq: string;
  importantPagesSeq: string;
  /** The association is new. */
  isAdd: boolean;
}

/** Screens of the association, one after the other. */
export type AssociationView = 'assocObjects' | 'assocTransactions' | 'ManagerComponent';

const noPages: PageInfo = { selectedPages: '', importantPages: '' };

/** The document that the user has selected last, and the library in which he has done so. */
const selected = perSession(() => ({ content: null as ContentRecord | null, sandbox: null as ContentSandbox | null }));

/**
 * The state of one library: its documents and the open association, with their requests to the server. Each library has
 * its own: a tile and a library over it do not disturb each other. The instance of the application tells which document
 * is selected.
 */
@Injectable({ providedIn: 'root' })
export class ContentSandbox {
  readonly contentList$ = signal<ContentData | null>(null);
  readonly userRights = signal('');
  /** The error message when the documents cannot be loaded. */
  readonly fault = signal('');
  /** True while a copy of the documents shows, because the server is out of reach. */
  readonly isCopy = signal(false);
  /** The plugin's own settings, where no tile is around the library. */
  pluginMetadata: unknown;

  readonly onContentAttached = new Subject<void>();
  readonly onLinksCreation = new Subject<DashboardLink[]>();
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
    Object.assign(selected(), { content, sandbox: this });
  }

  // Documents

  /** Takes an answer of the library's source. */
  setReponse({ data }: ContentAnswer): void {
    this.contentList$.set(readContents(data));
  }
  /** Sets the user's rights from an answer. Without one there are no rights until the list has loaded. */
  setUserRights(response?: { data: ContentAnswer }): void {
    this.userRights.set(response?.data.user_rights ?? '');
  }

  /** Name of the copy on the device. Tiles use the same one. */
  private get copyKey(): string {
    return `${contentLibrarySource}_${userName()}`;
  }

  /** The copy on the device. Null when it has no documents, because a tile may have stored a refusal. */
  private readCopy(): ContentAnswer | null {
    const copy = JSON.parse(componentCopies.get(this.copyKey) ?? 'null') as ContentAnswer | null;
    return copy?.data ? copy : null;
  }

  /** The library has one list, whatever the tag. */
  async loadContentList(_tag: string): Promise<void> {
    this.fault.set('');
    try {
      const answer = await askForJson<ContentAnswer>({ servlet: contentLibrarySource });
      this.take(answer);
      componentCopies.put(this.copyKey, JSON.stringify(answer));
      this.isCopy.set(false);
    } catch (error) {
      const copy = isOutOfReach(error) ? this.readCopy() : null;
      if (copy) this.take(copy);
      else this.fault.set(messageOf(error));
      this.isCopy.set(copy !== null);
    }
  }
  private take(answer: ContentAnswer): void {
    if (!answer.data) throw new Error(answer.result?.message || 'The server has sent no documents. Please try again.');
    this.setReponse(answer);
    this.setUserRights({ data: answer });
  }

  private find(docId: string): ContentRecord | undefined {
    return this.contentList$()?.userDocContents.find((content) => content.docId === docId);
  }
  private change(docId: string, changes: Partial<ContentRecord>): void {
    this.contentList$.update(
      (data) =>
        data && {
          ...data,
          userDocContents: data.userDocContents.map((one) => (one.docId === docId ? { ...one, ...changes } : one)),
        },
    );
  }

  private pinning: Promise<void> = Promise.resolve();

  /** Shows the pin at once, and takes it back where the server refuses. The server gets pins in their order. */
  updatePinned(docId: string, flag: ContentRecord['pinned']): Promise<void> {
    this.change(docId, { pinned: flag });
    return (this.pinning = this.pinning.then(async () => {
      try {
        await this.send('pin', { docId, pinned: flag });
        this.keepPin(docId, flag);
      } catch (error) {
        // A later press on the pin has an answer of its own.
        if (this.find(docId)?.pinned === flag) this.change(docId, { pinned: flag === 'Y' ? 'N' : 'Y' });
        plainAlert(messageOf(error));
      }
    }));
  }
  /** Puts the pin into the copy as well, so that it also shows without a network. */
  private keepPin(docId: string, pinned: string): void {
    const answer = this.readCopy();
    if (!answer) return;
    const contents = answer.data?.userDocContents ?? [];
    const userDocContents = contents.map((one) => (one.docId === docId ? { ...one, pinned } : one));
    componentCopies.put(this.copyKey, JSON.stringify({ ...answer, data: { ...answer.data, userDocContents } }));
  }

  async deactivate(docId: string): Promise<void> {
    await this.send('deactivate', { docId });
    this.contentList$.update(
      (data) => data && { ...data, userDocContents: data.userDocContents.filter((one) => one.docId !== docId) },
    );
    this.onContentAttached.next();
  }

  /** Rejects with words for the user where the server refuses. */
  private async send(name: string, json: unknown, reference?: string): Promise<void> {
    const servlet = contentLibraryPath + name;
    const { status, error } = await askForJson<ContentResult>({ servlet, method: 'POST', json, reference });
    if (status !== 'success') throw new Error(error || 'The server has refused this. Please try again.');
  }

  // Association of the selected document

  readonly assocView = signal<AssociationView>('assocObjects');
  readonly objList = signal<AssocObject[]>([]);
  readonly assocObject = signal<AssocObject | null>(null);
  /** Transactions of the association, the newest first. */
  readonly selectedTranObjects = signal<SelectedTransaction[]>([]);
  /** Ids of transactions that the document belonged to. */
  readonly removed = signal<string[]>([]);
  pageSelectionDetails: PageSelectionDetails | null = null;
  /** Id of the transaction whose pages are selected, and the markup that shows it. */
  selectedId = '';
  selectedTemplate = '';
  /** The association begins with a new transaction, made of the document's values. */
  beginsWithNew = false;

  readonly isUnsaved = computed(
    () => this.removed().length > 0 || this.selectedTranObjects().some(({ action }) => action),
  );

  /** Opens the association of a document. */
  associate(content: ContentRecord, beginsWithNew = false): void {
    this.select(content);
    this.beginsWithNew = beginsWithNew;
    this.objList.set([]);
    this.leaveObject();
    this.onAssocOption.next(true);
  }
  /** One screen back; false at the first. */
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
  /** Leaves the kind of transactions, and drops unsaved changes. */
  leaveObject(): void {
    if (this.assocObject()) this.keepWork(false);
    this.assocObject.set(null);
    this.selectedTranObjects.set([]);
    this.removed.set([]);
    this.assocView.set('assocObjects');
  }

  /** Name under which the device keeps the work on an association, also when the session ends in between. */
  private get workName(): string {
    return `association ${this.getSelectedContent()?.docId} ${this.assocObject()?.ref_ser}`;
  }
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
  getTransactionDetails(about: Record<string, string>): Promise<TransactionDetail> {
    return this.ask('transaction', about);
  }
  /** Rejects with words for the user where the server refuses. */
  updateDocTransPageInfo(change: AssociationChange, reference: string): Promise<void> {
    return this.send('association', change, reference);
  }

  /** Whether a transaction is selected. Its id tells: templates of two transactions may read the same. */
  getSelectedTranObjectsByTemmplet(transaction: AssocTransaction): boolean {
    return this.selectedTranObjects().some((one) => one['@ref_id'] === transaction['@ref_id']);
  }

  /** Pages that were chosen for the transaction at hand. */
  setPages(info: PageInfo): void {
    this.selectedTranObjects.update((all) =>
      all.map((one) =>
        one['@ref_id'] === this.selectedId ? { ...one, '@page_info': info, action: one.action ?? 'U' } : one,
      ),
    );
  }
}

/** Provides the library that was used last to components in an overlay. */
export const provideLibrary = {
  provide: ContentSandbox,
  useFactory: (): ContentSandbox => selected().sandbox ?? new ContentSandbox(),
};
