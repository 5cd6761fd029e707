import { formatDate, messageOf, VeltoConstants, writeTraceLog } from '../../base/index.ts';
import { deviceFolders, nativeShell } from '../../bridges/index.ts';
import { blankDocument, documentDatePattern, type DocumentEntry } from '../../contract/index.ts';
import { getHostUrl } from '../../net/index.ts';
import { VeltoIDBCache, VeltoStorageIndexedDB, type ContentRecord } from '../../storage/index.ts';
import { extensionOf, type SentDetails, type PickedFile, type RecordIds, type WaitingFiles } from '../core/index.ts';
import { addedPrefix, isLocalId, uploadIdOf } from '../core/uploads.ts';
import { sentFiles } from './sent-files.ts';

/** A document on the device: a waiting one, or the copy of one that the user has viewed. */
export interface CachedDocument extends ContentRecord {
  /** Name that the user knows. The file itself has another one on the device. */
  org_file_name: string;
  full_path: string;
  file_type: string;
  obj_name: string;
  ref_ser: string;
  ref_id: string;
  /** Key of the record, once the device knows it. For documents of a new record, `ref_id` is not the key. */
  record_key?: string;
  doc_type: string;
  /** "0": the document waits. "1": the server has it. */
  sync_status: '0' | '1';
  /**
   * Id of the transaction with which the document waits; empty for a loose one, which is sent without a transaction.
   */
  caching_key: string;
  /** Message with which the server has refused the document; empty if it has not. */
  failure?: string;
  /** The user and his server, as `currentOwner` writes them. */
  owner: string;
  /** The user's entries for the document. */
  details: SentDetails;
  /** Milliseconds since 1970. */
  timestamp: number;
  last_used: number;
}

const noDetails: SentDetails = { docType: '', description: '', metadata: '', expiresOn: '', mayDownload: false };

const copyPrefix = 'copy:';
/** Greatest number of copies. */
const maxCopies = 100;

/** Id of the signed-in user with his server. Each such owner has his own documents on the device. */
const currentOwner = () => `${VeltoConstants.userId.toUpperCase()}@${new URL(getHostUrl(), document.baseURI).host}`;
const copyId = (docId: string) => `${copyPrefix}${currentOwner()}/${docId}`;

const isWaiting = ({ sync_status: status }: CachedDocument) => status === '0';
const listByPrefix = (prefix: string) => VeltoStorageIndexedDB.getDataBelow(prefix) as Promise<CachedDocument[]>;

const waitingEntry = (document: CachedDocument): DocumentEntry => ({
  ...blankDocument,
  id: document.local_id,
  name: document.org_file_name,
  fileType: document.file_type,
  docType: document.doc_type,
  description: document.details.description,
  metadata: document.details.metadata,
  createdAt: formatDate(new Date(document.timestamp), documentDatePattern),
});

/** The app's documents on the device. A file that waits stays until the server has it, however full the device is. */
export class ContentCache implements WaitingFiles {
  private static instance: ContentCache | undefined;
  static getInstance(): ContentCache {
    return (this.instance ??= new ContentCache());
  }
  readonly events = sentFiles;
  private constructor() {}

  async add(file: PickedFile, record: RecordIds, details: SentDetails, transaction: string): Promise<string> {
    const id = uploadIdOf(file);
    const document = this.createRecord(id, `${deviceFolders.waiting}/${id.slice(1)}.du`, file.name, {
      obj_name: record.objName,
      ref_ser: record.refSeries,
      ref_id: record.refId,
      record_key: transaction ? '' : record.refId,
      doc_type: details.docType,
      details,
      caching_key: transaction,
      sync_status: '0',
    });
    const content = file.path ? null : await file.read();
    const write = () =>
      content
        ? nativeShell.files.write(document.full_path, content)
        : nativeShell.files.copy(file.path, document.full_path);
    await this.save(document, write);
    return id;
  }

  async saveCopy(docId: string, fileName: string, content: Blob): Promise<void> {
    const folder = `${deviceFolders.documents}/${encodeURIComponent(currentOwner())}`;
    const path = `${folder}/${encodeURIComponent(`${docId}_${fileName}`)}`;
    const document = this.createRecord(copyId(docId), path, fileName, { sync_status: '1' });
    try {
      await this.save(document, () => nativeShell.files.write(path, content));
      await this.deleteLeastUsedFiles();
    } catch (error) {
      writeTraceLog(`No copy of ${fileName} is kept: ${messageOf(error)}`);
    }
  }

  private createRecord(id: string, path: string, name: string, values: Partial<CachedDocument>): CachedDocument {
    const now = Date.now();
    return {
      local_id: id,
      full_path: path,
      file_name: path.slice(path.lastIndexOf('/') + 1),
      org_file_name: name,
      file_type: extensionOf(name),
      // All records of this database have this value.
      source_type: 'L',
      obj_name: '',
      ref_ser: '',
      ref_id: '',
      doc_type: '',
      caching_key: '',
      details: noDetails,
      sync_status: '0',
      owner: currentOwner(),
      timestamp: now,
      last_used: now,
      ...values,
    };
  }

