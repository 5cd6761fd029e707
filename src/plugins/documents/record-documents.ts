import { Events, messageOf, writeLog } from '../../base/index.ts';
import {
  blankDocument,
  documentServlet,
  isDeletedAnswer,
  readDocuments,
  SuiteFailure,
  viewerServlet,
  writeDocuments,
  type DocumentConfiguration,
  type DocumentEntry,
  type DocumentType,
  type FileRestrictions,
} from '../../contract/index.ts';
import {
  extensionOf,
  isLocalId,
  refuseServerError,
  surroundingsOf,
  type ContentEntry,
  type PluginOptions,
  type RecordPlace,
  type Surroundings,
  type WaitingFiles,
} from '../core/index.ts';

const invalidDocument = 'ERR_MSG :INVALID_DOCUMENT';
const noPrivileges = 'Error : Insufficient Privileges';

/**
 * Running requests whose answers apply to all records of an object, so that a page with many lists sends each only
 * once.
 */
const underway = new Map<string, Promise<string>>();

function withoutNetwork(error: unknown): null {
  if (error instanceof SuiteFailure && error.reason === 'network') return null;
  throw error;
}

/** Documents that a host names itself, beside any record. */
const readContents = (contents: ContentEntry[]): DocumentEntry[] =>
  contents.map(({ ID: id, NAME: name, PAGE_INFO: pages }) => ({
    ...blankDocument,
    id,
    name,
    fileType: extensionOf(name),
    pages: typeof pages === 'string' ? pages : String((pages as { selectedPages?: string })?.selectedPages ?? ''),
  }));

/**
 * The documents of one record: those that the server knows, and those that wait on the device. Without a network it
 * holds what was seen before. Screens draw from it, and follow its event.
 */
export class RecordDocuments {
  readonly events = new Events<{
    change: RecordDocuments;
    /** A document has taken the place of another one, which still has to leave. */
    replaced: DocumentEntry;
  }>();
  readonly surroundings: Surroundings;
  /** In the order of the server, new ones behind. */
  documents: DocumentEntry[] = [];
  /** Slots that the server defines for the object; none where any document will do. */
  types: DocumentType[] = [];
  restrictions: FileRestrictions = {};
  readonly place: RecordPlace;
  isLoaded = false;
  /**
   * Whether the server's documents are missing, because they were never loaded on this device and there is no network.
   */
  isPartial = false;
  private isNew: boolean;
  /** Answers that the device has to note. */
  private readonly fresh: [name: string, text: string][] = [];

  constructor(
    private readonly options: PluginOptions,
    /** Whether the host removes deleted documents from the server itself. */
    private readonly isRemovedByHost = false,
  ) {
    this.surroundings = surroundingsOf(options);
    const { OBJ_NAME = '', REF_SERIES = '', REF_ID = '' } = options;
    this.place = { objName: OBJ_NAME.trim(), refSeries: REF_SERIES.trim(), refId: REF_ID.trim() };
    this.isNew = !this.place.refId;
    this.documents = readContents(options.CONTENTS ?? []);
  }

  get servlet(): string {
    return this.options.VIEW_ONLY ? viewerServlet : documentServlet;
  }

  private get parameters(): Record<string, string> {
    const { objName, refSeries, refId } = this.place;
    const { ENTERPRISE = '', MODULE_NAME = '', EXTRA_REQUEST_DATA = {} } = this.options;
    const more = Object.entries(EXTRA_REQUEST_DATA).filter(([, value]) => typeof value === 'string');
    return {
      ...(Object.fromEntries(more) as Record<string, string>),
      OBJ_NAME: objName,
      REF_SER: refSeries,
      REF_ID: refId,
      ENTERPRISE: ENTERPRISE.trim(),
      MODULE: MODULE_NAME,
    };
  }

