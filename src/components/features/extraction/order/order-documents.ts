import { computed, inject, Injectable, signal } from '@angular/core';
import { documentServlet, type DocumentLink } from '../../../../contract/index.ts';
import { askForChange } from '../../../core/server.ts';
import { SelectionRules } from '../documents/selection-rules.ts';
import { kindOfAttachment, type ShownDocument } from '../documents/shown-document.ts';
import { addDocument, chooseDocument } from '../invoice/choose-document.ts';
import type { EditorData } from './editor-pophelp-service.ts';
import { EditorRequestService } from './editor-request-service.ts';

/** Document type of an order's documents. */
const documentType = 'Orders';

/** The document beside an open order, and the documents that belong to the order. */
@Injectable()
export class OrderDocuments {
  private readonly rules = inject(SelectionRules);
  private readonly requests = inject(EditorRequestService);
  readonly shown = signal<ShownDocument | null>(null);
  readonly isPdf = computed(() => kindOfAttachment(this.shown()?.type ?? '') === 'pdf');
  editorData!: EditorData;

  /** Id under which the order's documents are stored. For a new order, it is the id of the editor. */
  get refId(): string {
    const { EDIT_FLAG, PK_VALUES, EDITOR_ID } = this.editorData;
    return EDIT_FLAG === 'E' ? PK_VALUES : EDITOR_ID;
  }

  show(document: ShownDocument): void {
    this.rules.begin(document.name);
    this.shown.set(document);
  }

  /** Lets the user choose a document of the library. It belongs to the order when the order is saved. */
  async choose(): Promise<ShownDocument | undefined> {
    const document = await chooseDocument();
    if (document) await this.link(document);
    return document;
  }
  private async link({ id, name, type }: ShownDocument): Promise<void> {
    const { REF_SER } = this.editorData;
    const link: DocumentLink = {
      docId: id,
      refSer: REF_SER,
      refId: this.refId,
      documentType,
      fileType: type,
      fileName: name,
      refDescr: name,
    };
    const parameters = { ACTION: 'SAVE_TRAN_LIKN', data: JSON.stringify(link) };
    const question = { servlet: documentServlet, method: 'POST', parameters } as const;
    await this.requests.untilStopped((signal) => askForChange({ ...question, signal }, 'repeat'));
  }

  /** Lets the user add a document to the content library that belongs to this order. */
  add(onAdded: (document: ShownDocument) => void): Promise<void> {
    const { OBJ_NAME, REF_SER } = this.editorData;
    const configuration = {
      objName: OBJ_NAME,
      title: documentType,
      refId: this.refId,
      refSer: REF_SER,
      // The document joins the order and the library.
      docLinkOpt: 'BOTH',
    };
    return addDocument(onAdded, configuration);
  }
}
