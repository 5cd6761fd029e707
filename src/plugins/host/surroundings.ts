import { VeltoConstants } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import {
  askFile,
  askSuite,
  isOffline,
  listenToPush,
  suiteAddress,
  tellFailure,
  type SuiteQuestion,
} from '../../net/index.ts';
import { userCopy } from '../../storage/index.ts';
import { sheets } from '../../styles/index.ts';
import { lendHeaderBar } from '../../widgets/index.ts';
import type { DocumentStore, PluginRequest, Surroundings } from '../core/index.ts';
import { sentFiles } from './sent-files.ts';

let DetailPanel: typeof import('./detail-panel.ts').DetailPanel;

/** A plugin's request as a question to the suite. Compiles only while `SuiteQuestion` has all fields of the request. */
type PluginQuestion = Pick<SuiteQuestion, keyof PluginRequest>;

/** Loads the cache of documents when it is first needed, because this module is loaded at each start of the app. */
const findCache = async () => (await import('./content-cache.ts')).ContentCache.getInstance();

const store: DocumentStore = {
  texts: {
    find: (name) => userCopy(name).find(),
    save: async (name, text) => void (await userCopy(name).keep(text)),
    remove: (name) => userCopy(name).remove(),
  },
  read: async (docId) => (await findCache()).read(docId),
  findPath: async (docId) => (await findCache()).findPath(docId),
  keepsAllKinds: true,
  saveCopy: async (docId, name, content) => (await findCache()).saveCopy(docId, name, content),
  waiting: {
    events: sentFiles,
    add: async (...file) => (await findCache()).add(...file),
    list: async (place) => (await findCache()).list(place),
    change: async (localId, details) => (await findCache()).change(localId, details),
    remove: async (localId) => (await findCache()).remove(localId),
  },
};

/**
 * The surroundings of all plugins in the app. The app has one server and one user, so a plugin's options don't matter.
 */
export const appSurroundings: Surroundings = {
  ask: (request: PluginQuestion) => askSuite(request),
  askFile: (request: PluginQuestion) => askFile(request),
  addressOf: suiteAddress,
  showError: tellFailure,
  isOffline,
  userId: () => VeltoConstants.userId,
  position: async () => (VeltoConstants.GEO_POS_OPTION === '0' ? null : nativeShell.position().catch(() => null)),
  store,
  createDetailForm: (details, settings) => new DetailPanel(details, settings),
  async prepare() {
    const form = import('./detail-panel.ts');
    await Promise.all([sheets.ContentPluginSheet, sheets.BoxedFieldsSheet].map((sheet) => sheet.ensureInjected()));
    ({ DetailPanel } = await form);
  },
  listenToPhone: (onDocument) => listenToPush('UPLOAD_DELEGATE', (data) => onDocument(String(data ?? ''))),
  showInShellBar: lendHeaderBar,
};
