/*
 * Draws a record's documents as rows or cards, grouped by document type and ordered by a chosen
 * column. Each redraw goes through `sortFeed`, which takes the column's text of every entry, lets
 * `Sorter` order them and hands the result to `draw`, which replaces the whole content of the
 * list. The constructor, the column chooser, the order button and the group headers all call it.
 * Order, column and closed groups are kept in fields, because the elements of the list don't
 * outlive a redraw.
 */
import { mdiChevronDown, mdiChevronUp, mdiPlus, mdiSortAscending, mdiSortDescending } from '@mdi/js';
import { getTimeSince } from '../../base/index.ts';
import { documentDatePattern, type DocumentEntry, type DocumentType } from '../../contract/index.ts';
import { h, icon, Panel } from '../../kit/index.ts';
import { contentTypeOf, contentTypeText, isLocalId } from '../core/index.ts';
import type { RecordDocuments } from '../documents/index.ts';
import { Sorter, type SorterType, type SortOrder } from './sorter.ts';
import { drawThumbnail } from './tiles.ts';

/** Columns by which the list can be sorted. */
const columns: Record<string, { type: SorterType; text: (entry: DocumentEntry) => string }> = {
  Date: { type: 'DATE', text: ({ createdAt }) => createdAt },
  'File Type': { type: 'STRING', text: ({ fileType }) => contentTypeText(contentTypeOf(fileType) ?? fileType) },
  'Document Type': { type: 'STRING', text: ({ docType }) => docType },
  Author: { type: 'STRING', text: ({ createdBy }) => createdBy },
};

interface FeedSettings {
  isEditable: boolean;
  /** Whether the documents are shown as cards, not as rows. */
  asCards: boolean;
  add(): void;
  open(entry: DocumentEntry): void;
}

const longestName = 30;
/**
 * A name of 30 characters stays whole. One of 31 keeps its first 27 and gets three dots, so the
 * result is never longer than 30.
 */
const shorten = (name: string) => (name.length > longestName ? `${name.slice(0, longestName - 3)}...` : name);

/** Describes the number of documents of a type beside its limit; empty if there is no limit. */
export function limitText(count: number, maximum: number): string {
  // A maximum of 0 or less means no limit. With a maximum of 5, no documents give "None of 5" and
  // two give "2 Of 5".
  if (maximum <= 0) return '';
  return count ? `${count} Of ${maximum}` : `None of ${maximum}`;
}

/** List of the record's documents, ordered by one column. There is a group for each document type of the server. */
export class FeedLayout extends Panel {
  private order: SortOrder = 'DESCENDING';
  /**
   * Must be a key of `columns`. It is also the first key, so it agrees with what the chooser shows
   * at the start.
   */
  private column = 'Date';
  /**
   * Names of the document types whose groups the user has closed. A type that isn't in here is
   * open, so every group starts open.
   */
  private readonly closedTypes = new Set<string>();
  private readonly list = h('div', { class: 'feedView' });
  private readonly orderButton = h('button', { type: 'button', class: 'sortOrder' });

  constructor(
    private readonly documents: RecordDocuments,
    private readonly settings: FeedSettings,
  ) {
    super(h('div', { class: 'attachmentFeed', id: 'feedLayoutMainPanel' }));
    // The button for a new document comes below the list, although its method speaks of a header.
    this.element.append(this.drawSubheaderPanel(), this.list, ...this.drawHeaderPanel());
    // Fills the list for the first time and also gives the order button its icon and label, which
    // it lacks until then.
    this.sortFeed(this.column);
  }

  /** Creates the header with the button for a new document. */
  private drawHeaderPanel(): HTMLElement[] {
    const { isEditable, add } = this.settings;
    // Asked once, while the panel is built. Later redraws replace only the list and leave this
    // button as it is.
    if (!isEditable || this.documents.isFull) return [];
    const title = 'Add new attachment.';
    const attributes = {
      type: 'button',
      class: 'addIconContainer attAddButton',
      // "c" means closed. This button has no other state.
      state: 'c',
      title,
      'aria-label': title,
      onclick: add,
    };
    return [h('div', { id: 'iconContainer', class: 'feedLayoutFooter' }, h('button', attributes, icon(mdiPlus)))];
  }

  private drawSubheaderPanel(): HTMLElement {
    const options = Object.keys(columns).map((label) => h('option', { class: 'sorterMenu' }, label));
    const chooser = h('select', { id: 'sortSelectionPanel', 'aria-label': 'Order by' }, ...options);
    // The options have no value of their own, so the chooser's value is the option's text, which
    // is a key of `columns`.
    chooser.addEventListener('change', () => this.sortFeed(chooser.value));
    this.orderButton.addEventListener('click', () => {
      this.order = this.order === 'ASCENDING' ? 'DESCENDING' : 'ASCENDING';
      this.sortFeed(this.column);
    });
    return h('div', { class: 'feedSubheader' }, this.orderButton, chooser);
  }

