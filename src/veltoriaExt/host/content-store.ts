import { nativeShell } from '../../bridges/index.ts';
import { getPreference, VeltoStorageIndexedDB, type ContentRecord } from '../../storage/index.ts';

/** A document as the cache keeps it: its content is a data URL. */
export interface CacheRecord extends ContentRecord {
  content: string;
  file_name: string;
  doc_id: string;
  last_used: number;
}

/** Holds the documents of the cache. */
export interface ContentStore {
  addData(record: CacheRecord): Promise<void>;
  /** Null for an id that it does not have. */
  getData(localId: string): Promise<CacheRecord | null>;
  removeData(localId: string): Promise<void>;
}

const database: ContentStore = {
  addData: (record) => VeltoStorageIndexedDB.updateData(record),
  async getData(localId) {
    const record = await VeltoStorageIndexedDB.getData(localId);
    return record.content ? (record as CacheRecord) : null;
  },
  removeData: (localId) => VeltoStorageIndexedDB.deleteData(localId),
};

const folder = 'base/cache/offline_data';
const fileOf = (localId: string) => `${folder}/files/${localId}.du`;
const recordOf = (localId: string) => `${folder}/metadata/${localId}`;

/** Two files for each document. The content comes first: a record always finds its file. */
const device: ContentStore = {
  async addData({ content, ...record }) {
    const { local_id: id, file_name: name } = record;
    await nativeShell.files.write(fileOf(id), new Blob([content]));
    const kept = { ...record, file_name: `${id}.du`, org_file_name: name };
    await nativeShell.files.write(recordOf(id), new Blob([JSON.stringify(kept)]));
  },
  async getData(localId) {
    const [record, content] = await Promise.all(
      [recordOf(localId), fileOf(localId)].map((path) => nativeShell.files.read(path)),
    );
    if (!record || !content) return null;
    return { ...(JSON.parse(await record.text()) as CacheRecord), content: await content.text() };
  },
  async removeData(localId) {
    await nativeShell.files.remove(fileOf(localId));
    await nativeShell.files.remove(recordOf(localId));
  },
};

/**
 * Chooses the store of the cache. A hosted page has no device: it can only use the browser's database, if the page's
 * host has prepared it.
 */
export function chooseStore(isHosted: boolean): ContentStore | null {
  if (getPreference().get('isTableCreated') === 'Yes') return database;
  return isHosted ? null : device;
}