  /**
   * Stores a document's file and then its record, so that no record lacks its file. When the device is full, copies are
   * removed to make room.
   */
  private async save(document: CachedDocument, write: () => Promise<void>): Promise<void> {
    const writeBoth = async () => {
      await write();
      await VeltoStorageIndexedDB.updateData(document);
    };
    try {
      await writeBoth().catch(async (error) => {
        if (!(await this.deleteLeastUsedFiles(0))) throw error;
        await writeBoth();
      });
    } catch (error) {
      await nativeShell.files.remove(document.full_path).catch(() => {});
      writeTraceLog(`Exception in ContentCache :: addFile() : ${messageOf(error)}`);
      throw new Error('This device has no room for the file.', { cause: error });
    }
  }

  private async find(localId: string): Promise<CachedDocument | null> {
    const document = await VeltoStorageIndexedDB.getData(localId);
    return 'local_id' in document ? (document as CachedDocument) : null;
  }

  async read(docId: string): Promise<Blob | null> {
    const document = await this.find(isLocalId(docId) ? docId : copyId(docId));
    if (!document) return this.readFromShell(docId);
    const content = await nativeShell.files.read(document.full_path);
    // The record of a copy may have outlived its file: a new version of the app starts without files of copies.
    if (!content) return null;
    await this.update(document.local_id, { last_used: Date.now() }).catch(() => {});
    return content;
  }

  async findPath(docId: string): Promise<string | null> {
    return (await this.find(isLocalId(docId) ? docId : copyId(docId)))?.full_path ?? null;
  }

  /** Reads a document that the native shell has stored for all users. The app's own copies have other ids. */
  private async readFromShell(docId: string): Promise<Blob | null> {
    const { content, full_path: path } = await VeltoIDBCache.getData(docId, 'DOC_ID');
    if (typeof path === 'string') return nativeShell.files.read(path);
    return content instanceof Blob ? content : null;
  }

  /** The signed-in user's waiting documents for his server. The oldest come first, as ids begin with the time. */
  async listOwn(): Promise<CachedDocument[]> {
    const owner = currentOwner();
    return (await listByPrefix(addedPrefix)).filter((document) => isWaiting(document) && document.owner === owner);
  }

  async listForRecord({ objName, refId }: RecordIds): Promise<CachedDocument[]> {
    return (await this.listOwn()).filter(({ obj_name: name, ref_id: id }) => name === objName && id === refId);
  }

  list = async (record: RecordIds): Promise<DocumentEntry[]> => (await this.listForRecord(record)).map(waitingEntry);

  /** Documents that wait with the given transactions, of any user: each transaction has its own files. */
  async listForTransactions(cachingIds: string[]): Promise<CachedDocument[]> {
    const ids = cachingIds.filter(Boolean);
    return (await listByPrefix(addedPrefix)).filter(
      (document) => isWaiting(document) && ids.includes(document.caching_key),
    );
  }

  private async update(localId: string, change: Partial<CachedDocument>): Promise<void> {
    const document = await this.find(localId);
    if (document) await VeltoStorageIndexedDB.updateData({ ...document, ...change });
  }

  async change(localId: string, details: Partial<SentDetails>): Promise<void> {
    const document = await this.find(localId);
    if (document) await this.update(localId, { details: { ...document.details, ...details } });
  }

  /** Separates a file from its transaction, which is on the server. The file is then sent without it. */
  release(localId: string, failure = '', recordKey = ''): Promise<void> {
    return this.update(localId, { caching_key: '', failure, ...(recordKey && { record_key: recordKey }) });
  }

  async remove(localId: string): Promise<boolean> {
    const document = await this.find(localId);
    if (!document) return false;
    await VeltoStorageIndexedDB.deleteData(localId);
    await nativeShell.files.remove(document.full_path);
    return true;
  }

  /** Turns a waiting document that was sent into a copy under the server's id. On a full device, it is deleted. */
  async markSent(document: CachedDocument, docId: string): Promise<void> {
    const copy = { ...document, local_id: copyId(docId), sync_status: '1' as const };
    const isKept = await VeltoStorageIndexedDB.updateData(copy).then(
      () => true,
      () => false,
    );
    await VeltoStorageIndexedDB.deleteData(document.local_id);
    if (!isKept) await nativeShell.files.remove(document.full_path).catch(() => {});
    this.events.emit('sent', { localId: document.local_id, docId });
  }

  /**
   * Removes the copies that were not used for the longest time, until `maximum` are left. Returns the number of removed
   * copies.
   */
  async deleteLeastUsedFiles(maximum = maxCopies): Promise<number> {
    const all = (await listByPrefix(copyPrefix)).sort((one, other) => other.last_used - one.last_used);
    const removed = all.slice(maximum);
    for (const { local_id: id } of removed) await this.remove(id);
    return removed.length;
  }
}
