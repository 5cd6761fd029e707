// Components and their markup call every function that is exported here on the window: see `index.ts`.

import { messageOf, plainAlert, prefixedName, writeLog } from '../../../base/index.ts';
import { deviceFolders, DeviceFileUtil, nativeShell } from '../../../bridges/index.ts';
import { contentLibrary, documentRequest, documentServlet, type LibraryDocument } from '../../../contract/index.ts';
import { askFile, suiteAddress, tellFailure } from '../../../net/index.ts';
import type { ContentEntry, PluginOptions } from '../../../plugins/index.ts';

interface LibraryConfiguration {
  objName?: string;
  title?: string;
  refId?: string;
  refSer?: string;
  docLinkOpt?: string;
}

const documents = () => import('../../../plugins/documents/index.ts');

/** Adds documents to the content library. The caller's method of the given name is called for each. */
export async function saveDocInContentLibrary(
  caller: Record<string, (document: LibraryDocument) => void>,
  method: string,
  configuration?: LibraryConfiguration,
): Promise<void> {
  const { objName, title, refId, refSer, docLinkOpt } = configuration ?? {};
  const options: PluginOptions = {
    REF_ID: refId || contentLibrary.refId,
    REF_SERIES: refSer || contentLibrary.refSer,
    OBJ_NAME: configuration ? (objName ?? '') : contentLibrary.objName,
    DOC_TYPE: configuration ? (title ?? '') : 'Content Library',
    DOC_LINK_OPT: docLinkOpt || 'DOC_CONTENT',
    EXPIRY_DATE_REQUIRED: 'Y',
    CACHE_OPT: 'Y',
    REF_DESCR_PLACEHOLDER: 'Description (For tags use #)',
    IS_CLM: true,
    CONTENT_TYPE: ['IMAGE', 'PDF', 'VIDEO', 'ZIP'],
  };
  try {
    const plugin = new (await documents()).ContentPlugin();
    plugin.init(options);
    plugin.addHandler((news) => {
      try {
        caller[method]?.(news as unknown as LibraryDocument);
      } catch (error) {
        writeLog(`${method} has not taken the document: ${messageOf(error)}`);
      }
    }, 'DONE_HANDLER');
    plugin.getAddUI();
  } catch (error) {
    tellFailure(error);
  }
}

/** Plugins as page scripts know them. */
interface PagePlugins {
  plugins?: { SharePlugin?: new () => { initWith(options: object): void; getAddUI(): unknown } };
  misc?: { previewSingleDocument?(data: object): void };
}
const namespace = () => (window as { veltoplugin?: PagePlugins }).veltoplugin ?? {};

export function openSharePlugin(text: string, contents: ContentEntry[]): void {
  const { SharePlugin } = namespace().plugins ?? {};
  if (!SharePlugin) return plainAlert('This feature is not yet implemented in mobile edition.');
  const plugin = new SharePlugin();
  plugin.initWith({ POST_DESCR: text, CONTENTS: contents, IS_CLM: true });
  plugin.getAddUI();
}

/** Shows who has looked at documents, and for how long. */
export async function displayUsageDetailsLog(documentIds: string): Promise<void> {
  try {
    const plugin = new (await import('../../../plugins/usage/index.ts')).VeltoUsagePlugin();
    plugin.init({ DOC_IDS: documentIds });
    plugin.getAddUI();
  } catch (error) {
    tellFailure(error);
  }
}

export async function previewMultipleDocuments(contents: ContentEntry[]): Promise<void> {
  try {
    const plugin = new (await documents()).ContentPlugin();
    plugin.init({ IS_HOSTED_MODE: true, VIEW_ONLY: false, CONTENTS: contents });
    plugin.getViewUI();
  } catch (error) {
    tellFailure(error);
  }
}
export const previewSingleDocument = (data: object): void => namespace().misc?.previewSingleDocument?.(data);

/** Whether the app runs on a device, which keeps files; else the browser does. */
const isOnDevice = () => '_getHostURL' in window;

/** Offers an address as a download of the browser. */
export function downloadURI(address: string, fileName: string): void {
  const link = Object.assign(document.createElement('a'), { href: address, download: fileName });
  document.body.append(link);
  link.click();
  link.remove();
}

async function fetchToDevice(servlet: string, folder: string, fileName: string): Promise<string> {
  const file = await askFile({ servlet, quiet: true });
  await nativeShell.files.write(`${folder}/${fileName}`, file);
  return DeviceFileUtil.getFileUrl(folder, fileName);
}

/** Called with the path of the downloaded file, or with false if the download has failed. */
type DownloadListener = (path: string | false) => void;

/**
 * Downloads a document to the device, unless a file of that name is there; `isForced` downloads it again. With
 * `isPreview` no message shows. In a browser it becomes a download of the browser, and `onEnd` is not called.
 */
export async function downloadFile(
  id: string,
  fileName: string,
  type: string,
  isPreview: boolean,
  onEnd?: DownloadListener,
  isForced = false,
): Promise<void> {
  const address = suiteAddress(documentServlet, documentRequest(id, type));
  if (!isOnDevice()) return downloadURI(address, fileName);
  const { documents: folder } = deviceFolders;
  const alert = (text: string) => isPreview || plainAlert(text);
  let path: string | false = false;
  try {
    if (!isForced && (await DeviceFileUtil.fileExists(folder, fileName))) {
      path = await DeviceFileUtil.getFileUrl(folder, fileName);
      alert('File already exists');
    } else {
      path = await fetchToDevice(address, folder, fileName);
      alert(`Downloaded file "${fileName}"`);
    }
  } catch (error) {
    writeLog(`${fileName} was not downloaded: ${messageOf(error)}`);
    alert('Download Failed');
  }
  onEnd?.(path);
}

