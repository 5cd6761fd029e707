import { nativeShell } from '../../bridges/index.ts';
import { getPreference, VeltoStorageIndexedDB, type ContentRecord } from '../../storage/index.ts';

/** A document in the cache. Its content is a data URL. */
export interface CacheRecord extends ContentRecord {
  content: string;
  file_name: string;
  doc_id: string;
  last_used: number;
}

/** Storage of the cache's documents. */
export interface ContentStore {
  addData(record: CacheRecord): Promise<void>;
  /** Resolves to null if there is no document with this id. */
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

/** Stores two files for each document. The content is written first, so that no metadata lacks its content. */
const device: ContentStore = {
  async addData({ content, ...record }) {
    const { local_id: id, file_name: name } = record;
    await nativeShell.files.write(fileOf(id), new Blob([content]));
    const metadata = { ...record, file_name: `${id}.du`, org_file_name: name };
    await nativeShell.files.write(recordOf(id), new Blob([JSON.stringify(metadata)]));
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
 * Chooses the store of the cache: the browser's database, if the page has prepared it, or else the device's files. A
 * page on a computer (`isHosted`) has no such files; for it the result may be null.
 */
export function chooseStore(isHosted: boolean): ContentStore | null {
  if (getPreference().get('isTableCreated') === 'Yes') return database;
  return isHosted ? null : device;
}
