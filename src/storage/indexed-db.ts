import { messageOf, pageStore, plainAlert } from '../base/index.ts';
import { read, valueStore, write } from './database.ts';
import { logAndThrow } from './failures.ts';

/** A document kept on the device: its content as a data URL, or the path of its file. */
export interface ContentRecord {
  local_id: string;
  doc_id?: string;
  offline_file_name?: string;
  content?: string;
  full_path?: string;
  file_type?: string;
  [more: string]: unknown;
}

/** Web-storage key of the content table in use. */
export const contentTableKey = 'CONTENT_TABLE_NAME';
export const documentStore = (table: string): string => `Contents_${table}`;
const documents = () => documentStore(VeltoStorageIndexedDB.getTableName());

const noData = 'Unable to get data';

/** The browser's database: values of the facade, and documents of the content table in use. */
export const VeltoStorageIndexedDB = {
  /** Null for an absent key. */
  getIndexedDBStoreItem: (key: string): Promise<string | null> =>
    read(valueStore, (store) => store.get(key))
      .then((record) => record?.keyValue ?? null)
      .catch(logAndThrow('Error reading from IndexedDB%', noData)),
  setIndexedDBStoreItem: (key: string, value: string): Promise<void> =>
    write(valueStore, (store) => store.put({ keyId: key, keyValue: value })).catch(
      logAndThrow('Error writing to IndexedDB%'),
    ),
  removeIndexedDbItem: (key: string): Promise<void> =>
    write(valueStore, (store) => store.delete(key)).catch(
      logAndThrow('Error while removing data IndexedDB [ removeIndexedDbItem() ] : %'),
    ),
  getIndexedDBStoreKeys: (): Promise<string[]> =>
    read(valueStore, (store) => store.getAllKeys())
      .then((keys) => keys as string[])
      .catch(logAndThrow('Error reading keys from IndexedDB [ getIndexedDBStoreKeys() ]%', noData)),
  clearIDBData: (): Promise<void> =>
    write(valueStore, (store) => store.clear()).catch(logAndThrow('Exception in clearIDBData %')),

  getTableName: (): string => pageStore().getItem(contentTableKey) || 'DOCUMENTS',

  /** Rejects when there is a record with this id; that one stays. */
  insertData: (record: ContentRecord): Promise<void> =>
    write(documents(), (store) => store.add(record)).catch(logAndThrow('Exception inserting to IndexedDB%')),
  updateData: (record: ContentRecord): Promise<void> =>
    write(documents(), (store) => store.put(record), 'strict').catch(logAndThrow('Exception updating to IndexedDB%')),
  deleteData: (localId: string): Promise<void> =>
    write(documents(), (store) => store.delete(localId)).catch(
      logAndThrow('Error while delete data IndexedDB [ deleteData ] : %'),
    ),
  /** An empty object for an absent id. */
  getData: (localId: string): Promise<Partial<ContentRecord>> =>
    read(documents(), (store) => store.get(localId))
      .then((record) => record ?? {})
      .catch(logAndThrow('Exception getData : %', noData)),
  /** Returns all records whose id begins with the prefix. */
  getDataBelow: (prefix: string): Promise<ContentRecord[]> =>
    read(documents(), (store) => store.getAll(IDBKeyRange.bound(prefix, `${prefix}\uffff`)))
      .then((records) => records as ContentRecord[])
      .catch(logAndThrow('Exception getData : %', noData)),
  getFileFromIndex: (index: 'DOC_ID' | 'OFFLINE_FILE_NAME', value: string): Promise<Partial<ContentRecord>> =>
    read(documents(), (store) => store.index(index).get(value))
      .then((record) => record ?? {})
      .catch(logAndThrow('Exception in getFileFromIndex() : %', noData)),
};

function dataUrlToBlob(dataUrl: string, type: string): Blob {
  const bytes = Uint8Array.from(atob(dataUrl.slice(dataUrl.indexOf(',') + 1)), (byte) => byte.charCodeAt(0));
  return new Blob([bytes], { type });
}

/** Documents as they are shown: a picture's content is a Blob. */
export const VeltoIDBCache = {
  async getData(
    key: string,
    index?: 'DOC_ID' | 'OFFLINE_FILE_NAME',
  ): Promise<Omit<Partial<ContentRecord>, 'content'> & { content?: string | Blob }> {
    const record = await (index
      ? VeltoStorageIndexedDB.getFileFromIndex(index, key)
      : VeltoStorageIndexedDB.getData(key));
    const { content, ...rest } = record;
    if (rest.full_path) return rest;
    if (!content || content.includes('image/svg+xml')) return record;
    try {
      return { ...rest, content: dataUrlToBlob(content, `image/${rest.file_type}`) };
    } catch (error) {
      throw new Error(`Exception in VeltoIDBCache::getData theCallback : ${messageOf(error)}`, { cause: error });
    }
  },
};

const page = window as { indexRes?: string; idb?: { Val?: string } };

/** Functions by which the native shell and hosting pages reach the database. */
export const databaseFunctions = {
  /** Puts a value where the shell reads it: into the window's `indexRes` and `idb.Val`. */
  async getValueFrmIndexDB(key: string): Promise<void> {
    const value = (await VeltoStorageIndexedDB.getIndexedDBStoreItem(key)) ?? '';
    page.indexRes = value;
    (page.idb ??= {}).Val = value;
  },
  async saveAttachmentDataToIndexedDB(table: string, json: string): Promise<void> {
    try {
      const record = JSON.parse(json);
      await write(documentStore(table), (store) => store.put(record));
      console.log('Successfully added attachment data.');
    } catch (error) {
      plainAlert(`Error While Adding:: ${messageOf(error)}`);
    }
  },
};
