import { DeviceFileUtil, nativeShell } from '../../bridges/index.ts';
import { SuiteFailure, type DocumentEntry, type DocumentType } from '../../contract/index.ts';
import { getRandomNumber, messageOf, writeLog } from '../../base/index.ts';
import { h, VeltoAlertBox, Widget } from '../../kit/index.ts';
import {
  contentTypeOf,
  findContentType,
  Handlers,
  isLocalId,
  type ContentType,
  type DoneEvent,
  type DoneHandler,
  type HandlerType,
  type PageHandler,
  type Plugin,
  type PluginData,
  type PluginOptions,
  type Surroundings,
} from '../core/index.ts';
import { AddPage } from './add-page.ts';
import { ArObjectPlugin } from './ar-objects.ts';
import { AddTask } from './add-task.ts';
import { DocumentPopup, type HeaderButton, type PopupPage } from './popup.ts';
import { RecordDocuments } from './record-documents.ts';
import { TypeList } from './type-list.ts';
import { DocUsageLogHelper } from './usage-log.ts';
import { Viewer } from './viewer/index.ts';

const profileImage = 'Profile image';

const isOnServer = (document: DocumentEntry | null) => document !== null && !isLocalId(document.id);

/** Says what the popup waits for, or why there is nothing in it. */
class NotePage extends Widget implements PopupPage {
  readonly title = '';
  readonly done = null;

  constructor(
    text: string,
    readonly back: HeaderButton,
  ) {
    super(h('p', { class: 'pageNote', role: 'status' }, text));
  }
}

/** Settings for hosts other than the app. */
export interface ContentSettings {
  /** Whether the host shows the popup itself. */
  isShownByHost?: boolean;
  /** Whether the host removes deleted documents from the server itself. */
  isRemovedByHost?: boolean;
}

/** Adds documents to a record, shows them one after the other, replaces and deletes them: all in one popup. */
export class ContentPlugin implements Plugin {
  protected options: PluginOptions = {};
  private data: PluginData = {};
  private documents: RecordDocuments | null = null;
  private popup: DocumentPopup | null = null;
  protected readonly handlers = new Handlers();
  private swipes = true;
  private isOffline = false;
  private caching = `A${getRandomNumber().toString(36)}`;

  constructor(private readonly settings: ContentSettings = {}) {}

  init(options: PluginOptions): void {
    this.options = { ...this.options, VIEW_ONLY: undefined, ...options };
    this.documents = null;
    // Lists of documents use the style sheet too. They also work without it, and the popup loads it again.
    this.surroundings.prepare().catch((error) => writeLog(messageOf(error)));
  }

  /** Uses the documents that the host has already loaded. */
  share(documents: RecordDocuments): void {
    this.documents = documents;
  }

  setPluginData(data: PluginData): void {
    this.data = data;
  }
  /** Sets whether files wait on the device, and the id of the transaction to which they belong. */
  setOffline(isOffline: boolean, cachingId = this.caching): void {
    this.isOffline = isOffline;
    this.caching = cachingId;
  }
  addHandler(handler: DoneHandler | PageHandler, type?: HandlerType): void {
    this.handlers.add(handler, type);
  }
  disableSwipeNavigation(): void {
    this.swipes = false;
  }

  /** Id of the transaction to which files belong that were added without a network. */
  getCachingId(): string {
    return this.caching;
  }

  dispose(): void {
    this.popup?.dispose();
    this.popup = null;
  }

  protected get record(): RecordDocuments {
    return (this.documents ??= new RecordDocuments(this.options, this.settings.isRemovedByHost));
  }

  protected get surroundings(): Surroundings {
    return this.record.surroundings;
  }

  private openPopup(): DocumentPopup {
    this.dispose();
    const popup = (this.popup = new DocumentPopup(this.surroundings, this.settings.isShownByHost));
    popup.events.on('hide', () => this.dispose());
    return popup;
  }

  private readonly close = () => this.dispose();
  private readonly leaves: HeaderButton = { text: 'Back', run: this.close };

