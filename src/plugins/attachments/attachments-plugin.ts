import { mdiPlus } from '@mdi/js';
import { messageOf, writeLog } from '../../base/index.ts';
import { SuiteFailure, type DocumentEntry } from '../../contract/index.ts';
import { h, icon, Panel, Widget } from '../../kit/index.ts';
import {
  contentTypeOf,
  extensionOf,
  Handlers,
  isLocalId,
  type DoneEvent,
  type DoneHandler,
  type HandlerType,
  type PageHandler,
  type Plugin,
  type PluginData,
  type PluginOptions,
  type VeltoPluginUI,
} from '../core/index.ts';
import { ContentPlugin, oldListNote, RecordDocuments } from '../documents/index.ts';
import './attachments.css';
import { connectBLEDevice, installBLEReconnect } from './bluetooth.ts';
import { FeedLayout } from './feed-layout.ts';
import { createTile } from './tiles.ts';

/** An image document, in the form in which page scripts get it. */
export interface ImageInfo {
  DOC_ID: string;
  FILE_TYPE: string;
  FILE_NAME: string;
  DOC_TYPE: string;
}

/** Shows the documents of one record, and lets the user add, replace, delete and open them. */
export class AttachmentsPlugin implements Plugin {
  protected options: PluginOptions = {};
  protected root = this.createRoot();
  protected readonly handlers = new Handlers();
  /** The popup in which the user adds and opens documents. */
  protected readonly content = new ContentPlugin();
  protected documents = new RecordDocuments({});
  private ui: VeltoPluginUI = 'VIEW';
  private isTableCell = false;
  /** Tile of each document. Tiles are reused, so that the focus returns to the same tile after the popup. */
  private readonly tiles = new WeakMap<DocumentEntry, HTMLElement>();
  private addControl: HTMLElement | null = null;
  private stopListening = () => {};

  constructor() {
    this.content.addHandler({
      onDone: (event) => this.onDone(event),
      onViewed: (document, openedAt) => this.handlers.fireViewed(document, openedAt),
    });
    installBLEReconnect();
  }

  protected createRoot(): Panel {
    const root = new Panel(h('div', { class: 'attachments', id: 'attPluginMainPanel' }));
    root.onDispose(() => this.stopListening());
    return root;
  }

  init(options: PluginOptions): void {
    this.options = { ...this.options, VIEW_ONLY: undefined, ...options };
    this.documents = new RecordDocuments(this.options);
    const { LAYOUT: _, MIN_REQUIRED: __, MAX_WIDTH: ___, ...rest } = this.options;
    this.content.init({ SWIPE_NAVIGATION: true, ...rest });
    this.content.share(this.documents);
    this.listen();
  }

  private listen(): void {
    this.stopListening();
    const stops = [this.documents.events.on('change', () => this.draw()), this.documents.follow()];
    this.stopListening = () => stops.forEach((stop) => stop());
  }

  setOffline(isOffline: boolean, cachingId?: string): void {
    this.content.setOffline(isOffline, cachingId);
  }
  /** Id of the transaction with which new files wait. */
  getCachingId(): string {
    return this.content.getCachingId();
  }
  /** Draws the attachments smaller, for a cell of a table. */
  setEditTableMode(isCell: boolean): void {
    this.isTableCell = isCell;
  }
  addHandler(handler: DoneHandler | PageHandler, type?: HandlerType): void {
    this.handlers.add(handler, type);
  }
  /** Does nothing: the plugin always shows all documents of its record. */
  setPluginData(): void {}

  dispose(): void {
    this.content.dispose();
    this.root.dispose();
  }

  getAddUI(): Widget {
    return this.show('ADD');
  }
  getEditUI(): Widget {
    return this.show('EDIT');
  }
  getViewUI(): Widget {
    return this.show('VIEW');
  }

  private show(ui: VeltoPluginUI): Widget {
    this.ui = this.options.VIEW_ONLY ? 'VIEW' : ui;
    // A host may dispose the plugin and show it again.
    if (this.root.disposed) {
      this.root = this.createRoot();
      this.listen();
    }
    this.root.element.classList.toggle('inCell', this.isTableCell);
    void this.load();
    return this.root;
  }

