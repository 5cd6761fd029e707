import { getRandomNumber, messageOf, writeLog } from '../../base/index.ts';
import { readDataUrl, type RecordIds } from '../../plugins/core/index.ts';
import { OfflineCacheHandler } from './cache-map.ts';
import { chooseStore, type ContentStore } from './content-store.ts';

/** The record to which a cached document belongs, and the document's type. */
export interface CachedRecord extends RecordIds {
  docType: string;
}

function blobOf(dataUrl: string, type: string): Blob {
  const bytes = Uint8Array.from(atob(dataUrl.slice(dataUrl.indexOf(',') + 1)), (byte) => byte.charCodeAt(0));
  return new Blob([bytes], { type });
}

/** Greatest number of cached documents. */
const maxDocuments = 100;

/**
 * Cache of pictures that were shown on pages outside the app. The app stores files in the same database, so the cache
 * only changes those that its own lists contain.
 */
export class ContentCache {
  private static instance: ContentCache | undefined;
  /** Returns the cache. The first call's `isHosted` decides where the copies are stored. */
  static getInstance(isHosted: boolean): ContentCache {
    return (this.instance ??= new ContentCache(chooseStore(isHosted)));
  }

  private readonly lastUsed = new OfflineCacheHandler<number>('LAST_USED_DATA');
  private readonly localIds = new OfflineCacheHandler<string[]>('LOCAL_ID_DATA');
  /** Local ids by document id. */
  private readonly documents = new OfflineCacheHandler<string>('LOCALID_DOC_ID_MAP');

  private constructor(private readonly store: ContentStore | null) {}

  getLocalId = (docId: string): string | null => this.documents.get(docId);

  /** Stores a copy of a document. A failure is only logged, because the picture is shown all the same. */
  async cacheDocument(content: Blob, docId: string, fileName: string, record: CachedRecord): Promise<void> {
    if (!this.store) return;
    const now = Date.now();
    const id = `${now}_${getRandomNumber().toString(36).toUpperCase()}`;
    try {
      await this.store.addData({
        content: await readDataUrl(content),
        file_name: fileName,
        obj_name: record.objName,
        ref_ser: record.refSeries,
        ref_id: record.refId,
        doc_type: record.docType,
        file_type: 'png',
        source_type: 'L',
        timestamp: now,
        // In the app's own records "0" marks a waiting document. Here it has no meaning.
        sync_status: '0',
        doc_id: docId,
        local_id: id,
        last_used: now,
      });
      const earlierId = this.getLocalId(docId);
      const isListed =
        (await this.localIds.add('LOCAL_ID', [...this.listIds(), id])) && (await this.lastUsed.add(id, now));
      // A copy that is in no list would never be removed.
      if (!isListed || !(await this.documents.add(docId, id))) return await this.removeFile(id);
      if (earlierId) await this.removeFile(earlierId);
      await this.deleteLeastUsedFiles();
    } catch (error) {
      writeLog(`Exception in ContentCache :: addFile() : ${messageOf(error)}`);
    }
  }

  private listIds = (): string[] => this.localIds.get('LOCAL_ID') ?? [];

  /** Reads a cached document; null when it is not in the cache. */
  async requestFile(docId: string): Promise<Blob | null> {
    const id = this.getLocalId(docId);
    if (!id || !this.store) return null;
    try {
      const record = await this.store.getData(id);
      if (!record) return null;
      void this.lastUsed.add(id, Date.now());
      return blobOf(record.content, `image/${String(record.file_type)}`);
    } catch (error) {
      writeLog(`Exception in ContentCache :: requestFile() : ${messageOf(error)}`);
      return null;
    }
  }

  private async removeFile(id: string): Promise<void> {
    await this.store!.removeData(id);
    await this.localIds.add(
      'LOCAL_ID',
      this.listIds().filter((other) => other !== id),
    );
    await this.lastUsed.remove(id);
    const [docId] = Object.entries(this.documents.getAllData()).find(([, localId]) => localId === id) ?? [];
    if (docId !== undefined) await this.documents.remove(docId);
  }

  /**
   * Removes the documents that were not used for the longest time, if there are too many. One that cannot be removed is
   * tried again when the next document is stored.
   */
  async deleteLeastUsedFiles(): Promise<void> {
    const times = this.lastUsed.getAllData();
    const oldestFirst = this.listIds().sort((one, other) => (times[one] ?? 0) - (times[other] ?? 0));
    for (const id of oldestFirst.slice(0, Math.max(0, oldestFirst.length - maxDocuments)))
      await this.removeFile(id).catch((error) => writeLog(`Exception in removeFile() : ${messageOf(error)}`));
  }
}