  sortFeed(label: string): void {
    const column = columns[label];
    // An unknown label changes nothing: the earlier column stays remembered and the list stays as
    // drawn.
    if (!column) return;
    this.column = label;
    const isRising = this.order === 'ASCENDING';
    this.orderButton.replaceChildren(icon(isRising ? mdiSortAscending : mdiSortDescending));
    this.orderButton.ariaLabel = isRising ? 'First to last' : 'Last to first';
    // The texts are taken once for each entry, before sorting, and not again at every comparison.
    const texts = new Map(this.documents.shown.map((entry) => [entry, column.text(entry)]));
    this.draw(new Sorter(column.type, this.order).sort(texts));
  }

  private draw(entries: DocumentEntry[]): void {
    const { types } = this.documents;
    const typeNames = new Set(types.map(({ docType }) => docType));
    // Documents whose type the server doesn't list would fall into no group. They are shown below
    // the groups, without a header.
    const others = entries.filter(({ docType }) => !typeNames.has(docType));
    const groups = types.map((type) =>
      this.createGroup(
        type,
        entries.filter(({ docType }) => docType === type.docType),
      ),
    );
    this.list.replaceChildren(...groups, this.createEntries(others));
    // The note needs an empty list without groups. While `isWhole` is false the list just stays
    // empty, so that it doesn't deny documents too early.
    if (!types.length && !entries.length && this.documents.isWhole)
      this.list.append(h('p', { class: 'attachmentsNote' }, 'No documents'));
  }

  private createEntries(entries: DocumentEntry[]): HTMLElement {
    const style = this.settings.asCards ? 'documentCards' : 'documentRows';
    return h('div', { class: style }, ...entries.map((entry) => this.createRow(entry)));
  }

  private createGroup(type: DocumentType, entries: DocumentEntry[]): HTMLElement {
    const { docType, minAttachmentRequired: minimum, maxAttachmentAllowed: maximum } = type;
    const isOpen = !this.closedTypes.has(docType);
    const toggle = () => {
      // `delete` tells whether the name was in the set. If it was, the group is open again; if
      // not, the name is added and the group closes. The redraw then reads the set.
      if (!this.closedTypes.delete(docType)) this.closedTypes.add(docType);
      this.sortFeed(this.column);
    };
    // With a minimum of 2, one document lacks and two don't. A minimum of 0 is always met.
    const lacks = entries.length < minimum;
    const header = h(
      'button',
      {
        type: 'button',
        class: `fullUIDocTypeHdr docType_${docType}`,
        'aria-expanded': isOpen ? 'true' : 'false',
        onclick: toggle,
      },
      h('span', { class: `fullUIDocTypeHdrLbl ${minimum > 0 ? 'attachReq' : ''}` }, docType),
      h(
        'span',
        { class: `fullUIAttachCntLbl ${lacks ? 'fullUIAttachCntLbl-bgRed' : ''}` },
        limitText(entries.length, maximum),
      ),
      icon(isOpen ? mdiChevronUp : mdiChevronDown),
    );
    // A closed group consists of its header only. Its rows, and with them their thumbnails, are
    // not created until it is opened.
    return h('section', { class: 'fullUIDocTypePanel' }, header, ...(isOpen ? [this.createEntries(entries)] : []));
  }

  private createRow(entry: DocumentEntry): HTMLElement {
    const { id, name, fileType, docType, metadata, createdBy, createdAt, isDeleted } = entry;
    const age = getTimeSince(createdAt, 'dd-MMM-yy hh:mm a', documentDatePattern);
    // A missing author or age is left out together with the separator, so the line never begins or
    // ends with a dash.
    const origin = isLocalId(id) ? 'Not sent yet' : [createdBy, age].filter(Boolean).join('  -  ');
    return h(
      'button',
      {
        type: 'button',
        class: this.settings.asCards ? 'fullUICard' : 'fullUIFeed',
        docId: id,
        fileType,
        fileName: name,
        docType,
        docMetaData: metadata,
        title: name,
        onclick: () => this.settings.open(entry),
      },
      drawThumbnail(this.documents, entry),
      h(
        'span',
        { class: 'documentTexts' },
        h('span', { class: 'fullUIDocTypeLbl' }, shorten(name)),
        h('span', { class: 'fullUIAddUserLbl' }, isDeleted ? 'Deleted' : origin),
      ),
    );
  }
}
