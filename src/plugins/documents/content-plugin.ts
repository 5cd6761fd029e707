import { DeviceFileUtil } from '../../bridges/index.ts';
import { recordPicture, SuiteFailure, type DocumentEntry, type DocumentType } from '../../contract/index.ts';
import { equalsIgnoreCase, getRandomNumber, messageOf, writeLog } from '../../base/index.ts';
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
import { oldListNote, RecordDocuments } from './record-documents.ts';
import { TypeList } from './type-list.ts';
import { DocUsageLogHelper } from './usage-log.ts';
import { Viewer } from './viewer/index.ts';

const profileImage = 'Profile image';

/** Content types for which the device's viewers log how the user views a document. */
const loggedKinds: readonly ContentType[] = ['PDF', 'VIDEO', 'ZIP'];

const isPicture = ({ fileType }: DocumentEntry) => contentTypeOf(fileType) === 'IMAGE';
const isOnServer = (document: DocumentEntry | null) => document !== null && !isLocalId(document.id);

/** Page with a message instead of documents: that they are being loaded, or that there are none. */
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

/** The documents that a viewer shows. */
interface ViewerChoice {
  first: DocumentEntry;
  /** Whether the first document is the only one. */
  isAlone: boolean;
  canSwipeTo(document: DocumentEntry): boolean;
}

/** Settings for hosts other than the app. */
export interface ContentSettings {
  /** Whether the host shows the popup itself. */
  isShownByHost?: boolean;
  /** Whether the host removes deleted documents from the server itself. */
  isRemovedByHost?: boolean;
}

/** Popup in which the user adds, views, replaces and deletes the documents of a record. */
export class ContentPlugin implements Plugin {
  protected options: PluginOptions = {};
  protected data: PluginData = {};
  private loadedDocuments: RecordDocuments | null = null;
  private popup: DocumentPopup | null = null;
  private viewer: Viewer | null = null;
  protected readonly handlers = new Handlers();
  protected canSwipe = true;
  private isOffline = false;
  /** When viewers of the device have opened documents, in milliseconds since 1970, by document id. */
  private readonly openingTimes = new Map<string, number>();
  /** Id of the transaction with which new files wait. The host may set its own. */
  private cachingId = `A${getRandomNumber().toString(36)}`;

  constructor(private readonly settings: ContentSettings = {}) {}

  init(options: PluginOptions): void {
    this.options = { ...this.options, VIEW_ONLY: undefined, ...options };
    this.loadedDocuments = null;
    // Lists of documents use the style sheet too. They also work without it, and the popup loads it again.
    this.surroundings.prepare().catch((error) => writeLog(messageOf(error)));
  }

  /** Uses the documents that the host has already loaded. */
  share(documents: RecordDocuments): void {
    this.loadedDocuments = documents;
  }

  setPluginData(data: PluginData): void {
    this.data = data;
  }
  /** Sets whether new files wait on the device, and with which transaction. */
  setOffline(isOffline: boolean, cachingId = this.cachingId): void {
    this.isOffline = isOffline;
    this.cachingId = cachingId;
  }
  addHandler(handler: DoneHandler | PageHandler, type?: HandlerType): void {
    this.handlers.add(handler, type);
  }
  disableSwipeNavigation(): void {
    this.canSwipe = false;
  }

  getCachingId(): string {
    return this.cachingId;
  }

  dispose(): void {
    this.popup?.dispose();
    this.popup = null;
  }

  protected get documents(): RecordDocuments {
    return (this.loadedDocuments ??= new RecordDocuments(this.options, this.settings.isRemovedByHost));
  }

  protected get surroundings(): Surroundings {
    return this.documents.surroundings;
  }

  private openPopup(): DocumentPopup {
    this.dispose();
    const popup = (this.popup = new DocumentPopup(this.surroundings, this.settings.isShownByHost));
    popup.events.on('hide', () => this.dispose());
    return popup;
  }

  private readonly close = () => this.dispose();
  private readonly closeButton: HeaderButton = { text: 'Back', closesPopup: true, run: this.close };