  /** Asks for something of the record, and throws what the server reports with its words. */
  async ask(action: string, parameters: Record<string, string> = {}): Promise<string> {
    const answer = await this.surroundings.ask({
      servlet: this.servlet,
      parameters: { ACTION: action, ...this.parameters, ...parameters },
      method: 'POST',
      quiet: true,
    });
    return refuseServerError(answer);
  }

  private askOnce(action: string): Promise<string> {
    const key = `${action} ${this.place.objName}`;
    const answer = underway.get(key) ?? this.ask(action).finally(() => underway.delete(key));
    underway.set(key, answer);
    return answer;
  }

  /** Stores an answer on the device. When the device is full, the app goes on and asks the server again next time. */
  private async note(name: string, text: string): Promise<void> {
    await this.surroundings.store.notes.keep(name, text).catch((error) => writeLog(`${name}: ${messageOf(error)}`));
  }

  /**
   * Asks the server. Without a network, or when the server fails, it gives the last answer that the device has stored.
   */
  private async askNoted<T>(name: string, read: (text: string) => T, ask: () => Promise<string>): Promise<T | null> {
    const { notes } = this.surroundings.store;
    try {
      if (this.surroundings.isOffline()) throw new SuiteFailure('network', { words: true });
      const text = await ask();
      const answer = read(text);
      this.fresh.push([name, text]);
      return answer;
    } catch (error) {
      if (error instanceof SuiteFailure && error.reason === 'session') throw error;
      const noted = await notes.find(name);
      if (noted) return read(noted);
      throw error;
    }
  }

  private get waiting(): WaitingFiles | undefined {
    return this.surroundings.store.waiting;
  }

  private get listName(): string {
    return `attachments_list_<${this.place.refSeries}><${this.place.refId}>`;
  }

  /**
   * Loads the documents. For a new record, the server is not asked for any. Rejects with a message for the user when
   * the server refuses. Without a network, documents can still be added.
   */
  async load(isNew = this.isNew): Promise<void> {
    this.isNew = isNew;
    if (this.options.CONTENTS?.length) {
      this.isLoaded = true;
      return this.events.emit('change', this);
    }
    const askList = () => this.ask('DOCUMENT_GET_DATA');
    const askTypes = () => this.askOnce('GET_ATT_CONFIG_DATA');
    const askLimits = () => this.askOnce('FILE_RESTRICTION_DATA');
    const readLimits = (text: string) => JSON.parse(text) as FileRestrictions;
    const [documents, configuration, restrictions, waiting] = await Promise.all([
      isNew ? [] : this.askNoted(this.listName, readDocuments, askList).catch(withoutNetwork),
      this.askNoted(`attch_data_${this.place.objName}`, readConfiguration, askTypes).catch(withoutNetwork),
      // Without an answer the server judges for itself.
      this.askNoted('FILE_RESTRICTION_DATA', readLimits, askLimits).catch(() => null),
      this.waiting?.list(this.place) ?? [],
    ]);
    this.documents = [...(documents ?? []), ...waiting];
    this.types = configuration?.docTypes ?? [];
    this.restrictions = restrictions ?? {};
    this.isLoaded = true;
    this.isPartial = documents === null;
    this.events.emit('change', this);
    await this.noteFresh();
  }

  /** Notes the latest answers after the browser has shown them. Another user may have signed in by then. */
  private async noteFresh(): Promise<void> {
    const user = this.surroundings.userId();
    await new Promise((resolve) => setTimeout(resolve));
    const fresh = this.fresh.splice(0);
    if (user === this.surroundings.userId()) await Promise.all(fresh.map(([name, text]) => this.note(name, text)));
  }

  /** Replaces the ids of waiting documents by the server's when they are sent. Gives a function that stops this. */
  follow(): () => void {
    const stop = this.waiting?.events.on('sent', ({ localId, docId }) => {
      if (!this.documents.some(({ id }) => id === localId)) return;
      this.documents = this.documents.map((known) => (known.id === localId ? { ...known, id: docId } : known));
      void this.changed();
    });
    return stop ?? (() => {});
  }

