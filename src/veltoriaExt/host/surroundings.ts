import { messageOf } from '../../base/index.ts';
import { deviceFolders, hasNativeShell, nativeShell } from '../../bridges/index.ts';
import { SuiteFailure } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import {
  contentTypeOfName,
  type DocumentStore,
  type PluginOptions,
  type Surroundings,
  type ViewerRules,
} from '../../plugins/core/index.ts';
import { ContentCache } from './content-cache.ts';
import { PlainDetailForm } from './detail-form.ts';
import { getHostUrl } from './host-url.ts';
import { PageTexts } from './page-texts.ts';
import { openPageCropper } from './page-cropper.ts';
import { SuiteRequests } from './requests.ts';

/** The file that was loaded last. It is written to the device only when an app of the device is to open it. */
let lastFile: { key: string; name: string; content: Blob; isStored?: boolean } | undefined;

/** Path of a document's file on the device. */
const pathOf = (key: string, name: string) => `${deviceFolders.documents}/${encodeURIComponent(`${key}_${name}`)}`;

/** Finds a file that was opened on this device before. */
async function findDownload(key: string): Promise<string | null> {
  const start = pathOf(key, '');
  return (await nativeShell.files.list(deviceFolders.documents)).find((path) => path.startsWith(start)) ?? null;
}

async function readDownload(key: string): Promise<Blob | null> {
  const path = await findDownload(key);
  return path === null ? null : nativeShell.files.read(path);
}

/**
 * Rules of the viewer. On a computer, popups open small, and swipes lead only from picture to picture. A phone opens
 * most documents in its own viewers, which log how the user views them.
 */
const rulesFor = (isHosted: boolean): ViewerRules => ({
  hasCross: isHosted,
  opensSmall: isHosted,
  swipesPicturesOnly: isHosted,
  onDevice: isHosted ? [] : ['PDF', 'VIDEO', 'ZIP', 'OO_WORD', 'OO_SPREADSHEET', 'OO_PRESENTATION'],
  hiddenInFrames: ['presentation', 'fullscreen'],
});

function createStore(options: PluginOptions, server: string): DocumentStore {
  const { ENABLE_IMAGE_CACHING: isCached, IS_HOSTED_MODE: isHosted = false, DOC_TYPE: docType = '' } = options;
  const { OBJ_NAME: objName = '', REF_SERIES: refSeries = '', REF_ID: refId = '' } = options;
  const cache = isCached ? ContentCache.getInstance(isHosted) : null;
  /** Names a document among those of all servers, whose ids may be the same. The page's own server needs no name. */
  const keyOf = (docId: string) => (server ? `${server} ${docId}` : docId);
  return {
    texts: new PageTexts(options, server),
    async read(docId) {
      const key = keyOf(docId);
      return (await cache?.requestFile(key)) ?? (isHosted ? null : readDownload(key));
    },
    async findPath(docId) {
      const key = keyOf(docId);
      // Another file may be read while this one is stored.
      const file = lastFile;
      if (file?.key !== key) return isHosted ? null : findDownload(key);
      const path = pathOf(key, file.name);
      if (!file.isStored) await nativeShell.files.write(path, file.content);
      file.isStored = true;
      return path;
    },
    async saveCopy(docId, name, content) {
      const key = keyOf(docId);
      lastFile = { key, name, content };
      const isImage = contentTypeOfName(name) === 'IMAGE';
      if (isImage) await cache?.cacheDocument(content, key, name, { objName, refSeries, refId, docType });
    },
  };
}

/** Shows an error to the user, unless he has seen it already. */
function showError(error: unknown): void {
  if (!(error instanceof SuiteFailure && error.isKnown)) void VeltoAlertBox.getInstance().showAlert(messageOf(error));
}

/** Surroundings of plugins on a page that does not belong to the app. */
export function surroundingsFor(options: PluginOptions): Surroundings {
  const server = ((options.HOST_URL ?? '').trim() || getHostUrl()).replace(/\/+$/, '');
  const requests = new SuiteRequests(server);
  return {
    ask: requests.ask,
    askFile: requests.askFile,
    addressOf: requests.addressOf,
    showError,
    isOffline: () => !navigator.onLine,
    userId: () => options.USER_ID ?? '',
    position: async () => (hasNativeShell() ? nativeShell.position().catch(() => null) : null),
    store: createStore(options, server),
    prepare: async () => {},
    createDetailForm: (details, settings) => new PlainDetailForm(details, settings),
    openCropper: openPageCropper,
    isOutsideApp: true,
    viewerRules: rulesFor(options.IS_HOSTED_MODE ?? false),
    isUnpackedById: true,
    showInShellBar: () => false,
  };
}