  /** Opens the popup at once, with a note until its content is ready. */
  private openWithNote(note: string, build: (popup: DocumentPopup) => Promise<void>): Widget {
    const popup = this.openPopup();
    popup.open(new NotePage(note, this.closeButton));
    const fill = async () => {
      await this.surroundings.prepare();
      if (this.popup === popup) await build(popup);
    };
    fill().catch((error) => {
      if (this.popup !== popup) return;
      this.close();
      this.surroundings.showError(error);
    });
    return popup;
  }

  /** Loads the record's documents, unless the host has shared a loaded list. */
  private async load(): Promise<RecordDocuments> {
    const { documents } = this;
    if (!documents.isLoaded) await documents.load();
    return documents;
  }

  getAddUI(): Widget {
    return this.openWithNote('Getting data', async (popup) => {
      const { IS_PROFILE_IMAGE: isProfile, PLUGIN_MODE: mode, DOC_TYPE: docType = '' } = this.options;
      if (isProfile) return this.openAddPage(popup, profileImage, ['IMAGE'], null, this.close);
      await (await this.load()).requireTypes();
      if (this.popup !== popup) return;
      const { types } = this.documents;
      if (mode === 'AUTO' && types.length > 1) {
        const list = new TypeList(this.documents, this.closeButton, (type) =>
          this.openType(popup, type, () => popup.open(list)),
        );
        popup.open(list);
      } else if (mode === 'AUTO' && types[0]) this.openType(popup, types[0], this.close);
      else this.openType(popup, this.documents.findType(docType) ?? this.createDefaultType(docType), this.close);
    });
  }

  /** Creates a document type for an object without document types on the server. */
  private createDefaultType(docType: string): DocumentType {
    const { CONTENT_TYPE: allowed = [], MAX_ALLOWED: maximum = 0, ATTACHED: attached = 0 } = this.options;
    const contentType = allowed.length ? allowed : ['IMAGE', 'PDF'];
    return { docType, minAttachmentRequired: 0, maxAttachmentAllowed: maximum, attached, contentType };
  }

  private openType(popup: DocumentPopup, type: DocumentType, onBack: () => void): void {
    const { docType, contentType, maxAttachmentAllowed: maximum } = type;
    if (this.documents.roomFor(docType) <= 0) {
      this.close();
      const limit = maximum > 0 ? maximum : (this.options.MAX_ALLOWED ?? 0);
      const count = this.documents.countOf(maximum > 0 ? docType : undefined);
      void VeltoAlertBox.getInstance().showAlert(
        `No more attachments allowed.\nMaximum : ${limit}, Attached : ${count}`,
      );
      return;
    }
    this.openAddPage(
      popup,
      docType,
      contentType.flatMap((name) => findContentType(name) ?? []),
      null,
      onBack,
    );
  }

  private openAddPage(
    popup: DocumentPopup,
    docType: string,
    types: ContentType[],
    replaced: DocumentEntry | null,
    onBack: () => void,
  ): void {
    ArObjectPlugin.init();
    const task = new AddTask(
      this.documents,
      this.options,
      docType,
      replaced,
      () => (isOnServer(replaced) ? null : this.findCachingId()),
      (event) => this.fire(event),
    );
    const goBack = () => {
      onBack();
      page.dispose();
    };
    const page = new AddPage(popup, task, types, goBack, replaced ? goBack : this.close);
    page.back.closesPopup = onBack === this.close;
    popup.open(page);
  }

  /**
   * Returns the id of the transaction with which new files wait, the empty text if they only wait for a network, or
   * null if they can be sent at once.
   */
  private findCachingId(): string | null {
    if (!this.surroundings.store.waiting) return null;
    if (this.isOffline) return this.cachingId;
    return this.options.IS_HOSTED_MODE || !this.surroundings.isOffline() ? null : '';
  }