  /** Documents that the host's options let through. */
  get shown(): DocumentEntry[] {
    const { DOC_TYPE_ATTACH_FILTER = '', IS_CUSTOM_MENU_IMAGE, REMOVE_DELETED = 'Y' } = this.options;
    const wanted = DOC_TYPE_ATTACH_FILTER.split(',').filter(Boolean);
    return this.documents.filter(
      ({ docType, isDeleted }) =>
        (!wanted.length || wanted.includes(docType)) &&
        (!IS_CUSTOM_MENU_IMAGE || docType === 'Icon') &&
        (!isDeleted || REMOVE_DELETED === 'N'),
    );
  }

  /** How many documents count against a limit: of one type, or of all. */
  countOf(docType?: string): number {
    const counted = this.documents.filter(({ isDeleted }) => !isDeleted);
    return counted.filter((entry) => docType === undefined || entry.docType === docType).length;
  }

  findType(docType: string): DocumentType | undefined {
    return this.types.find((type) => type.docType.toLowerCase() === docType.trim().toLowerCase());
  }

  /** How many more documents a type takes; the record's own limit counts too. */
  roomFor(docType: string): number {
    const { MAX_ALLOWED = 0 } = this.options;
    const { maxAttachmentAllowed = 0 } = this.findType(docType) ?? {};
    return Math.min(
      MAX_ALLOWED > 0 ? MAX_ALLOWED - this.countOf() : Infinity,
      maxAttachmentAllowed > 0 ? maxAttachmentAllowed - this.countOf(docType) : Infinity,
    );
  }

  /** Whether another document of any type may come. */
  get isFull(): boolean {
    const types = this.types.length ? this.types.map(({ docType }) => docType) : [''];
    return types.every((docType) => this.roomFor(docType) <= 0);
  }

  async add(document: DocumentEntry): Promise<void> {
    this.documents = [...this.documents, document];
    await this.changed();
  }

  /** The new document takes the place of the old one, which leaves the server. Where that refuses, both are there. */
  async replace(previousId: string, document: DocumentEntry): Promise<void> {
    const place = this.documents.findIndex(({ id }) => id === previousId);
    this.documents = this.documents.toSpliced(place < 0 ? this.documents.length : place, 0, document);
    await this.changed();
    this.events.emit('replaced', document);
    await this.remove(previousId);
  }

  /** Resolves when the document is gone; a refusal rejects with words for the user. */
  async remove(docId: string): Promise<void> {
    if (isLocalId(docId)) await this.removeFromDevice(docId);
    else if (!this.isRemovedByHost) await this.removeFromServer(docId);
    this.documents = this.documents.filter(({ id }) => id !== docId);
    await this.changed();
  }

  private async removeFromDevice(localId: string): Promise<void> {
    if (await this.waiting?.remove(localId)) return;
    await this.load();
    throw new Error('Another page has sent the document meanwhile. Please try again.');
  }

  /** Removes a document from the server. Rejects with a message for the user when the server refuses. */
  async removeFromServer(docId: string): Promise<void> {
    const answer = await this.surroundings.ask({
      servlet: documentServlet,
      parameters: { ACTION: 'REMOVE_ATTACHMENT', ...this.parameters, DOC_ID: docId },
      method: 'POST',
      quiet: true,
    });
    if (answer.includes(invalidDocument)) throw new Error('Session timeout : Can not delete/replace attachment.');
    if (answer.includes(noPrivileges)) throw new Error('Insufficient Privileges : No rigths to delete attachment.');
    if (!isDeletedAnswer(answer)) throw new Error('Fail to delete attachment.');
  }

  /** Keeps new details of a document. */
  async change(document: DocumentEntry): Promise<void> {
    const { id, metadata, description } = document;
    if (isLocalId(id)) await this.waiting?.change(id, { metadata, description });
    else await this.ask('UPDATE_DOC_METADATA', { DOC_ID: id, DOC_METADATA: metadata, REF_DESCR: description });
    this.documents = this.documents.map((known) => (known.id === id ? document : known));
    await this.changed();
  }

