import { getRandomNumber, messageOf, writeLog } from '../../base/index.ts';
import { readDataUrl } from '../../plugins/core/index.ts';
import { OfflineCacheHandler } from './cache-map.ts';
import { chooseStore, type ContentStore } from './content-store.ts';

/** Where a document comes from, for the record that goes with its copy. */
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

/** So many documents stay. */
const limit = 100;

/**
 * Pictures that were shown, for the next time. The app keeps files in the same database: the cache touches only what
 * stands in its own lists.
 */
export class ContentCache {
  private static instance: ContentCache | undefined;
  /** The flag of the first call decides where the copies lie. */
  static getInstance(isHosted: boolean): ContentCache {
    return (this.instance ??= new ContentCache(chooseStore(isHosted)));
  }

  private readonly lastUsed = new OfflineCacheHandler<number>('LAST_USED_DATA');
  private readonly localIds = new OfflineCacheHandler<string[]>('LOCAL_ID_DATA');
  /** Local id by document. */
  private readonly documents = new OfflineCacheHandler<string>('LOCALID_DOC_ID_MAP');

  private constructor(private readonly store: ContentStore | null) {}

  getLocalId = (docId: string): string | null => this.documents.get(docId);

  /** A copy that cannot be kept is no failure of the user's: the picture shows all the same. */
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

  /** Null for a document that is not here, or no longer. */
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

  /** What cannot be removed is tried again with the next document. */
  async deleteLeastUsedFiles(): Promise<void> {
    const times = this.lastUsed.getAllData();
    const oldestFirst = this.listIds().sort((one, other) => (times[one] ?? 0) - (times[other] ?? 0));
    for (const id of oldestFirst.slice(0, Math.max(0, oldestFirst.length - limit)))
      await this.removeFile(id).catch((error) => writeLog(`Exception in removeFile() : ${messageOf(error)}`));
  }
}
