/*
 * Lists the document types of a record as buttons, each with its count and limits, and hands the
 * clicked type to the callback. The rows are built once at construction and again on each change
 * event of the shared documents object. Refreshing only loads the documents and does not draw by
 * itself.
 */
import type { DocumentType } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import type { HeaderButton, PopupPage } from './popup.ts';
import type { RecordDocuments } from './record-documents.ts';

/** Describes how many documents of a type the record has, and how many it may have. */
export function countText(documents: RecordDocuments, { docType, ...type }: DocumentType): string {
  // A maximum of 0 or less leaves the limits out: with 2 documents, a minimum of 1 and a maximum
  // of 5 the text is "2 attached (Min : 1, Max : 5)", with a maximum of 0 just "2 attached".
  const { minAttachmentRequired: minimum, maxAttachmentAllowed: maximum } = type;
  const limits = maximum > 0 ? ` (Min : ${minimum}, Max : ${maximum})` : '';
  return `${documents.countOf(docType)} attached${limits}`;
}

/** Page where the user chooses the type of a new document. Types that accept no more documents are disabled. */
export class TypeList extends Panel implements PopupPage {
  readonly title = '';
  readonly done: HeaderButton = { text: 'Refresh', style: 'plain', run: () => void this.reload() };

  constructor(
    private readonly documents: RecordDocuments,
    readonly back: HeaderButton,
    private readonly choose: (type: DocumentType) => void,
  ) {
    super(h('div', { class: 'selectionFeeds' }));
    this.onDispose(documents.events.on('change', () => this.draw()));
    this.draw();
  }

  /**
   * Errors are caught here because the button discards the promise, so a rejection would go
   * unhandled.
   */
  private async reload(): Promise<void> {
    try {
      await this.documents.load();
    } catch (error) {
      this.documents.surroundings.showError(error);
    }
  }

  private draw(): void {
    const rows = this.documents.types.map((type) => {
      const { docType, minAttachmentRequired: minimum } = type;
      // One document with a minimum of 2 marks the type; a minimum of 0 never does.
      const isNeeded = this.documents.countOf(docType) < minimum;
      return h(
        'button',
        {
          type: 'button',
          class: 'selectionFeed',
          disabled: this.documents.roomFor(docType) <= 0,
          onclick: () => this.choose(type),
        },
        h('span', { class: `docTypeDesc ${isNeeded ? 'attachReq' : ''}` }, docType),
        h('span', { class: 'attachedDesc' }, countText(this.documents, type)),
      );
    });
    this.element.replaceChildren(...rows);
  }
}