  /** Loads and shows the documents. An error is shown in their place, with "Try again". */
  private async load(): Promise<void> {
    const { documents, root } = this;
    root.clear();
    root.element.append(h('span', { class: 'attachmentsNote', role: 'status' }, 'Loading'));
    try {
      await documents.load(this.ui === 'ADD');
    } catch (error) {
      if (documents === this.documents && !root.disposed)
        root.element.replaceChildren(...this.createRetryNote(messageOf(error)));
    }
  }

  private createRetryNote(message: string): HTMLElement[] {
    const again = h('button', { type: 'button', onclick: () => void this.load() }, 'Try again');
    return [h('span', { class: 'attachmentsNote', role: 'alert' }, message), again];
  }

  protected draw(): void {
    const { LAYOUT: layout = 'THUMBNAIL' } = this.options;
    this.root.clear();
    const { isPartial, listFailure, typesError } = this.documents;
    if (isPartial) this.root.element.append(...this.createRetryNote('Earlier documents show when there is a network.'));
    else if (listFailure) this.root.element.append(...this.createRetryNote(oldListNote(listFailure)));
    else if (typesError && this.ui !== 'VIEW') this.root.element.append(...this.createRetryNote(messageOf(typesError)));
    if (layout !== 'THUMBNAIL') {
      this.root.add(
        new FeedLayout(this.documents, {
          isEditable: this.ui !== 'VIEW',
          asCards: layout === 'CARD',
          add: () => this.add(),
          open: (entry) => this.open(entry),
        }),
      );
      return;
    }
    this.root.element.append(this.createStrip(), ...this.createMissingNote());
  }

  private createStrip(): HTMLElement {
    const {
      MAX_WIDTH: width = '',
      THUMBNAIL_WIDTH = '',
      THUMBNAIL_HEIGHT = '',
      ENABLE_SINGLE_IMAGE: isSingleImage,
    } = this.options;
    const strip = h('div', { class: 'thumbnailView' });
    if (width && width !== '0px') strip.style.maxWidth = width;
    if (THUMBNAIL_WIDTH) strip.style.setProperty('--tile-width', THUMBNAIL_WIDTH);
    if (THUMBNAIL_HEIGHT) strip.style.setProperty('--tile-height', THUMBNAIL_HEIGHT);
    const shown = this.documents.shown;
    const entries = isSingleImage
      ? shown.filter(({ fileType }) => contentTypeOf(fileType) === 'IMAGE').slice(0, 1)
      : shown;
    strip.append(...entries.map((entry) => this.tileOf(entry)));
    if (this.ui === 'VIEW' && !entries.length && this.documents.isWhole)
      return h('span', { class: 'attachmentsNote' }, 'No documents');
    const canAdd = this.ui !== 'VIEW' && !this.documents.isFull;
    return h(
      'div',
      { class: 'attachmentStrip', id: 'AttachPlugin_initthmb_Pnl' },
      strip,
      ...(canAdd ? [(this.addControl ??= this.createAddControl())] : []),
    );
  }

  private tileOf(entry: DocumentEntry): HTMLElement {
    let tile = this.tiles.get(entry);
    if (!tile) this.tiles.set(entry, (tile = createTile(this.documents, entry, () => this.open(entry))));
    return tile;
  }

  private createAddControl(): HTMLElement {
    const style = this.isTableCell ? 'attachedNewFileTable' : 'attachedNewFile';
    const title = 'Add new attachment.';
    return h(
      'button',
      {
        type: 'button',
        class: style,
        id: 'AttachPlugin_initthmb_ImgAdd',
        title,
        'aria-label': title,
        onclick: () => this.add(),
      },
      icon(mdiPlus),
    );
  }

  /** Creates a note about required documents that are missing. */
  private createMissingNote(): HTMLElement[] {
    if (this.ui === 'VIEW' || this.isTableCell || this.documents.isPartial) return [];
    const missingTypes = this.documents.types.flatMap(({ docType, minAttachmentRequired: minimum }) => {
      const missing = minimum - this.documents.countOf(docType);
      return missing > 0 ? `${docType}: ${missing} more` : [];
    });
    return missingTypes.length ? [h('p', { class: 'attachmentsNeeded' }, missingTypes.join(', '))] : [];
  }

