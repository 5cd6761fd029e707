import { Events, messageOf, writeTraceLog } from '../../base/index.ts';
import { deviceFolders, nativeShell } from '../../bridges/index.ts';
import { VeltoIDBCache, VeltoStorageIndexedDB, type ContentRecord } from '../../storage/index.ts';
import type { PickedFile } from './picked-file.ts';
import { surroundings } from './surroundings.ts';

/** Names a record of the suite, as the place where its documents are kept. */
export interface RecordPlace {
  objName: string;
  refSeries: string;
  refId: string;
}

/** A document on the device: one that waits for the server, or a copy of one that the user has seen. */
export interface CachedDocument extends ContentRecord {
  /** The file's own name. */
  org_file_name: string;
  full_path: string;
  file_type: string;
  obj_name: string;
  ref_ser: string;
  ref_id: string;
  doc_type: string;
  /** "0" while it waits, "1" when the server has it. */
  sync_status: '0' | '1';
  /** Names the transaction that the document goes with. */
  caching_key: string;
  /** The user and his server. */
  owner: string;
  /** What the user has said about it. */
  details: FileDetails;
  /** Milliseconds since 1970. */
  timestamp: number;
  last_used: number;
}

/** What travels with a file. */
export interface FileDetails {
  docType: string;
  description: string;
  /** JSON text of the document type's own fields. */
  metadata: string;
  /** Last day on which the document holds, in the display format; empty for none. */
  expiresOn: string;
  mayDownload: boolean;
}
const noDetails: FileDetails = { docType: '', description: '', metadata: '', expiresOn: '', mayDownload: false };

/** Begins the ids of documents that only this device has. */
const localMark = '#';
export const isLocalId = (docId: string): boolean => docId.startsWith(localMark);

const ours = `${localMark}V`;
/** The server knows a file by this id, whether it is sent at once or waits after a first try. */
export const uploadIdOf = (file: PickedFile): string => ours + file.id;
const copies = 'copy:';
/** So many copies of seen documents stay at most. */
const mostCopies = 100;

const isWaiting = ({ sync_status: status }: CachedDocument) => status === '0';
const list = (prefix: string) => VeltoStorageIndexedDB.getDataBelow(prefix) as Promise<CachedDocument[]>;

/** Documents on the device. What the server doesn't have yet stays until it has arrived, however full the device is. */
export class ContentCache {
  private static instance: ContentCache | undefined;
  static getInstance(): ContentCache {
    return (this.instance ??= new ContentCache());
  }
  /** Tells under which id the server has a document that waited here. */
  readonly events = new Events<{ sent: { localId: string; docId: string } }>();
  private constructor() {}

  /** Keeps a file until the server has it. It is safe when this has resolved; a rejection has kept nothing. */
  async addFile(
    file: PickedFile,
    place: RecordPlace,
    details: FileDetails,
    cachingKey: string,
  ): Promise<CachedDocument> {
    const id = uploadIdOf(file);
    const document = this.describe(id, `${deviceFolders.waiting}/${id.slice(1)}.du`, file.name, {
      obj_name: place.objName,
      ref_ser: place.refSeries,
      ref_id: place.refId,
      doc_type: details.docType,
      details,
      caching_key: cachingKey,
      sync_status: '0',
    });
    const content = file.path ? null : await file.read();
    const write = () =>
      content
        ? nativeShell.files.write(document.full_path, content)
        : nativeShell.files.copy(file.path, document.full_path);
    await this.save(document, write);
    return document;
  }

  /** Keeps a copy of a document that the user sees. Without room for it the document is shown all the same. */
  async keepCopy(docId: string, fileName: string, content: Blob): Promise<void> {
    const owner = surroundings().owner();
    const place = `${deviceFolders.documents}/${encodeURIComponent(owner)}`;
    const path = `${place}/${encodeURIComponent(`${docId}_${fileName}`)}`;
    const document = this.describe(this.copyId(docId), path, fileName, { sync_status: '1' });
    try {
      await this.save(document, () => nativeShell.files.write(path, content));
      await this.deleteLeastUsedFiles();
    } catch (error) {
      writeTraceLog(`No copy of ${fileName} is kept: ${messageOf(error)}`);
    }
  }

  private describe(id: string, path: string, name: string, known: Partial<CachedDocument>): CachedDocument {
    const now = Date.now();
    return {
      local_id: id,
      full_path: path,
      file_name: path.slice(path.lastIndexOf('/') + 1),
      org_file_name: name,
      file_type: name.slice(name.lastIndexOf('.') + 1),
      source_type: 'L',
      obj_name: '',
      ref_ser: '',
      ref_id: '',
      doc_type: '',
      caching_key: '',
      details: noDetails,
      sync_status: '0',
      owner: surroundings().owner(),
      timestamp: now,
      last_used: now,
      ...known,
    };
  }

