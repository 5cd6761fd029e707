import { openDB, type DBSchema, type IDBPDatabase } from 'idb';
import type { StandInServices } from './index.ts';

interface FileSchema extends DBSchema {
  files: { key: string; value: ArrayBuffer };
}

let opened: Promise<IDBPDatabase<FileSchema>> | undefined;
const files = () =>
  (opened ??= openDB<FileSchema>('DeviceFiles', 1, {
    upgrade: (database) => void database.createObjectStore('files'),
  }));

const below = (folder: string) => {
  const prefix = folder.replace(/\/*$/, '/');
  return IDBKeyRange.bound(prefix, `${prefix}\uffff`);
};

/** The app's folder on the device. */
export const fileServices: StandInServices = {
  DeviceFiles: {
    read: async (path: string) => (await (await files()).get('files', path)) ?? null,
    write: async (path: string, content: ArrayBuffer) => void (await (await files()).put('files', content, path)),
    remove: async (path: string) => (await files()).delete('files', path),
    removeFolder: async (path: string) => (await files()).delete('files', below(path)),
    list: async (folder: string) => (await files()).getAllKeys('files', below(folder)),
  },
};
