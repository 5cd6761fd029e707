import { openDB, type DBSchema, type IDBPDatabase } from 'idb';
import type { StandInServices } from './index.ts';
import { pickedFile } from './pickers.ts';

interface DeviceSchema extends DBSchema {
  files: { key: string; value: ArrayBuffer };
  values: { key: string; value: string };
}

let opened: Promise<IDBPDatabase<DeviceSchema>> | undefined;
const openStore = () =>
  (opened ??= openDB<DeviceSchema>('Device', 1, {
    upgrade(database) {
      database.createObjectStore('files');
      database.createObjectStore('values');
    },
  }));

const keysBelow = (folder: string) => {
  const prefix = folder.replace(/\/*$/, '/');
  return IDBKeyRange.bound(prefix, `${prefix}\uffff`);
};

async function read(path: string): Promise<ArrayBuffer | null> {
  const picked = pickedFile(path);
  return picked ? picked.arrayBuffer() : ((await (await openStore()).get('files', path)) ?? null);
}

/** Copies a file. With `moves`, the same transaction deletes the old one, so that none is lost or doubled. */
async function copy(from: string, to: string, moves: boolean): Promise<void> {
  const content = await read(from);
  if (!content) throw new Error(`There is no file ${from}`);
  const { store, done } = (await openStore()).transaction('files', 'readwrite');
  await Promise.all([store.put(content, to), moves && from !== to ? store.delete(from) : undefined, done]);
}

/** Services that keep the app's data on the device: files in its folder, and values by key. */
export const fileServices: StandInServices = {
  DeviceFiles: {
    folder: () => '',
    read,
    async info(path: string) {
      const picked = pickedFile(path);
      if (picked) return { name: picked.name, size: picked.size, type: picked.type, lastModified: picked.lastModified };
      const content = await read(path);
      const name = path.slice(path.lastIndexOf('/') + 1);
      return content && { name, size: content.byteLength, type: '', lastModified: 0 };
    },
    move: (from: string, to: string) => copy(from, to, true),
    copy: (from: string, to: string) => copy(from, to, false),
    write: async (path: string, content: ArrayBuffer) => void (await (await openStore()).put('files', content, path)),
    remove: async (path: string) => (await openStore()).delete('files', path),
    removeFolder: async (path: string) => (await openStore()).delete('files', keysBelow(path)),
    list: async (folder: string) => (await openStore()).getAllKeys('files', keysBelow(folder)),
  },
  SQLitePlugin: {
    /** Does nothing, because the browser's own database keeps the values. */
    openDatabase: () => null,
    insertItem: async (key: string, value: string) => void (await (await openStore()).put('values', value, key)),
    deleteItem: async (key: string) => (await openStore()).delete('values', key),
    async selectItem(key: string) {
      const value = await (await openStore()).get('values', key);
      return value === undefined ? [] : [{ keyl: key, value }];
    },
    async selectALL() {
      const { store } = (await openStore()).transaction('values');
      const [keys, values] = await Promise.all([store.getAllKeys(), store.getAll()]);
      return keys.map((keyl, index) => ({ keyl, value: values[index] }));
    },
  },
};