  getEditUI(): Widget {
    return this.options.VIEW_ONLY ? this.getViewUI() : this.openViewer(true);
  }
  getViewUI(): Widget {
    return this.openViewer(false);
  }

  private openViewer(isEditable: boolean): Widget {
    return this.openWithNote('Getting attachments data', async (popup) => {
      const isShared = this.documents.isLoaded;
      const documents = await this.load();
      if (this.popup !== popup) return;
      // A host that has shared its loaded list shows this failure itself.
      if (documents.listFailure && !isShared)
        this.surroundings.showError(new Error(oldListNote(documents.listFailure)));
      const choice = this.chooseDocuments(documents.shown);
      if (!choice) return popup.open(new NotePage('There are no documents.', this.closeButton));
      const { isSaved, isOpened } = this.chooseAutomaticSteps(choice, isEditable);
      if (isSaved) void documents.saveForUser(choice.first);
      const viewer = (this.viewer = this.createViewer(popup, documents, choice, isEditable));
      if (this.options.IS_HOSTED_MODE) this.toggleSizeByKey(popup, viewer);
      // Documents are easier to read in a large popup.
      if (!popup.opensSmall) popup.toggleSize(true);
      popup.open(viewer);
      if (isOpened) void viewer.openIfNameOnly();
    });
  }

  /** Opens the shown document in a viewer of the device, if the popup shows only its name. */
  async openShown(): Promise<void> {
    if (this.popup && !this.viewer?.disposed) await this.viewer?.openIfNameOnly();
  }

  /**
   * Decides by the option `AUTO_DOWNLOAD` whether the first document is saved for the user, and whether it opens by
   * itself.
   */
  private chooseAutomaticSteps(
    { first, isAlone }: ViewerChoice,
    isEditable: boolean,
  ): { isSaved: boolean; isOpened: boolean } {
    const option = this.options.AUTO_DOWNLOAD?.trim().toUpperCase();
    const isAutomatic = option === 'Y' || option === 'R';
    if (!this.surroundings.isOutsideApp) {
      const isViewedAlone = isAutomatic && !isEditable && isAlone;
      return { isSaved: isViewedAlone, isOpened: isViewedAlone };
    }
    // Outside the app, this applies to documents that open in viewers of the device.
    if (!isAutomatic || !this.isForDevice(first)) return { isSaved: false, isOpened: false };
    const canSwipe = this.canSwipe && this.options.SWIPE_NAVIGATION !== false;
    return { isSaved: canSwipe, isOpened: option === 'Y' || !canSwipe };
  }

  /** Whether the host wants this document to open in an app of the device. */
  private isForDevice(document: DocumentEntry): boolean {
    const isRequested = document.id === this.data.docId;
    return isRequested && !isPicture(document) && !this.options.IS_HOSTED_MODE && 'COIN' in this.data;
  }

  /** Chooses the first document, and those to which the user can swipe from it. Null if there is none to show. */
  private chooseDocuments(shown: readonly DocumentEntry[]): ViewerChoice | null {
    const { docId } = this.data;
    const requested = shown.find(({ id }) => id === docId);
    const swipesPicturesOnly = requested !== undefined && this.surroundings.viewerRules?.swipesPicturesOnly === true;
    const cannotSwipe =
      !this.canSwipe || this.options.SWIPE_NAVIGATION === false || (swipesPicturesOnly && !isPicture(requested));
    // If the user cannot swipe on, no other document is shown in place of a missing one.
    const first = requested ?? (cannotSwipe && docId ? undefined : shown[0]);
    if (!first) return null;
    return {
      first,
      isAlone: cannotSwipe || shown.length === 1,
      canSwipeTo: (document) =>
        !cannotSwipe &&
        (!swipesPicturesOnly || isPicture(document)) &&
        !(this.options.ENABLE_SINGLE_IMAGE && equalsIgnoreCase(document.docType, recordPicture)),
    };
  }

