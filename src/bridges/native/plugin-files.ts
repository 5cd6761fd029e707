import { VeltoGlobal } from '../../base/index.ts';
import { NativeFailure } from './bridge.ts';
import type { DeviceFiles } from './shell.ts';

/** A file as the published file plugin returns it. Only the plugin's own reader can read it. */
type PluginFile = Blob & { name: string; lastModified?: number; lastModifiedDate?: Date | number };
type Done<T = unknown> = (value: T) => void;
type Failed = (error: { code?: number }) => void;

interface Writer {
  write(content: Blob): void;
  truncate(size: number): void;
  onwriteend: (() => void) | null;
  error?: { code?: number } | null;
}

/** A file or a folder, as the plugin names it. */
interface Entry {
  isDirectory: boolean;
  name: string;
  toURL(): string;
  remove(done: Done, failed: Failed): void;
  moveTo(folder: Entry, name: string, done: Done, failed: Failed): void;
  copyTo(folder: Entry, name: string, done: Done, failed: Failed): void;
  file(done: Done<PluginFile>, failed: Failed): void;
  createWriter(done: Done<Writer>, failed: Failed): void;
  getFile(name: string, options: { create: boolean }, done: Done<Entry>, failed: Failed): void;
  getDirectory(name: string, options: { create: boolean }, done: Done<Entry>, failed: Failed): void;
  removeRecursively(done: Done, failed: Failed): void;
  createReader(): { readEntries(done: Done<Entry[]>, failed: Failed): void };
}

/** The functions that the plugin puts on the window. */
interface PluginPage {
  resolveLocalFileSystemURL?(address: string, done: Done<Entry>, failed: Failed): void;
  requestFileSystem(type: number, size: number, done: Done<{ root: Entry }>, failed: Failed): void;
  cordova?: { file?: { applicationStorageDirectory?: string } };
}
const page = window as unknown as PluginPage;

/** Whether the shell has the published file plugin. The answer is right once the shell's services are ready. */
export const hasFilePlugin = (): boolean => page.resolveLocalFileSystemURL !== undefined;

const notFound = 1;
const persistent = 1;

/** Runs one function of the plugin. */
const run = <T>(action: string, call: (done: Done<T>, failed: Failed) => void): Promise<T> =>
  new Promise((resolve, reject) =>
    call(resolve, (error) => reject(new NativeFailure('File', action, error?.code ?? error))),
  );

const nullIfMissing = (error: unknown): null => {
  if (error instanceof NativeFailure && error.reason === notFound) return null;
  throw error;
};

/** Whether a path names a file anywhere on the device, as those of cameras and pickers do. */
export const isAddress = (path: string): boolean => /^\w+:/.test(path);
/** The plugin refuses names with a colon. A letter that looks like one stands for it on the device. */
const storedColon = '꞉';
export const storedPath = (path: string): string => (isAddress(path) ? path : path.replaceAll(':', storedColon));

let root: Promise<Entry> | undefined;

/** Opens the folder of the app's own files. */
function openRoot(): Promise<Entry> {
  const folder = page.cordova?.file?.applicationStorageDirectory;
  const isAndroid = VeltoGlobal.getInstance().deviceOS === 'Android';
  return (root ??= (
    isAndroid && folder
      ? run<Entry>('folder', (done, failed) => page.resolveLocalFileSystemURL!(folder, done, failed))
      : run<{ root: Entry }>('folder', (done, failed) => page.requestFileSystem(persistent, 0, done, failed)).then(
          (system) => system.root,
        )
  ).catch((error) => {
    root = undefined;
    throw error;
  }));
}

const openFolder = (parent: Entry, name: string, create: boolean) =>
  run<Entry>('getDirectory', (done, failed) => parent.getDirectory(name, { create }, done, failed));

/** Opens a file. Rejects if there is none. */
async function openFile(path: string): Promise<Entry> {
  if (isAddress(path)) return run('resolve', (done, failed) => page.resolveLocalFileSystemURL!(path, done, failed));
  const folder = await openRoot();
  return run('getFile', (done, failed) => folder.getFile(storedPath(path), { create: false }, done, failed));
}

/** Returns the folder for a new file, which is made if it is missing, and the file's name there. */
async function openPlace(path: string): Promise<[folder: Entry, name: string]> {
  const end = path.lastIndexOf('/');
  if (isAddress(path)) {
    const address = path.slice(0, end + 1);
    const name = decodeURIComponent(path.slice(end + 1));
    return [await run('resolve', (done, failed) => page.resolveLocalFileSystemURL!(address, done, failed)), name];
  }
  let folder = await openRoot();
  // The plugin makes only one folder at a time.
  for (const name of storedPath(path.slice(0, Math.max(0, end)))
    .split('/')
    .filter(Boolean))
    folder = await openFolder(folder, name, true);
  return [folder, storedPath(path.slice(end + 1))];
}

