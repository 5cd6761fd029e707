import { getRandomNumber, messageOf, writeLog } from '../../base/index.ts';
import { readDataUrl } from '../../plugins/core/index.ts';
import { OfflineCacheHandler } from './cache-map.ts';
import { chooseStore, type ContentStore } from './content-store.ts';

/** Record to which a cached document belongs. */
export interface CachedPlace {
  objName: string;
  refSeries: string;
  refId: string;
  docType: string;
}

function blobOf(dataUrl: string, type: string): Blob {
  const bytes = Uint8Array.from(atob(dataUrl.slice(dataUrl.indexOf(',') + 1)), (byte) => byte.charCodeAt(0));
  return new Blob([bytes], { type });
}

/** Greatest number of cached documents. */
const limit = 100;

/**
 * Cache of pictures that were shown. The app has files in the same database, so the cache changes only those in its own
 * lists.
 */
export class ContentCache {
  private static instance: ContentCache | undefined;
  /** Gives the cache. `isHosted` of the first call decides where the copies are stored. */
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
  async cacheDocument(content: Blob, docId: string, fileName: string, place: CachedPlace): Promise<void> {
    if (!this.store) return;
    const now = Date.now();
    const id = `${now}_${getRandomNumber().toString(36).toUpperCase()}`;
    try {
      await this.store.addData({
        content: await readDataUrl(content),
        file_name: fileName,
        obj_name: place.objName,
        ref_ser: place.refSeries,
        ref_id: place.refId,
        doc_type: place.docType,
        file_type: 'png',
        source_type: 'L',
        timestamp: now,
        sync_status: '0',
        doc_id: docId,
        local_id: id,
        last_used: now,
      });
      const before = this.getLocalId(docId);
      const isListed =
        (await this.localIds.add('LOCAL_ID', [...this.listIds(), id])) && (await this.lastUsed.add(id, now));
      // A copy that is in no list would never leave.
      if (!isListed || !(await this.documents.add(docId, id))) return await this.removeFile(id);
      if (before) await this.removeFile(before);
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
    const [docId] = Object.entries(this.documents.getAllData()).find(([, known]) => known === id) ?? [];
    if (docId !== undefined) await this.documents.remove(docId);
  }

  /**
   * Removes the documents that were not used for the longest time. If one cannot be removed, the next document's call
   * tries again.
   */
  async deleteLeastUsedFiles(): Promise<void> {
    const times = this.lastUsed.getAllData();
    const oldestFirst = this.listIds().sort((one, other) => (times[one] ?? 0) - (times[other] ?? 0));
    for (const id of oldestFirst.slice(0, Math.max(0, oldestFirst.length - limit)))
      await this.removeFile(id).catch((error) => writeLog(`Exception in removeFile() : ${messageOf(error)}`));
  }
}
