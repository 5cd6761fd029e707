import { messageOf, plainAlert, VeltoConstants } from '../../base/index.ts';
import type { Answer } from '../../contract/index.ts';
import { exec, hasNativeShell } from './bridge.ts';
import { hasFilePlugin, isAddress, storedPath } from './plugin-files.ts';
import { nativeShell } from './shell.ts';
import { uploadFromDevice, type DeviceUpload } from './transfer.ts';

/** Folders of the app's own files. */
export const deviceFolders = {
  /** Files that can be fetched again. A new version of the app begins without them. */
  base: 'base',
  documents: 'base/cache/downloads/files',
  /** Files that only this device has so far. */
  waiting: 'documents',
  spreadsheets: 'base/download/excel',
  /** Folder that other apps can read too. Android only. */
  public: 'file:///storage/emulated/0/Download/',
} as const;

const mimeTypes: Record<string, string> = {
  HTML: 'text/html',
  PDF: 'application/pdf',
  OO_WORD: 'application/vnd.oasis.opendocument.text',
  OO_PRESENTATION: 'application/vnd.oasis.opendocument.presentation',
  OO_SPREADSHEET: 'application/vnd.oasis.opendocument.spreadsheet',
  MS_EXCEL: 'application/vnd.ms-excel',
};

const pathOf = (folder: string, fileName: string) =>
  [...folder.replaceAll('\\', '/').split('/').filter(Boolean), fileName].join('/');

const encodePath = (path: string) => path.split('/').map(encodeURIComponent).join('/');

/** Returns the address of a file, in which names are encoded. A browser has only paths. */
async function addressOf(path: string): Promise<string> {
  const folder = isAddress(path) ? '' : await nativeShell.files.folder();
  return folder ? folder + encodePath(hasFilePlugin() ? storedPath(path) : path) : path;
}

/** Returns the path on the device for an address: viewers take no other. */
const devicePathOf = (address: string) =>
  address.startsWith('file:') ? decodeURIComponent(address.replace(/^file:\/+/, '/')) : address;

/**
 * Returns the addresses in a picker's answer: a list, or a text with commas between them. Names may hold commas, too,
 * so that only one before the next path or address separates. A plain path becomes an address.
 */
const splitPaths = (answer: unknown): string[] =>
  (Array.isArray(answer) ? answer.map(String) : String(answer ?? '').split(/,\s*(?=\/|[a-z][\w+.-]*:)/i))
    .map((path) => path.trim())
    .filter(Boolean)
    .map((path) => (path.startsWith('/') ? `file://${encodePath(path)}` : path));

/** The shell's own player for films and presentations. Some shells have none. */
interface PageFace {
  playfile?(list: string[], success?: (answer: unknown) => void, error?: (reason: unknown) => void): void;
}
const pluginFace = (name: string) => (window as { plugins?: Record<string, PageFace | undefined> }).plugins?.[name];

