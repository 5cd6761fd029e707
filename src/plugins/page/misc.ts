/*
 * Gives page scripts plain functions for showing documents and pictures and for loading files to
 * the device. The document functions turn a script's data into plugin options and hand over to a
 * page plugin, which queues the calls until its code is loaded. Single previews share one plugin,
 * while multiple previews and image lists create a new one for each call. The file functions end
 * in a callback that takes an error or a path.
 */
import { messageOf, plainAlert } from '../../base/index.ts';
import { deviceFolders, DeviceFileUtil, nativeShell } from '../../bridges/index.ts';
import { documentRequest, documentServlet } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { askFile, downloadPicture, findPicture, suiteAddress } from '../../net/index.ts';
import { extensionOf, readOptions, type MetadataKey } from '../core/index.ts';
import { AttachmentsPlugin, ContentPlugin } from './plugins.ts';

type Callback = (value: unknown) => void;
type Data = Partial<Record<MetadataKey | 'DOCUMENT_ID' | 'NAME' | 'DOCUMENT_TYPE', unknown>>;

/**
 * Drops names whose value is undefined, but keeps null, false and 0. For example, { VIEW_ONLY:
 * false } with the names HOST_URL and VIEW_ONLY gives the single pair ['VIEW_ONLY', false].
 */
const optionsOf = (data: Data, ...names: MetadataKey[]) =>
  readOptions(names.filter((name) => data[name] !== undefined).map((name) => [name, data[name]]));

let previewPlugin: AttachmentsPlugin | undefined;

const imageOptions = [
  'OBJ_NAME', 'REF_SERIES', 'REF_ID', 'DOC_TYPE', 'HOST_URL', 'IS_HOSTED_MODE', 'ENABLE_SINGLE_IMAGE',
  'DOC_TYPE_ATTACH_FILTER', 'ENTERPRISE',
] as const; // prettier-ignore

/** Functions with which page scripts show documents and pictures: `veltoplugin.misc`. */
export const misc = {
  previewSingleDocument(data: Data): void {
    const { DOCUMENT_ID: id, NAME: name, DOCUMENT_TYPE: type } = data;
    if (!id || !name) return console.error('Document id or document name is empty');
    previewPlugin ??= new AttachmentsPlugin();
    previewPlugin.initWith(optionsOf(data, 'IS_HOSTED_MODE', 'HOST_URL', 'VIEW_ONLY', 'ENTERPRISE', 'AUTO_DOWNLOAD'));
    // The extension stands in only for a type that is null or undefined. This call joins the same
    // queue as `initWith`, so the options are set before the preview starts.
    previewPlugin.previewFile(String(id), String(name), String(type ?? extensionOf(String(name))), false);
  },
  previewMultipleDocument(data: Data): void {
    try {
      const plugin = new ContentPlugin();
      plugin.initWith(optionsOf(data, 'IS_HOSTED_MODE', 'HOST_URL', 'VIEW_ONLY', 'CONTENTS'));
      plugin.getViewUI();
    } catch (error) {
      plainAlert(`Exception while extracting metadata : ${messageOf(error)}`);
    }
  },
  /**
   * Creates an image element for a picture. The device stores the picture when it is first shown, and finds it again by
   * `id` and `kind`.
   */
  getCachedImage(url: string, id: string, kind: string): HTMLImageElement {
    const image = h('img', { alt: '' });
    // The id is encoded so that a slash in it cannot name another folder: kind 'user' and id 'A/1'
    // end in `images/user_A%2F1`.
    const path = `${deviceFolders.base}/images/${kind}_${encodeURIComponent(id)}`;
    const find = async () => {
      const picture = await findPicture(path);
      if (picture) return picture;
      // The download's own result is not used, so the address has to come from a second look at
      // the same path.
      await downloadPicture(url, path);
      return findPicture(path);
    };
    // The element is returned before it has a source. If the picture is not found after the
    // download, or a step fails, the original address is used.
    find().then(
      (address) => (image.src = address ?? url),
      (error) => {
        console.error(`Exception in window[defaultNamespace].misc.getCachedImage [${messageOf(error)}]`);
        image.src = url;
      },
    );
    return image;
  },
  requestImageArray(data: Data, success: Callback, failure: Callback): void {
    const images = new AttachmentsPlugin();
    images.initWith(optionsOf(data, ...imageOptions));
    images.requestImageArray(success, failure);
  },
};

type FileCallback = (error: string | null, path: string | null) => void;
const downloads = 'base/downloads';

/** Passes the result to a page script's callback: the error first, then the path. One of both is always null. */
const reportFile = (work: Promise<string>, callback: FileCallback) =>
  void work.then(
    (path) => callback(null, path),
    (error) => callback(messageOf(error), null),
  );

/**
 * Writes the file before asking for its address. A failure in one of the steps rejects the
 * promise, which `reportFile` turns into the callback's error.
 */
async function download(servlet: string, folder: string, fileName: string): Promise<string> {
  const file = await askFile({ servlet, quiet: true });
  await nativeShell.files.write(`${folder}/${fileName}`, file);
  return DeviceFileUtil.getFileUrl(folder, fileName);
}

/** Functions with which page scripts load files to the device and find them there: `veltoplugin.device.file`. */
export const file = {
  downloadFile(docId: string, folder: string | null, fileName: string, callback: FileCallback): void {
    const address = suiteAddress(documentServlet, documentRequest(docId, 'png'));
    // An empty folder name counts as none, like null, so both lead to `base/downloads`.
    reportFile(download(address, folder || downloads, fileName), callback);
  },
  downloadFileURL: (path: string, folder: string | null, fileName: string, callback: FileCallback) =>
    reportFile(download(path, folder || downloads, fileName), callback),
  fileExists: (folder: string | null, fileName: string, callback: FileCallback) =>
    reportFile(DeviceFileUtil.getFileUrl(folder || downloads, fileName), callback),
};