  /** Opens the popup at once, with a note until its content is ready. */
  private start(waiting: string, build: (popup: DocumentPopup) => Promise<void>): Widget {
    const popup = this.openPopup();
    popup.open(new NotePage(waiting, this.leaves));
    const fill = async () => {
      await this.surroundings.prepare();
      if (this.popup === popup) await build(popup);
    };
    fill().catch((error) => {
      if (this.popup !== popup) return;
      this.close();
      this.surroundings.tell(error);
    });
    return popup;
  }

  /** Loads the record's documents, unless the host has shared a loaded list. */
  private async load(): Promise<RecordDocuments> {
    const { record } = this;
    if (!record.isLoaded) await record.load();
    return record;
  }

  getAddUI(): Widget {
    return this.start('Getting data', async (popup) => {
      const { IS_PROFILE_IMAGE: isProfile, PLUGIN_MODE: mode, DOC_TYPE: docType = '' } = this.options;
      if (isProfile) return this.openAddPage(popup, profileImage, ['IMAGE'], null, this.close);
      const { types } = await this.load();
      if (this.popup !== popup) return;
      if (mode === 'AUTO' && types.length > 1) {
        const list = new TypeList(this.record, this.leaves, (type) =>
          this.openType(popup, type, () => popup.open(list)),
        );
        popup.open(list);
      } else if (mode === 'AUTO' && types[0]) this.openType(popup, types[0], this.close);
      else this.openType(popup, this.record.findType(docType) ?? this.plainType(docType), this.close);
    });
  }

  /** Document type for objects that have none on the server. */
  private plainType(docType: string): DocumentType {
    const { CONTENT_TYPE: wanted = [], MAX_ALLOWED: most = 0, ATTACHED: attached = 0 } = this.options;
    const contentType = wanted.length ? wanted : ['IMAGE', 'PDF'];
    return { docType, minAttachmentRequired: 0, maxAttachmentAllowed: most, attached, contentType };
  }

  private openType(popup: DocumentPopup, type: DocumentType, leave: () => void): void {
    const { docType, contentType, maxAttachmentAllowed: most } = type;
    if (this.record.roomFor(docType) <= 0) {
      this.close();
      const limit = most > 0 ? most : (this.options.MAX_ALLOWED ?? 0);
      const counted = this.record.countOf(most > 0 ? docType : undefined);
      void VeltoAlertBox.getInstance().showAlert(
        `No more attachments allowed.\nMaximum : ${limit}, Attached : ${counted}`,
      );
      return;
    }
    this.openAddPage(
      popup,
      docType,
      contentType.flatMap((name) => findContentType(name) ?? []),
      null,
      leave,
    );
  }

  private openAddPage(
    popup: DocumentPopup,
    docType: string,
    types: ContentType[],
    replaced: DocumentEntry | null,
    leave: () => void,
  ): void {
    ArObjectPlugin.init();
    const task = new AddTask(
      this.record,
      this.options,
      docType,
      replaced,
      () => (isOnServer(replaced) ? null : this.findCachingId()),
      (event) => this.fire(event),
    );
    const goBack = () => {
      leave();
      page.dispose();
    };
    const page = new AddPage(popup, task, types, goBack, replaced ? goBack : this.close);
    popup.open(page);
  }

  /**
   * Id of the transaction with which files wait; the empty text when they only wait for a network, and null when they
   * can be sent at once.
   */
  private findCachingId(): string | null {
    if (!this.surroundings.store.waiting) return null;
    if (this.isOffline) return this.caching;
    return this.options.IS_HOSTED_MODE || !this.surroundings.isOffline() ? null : '';
  }

  getEditUI(): Widget {
    return this.options.VIEW_ONLY ? this.getViewUI() : this.openViewer(true);
  }
  getViewUI(): Widget {
    return this.openViewer(false);
  }