  /** Puts a document among the user's own. He has not asked for it, so a failure is no business of his. */
  async keepForUser({ id, name, docType, description }: DocumentEntry): Promise<void> {
    const data = { DOC_ID: id, DOC_NAME: name, DOC_TYPE: docType.trim(), SHORT_DESCR: description || name };
    await this.ask('SAVE_USER_DOC', { DATA: JSON.stringify(data) }).catch((error) =>
      writeLog(`${name} was not saved for the user: ${messageOf(error)}`),
    );
  }

  /** Reports a change of the list, and stores the list on the device for use without a network. */
  private async changed(): Promise<void> {
    const known = this.documents.filter(({ id }) => !isLocalId(id));
    this.events.emit('change', this);
    if (!this.isNew && !this.isPartial) await this.note(this.listName, writeDocuments(known));
  }

  /** Address under which the server gives a document. */
  addressOf({ id, fileType }: Pick<DocumentEntry, 'id' | 'fileType'>): string {
    return this.surroundings.addressOf(this.servlet, this.questionFor(id, fileType));
  }

  private questionFor(docId: string, fileType: string): Record<string, string> {
    const { ENTERPRISE, MODULE } = this.parameters;
    return { ACTION: 'GET_DOCUMENT', DOC_ID: docId, DOC_TYPE: fileType, ENTERPRISE: ENTERPRISE!, MODULE: MODULE! };
  }

  /**
   * A document's file: from the device where it is there, else from the server, of which a copy stays. A bad copy, as
   * of a broken answer, is replaced as soon as there is a network.
   */
  async read({ id, name, fileType }: DocumentEntry, signal?: AbortSignal, isCopyBad = false): Promise<Blob> {
    const { store, isOffline } = this.surroundings;
    const isRenewed = isCopyBad && !isLocalId(id) && !isOffline();
    const known = isRenewed ? null : await store.read(id).catch(() => null);
    if (known) return known;
    if (isLocalId(id)) throw new Error(`${name} is not on the device any more.`);
    const parameters = this.questionFor(id, fileType);
    const file = await this.surroundings.askFile({ servlet: this.servlet, parameters, quiet: true, signal });
    await store.keepCopy(id, name, file);
    return file;
  }

  /** Stores a copy of a document that is displayed without its file, for use without a network. */
  async keepOnDevice(entry: DocumentEntry): Promise<void> {
    const { store } = this.surroundings;
    if (!store.keepsAll || this.options.IS_HOSTED_MODE) return;
    await this.read(entry).catch((error) => writeLog(`No copy of ${entry.name} is kept: ${messageOf(error)}`));
  }

  /** Address of a page of the server's that shows an office file. */
  async findViewer({ id, fileType }: DocumentEntry): Promise<string> {
    const path = await this.ask('GET_DOCUMENT', { ...this.questionFor(id, fileType), ISVIEWER: 'TRUE' });
    const parts = path.trim().replaceAll('\\', '/').split('/').map(encodeURIComponent);
    return this.surroundings.addressOf(`webqxt/js/ViewerJS/#../../../${parts.join('/')}`);
  }

  /** Address of the first page of an archive, which the server unpacks. */
  async findFirstPage({ id, name, fileType }: DocumentEntry): Promise<string> {
    await this.ask('GET_DOCUMENT', { ...this.questionFor(id, fileType), NO_EXTRACT: 'false' });
    const parts = this.surroundings.isUnpackedById ? [id] : [id, name.slice(0, name.lastIndexOf('.'))];
    return this.surroundings.addressOf(`extractedFiles/${parts.map(encodeURIComponent).join('/')}/index.html`);
  }
}

function readConfiguration(text: string): DocumentConfiguration {
  const configuration = JSON.parse(text) as DocumentConfiguration;
  if (configuration.EXCEPTION)
    throw new Error(`Exception while requesting attachments data : ${messageOf(configuration.EXCEPTION)}`);
  return configuration;
}
