import type { DocumentType } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import type { HeaderButton, PopupPage } from './popup.ts';
import type { RecordDocuments } from './record-documents.ts';

/** How many documents a type has and needs. */
export function countText(documents: RecordDocuments, { docType, ...type }: DocumentType): string {
  const { minAttachmentRequired: least, maxAttachmentAllowed: most } = type;
  const limits = most > 0 ? ` (Min : ${least}, Max : ${most})` : '';
  return `${documents.countOf(docType)} attached${limits}`;
}

/** The slots for documents that a record has. The user chooses the one that he has something for. */
export class TypeList extends Panel implements PopupPage {
  readonly title = '';
  readonly done: HeaderButton = { text: 'Refresh', isPlain: true, run: () => void this.renew() };

  constructor(
    private readonly documents: RecordDocuments,
    readonly back: HeaderButton,
    private readonly choose: (type: DocumentType) => void,
  ) {
    super(h('div', { class: 'selectionFeeds' }));
    this.onDispose(documents.events.on('change', () => this.draw()));
    this.draw();
  }

  private async renew(): Promise<void> {
    try {
      await this.documents.load();
    } catch (error) {
      this.documents.surroundings.tell(error);
    }
  }

  private draw(): void {
    const rows = this.documents.types.map((type) => {
      const { docType, minAttachmentRequired: least } = type;
      const isNeeded = this.documents.countOf(docType) < least;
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