interface BatchDocument {
  DOC_ID: string;
  FILE_NAME: string;
  DOC_TYPE: string;
  /** Path of the document on the device; empty if the download has failed. */
  FILE_URL?: string;
}
/** Downloads a list from its end, one after another, and empties it. One that fails does not stop the others. */
export async function downloadInBatch(list: BatchDocument[] = [], done?: () => void): Promise<void> {
  for (let next = list.pop(); next; next = list.pop()) {
    const document = next;
    const { DOC_ID, FILE_NAME, DOC_TYPE } = document;
    await new Promise<void>((resolve) => {
      const onEnd = (result: string | false) => {
        document.FILE_URL = result || '';
        resolve(recallFunc(result));
      };
      const download = downloadFile(DOC_ID, FILE_NAME, DOC_TYPE, true, onEnd);
      // A browser does not report the end of a download.
      if (!isOnDevice()) void download.then(() => onEnd(FILE_NAME));
    });
  }
  done?.();
}
export const recallFunc = (result: string | false): void =>
  writeLog(result ? 'File downloaded' : 'File download failed');

/** Downloads a picture of the server to the device, unless it is there already. */
export async function downloadFileFromURL(path: string, folderId: string, fileId: string): Promise<void> {
  const folder = [deviceFolders.documents, folderId].filter(Boolean).join('/');
  const fileName = `${fileId}.png`;
  try {
    if (!(await DeviceFileUtil.fileExists(folder, fileName))) await fetchToDevice(path, folder, fileName);
  } catch (error) {
    writeLog(`${fileName} was not downloaded: ${messageOf(error)}`);
  }
}

interface PresentationIndex {
  result?: { status?: string };
  INDEX?: { BRANDS?: { BRAND_CODE: string; IMG_FOLDER: string; DOWNLOAD_IMG_URL: string }[] };
}

/** Downloads the pictures of all brands that can be presented. */
export function _downloadFiles(answer: string): void {
  if (!isOnDevice()) return;
  try {
    const { result, INDEX } = JSON.parse(answer) as PresentationIndex;
    if (result?.status !== 'Success') return;
    for (const { DOWNLOAD_IMG_URL, IMG_FOLDER, BRAND_CODE } of INDEX?.BRANDS ?? [])
      void downloadFileFromURL(DOWNLOAD_IMG_URL, IMG_FOLDER, BRAND_CODE);
  } catch (error) {
    writeLog(`The brands' pictures are not downloaded: ${messageOf(error)}`);
  }
}

const spreadsheet = 'application/vnd.ms-excel';

/** Gives the user a file that a component has made. Without a type it is a spreadsheet. */
export async function exportToFile(file: { data?: BlobPart; filename?: string; type?: string }): Promise<boolean> {
  const { data, filename = '', type = spreadsheet } = file;
  if (!data) return false;
  const [family = ''] = type.toUpperCase().split('/');
  const kind = ['IMAGE', 'VIDEO'].includes(family) ? family : type.endsWith('pdf') ? 'PDF' : 'MS_EXCEL';
  try {
    await DeviceFileUtil.saveForUser(new Blob([data], { type }), filename || 'export.xlsx', kind);
    return true;
  } catch (error) {
    tellFailure(error);
    return false;
  }
}

interface AttachmentPanels {
  getAttachmentsPluginUI?(data: Record<string, string | boolean>): HTMLElement | null;
}
/** Settings of every panel with a record's documents. Its `UI` is "A" to add, "E" to edit, "V" to view documents. */
const panelDefaults = { DOC_TYPE: '', THUMBNAIL_WIDTH: '30px', THUMBNAIL_HEIGHT: '30px', IS_HOSTED_MODE: true };
const createPanel = (data: Record<string, string>) =>
  (window as AttachmentPanels).getAttachmentsPluginUI?.({ ...panelDefaults, ...data }) ?? null;

/**
 * The element in which the user adds documents to a record. For a new record, the server is not asked for earlier ones.
 */
export const addAttachment = (
  OBJ_NAME: string,
  REF_SER: string,
  REF_ID: string,
  mayHaveDocuments = false,
): HTMLElement | null =>
  createPanel({ OBJ_NAME, REF_SER, REF_ID, UI: mayHaveDocuments ? 'E' : 'A', MAX_WIDTH: '100%' });

/** Opens the first document of a panel, as soon as the server has sent the documents. */
function openFirst(panel: HTMLElement): void {
  const watch = new MutationObserver(() => {
    const first = panel.querySelector<HTMLElement>('.attachedFile');
    if (!first) return;
    watch.disconnect();
    first.click();
  });
  watch.observe(panel, { childList: true, subtree: true });
}

/** Shows the documents of the record that the tapped element names. */
export function showAttachment(element: Element): void {
  const REF_ID = element.getAttribute('name');
  if (!REF_ID) return plainAlert('No attachment found');
  const panel = createPanel({ OBJ_NAME: 'sell_planning', REF_SER: 'PAT-F', REF_ID, UI: 'V', MAX_WIDTH: '100px' });
  document.getElementById('attPluginMainPanel')?.remove();
  if (!panel) return;
  panel.id = 'attPluginMainPanel';
  // Pages with this element want the first document open at once.
  if (document.getElementById('hiddenAttachDiv_')) openFirst(panel);
  document.getElementById('attachment-content')?.append(panel);
  // Ids in markup of the suite have a prefix.
  const image = document.getElementById(element.id) ?? document.getElementById(prefixedName(element.id));
  if (image instanceof HTMLImageElement) image.src = image.src.replace('doc-white', 'doc-blue');
}
