import { inject, Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { perSession } from '../../../base/index.ts';
import {
  contentLibraryPath,
  type AssocObject,
  type AssociationChange,
  type AssocTransaction,
  type ContentRecord,
  type DashboardLink,
  type LinkAnswer,
  type TransactionDetail,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { askForJson } from '../../core/server.ts';
import { DocumentAssociation, type OpenAssociation } from './association/open-association.ts';
import { LibraryDocuments } from './documents.ts';

/** The document that the user has selected last, and its library. */
const selected = perSession(() => ({ content: null as ContentRecord | null, library: null as ContentSandbox | null }));

/**
 * The state of one library: its documents, and the selected one with its association. Each library has its own
 * instance, so that a tile and a library over it do not disturb each other. Services of the whole bundle get another
 * instance, which only tells the selected document.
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

  /** The association of the document for which the user has opened it last. */
  association: DocumentAssociation | null = null;

  /** Opens the association of a document. */
  associate(content: ContentRecord, startsWithNewTransaction = false): void {
    this.select(content);
    this.association = new DocumentAssociation(content, startsWithNewTransaction);
    this.onAssocOption.next(true);
  }

  private ask<Answer>(name: string, parameters: Record<string, string>): Promise<Answer> {
    return askForJson<Answer>({ servlet: contentLibraryPath + name, parameters });
  }

  private async askForList<Row>(name: string, parameters: Record<string, string>): Promise<Row[]> {
    const rows = await this.ask<Row[]>(name, parameters);
    if (!rows || typeof rows !== 'object') throw new Error('The server has refused this. Please try again.');
    // The suite may write a single record without a list.
    return [rows].flat();
  }

  async loadObjects({ content, objList }: DocumentAssociation): Promise<void> {
    objList.set(await this.askForList<AssocObject>('objects', { docId: content.docId }));
  }
  async loadTransactions(association: OpenAssociation): Promise<void> {
    const { content, assocObject } = association;
    const question = { docId: content.docId, refSer: assocObject.ref_ser };
    await association.show(await this.askForList<AssocTransaction>('transactions', question));
  }
  findTransactions(refSer: string, text: string): Promise<AssocTransaction[]> {
    return this.askForList('search', { refSer, text });
  }
  /** Asks how a new transaction of an object opens. The kind "file_assoc" means one that is made for a document. */
  getObjLinksDetails(kind: string, objName: string): Promise<LinkAnswer> {
    return this.ask('link', { kind, objName });
  }
  getTransactionDetails(parameters: Record<string, string>): Promise<TransactionDetail> {
    return this.ask('transaction', parameters);
  }
  /** Saves the changes of an association. If the server refuses, it throws an error with a message for the user. */
  async updateDocTransPageInfo(change: AssociationChange, reference: string): Promise<void> {
    const { status } = await this.send('association', change, reference);
    if (status !== 'success') throw new Error('The server has not confirmed this. Please try again.');
  }
}

/** Provides components in an overlay with the library that opened it. */
export const provideLibrary = {
  provide: ContentSandbox,
  useFactory: (): ContentSandbox => selected().library ?? new ContentSandbox(),
};
export const provideAssociation = {
  provide: DocumentAssociation,
  useFactory: (): DocumentAssociation => inject(ContentSandbox).association!,
};