  private createViewer(
    popup: DocumentPopup,
    documents: RecordDocuments,
    { first, canSwipeTo }: ViewerChoice,
    isEditable: boolean,
  ): Viewer {
    const viewer: Viewer = new Viewer(popup, documents, {
      docId: first.id,
      isForDevice: this.isForDevice(first),
      canSwipeTo,
      hasDescription: this.options.DESCRIPTION_REQUIRED !== '0',
      close: this.close,
      open: (document, isCurrent) => this.openOnDevice(document, isCurrent),
      onLeft: (document, openedAt) => {
        this.handlers.fireViewed(document, openedAt);
        this.reportUsage(document, openedAt);
      },
      edit: isEditable
        ? {
            replace: (document) => this.replace(popup, document, () => popup.open(viewer)),
            remove: (document) => this.remove(document),
            change: (document) => this.change(document),
          }
        : undefined,
    });
    return viewer;
  }

  /** On a computer, the key F changes the popup's size while the viewer is open. */
  private toggleSizeByKey(popup: DocumentPopup, viewer: Viewer): void {
    viewer.onDispose(
      popup.onKey((event) => {
        const isTyped = (event.target as Element).matches('input, textarea, select');
        if (event.key.toLowerCase() !== 'f' || event.ctrlKey || event.metaKey || event.altKey || isTyped) return;
        popup.toggleSize();
      }),
    );
  }

  /**
   * Reports to the suite that the user has viewed a document. If the page opens documents in viewers of the device,
   * only viewings that these have logged are reported.
   */
  private reportUsage(document: DocumentEntry, openedAt: number): void {
    const logTime = this.surroundings.isOutsideApp ? this.openingTimes.get(document.id) : openedAt;
    this.openingTimes.delete(document.id);
    if (logTime && !this.options.IS_HOSTED_MODE && !isLocalId(document.id))
      void DocUsageLogHelper.sendUsage(this.surroundings, document, logTime);
  }

  private replace(popup: DocumentPopup, document: DocumentEntry, onBack: () => void): void {
    // Without a network, the old document would be removed before the new one is on the server.
    if (isOnServer(document) && this.surroundings.isOffline())
      return this.surroundings.showError(new SuiteFailure('network', { words: true }));
    const type = this.documents.findType(document.docType) ?? this.createDefaultType(document.docType);
    const types = type.contentType.flatMap((name) => findContentType(name) ?? []);
    this.openAddPage(popup, document.docType, types, document, onBack);
  }

  private async remove(document: DocumentEntry): Promise<void> {
    await this.documents.remove(document.id);
    this.fire({ ...this.eventOf(document), action: 'DELETE' });
  }

  private async change(document: DocumentEntry): Promise<void> {
    await this.documents.change(document);
    this.fire({ ...this.eventOf(document), action: 'NONE', document });
  }

  private eventOf({ id, docType, name, fileType }: DocumentEntry): Omit<DoneEvent, 'action'> {
    return { docId: id, previousId: '', docType, fileName: name, fileType, fileUrl: null, document: null };
  }

  /** Opens a document in an app or viewer of the device. */
  private async openOnDevice(document: DocumentEntry, isCurrent: () => boolean): Promise<void> {
    await this.documents.read(document);
    const path = await this.surroundings.store.findPath(document.id);
    // The user has left the document while its file was loaded. The file stays on the device.
    if (!isCurrent()) return;
    if (!path) throw new Error('This device has no room for the file.');
    const type = contentTypeOf(document.fileType) ?? 'ANY_TYPE';
    if (this.surroundings.viewerRules?.onDevice.includes(type)) {
      const now = Date.now();
      if (loggedKinds.includes(type)) this.openingTimes.set(document.id, now);
      await DeviceFileUtil.openInNativeViewer(path, type, now, document.name);
    } else await DeviceFileUtil.openFile(path, type, document.name);
  }

  protected fire(event: DoneEvent): void {
    this.handlers.fire(event);
    this.handlers.callPageHandler('DONE_HANDLER', this.pageDataOf(event));
  }

  /** Data about an event, for page scripts. */
  protected pageDataOf(event: DoneEvent): Record<string, string | null> {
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