const fileOf = (entry: Entry) => run<PluginFile>('file', (done, failed) => entry.file(done, failed));

function contentOf(file: PluginFile): Promise<ArrayBuffer> {
  return new Promise((resolve, reject) => {
    // The plugin replaces the browser's reader by one that also reads its files.
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as ArrayBuffer);
    reader.onerror = () => reject(new NativeFailure('File', 'read', reader.error));
    reader.readAsArrayBuffer(file);
  });
}

/** Largest part of a file that crosses the bridge at once, in bytes. */
const partSize = 1_000_000;

async function writeParts(entry: Entry, content: Blob): Promise<void> {
  const writer = await run<Writer>('createWriter', (done, failed) => entry.createWriter(done, failed));
  const change = (begin: () => void) =>
    new Promise<void>((resolve, reject) => {
      writer.onwriteend = () => (writer.error ? reject(new NativeFailure('File', 'write', writer.error)) : resolve());
      begin();
    });
  await change(() => writer.truncate(0));
  for (let start = 0; start < content.size; start += partSize)
    await change(() => writer.write(content.slice(start, start + partSize)));
}

/** Ending of a file that is being written. */
const unfinished = '.part';

async function transfer(action: 'moveTo' | 'copyTo', from: string, to: string): Promise<void> {
  const entry = await openFile(from);
  const [folder, name] = await openPlace(to);
  await run(action, (done, failed) => entry[action](folder, name, done, failed));
}

async function listFolder(folder: Entry, path: string): Promise<string[]> {
  const reader = folder.createReader();
  const paths: string[] = [];
  for (;;) {
    // A folder comes in parts, of which the last one is empty.
    const entries = await run<Entry[]>('readEntries', (done, failed) => reader.readEntries(done, failed));
    if (!entries.length) return paths;
    for (const entry of entries) {
      const entryPath = `${path}/${entry.name.replaceAll(storedColon, ':')}`;
      if (entry.isDirectory) paths.push(...(await listFolder(entry, entryPath)));
      else if (!entry.name.endsWith(unfinished)) paths.push(entryPath);
    }
  }
}

const findFolder = async (path: string) => openFolder(await openRoot(), storedPath(path), false).catch(nullIfMissing);

/** Endings of files whose address has none, as that of a picked document can be. */
const endings: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/heic': 'heic',
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
  'audio/mpeg': 'mp3',
  'application/pdf': 'pdf',
  'application/zip': 'zip',
  'text/plain': 'txt',
  'text/csv': 'csv',
  'application/msword': 'doc',
  'application/vnd.ms-excel': 'xls',
  'application/vnd.ms-powerpoint': 'ppt',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': 'pptx',
};

/** The app's own files, kept by the published file plugin. */
export const pluginFiles: DeviceFiles = {
  folder: async () => (await openRoot()).toURL().replace(/\/*$/, '/'),
  async read(path) {
    const entry = await openFile(path).catch(nullIfMissing);
    return entry && new Blob([await contentOf(await fileOf(entry))]);
  },
  async info(path) {
    const entry = await openFile(path).catch(nullIfMissing);
    if (!entry) return null;
    const { name: fileName, size, type, lastModified, lastModifiedDate } = await fileOf(entry);
    const ending = /\.\w+$/.test(fileName) ? '' : endings[type];
    const name = ending ? `${fileName}.${ending}` : fileName;
    return { name, size, type: type ?? '', lastModified: Number(lastModified ?? lastModifiedDate ?? 0) };
  },
  move: (from, to) => transfer('moveTo', from, to),
  copy: (from, to) => transfer('copyTo', from, to),
  async write(path, content) {
    const [folder, name] = await openPlace(path);
    // If the app ends meanwhile, the earlier file is still whole.
    const partName = name + unfinished;
    const entry = await run<Entry>('getFile', (done, failed) =>
      folder.getFile(partName, { create: true }, done, failed),
    );
    await writeParts(entry, new Blob([content]));
    await run('moveTo', (done, failed) => entry.moveTo(folder, name, done, failed));
  },
  async remove(path) {
    const entry = await openFile(path).catch(nullIfMissing);
    if (entry) await run('remove', (done, failed) => entry.remove(done, failed));
  },
  async removeFolder(path) {
    const folder = await findFolder(path);
    if (folder) await run('removeRecursively', (done, failed) => folder.removeRecursively(done, failed));
  },
  async list(path) {
    const folder = await findFolder(path);
    return folder ? listFolder(folder, path.replace(/\/+$/, '')) : [];
  },
};
