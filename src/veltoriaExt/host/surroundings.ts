import { messageOf } from '../../base/index.ts';
import { deviceFolders, hasNativeShell, nativeShell } from '../../bridges/index.ts';
import { SuiteFailure } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import {
  contentTypeOfName,
  type DocumentStore,
  type PluginOptions,
  type Surroundings,
} from '../../plugins/core/index.ts';
import { ContentCache } from './content-cache.ts';
import { PlainDetailForm } from './detail-form.ts';
import { getHostUrl } from './host-url.ts';
import { StoredNotes } from './notes.ts';
import { openPageCropper } from './page-cropper.ts';
import { SuiteRequests } from './requests.ts';

/** The file that was read last, for an app of the device that is to open it. */
let lastRead: { docId: string; name: string; content: Blob } | undefined;

function createStore(options: PluginOptions): DocumentStore {
  const { ENABLE_IMAGE_CACHING: isCached, IS_HOSTED_MODE: isHosted = false, DOC_TYPE: docType = '' } = options;
  const { OBJ_NAME: objName = '', REF_SERIES: refSeries = '', REF_ID: refId = '' } = options;
  const cache = isCached ? ContentCache.getInstance(isHosted) : null;
  return {
    notes: new StoredNotes(options),
    read: async (docId) => cache?.requestFile(docId) ?? null,
    async findPath(docId) {
      if (lastRead?.docId !== docId) return null;
      const path = `${deviceFolders.documents}/${encodeURIComponent(`${docId}_${lastRead.name}`)}`;
      await nativeShell.files.write(path, lastRead.content);
      return path;
    },
    async keepCopy(docId, name, content) {
      lastRead = { docId, name, content };
      const isImage = contentTypeOfName(name) === 'IMAGE';
      if (isImage) await cache?.cacheDocument(content, docId, name, { objName, refSeries, refId, docType });
    },
  };
}

/** Failures that wait for the user to close a message are shown one after the other. */
export function tell(error: unknown): void {
  if (!(error instanceof SuiteFailure && error.isKnown)) void VeltoAlertBox.getInstance().showAlert(messageOf(error));
}

/** Surroundings of plugins on a page that does not belong to the app. */
export function surroundingsFor(options: PluginOptions): Surroundings {
  const host = (options.HOST_URL ?? '').trim() || getHostUrl();
  const requests = new SuiteRequests(host.replace(/\/+$/, ''));
  return {
    ask: requests.ask,
    askFile: requests.askFile,
    addressOf: requests.addressOf,
    tell,
    isOffline: () => !navigator.onLine,
    userId: () => options.USER_ID ?? '',
    position: async () => (hasNativeShell() ? nativeShell.position().catch(() => null) : null),
    store: createStore(options),
    prepare: async () => {},
    createDetailForm: (details, settings) => new PlainDetailForm(details, settings),
    openCropper: openPageCropper,
    isUnpackedById: true,
    lendHeaderBar: () => false,
  };
}
