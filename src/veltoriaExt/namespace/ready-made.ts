import { messageOf } from '../../base/index.ts';
import { DeviceFileUtil, nativeShell } from '../../bridges/index.ts';
import { documentServlet } from '../../contract/index.ts';
import { Widget as KitWidget, type DialogPopup } from '../../kit/index.ts';
import { extensionOf, readOptions, type MetadataKey, type PluginOptions } from '../../plugins/core/index.ts';
import { createDetailPanel } from '../../plugins/usage/index.ts';
import { surroundingsFor } from '../host/index.ts';
import { mark } from '../look/index.ts';
import { userPictureAddress } from '../people/index.ts';
import { AttachmentsPlugin, ContentPlugin } from '../record/index.ts';

type Told = ((value: unknown) => void) | null | undefined;
type Data = Partial<Record<MetadataKey | 'DOCUMENT_ID', unknown>> & { NAME?: string };

/** Reads the named options from a page's data. */
const pick = (data: Data, ...names: MetadataKey[]): PluginOptions =>
  readOptions(names.filter((name) => data[name] !== undefined).map((name) => [name, data[name]]));

type UsageTold = ((error: string | null, element?: HTMLElement) => void) | null | undefined;

/** Viewings of documents, as an element that the page puts into its own. */
async function loadUsage(docIds: string[], hostUrl: string): Promise<HTMLElement> {
  const surroundings = surroundingsFor({ HOST_URL: hostUrl });
  const parameters = { ACTION: 'GET_DOC_USAGE_DATA', DOC_IDS: docIds.join(',') };
  const answer = await surroundings.ask({ servlet: documentServlet, parameters, quiet: true });
  const panel = createDetailPanel(answer, (userId) => userPictureAddress(userId, surroundings));
  return mark(new KitWidget(panel)).element;
}

const ofImages = [
  'OBJ_NAME', 'REF_SERIES', 'REF_ID', 'DOC_TYPE', 'HOST_URL', 'IS_HOSTED_MODE', 'ENABLE_SINGLE_IMAGE',
  'DOC_TYPE_ATTACH_FILTER', 'ENTERPRISE',
] as const; // prettier-ignore

/**
 * Creates the ready-made functions. Most calls create a plugin of their own, because the next call may come before the
 * answer.
 */
export const createMisc = () => {
  const misc = {
    /** The plugin behind `getCachedImage`, from its first call on. */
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
      plugin.previewFile(String(id), name, extensionOf(name) || name, false);
    },

    requestImageArray(data: Data, success: Told, failure: Told): void {
      const plugin = new AttachmentsPlugin();
      plugin.init(pick(data, ...ofImages));
      plugin.requestImagesInfoArray().then(
        (infos) =>
          success?.(infos.map((info) => plugin.createImageElement(info.DOC_ID, info.FILE_TYPE, info.FILE_NAME))),
        (error) => failure?.(messageOf(error)),
      );
    },

    previewMultipleDocument(data: Data): void {
      const plugin = new ContentPlugin();
      plugin.init(pick(data, 'IS_HOSTED_MODE', 'HOST_URL', 'VIEW_ONLY', 'CONTENTS'));
      (plugin.getViewUI() as DialogPopup).show();
    },

    /** The server expects one id more than there are documents; pages find it in their own list too. */
    getDocUsageLogDetailsWidget(docIds: unknown, hostUrl?: string | null, callback?: UsageTold): void {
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

type FileTold = ((error: string | null, path: string | null) => void) | null | undefined;
const downloads = 'base/downloads';

/** Pages hear the error first; one of both is always null. */
const tellFile = (work: Promise<string>, callback: FileTold) =>
  void work.then(
    (path) => callback?.(null, path),
    (error) => callback?.(messageOf(error), null),
  );

async function download(docId: string, folder: string, fileName: string): Promise<string> {
  const host = (window as { _getHostURL?: () => string })._getHostURL?.() ?? '';
  const parameters = { ACTION: 'GET_DOCUMENT', DOC_ID: docId, DOC_TYPE: 'png' };
  const { askFile } = surroundingsFor({ HOST_URL: host });
  const file = await askFile({ servlet: 'WebQXTAttachmentServlet', parameters, quiet: true });
  await nativeShell.files.write(`${folder}/${fileName}`, file);
  return DeviceFileUtil.getFileUrl(folder, fileName);
}

/** Files of the device, or of what stands in for it in a browser. */
export const file = {
  fileExists: (folder: string | null, fileName: string, callback: FileTold): void =>
    tellFile(DeviceFileUtil.getFileUrl(folder || downloads, fileName), callback),
  downloadFile: (docId: string, folder: string | null, fileName: string, callback: FileTold): void =>
    tellFile(download(docId, folder || downloads, fileName), callback),
};
