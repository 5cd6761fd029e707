import { deviceFolders, nativeShell } from '../../bridges/index.ts';
import { askFile, getHostUrl } from '../../net/index.ts';
import { onDownloadSuccess } from '../../plugins/downloads/index.ts';

/** The file that a page around the app requests by a message. */
export interface DownloadRequest {
  FILE_URL: string;
  FILE_NAME: string;
  DOWNLOAD_DIR?: string;
}

/** Content types by the file's ending. Other files open without one. */
const contentTypes: [ending: RegExp, type: string][] = [
  [/\.pdf$/i, 'PDF'],
  [/\.(xlsx?|xslx?)$/i, 'OO_SPREADSHEET'],
];

/** True for a name that stays in the folder for downloads. */
const isPlain = (name: string): boolean => !/^\.*$|[/\\:\0]/.test(name);

/** Fetches a file of the suite's host onto the device, and gives it to the user. */
export async function downloadFile({ FILE_URL, FILE_NAME, DOWNLOAD_DIR = '' }: DownloadRequest): Promise<void> {
  const folders = DOWNLOAD_DIR.split('/').filter(Boolean);
  if (![...folders, FILE_NAME].every(isPlain)) throw new Error(`${FILE_NAME} is no name for a file.`);
  const host = new URL(getHostUrl(), document.baseURI);
  const { href, origin } = new URL(FILE_URL, host);
  if (origin !== host.origin) throw new Error(`${FILE_NAME} is not a file of the suite.`);
  const path = [deviceFolders.documents, ...folders, FILE_NAME].join('/');
  await nativeShell.files.write(path, await askFile({ servlet: href }));
  const [, type = ''] = contentTypes.find(([ending]) => ending.test(FILE_NAME)) ?? [];
  await onDownloadSuccess(path, type);
}
