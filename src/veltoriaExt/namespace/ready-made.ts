import { messageOf } from '../../base/index.ts';
import { DeviceFileUtil, nativeShell } from '../../bridges/index.ts';
import { documentRequest, documentServlet } from '../../contract/index.ts';
import { Widget as KitWidget, type DialogPopup } from '../../kit/index.ts';
import { extensionOf, readOptions, type MetadataKey, type PluginOptions } from '../../plugins/core/index.ts';
import { createDetailPanel } from '../../plugins/usage/index.ts';
import { surroundingsFor } from '../host/index.ts';
import { addModuleClass } from '../look/index.ts';
import { showWrongOption } from '../metadata/index.ts';
import { userPictureAddress } from '../people/index.ts';
import { AttachmentsPlugin, ContentPlugin } from '../record/index.ts';

type Callback = ((value: unknown) => void) | null | undefined;
type Data = Partial<Record<MetadataKey | 'DOCUMENT_ID', unknown>> & { NAME?: string };

/** Reads the named options from a page's data. */
const pick = (data: Data, ...names: MetadataKey[]): PluginOptions =>
  readOptions(names.filter((name) => data[name] !== undefined).map((name) => [name, data[name]]));

type UsageCallback = ((error: string | null, element?: HTMLElement) => void) | null | undefined;

/** Loads the viewings of documents, and returns a list of them as an element for the page. */
async function loadUsage(docIds: string[], hostUrl: string): Promise<HTMLElement> {
  const surroundings = surroundingsFor({ HOST_URL: hostUrl });
  const parameters = { ACTION: 'GET_DOC_USAGE_DATA', DOC_IDS: docIds.join(',') };
  const answer = await surroundings.ask({ servlet: documentServlet, parameters, quiet: true });
  const panel = createDetailPanel(answer, (userId) => userPictureAddress(userId, surroundings));
  return addModuleClass(new KitWidget(panel)).element;
}

const imageOptions = [
  'OBJ_NAME', 'REF_SERIES', 'REF_ID', 'DOC_TYPE', 'HOST_URL', 'IS_HOSTED_MODE', 'ENABLE_SINGLE_IMAGE',
  'DOC_TYPE_ATTACH_FILTER', 'ENTERPRISE',
] as const; // prettier-ignore

/**
 * Creates the functions by which pages use the plugins without creating them. Most calls create their own plugin,
 * because the next call may come before the answer.
 */
export const createMisc = () => {
  const misc = {
    /** The plugin that `getCachedImage` uses. Its first call creates it. */
    _attPlugin: null as AttachmentsPlugin | null,

    getCachedImage(
      address: string,
      _docId: string,
      _fileType: string,
      isHosted?: unknown,
    ): HTMLImageElement | undefined {
      try {
        if (!misc._attPlugin) {
          misc._attPlugin = new AttachmentsPlugin();
          const record = { OBJ_NAME: 'dummyObj', REF_SERIES: 'dummyRefSer', REF_ID: 'dummyRefId' };
          misc._attPlugin.init({ ...record, IS_HOSTED_MODE: Boolean(isHosted), ENABLE_IMAGE_CACHING: true });
        }
        return misc._attPlugin.getCachedImage(address);
      } catch (error) {
        console.log(`Exception in window[defaultNamespace].misc.getCachedImage [${messageOf(error)}]`);
        return undefined;
      }
    },

    previewSingleDocument(data: Data): void {
      const { DOCUMENT_ID: id, NAME: name } = data;
      if (!id || !name) return console.error('Document id or document name is empty');
      const plugin = new AttachmentsPlugin();
      plugin.init(pick(data, 'IS_HOSTED_MODE', 'HOST_URL', 'VIEW_ONLY', 'ENTERPRISE', 'AUTO_DOWNLOAD'));
      const fileName = String(name);
      plugin.previewFile(String(id), fileName, extensionOf(fileName) || fileName, false);
    },

    requestImageArray(data: Data, success: Callback, failure: Callback): void {
      const plugin = new AttachmentsPlugin();
      plugin.init(pick(data, ...imageOptions));
      plugin.requestImagesInfoArray().then(
        (infos) =>
          success?.(infos.map((info) => plugin.createImageElement(info.DOC_ID, info.FILE_TYPE, info.FILE_NAME))),
        (error) => failure?.(messageOf(error)),
      );
    },

    previewMultipleDocument(data: Data): void {
      const plugin = new ContentPlugin();
      try {
        plugin.init(pick(data, 'IS_HOSTED_MODE', 'HOST_URL', 'VIEW_ONLY', 'CONTENTS'));
      } catch (error) {
        return showWrongOption(error);
      }
      (plugin.getViewUI() as DialogPopup).show();
    },

    /**
     * Loads the viewings of documents. The server expects the additional id "X" at the end. It is added to the page's
     * own array.
     */
    getDocUsageLogDetailsWidget(docIds: unknown, hostUrl?: string | null, callback?: UsageCallback): void {
      const ids = Array.isArray(docIds) ? (docIds as string[]) : ['X'];
      ids.push('X');
      loadUsage(ids, hostUrl ?? '').then(
        (element) => callback?.(null, element),
        (error) => callback?.(messageOf(error)),
      );
    },
  };
  return misc;
};

type FileCallback = ((error: string | null, path: string | null) => void) | null | undefined;
const downloads = 'base/downloads';

/** Passes the result to a page's callback: the error first, then the path. One of both is always null. */
const reportFile = (work: Promise<string>, callback: FileCallback) =>
  void work.then(
    (path) => callback?.(null, path),
    (error) => callback?.(messageOf(error), null),
  );

async function download(docId: string, folder: string, fileName: string): Promise<string> {
  const host = (window as { _getHostURL?: () => string })._getHostURL?.() ?? '';
  const parameters = documentRequest(docId, 'png');
  const { askFile } = surroundingsFor({ HOST_URL: host });
  const file = await askFile({ servlet: 'WebQXTAttachmentServlet', parameters, quiet: true });
  await nativeShell.files.write(`${folder}/${fileName}`, file);
  return DeviceFileUtil.getFileUrl(folder, fileName);
}

/** Functions for files on the device. In a browser, the files of the device's stand-in. */
export const file = {
  fileExists: (folder: string | null, fileName: string, callback: FileCallback): void =>
    reportFile(DeviceFileUtil.getFileUrl(folder || downloads, fileName), callback),
  downloadFile: (docId: string, folder: string | null, fileName: string, callback: FileCallback): void =>
    reportFile(download(docId, folder || downloads, fileName), callback),
};
