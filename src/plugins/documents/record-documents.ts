import { Events, messageOf, writeLog } from '../../base/index.ts';
import {
  blankDocument,
  documentRequest,
  documentServlet,
  expectContent,
  expectNoRefusal,
  isInvalidDocument,
  readDeletion,
  readDocumentConfiguration,
  readDocuments,
  readFileRestrictions,
  recordPicture,
  SuiteFailure,
  viewerServlet,
  writeDocuments,
  type DocumentConfiguration,
  type DocumentEntry,
  type DocumentType,
  type FileRestrictions,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import {
  extensionOf,
  isLocalId,
  surroundingsOf,
  throwIfRefusal,
  throwIfServerError,
  type ContentEntry,
  type PluginOptions,
  type RecordIds,
  type Surroundings,
  type WaitingFiles,
} from '../core/index.ts';

const noPrivileges = 'Error : Insufficient Privileges';

/**
 * Running requests whose answers apply to all records of an object, so that a page with many lists sends each only
 * once.
 */
const runningRequests = new Map<string, Promise<string>>();

const hasReason = (error: unknown, reason: SuiteFailure['reason']) =>
  error instanceof SuiteFailure && error.reason === reason;

/** Message for the user about a list that the device has stored, because the server has failed. */
export const oldListNote = (failure: unknown): string =>
  `${messageOf(failure)}\nThese are the documents of the last time.`;

/** Reads an answer. One that is broken counts as a failure of the server, not as a refusal. */
function readWhole<T>(text: string, read: (text: string) => T): T {
  try {
    return read(text);
  } catch (error) {
    writeLog(messageOf(error));
    throw new SuiteFailure('answer', { words: 'The answer cannot be read. Please try again.' });
  }
}
const readList = (text: string) => readWhole(text, readDocuments);

function nullIfOffline(error: unknown): null {
  if (hasReason(error, 'network')) return null;
  throw error;
}

/** Converts the documents of the option `CONTENTS`, which belong to no record. */
const readContents = (contents: ContentEntry[]): DocumentEntry[] =>
  contents.map(({ ID: id, NAME: name, PAGE_INFO: pages }) => ({
    ...blankDocument,
    id,
    name,
    fileType: extensionOf(name),
    pages: typeof pages === 'string' ? pages : String((pages as { selectedPages?: string })?.selectedPages ?? ''),
  }));

/** Reports lists whose user has changed the documents of their record. */
const openLists = new Events<{ change: RecordDocuments }>();

/**
 * The documents of one record: those on the server, and those that wait on the device. Without a network, the server's
 * documents are those of its last answer. Screens draw the documents again when `change` is reported.
 */
export class RecordDocuments {
  readonly events = new Events<{
    change: RecordDocuments;
    /** Reports the new document of a replacement. The old one is still in the list, and is removed next. */
    replaced: DocumentEntry;
  }>();
  readonly surroundings: Surroundings;
  /** All documents, in the order of the server. New ones come last. */
  documents: DocumentEntry[] = [];
  /** Document types that the server defines for the object; empty if it accepts any document. */
  types: DocumentType[] = [];
  restrictions: FileRestrictions = {};
  /** Addresses from which documents are shown, by document id. Others are read by their ids. */
  readonly addresses = new Map<string, string>();
  readonly record: RecordIds;
  isLoaded = false;
  /**
   * Whether the server's documents are missing, because they were never loaded on this device and there is no network.
   */
  isPartial = false;
  /** Failure of the server for which the list is the last one that the device has stored; null if it is up to date. */
  listFailure: unknown = null;
  /** Error of the server about the document types; null if there was none. The documents are shown all the same. */
  typesError: unknown = null;
  private isNew: boolean;
  /** Numbers of documents that the record has on the server but not in the list, by document type. */
  private readonly unlisted = new Map<string, number>();
  /** Answers of the server that are still to be stored on the device. */
  private readonly unstoredAnswers: [name: string, text: string][] = [];

  constructor(
    private readonly options: PluginOptions,
    /** Whether the host removes deleted documents from the server itself. */
    private readonly isRemovedByHost = false,
  ) {
    this.surroundings = surroundingsOf(options);
    const { OBJ_NAME = '', REF_SERIES = '', REF_ID = '' } = options;
    this.record = { objName: OBJ_NAME.trim(), refSeries: REF_SERIES.trim(), refId: REF_ID.trim() };
    this.isNew = !this.record.refId;
    this.documents = readContents(options.CONTENTS ?? []);
  }

  /** Whether the list holds all documents of the record as the server has them now. */
  get isWhole(): boolean {
    return !this.isPartial && !this.listFailure;
  }

  get servlet(): string {
    return this.options.VIEW_ONLY ? viewerServlet : documentServlet;
  }

  private get parameters(): Record<string, string> {
    const { objName, refSeries, refId } = this.record;
    const { ENTERPRISE = '', MODULE_NAME = '', EXTRA_REQUEST_DATA = {} } = this.options;
    const extraTexts = Object.entries(EXTRA_REQUEST_DATA).filter(([, value]) => typeof value === 'string');
    return {
      ...(Object.fromEntries(extraTexts) as Record<string, string>),
      OBJ_NAME: objName,
      REF_SER: refSeries,
      REF_ID: refId,
      ENTERPRISE: ENTERPRISE.trim(),
      MODULE: MODULE_NAME,
    };
  }

  /** Asks the server about the record. If the answer is an error, throws its message. */
  async ask(action: string, parameters: Record<string, string> = {}): Promise<string> {
    const answer = await this.surroundings.ask({
      servlet: this.servlet,
      parameters: { ...this.parameters, ACTION: action, ...parameters },
      method: 'POST',
      quiet: true,
    });
    return throwIfServerError(answer);
  }

  /** Asks the server for data about the record. Also rejects if the server says no, or nothing. */
  async askForData(action: string, parameters?: Record<string, string>): Promise<string> {
    return expectContent(await this.ask(action, parameters));
  }

  /**
   * Whether the limits depend on the server's numbers of documents. Pages outside the app can add documents to a record
   * without listing those that it has.
   */
  private get needsCounts(): boolean {
    return this.isNew && this.surroundings.isOutsideApp === true;
  }

  /** Asks for data that is the same for all records of the object. Requests at the same time share one answer. */
  private askOnce(action: string, parameters?: Record<string, string>): Promise<string> {
    const { OBJ_NAME, ENTERPRISE, MODULE } = this.parameters;
    const REF_ID = this.needsCounts ? this.record.refId : undefined;
    // The address is part of the key, because the lists of a page may belong to different servers.
    const key = this.surroundings.addressOf(this.servlet, { ACTION: action, OBJ_NAME, ENTERPRISE, MODULE, REF_ID });
    const running = runningRequests.get(key);
    if (running) return running;
    const answer = this.askForData(action, parameters).finally(() => runningRequests.delete(key));
    runningRequests.set(key, answer);
    return answer;
  }

  /** Stores an answer on the device. When the device is full, the app goes on and asks the server again next time. */
  private async storeText(name: string, text: string): Promise<void> {
    await this.surroundings.store.texts.save(name, text).catch((error) => writeLog(`${name}: ${messageOf(error)}`));
  }

  /**
   * Whether a stored answer may take the place of one that did not come. After a refusal it never does, because another
   * user may have signed in. Pages outside the app have to hear that a server fails; there only a missing network
   * counts.
   */
  private allowsStored(error: unknown): boolean {
    return hasReason(error, 'network') || (hasReason(error, 'answer') && !this.surroundings.isOutsideApp);
  }

  /**
   * Asks the server. If it cannot be reached or fails, returns the last answer that the device has stored, and calls
   * `onStored` with the reason.
   */
  private async askOrReadStored<T>(
    name: string,
    read: (text: string) => T,
    ask: () => Promise<string>,
    onStored?: (failure: unknown) => void,
  ): Promise<T | null> {
    const { texts } = this.surroundings.store;
    try {
      if (this.surroundings.isOffline()) throw new SuiteFailure('network', { words: true });
      const text = await ask();
      const answer = read(text);
      this.unstoredAnswers.push([name, text]);
      return answer;
    } catch (error) {
      const storedText = this.allowsStored(error) ? await texts.find(name) : null;
      if (!storedText) throw error;
      onStored?.(error);
      return read(storedText);
    }
  }

  private get waiting(): WaitingFiles | undefined {
    return this.surroundings.store.waiting;
  }

  private get listName(): string {
    return `attachments_list_<${this.record.refSeries}><${this.record.refId}>`;
  }

  /**
   * Loads the documents. For a new record, the server is not asked for any. Rejects with a message for the user when
   * the server refuses. Without a network, documents can still be added.
   */
  async load(isNew = this.isNew): Promise<void> {
    // The server is not asked for the documents of a new record. Those that were added meanwhile stay in the list.
    const added = isNew && this.isNew ? this.documents.filter(({ id }) => !isLocalId(id)) : [];
    this.isNew = isNew;
    if (this.options.CONTENTS?.length) {
      this.isLoaded = true;
      return this.events.emit('change', this);
    }
    const askList = () => this.askForData('DOCUMENT_GET_DATA');
    const askTypes = () => this.askOnce('GET_ATT_CONFIG_DATA', { checkObjName: 'false' });
    const askLimits = () => this.askOnce('FILE_RESTRICTION_DATA');
    const readLimits = (text: string) => readWhole(text, readFileRestrictions);
    let typesError: unknown = null;
    let listFailure: unknown = null;
    const noteFailure = (error: unknown) => {
      if (!hasReason(error, 'network')) listFailure = error;
    };
    const skipTypes = (error: unknown) => {
      if (hasReason(error, 'session')) throw error;
      if (!hasReason(error, 'network')) typesError = error;
      return null;
    };
    const [documents, configuration, restrictions, waiting] = await Promise.all([
      isNew ? added : this.askOrReadStored(this.listName, readList, askList, noteFailure).catch(nullIfOffline),
      this.askOrReadStored(`attch_data_${this.record.objName}`, readConfiguration, askTypes).catch(skipTypes),
      // Without these limits, the server still refuses files that break them.
      this.askOrReadStored('FILE_RESTRICTION_DATA', readLimits, askLimits).catch(() => null),
      this.waiting?.list(this.record) ?? [],
    ]);
    this.documents = [...(documents ?? []), ...waiting];
    this.types = (configuration?.docTypes ?? []).filter((type) => this.isOffered(type));
    this.restrictions = restrictions ?? {};
    this.typesError = typesError;
    this.listFailure = listFailure;
    this.unlisted.clear();
    if (this.needsCounts)
      for (const { docType, attached } of this.types) this.unlisted.set(docType, attached - this.countOf(docType));
    this.isLoaded = true;
    this.isPartial = documents === null;
    this.events.emit('change', this);
    await this.storeAnswers();
  }

  /** Loads the document types again if that has failed. Rejects with a message for the user if it fails again. */
  async requireTypes(): Promise<void> {
    if (this.typesError) await this.load();
    if (this.typesError) throw this.typesError;
  }

  /** Stores the latest answers after the page has been drawn, unless another user has signed in by then. */
  private async storeAnswers(): Promise<void> {
    const user = this.surroundings.userId();
    await new Promise((resolve) => setTimeout(resolve));
    const answers = this.unstoredAnswers.splice(0);
    if (user === this.surroundings.userId())
      await Promise.all(answers.map(([name, text]) => this.storeText(name, text)));
  }

  /** Whether both lists show the documents of the same record. */
  private isSameRecord(other: RecordDocuments): boolean {
    const keyOf = ({ record, servlet, surroundings }: RecordDocuments) =>
      [surroundings.addressOf(servlet), record.objName, record.refSeries, record.refId].join('\n');
    return this.record.refId !== '' && keyOf(this) === keyOf(other);
  }

  /**
   * Follows changes that are made elsewhere: another open list of the record adds or removes documents, or waiting ones
   * are sent and get the server's ids. Returns a function that stops this.
   */
  follow(): () => void {
    const stopLists = openLists.on('change', (changed) => {
      if (changed === this || !this.isLoaded || !this.isSameRecord(changed)) return;
      this.documents = [...changed.documents];
      this.events.emit('change', this);
    });
    const stopSending = this.waiting?.events.on('sent', ({ localId, docId }) => {
      if (!this.documents.some(({ id }) => id === localId)) return;
      this.documents = this.documents.map((entry) => (entry.id === localId ? { ...entry, id: docId } : entry));
      void this.reportChange();
    });
    return () => {
      stopLists();
      stopSending?.();
    };
  }

  /** Whether the host shows documents of this type. A host that shows the record's own picture shows nothing else. */
  private isOffered({ docType }: { docType: string }): boolean {
    return !this.options.IS_CUSTOM_MENU_IMAGE || docType === recordPicture;
  }

  /** The documents that are shown under the host's options. */
  get shown(): DocumentEntry[] {
    const { DOC_TYPE_ATTACH_FILTER = '', REMOVE_DELETED = 'Y' } = this.options;
    const docTypes = DOC_TYPE_ATTACH_FILTER.split(',').filter(Boolean);
    return this.documents.filter(
      (entry) =>
        (!docTypes.length || docTypes.includes(entry.docType)) &&
        this.isOffered(entry) &&
        (!entry.isDeleted || REMOVE_DELETED === 'N'),
    );
  }

  /** Number of documents of a type, or of all documents. Deleted ones do not count. */
  countOf(docType?: string): number {
    const counted = this.documents.filter((entry) => !entry.isDeleted && this.isOffered(entry));
    if (docType === undefined) return counted.length;
    return counted.filter((entry) => entry.docType === docType).length + (this.unlisted.get(docType) ?? 0);
  }

  findType(docType: string): DocumentType | undefined {
    return this.types.find((type) => type.docType.toLowerCase() === docType.trim().toLowerCase());
  }

  /**
   * Number of documents of a type that can still be added; Infinity without a limit. The option `MAX_ALLOWED` counts
   * too.
   */
  roomFor(docType: string): number {
    const { MAX_ALLOWED = 0 } = this.options;
    const { maxAttachmentAllowed = 0 } = this.findType(docType) ?? {};
    return Math.min(
      MAX_ALLOWED > 0 ? MAX_ALLOWED - this.countOf() : Infinity,
      maxAttachmentAllowed > 0 ? maxAttachmentAllowed - this.countOf(docType) : Infinity,
    );
  }

  /** Whether no document of any type can be added. */
  get isFull(): boolean {
    const types = this.types.length ? this.types.map(({ docType }) => docType) : [''];
    return types.every((docType) => this.roomFor(docType) <= 0);
  }

  async add(document: DocumentEntry): Promise<void> {
    this.documents = [...this.documents, document];
    await this.reportChange();
  }

  /**
   * Finds a document of this name that the server has and the list does not; null if there is none. Without a list of
   * earlier documents, none counts as new.
   */
  async findUnlisted(name: string): Promise<DocumentEntry | null> {
    if (this.needsCounts || this.isPartial) return null;
    const onServer = readList(await this.askForData('DOCUMENT_GET_DATA'));
    const isListed = (found: DocumentEntry) => this.documents.some(({ id }) => id === found.id);
    return onServer.findLast((found) => found.name === name && !isListed(found)) ?? null;
  }

  /** Puts a new document before the one that it replaces, and removes the old one. If the server refuses, both stay. */
  async replace(previousId: string, document: DocumentEntry): Promise<void> {
    const index = this.documents.findIndex(({ id }) => id === previousId);
    this.documents = this.documents.toSpliced(index < 0 ? this.documents.length : index, 0, document);
    await this.reportChange();
    this.events.emit('replaced', document);
    await this.remove(previousId);
  }

  /** Removes a document. Rejects with a message for the user when the server refuses. */
  async remove(docId: string): Promise<void> {
    if (isLocalId(docId)) await this.removeFromDevice(docId);
    else if (!this.isRemovedByHost) await this.removeFromServer(docId);
    this.documents = this.documents.filter(({ id }) => id !== docId);
    await this.reportChange();
  }

  private async removeFromDevice(localId: string): Promise<void> {
    if (await this.waiting?.remove(localId)) return;
    await this.load();
    throw new Error('Another page has sent the document meanwhile. Please try again.');
  }

  /** Removes a document from the server. Rejects with a message for the user when the server refuses. */
  async removeFromServer(docId: string): Promise<void> {
    const request = this.surroundings.ask({
      servlet: documentServlet,
      parameters: { ...this.parameters, ACTION: 'REMOVE_ATTACHMENT', DOC_ID: docId },
      method: 'POST',
      quiet: true,
    });
    const answer = await request.catch(async (error: unknown) => {
      if (!(error instanceof SuiteFailure)) throw error;
      if (isInvalidDocument(error.answer?.text ?? ''))
        throw new Error('Session timeout : Can not delete/replace attachment.');
      // The server may have deleted it although its answer got lost.
      if (error.answer || (await this.isOnServer(docId).catch(() => true))) throw error;
      return null;
    });
    if (answer === null) return;
    if (answer.includes(noPrivileges)) throw new Error('Insufficient Privileges : No rigths to delete attachment.');
    const isDeleted = readDeletion(answer) ?? !(await this.isOnServer(docId));
    if (!isDeleted) throw new Error('Fail to delete attachment.');
  }

  private async isOnServer(docId: string): Promise<boolean> {
    const onServer = readList(await this.askForData('DOCUMENT_GET_DATA'));
    return onServer.some(({ id, isDeleted }) => id === docId && !isDeleted);
  }

  /** Saves changed details of a document. */
  async change(document: DocumentEntry): Promise<void> {
    const { id, metadata, description } = document;
    if (isLocalId(id)) await this.waiting?.change(id, { metadata, description });
    else {
      const changes = { DOC_ID: id, DOC_METADATA: metadata, REF_DESCR: description };
      const sentence = expectNoRefusal(await this.ask('UPDATE_DOC_METADATA', changes));
      if (sentence) void VeltoAlertBox.getInstance().showAlert(sentence);
    }
    this.documents = this.documents.map((entry) => (entry.id === id ? document : entry));
    await this.reportChange();
  }

  /** Adds a document to the user's own ones. A failure is only logged, because the user has not asked for this. */
  async saveForUser({ id, name, fileType, docType, description }: DocumentEntry): Promise<void> {
    // Outside the app, the server gets the file's type.
    const details = this.surroundings.isOutsideApp
      ? { DOC_TYPE: fileType, SHORT_DESCR: name }
      : { DOC_TYPE: docType.trim(), SHORT_DESCR: description || name };
    const data = { DOC_ID: id, DOC_NAME: name, ...details };
    await this.ask('SAVE_USER_DOC', { DATA: JSON.stringify(data) }).catch((error) =>
      writeLog(`${name} was not saved for the user: ${messageOf(error)}`),
    );
  }

  /** Reports a change of the list, and stores the list on the device for use without a network. */
  private async reportChange(): Promise<void> {
    const onServer = this.documents.filter(({ id }) => !isLocalId(id));
    this.events.emit('change', this);
    openLists.emit('change', this);
    if (!this.isNew && !this.isPartial) await this.storeText(this.listName, writeDocuments(onServer));
  }

  /** Address of a document's file on the server. */
  addressOf({ id, fileType }: Pick<DocumentEntry, 'id' | 'fileType'>): string {
    return this.surroundings.addressOf(this.servlet, this.documentParameters(id, fileType));
  }

  private documentParameters(docId: string, fileType: string) {
    const { ENTERPRISE, MODULE } = this.parameters;
    return { ...documentRequest(docId, fileType), ENTERPRISE: ENTERPRISE!, MODULE: MODULE! };
  }

  /**
   * Reads a document's file from the device, or else from the server, and then stores a copy. `isCopyBad`: the copy on
   * the device could not be shown, so it is replaced if there is a network.
   */
  async read({ id, name, fileType }: DocumentEntry, signal?: AbortSignal, isCopyBad = false): Promise<Blob> {
    const { store, isOffline } = this.surroundings;
    const isRenewed = isCopyBad && !isLocalId(id) && !isOffline();
    const copy = isRenewed ? null : await this.findCopy(id);
    if (copy) return copy;
    if (isLocalId(id)) throw new Error(`${name} is not on the device any more.`);
    const parameters = this.documentParameters(id, fileType);
    const file = await this.surroundings.askFile({ servlet: this.servlet, parameters, quiet: true, signal });
    await throwIfRefusal(file);
    await store.saveCopy(id, name, file);
    return file;
  }

  /** Finds a document's file on the device. Earlier versions of the app have also stored refusals as copies. */
  private async findCopy(id: string): Promise<Blob | null> {
    const copy = await this.surroundings.store.read(id).catch(() => null);
    if (!copy || isLocalId(id)) return copy;
    return throwIfRefusal(copy).then(
      () => copy,
      () => null,
    );
  }

  /** Stores a copy of a document that is displayed without its file, for use without a network. */
  async keepOnDevice(entry: DocumentEntry): Promise<void> {
    const { store } = this.surroundings;
    if (!store.keepsAllKinds || this.options.IS_HOSTED_MODE) return;
    await this.read(entry).catch((error) => writeLog(`No copy of ${entry.name} is kept: ${messageOf(error)}`));
  }

  /** Finds the address of the server's page that shows an office file. */
  async findViewerAddress({ id, fileType }: DocumentEntry): Promise<string> {
    const parameters = { ...this.documentParameters(id, fileType), ISVIEWER: 'TRUE' };
    const path = await this.askForData(parameters.ACTION, parameters);
    const parts = path.trim().replaceAll('\\', '/').split('/').map(encodeURIComponent);
    return this.surroundings.addressOf(`webqxt/js/ViewerJS/#../../../${parts.join('/')}`);
  }

  /** Lets the server unpack an archive of web pages, and returns the address of its first page. */
  async findArchiveAddress({ id, name, fileType }: DocumentEntry): Promise<string> {
    const parameters = { ...this.documentParameters(id, fileType), NO_EXTRACT: 'false' };
    await this.ask(parameters.ACTION, parameters);
    const parts = this.surroundings.isUnpackedById ? [id] : [id, name.slice(0, name.lastIndexOf('.'))];
    return this.surroundings.addressOf(`extractedFiles/${parts.map(encodeURIComponent).join('/')}/index.html`);
  }
}

function readConfiguration(text: string): DocumentConfiguration {
  const configuration = readWhole(text, readDocumentConfiguration);
  if (configuration.EXCEPTION)
    throw new Error(`Exception while requesting attachments data : ${messageOf(configuration.EXCEPTION)}`);
  return configuration;
}