  private copyId(docId: string): string {
    return `${copies}${surroundings().owner()}/${docId}`;
  }

  /** The file first: a record always finds its file. On a full device copies make room. */
  private async save(document: CachedDocument, write: () => Promise<void>): Promise<void> {
    const keep = async () => {
      await write();
      await VeltoStorageIndexedDB.updateData(document);
    };
    try {
      await keep().catch(async (error) => {
        if (!(await this.deleteLeastUsedFiles(0))) throw error;
        await keep();
      });
    } catch (error) {
      await nativeShell.files.remove(document.full_path).catch(() => {});
      writeTraceLog(`Exception in ContentCache :: addFile() : ${messageOf(error)}`);
      throw new Error('This device has no room for the file.', { cause: error });
    }
  }

  async find(localId: string): Promise<CachedDocument | null> {
    const document = await VeltoStorageIndexedDB.getData(localId);
    return 'local_id' in document ? (document as CachedDocument) : null;
  }

  /** The file of a document that the device has, whether it waits or is a copy; null without one. */
  async read(docId: string): Promise<Blob | null> {
    const document = await this.find(isLocalId(docId) ? docId : this.copyId(docId));
    if (!document) return this.readHandedOver(docId);
    const content = await nativeShell.files.read(document.full_path);
    // A new version of the app begins without its copies.
    if (!content) return null;
    await VeltoStorageIndexedDB.updateData({ ...document, last_used: Date.now() }).catch(() => {});
    return content;
  }

  /** Where the file of a document lies; null where the device does not have it. */
  async findPath(docId: string): Promise<string | null> {
    return (await this.find(isLocalId(docId) ? docId : this.copyId(docId)))?.full_path ?? null;
  }

  /** The native shell may have put the document there, for everybody. Our own copies have no id that is found here. */
  private async readHandedOver(docId: string): Promise<Blob | null> {
    const { content, full_path: path } = await VeltoIDBCache.getData(docId, 'DOC_ID');
    if (typeof path === 'string') return nativeShell.files.read(path);
    return content instanceof Blob ? content : null;
  }

  /** What the signed-in user has waiting for his server, the first one first. */
  async listOwn(): Promise<CachedDocument[]> {
    const owner = surroundings().owner();
    return (await list(ours)).filter((document) => isWaiting(document) && document.owner === owner);
  }

  /** The same for one record. */
  async listWaiting({ objName, refId }: RecordPlace): Promise<CachedDocument[]> {
    return (await this.listOwn()).filter(({ obj_name: name, ref_id: id }) => name === objName && id === refId);
  }

  /** What waits with one of these caching ids, whoever has added it: the transaction knows its files. */
  async listUnder(cachingIds: string[]): Promise<CachedDocument[]> {
    return (await list(ours)).filter((document) => isWaiting(document) && cachingIds.includes(document.caching_key));
  }

  async change(localId: string, details: Partial<FileDetails>): Promise<void> {
    const document = await this.find(localId);
    if (!document) return;
    await VeltoStorageIndexedDB.updateData({ ...document, details: { ...document.details, ...details } });
  }

  async remove(localId: string): Promise<void> {
    const document = await this.find(localId);
    if (!document) return;
    await VeltoStorageIndexedDB.deleteData(localId);
    await nativeShell.files.remove(document.full_path);
  }

  /** The server has it. The file goes on as a copy, under the id that it has there; a full device keeps none. */
  async markSent(document: CachedDocument, docId: string): Promise<void> {
    const copy = { ...document, local_id: this.copyId(docId), sync_status: '1' as const };
    const isKept = await VeltoStorageIndexedDB.updateData(copy).then(
      () => true,
      () => false,
    );
    await VeltoStorageIndexedDB.deleteData(document.local_id);
    if (!isKept) await nativeShell.files.remove(document.full_path).catch(() => {});
    this.events.emit('sent', { localId: document.local_id, docId });
  }

  /** Removes the copies that nobody has looked at for longest, but for so many. Gives how many are gone. */
  async deleteLeastUsedFiles(most = mostCopies): Promise<number> {
    const all = (await list(copies)).sort((one, other) => other.last_used - one.last_used);
    const leaving = all.slice(most);
    for (const { local_id: id } of leaving) await this.remove(id);
    return leaving.length;
  }
}