  private openViewer(isEdited: boolean): Widget {
    return this.start('Getting attachments data', async (popup) => {
      const record = await this.load();
      if (this.popup !== popup) return;
      const { docId = '' } = this.data;
      const { shown } = record;
      if (!shown.length) return popup.open(new NotePage('There are no documents.', this.leaves));
      const isAlone = !this.swipes || this.options.SWIPE_NAVIGATION === false;
      const onlyOne = isAlone ? shown.find(({ id }) => id === docId) : shown.length === 1 ? shown[0] : undefined;
      if (!isEdited && onlyOne && /^[YR]$/i.test(this.options.AUTO_DOWNLOAD ?? '')) void record.keepForUser(onlyOne);
      const viewer = new Viewer(popup, record, {
        docId,
        isAlone,
        isDescribed: this.options.DESCRIPTION_REQUIRED !== '0',
        close: this.close,
        open: (document) => this.openOnDevice(document),
        seen: (document, since) => {
          this.handlers.tellViewed(document, since);
          if (!this.options.IS_HOSTED_MODE && !isLocalId(document.id))
            void DocUsageLogHelper.tell(this.surroundings, document, since);
        },
        edit: isEdited
          ? {
              replace: (document) => this.replace(popup, document, () => popup.open(viewer)),
              remove: (document) => this.remove(document),
              change: (document) => this.change(document),
            }
          : undefined,
      });
      // On a computer, the key F changes the popup's size.
      if (this.options.IS_HOSTED_MODE)
        viewer.listen(popup.element, 'keydown', (event) => {
          const isTyped = (event.target as Element).matches('input, textarea, select');
          if (event.key.toLowerCase() !== 'f' || event.ctrlKey || event.metaKey || event.altKey || isTyped) return;
          popup.toggleSize();
        });
      // Reading wants all the room there is.
      popup.toggleSize(true);
      popup.open(viewer);
    });
  }

  private replace(popup: DocumentPopup, document: DocumentEntry, leave: () => void): void {
    // Without a network, the old document would be removed before the new one is on the server.
    if (isOnServer(document) && this.surroundings.isOffline())
      return this.surroundings.tell(new SuiteFailure('network', { words: true }));
    const type = this.record.findType(document.docType) ?? this.plainType(document.docType);
    const types = type.contentType.flatMap((name) => findContentType(name) ?? []);
    this.openAddPage(popup, document.docType, types, document, leave);
  }

  private async remove(document: DocumentEntry): Promise<void> {
    await this.record.remove(document.id);
    this.fire({ ...this.eventOf(document), action: 'DELETE' });
  }

  private async change(document: DocumentEntry): Promise<void> {
    await this.record.change(document);
    this.fire({ ...this.eventOf(document), action: 'NONE', document });
  }

  private eventOf({ id, docType, name, fileType }: DocumentEntry): Omit<DoneEvent, 'action'> {
    return { docId: id, previousId: '', docType, fileName: name, fileType, fileUrl: null, document: null };
  }

  /** Hands a document to an app of the device that knows its kind. */
  private async openOnDevice(document: DocumentEntry): Promise<void> {
    await this.record.read(document);
    const path = await this.surroundings.store.findPath(document.id);
    if (!path) throw new Error('This device has no room for the file.');
    const type = contentTypeOf(document.fileType) ?? 'ANY_TYPE';
    if (type === 'AR_OBJECT') await nativeShell.exec('OpenARObject', 'open', [path]);
    else await DeviceFileUtil.openFile(path, type, document.name);
  }

  protected fire(event: DoneEvent): void {
    this.handlers.fire(event);
    this.handlers.tellPage('DONE_HANDLER', this.newsOf(event));
  }

  /** Data about an event, for page scripts. */
  protected newsOf(event: DoneEvent): Record<string, string | null> {
    return {
      FILE_URL: event.fileUrl,
      DOC_ID: event.docId,
      DOC_TYPE: event.docType,
      FILE_NAME: event.fileName,
      FILE_TYPE: event.fileType,
      ACTION: event.action,
    };
  }
}
