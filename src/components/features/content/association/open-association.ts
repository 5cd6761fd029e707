import { computed, signal } from '@angular/core';
import { getRandomNumber } from '../../../../base/index.ts';
import type { AssocObject, AssocTransaction, ContentRecord, PageInfo } from '../../../../contract/index.ts';
import { StoredWork } from '../../../core/stored-work.ts';
import { page } from '../../../core/page.ts';

/** A transaction that the document is associated with. */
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

/** The unsaved changes of an association, as the device keeps them. */
interface AssociationWork {
  records: SelectedTransaction[];
  /** Ids of transactions. */
  removed: string[];
  /** Missing in what earlier versions have stored. */
  reference?: string;
}

const noPages: PageInfo = { selectedPages: '', importantPages: '' };

/**
 * The transactions of one kind to which a document belongs, from the moment when the user opens their list until he
 * leaves it. Each opened list has its own instance, so that a late answer changes only the list that has asked for it.
 */
export class OpenAssociation {
  /** Transactions of the association, the newest first. */
  readonly selectedTranObjects = signal<SelectedTransaction[]>([]);
  /** Ids of removed transactions that must also be removed at the server. */
  readonly removed = signal<string[]>([]);
  pageSelectionDetails: PageSelectionDetails | null = null;
  /** Id of the transaction whose pages are selected, and the markup that shows it. */
  selectedId = '';
  selectedTemplate = '';
  /** Reference of the save. It stays the same for each attempt, so that the server saves the changes once. */
  reference = String(getRandomNumber());

  readonly isUnsaved = computed(
    () => this.removed().length > 0 || this.selectedTranObjects().some(({ action }) => action),
  );
  private readonly work: StoredWork<AssociationWork>;

  constructor(
    readonly content: ContentRecord,
    readonly assocObject: AssocObject,
  ) {
    this.work = new StoredWork(`association ${content.docId} ${assocObject.ref_ser}`);
  }

  /** Shows the transactions that the server has told, with changes that an earlier page has left unsaved. */
  async show(transactions: AssocTransaction[]): Promise<void> {
    const work = await this.work.find();
    this.reference = work?.reference ?? this.reference;
    this.removed.set(work?.removed ?? []);
    this.selectedTranObjects.set(
      work?.records ??
        transactions.map((one) => ({
          selectedTemplate: one.template,
          '@ref_id': one['@ref_id'],
          '@page_info': { ...noPages, ...one['@page_info'] },
        })),
    );
  }
  /** Stores unsaved changes on the device. If there are none, it removes earlier ones. */
  keepWork(): void {
    const { reference } = this;
    if (this.isUnsaved()) this.work.keep({ records: this.selectedTranObjects(), removed: this.removed(), reference });
    else void this.work.drop();
  }
  /** Call it when the list closes: see `StoredWork.end`. */
  end(): void {
    this.work.end();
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

/** Screens of the association in their order: kinds of transactions, transactions, pages. */
export type AssociationView = 'assocObjects' | 'assocTransactions' | 'ManagerComponent';

/** The association screens of one document, from their opening until they close. */
export class DocumentAssociation {
  readonly assocView = signal<AssociationView>('assocObjects');
  readonly objList = signal<AssocObject[]>([]);
  /** The transactions that the user has opened; null while he chooses their kind. */
  readonly opened = signal<OpenAssociation | null>(null);

  constructor(
    readonly content: ContentRecord,
    /** True if the association starts with a new transaction, filled with the document's values. */
    public startsWithNewTransaction: boolean,
  ) {}

  readonly isUnsaved = (): boolean => Boolean(this.opened()?.isUnsaved());

  /** Shows the association's previous page. Returns false on the first one. */
  goBack(): boolean {
    const view = this.assocView();
    if (view === 'ManagerComponent') this.assocView.set('assocTransactions');
    else if (view === 'assocTransactions') void this.leaveAfterQuestion();
    return view !== 'assocObjects';
  }
  private async leaveAfterQuestion(): Promise<void> {
    const association = this.opened();
    if (association && (await page.mayCloseComponent(this))) this.leaveObject(association);
  }
  chooseObject(object: AssocObject): void {
    this.opened.set(new OpenAssociation(this.content, object));
    this.assocView.set('assocTransactions');
  }
  /** Returns to the kinds of transactions, and drops unsaved changes. Does nothing if the user has left already. */
  leaveObject(association: OpenAssociation): void {
    if (this.opened() !== association) return;
    this.opened.set(null);
    this.assocView.set('assocObjects');
  }
}