/** Saves a file by the browser's own download. */
function saveInBrowser(file: Blob, fileName: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = fileName;
  link.click();
  // The browser reads the file after this click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/**
 * Functions for files of the device, which are named by folder and name below the app's own folder. Every rejection is
 * a message for the user.
 */
export const DeviceFileUtil = {
  /** Returns the address of a file, or fails if there is no such file. */
  async getFileUrl(folder: string, fileName: string): Promise<string> {
    const path = pathOf(folder, fileName);
    if (!(await nativeShell.files.info(path))) throw new Error('Error while getting file. ERROR_CODE : 1');
    return addressOf(path);
  },
  /** Returns the address of a folder. */
  buildClientPath: (folder: string): Promise<string> => addressOf(pathOf(folder, '')),
  fileExists: async (folder: string, fileName: string): Promise<boolean> =>
    (await nativeShell.files.info(pathOf(folder, fileName))) !== null,

  async readFile(folder: string, fileName: string): Promise<string> {
    const file = await nativeShell.files.read(pathOf(folder, fileName));
    if (!file) throw new Error('Failed while reading file. Error Code : 1');
    return file.text();
  },
  async deleteDirectory(folder: string): Promise<void> {
    if (!(await nativeShell.files.list(folder)).length) throw new Error('No Directory found to delete.');
    await nativeShell.files.removeFolder(folder);
  },

  /** Moves a file and returns its new address. A user who refuses the permission is a failure too. */
  async moveFile(from: string, toFolder: string, fileName: string): Promise<string> {
    await exec('StoragePermission', 'openStoragePermission').catch((error) => {
      throw new Error(' Storage permission is not granted ', { cause: error });
    });
    const to = toFolder + (isAddress(toFolder) ? encodeURIComponent(fileName) : fileName);
    await nativeShell.files.move(from, to);
    return to;
  },

  /** Lets the user pick files, and returns their addresses. The list is empty if he leaves the picker. */
  pickDocument: async (): Promise<string[]> => splitPaths(await exec('ChooseFiles', 'select', ['all'])),
  /** Lets the user pick pictures. Returns the addresses of the first ones, up to the maximum. */
  _multipleImageSelect: async (maximum: number): Promise<string[]> =>
    splitPaths(await exec('ChooseFiles', 'select', ['image'])).slice(0, maximum),

  /** Sends a file by the device's own transfer. */
  async uploadFile(path: string, serverUrl: string, upload: DeviceUpload): Promise<Answer> {
    return uploadFromDevice(await addressOf(path), serverUrl, upload);
  },
  uploadNamedFile: (fileUrl: string, serverUrl: string, name: string, type: string) =>
    uploadFromDevice(fileUrl, serverUrl, {
      fileName: `${name}.${type}`,
      parameters: { userFileName: name, userFileType: type },
    }),

  /** Opens a file in another app of the device. A browser saves it instead. */
  async openFile(path: string, contentType: string, fileName = path.slice(path.lastIndexOf('/') + 1)): Promise<void> {
    if (!hasNativeShell()) {
      const file = await nativeShell.files.read(path);
      if (!file) throw new Error('No file found.');
      return saveInBrowser(file, fileName);
    }
    const address = await addressOf(path);
    if (contentType === 'AR_OBJECT') return void (await exec('OpenARObject', 'open', [address]));
    const player = pluginFace('videoPlayer');
    if (contentType === 'VIDEO' && player?.playfile) return player.playfile([address, `${fileName}_${Date.now()}`]);
    await exec('FileOpener2', 'open', [address, DeviceFileUtil.getMimeType(contentType) ?? '']).catch((error) => {
      throw new Error(`No app of this device opens ${fileName}.`, { cause: messageOf(error) });
    });
  },

  /**
   * Shows a file in a viewer of the device, which logs its use under the time of the opening. Where there is no such
   * viewer, another app opens the file.
   */
  async openInNativeViewer(path: string, contentType: string, openedAt: number, fileName: string): Promise<void> {
    const address = devicePathOf(await addressOf(path));
    const player = pluginFace('videoPlayer');
    const mimeType = DeviceFileUtil.getMimeType(contentType);
    const isPlayed = ['VIDEO', 'ZIP'].includes(contentType) && player?.playfile;
    if (!hasNativeShell() || !(isPlayed || mimeType)) return DeviceFileUtil.openFile(path, contentType, fileName);
    const viewing = isPlayed
      ? new Promise((resolve, reject) => player.playfile!([address, String(openedAt)], resolve, reject))
      : exec('PdfViewer', 'showPdf', [address, mimeType, String(openedAt)]);
    // A viewer may answer only when the user has left it.
    const timeLimit = new Promise((resolve) => setTimeout(resolve, 500));
    const hasFailed = await Promise.race([viewing, timeLimit]).then(
      () => false,
      () => true,
    );
    if (hasFailed) await DeviceFileUtil.openFile(path, contentType, fileName);
  },

  /**
   * Gives the user a file that the app has made. Browsers and Android save it in his downloads. On other devices, which
   * have no common folder, it is opened.
   */
  async saveForUser(file: Blob, name: string, contentType: string): Promise<void> {
    // Names are made of titles, "M/S Rao & Sons" for instance, which must not lead into another folder.
    const fileName = name.replace(/[\\/:*?"<>|]/g, '_');
    if (!hasNativeShell()) return saveInBrowser(file, fileName);
    const path = pathOf(`${deviceFolders.spreadsheets}/${VeltoConstants.userId.trim()}`, fileName);
    await nativeShell.files.write(path, file);
    const { platform } = await nativeShell.deviceInfo();
    if (platform !== 'Android') return DeviceFileUtil.openFile(path, contentType);
    await DeviceFileUtil.moveFile(path, deviceFolders.public, fileName);
    // Nothing else tells the user that the file has been saved.
    plainAlert(`${fileName} exported successfully. It is in your downloads.`);
  },

  /** Returns the MIME type for the name of a content type in capital letters. */
  getMimeType: (contentType: string): string | undefined => mimeTypes[contentType],
};