  protected add(): void {
    const { DOC_TYPE = '' } = this.options;
    this.content.init({ DOC_TYPE, ATTACHED: this.documents.countOf() });
    this.content.share(this.documents);
    this.content.getAddUI();
  }

  private open(entry: DocumentEntry): void {
    const { id, name, fileType, docType, metadata } = entry;
    const kind = contentTypeOf(fileType);
    const type = kind === 'IMAGE' ? 'I' : 'O';
    this.content.setPluginData({
      docId: id,
      fileName: name,
      fileExt: fileType,
      fileType: type,
      docType,
      docMetaData: metadata,
      ...this.deviceMark(fileType),
    });
    if (this.ui !== 'VIEW') return void this.content.getEditUI();
    const popup = this.content.getViewUI();
    if (this.options.ENABLE_BTLE_ADVERTISING && (kind === 'ZIP' || kind === 'VIDEO') && !isLocalId(id))
      void this.offerToDevice(entry, popup);
  }

  /** Marks a document of a type that opens in viewers of the device. */
  private deviceMark(fileType: string): Pick<PluginData, 'COIN'> {
    const kind = contentTypeOf(fileType);
    return kind && this.documents.surroundings.viewerRules?.onDevice.includes(kind) ? { COIN: '' } : {};
  }

  /** Offers a document to the device that is connected by Bluetooth. Returns that device's answer. */
  protected offerToDevice(entry: DocumentEntry, _popup: Widget): Promise<string> {
    return connectBLEDevice(entry, {
      userId: () => this.documents.surroundings.userId(),
      addressOf: (document) => this.documents.addressOf(document),
      show: (document) => this.previewFile(document.id, document.name, entry.docType, false),
    });
  }

  /** Reports a change of the list to page scripts, and the changed document to the host. */
  private onDone(event: DoneEvent): void {
    if (event.action !== 'NONE') this.handlers.callPageHandler('FILE_ATTACH_HANDLER', this.pageDataOf(event));
    try {
      this.handlers.fire(event);
    } catch (error) {
      writeLog(`[AttachmentsPlugin] Exception in onDone() : ${String(error)}`);
    }
  }

  /** Data about a change in the list, for page scripts. */
  protected pageDataOf({ action, docId }: DoneEvent): Record<string, string | null> {
    return { DOC_ID: action === 'DELETE' ? null : docId, ACTION: action };
  }

  /** Opens a document that need not be in the list. With `canSwipe`, swipes lead to the record's other documents. */
  previewFile(docId: string, fileName: string, docType: string, canSwipe: boolean): void {
    const viewer = new ContentPlugin();
    const options = { ...this.options, SWIPE_NAVIGATION: canSwipe };
    viewer.init(canSwipe ? options : { ...options, CONTENTS: [{ ID: docId, NAME: fileName }] });
    const fileExt = extensionOf(fileName);
    viewer.setPluginData({ docId, fileName, fileExt, docType, ...this.deviceMark(fileExt) });
    viewer.getViewUI();
  }

  /** Loads the record's documents and returns the pictures among them, or only the first one, as the options say. */
  async requestImagesInfoArray(): Promise<ImageInfo[]> {
    // Another record may be asked for before the answer comes.
    const { documents, options } = this;
    await documents.load();
    if (documents.isPartial) throw new SuiteFailure('network', { words: true });
    const images = documents.shown.filter(({ fileType }) => contentTypeOf(fileType) === 'IMAGE');
    return images.slice(0, options.ENABLE_SINGLE_IMAGE ? 1 : undefined).map((entry) => ({
      DOC_ID: entry.id,
      FILE_TYPE: entry.fileType,
      FILE_NAME: entry.name,
      DOC_TYPE: entry.docType,
    }));
  }

  /** Creates an image element for a picture of the record. */
  createImageElement(docId: string, fileType: string): HTMLImageElement {
    const listed = this.documents.documents.find(({ id }) => id === docId);
    const entry = listed ?? { id: docId, fileType };
    return h('img', {
      src: this.documents.addressOf(entry),
      alt: listed?.name ?? '',
      'data-doc-id': docId,
      'data-file-type': fileType,
    });
  }
}
