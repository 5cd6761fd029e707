import { VeltoConstants } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { askFile, askSuite, isOffline, listenToPush, suiteAddress, tellFailure } from '../../net/index.ts';
import { userCopy } from '../../storage/index.ts';
import { sheets } from '../../styles/index.ts';
import { lendHeaderBar } from '../../widgets/index.ts';
import type { DocumentStore, Surroundings } from '../core/index.ts';
import { sentFiles } from './sent-files.ts';

let DetailPanel: typeof import('./detail-panel.ts').DetailPanel;

/** The cache of documents. It comes with the first of them: every start loads this module. */
const findCache = async () => (await import('./content-cache.ts')).ContentCache.getInstance();

const store: DocumentStore = {
  notes: {
    find: (name) => userCopy(name).find(),
    keep: async (name, text) => void (await userCopy(name).keep(text)),
    drop: (name) => userCopy(name).remove(),
  },
  read: async (docId) => (await findCache()).read(docId),
  findPath: async (docId) => (await findCache()).findPath(docId),
  keepsAll: true,
  keepCopy: async (docId, name, content) => (await findCache()).keepCopy(docId, name, content),
  waiting: {
    events: sentFiles,
    add: async (...file) => (await findCache()).add(...file),
    list: async (place) => (await findCache()).list(place),
    change: async (localId, details) => (await findCache()).change(localId, details),
    remove: async (localId) => (await findCache()).remove(localId),
  },
};

/** The app, as its plugins see it. It has one server and one user at a time, whatever a plugin's options say. */
export const appSurroundings: Surroundings = {
  ask: askSuite,
  askFile,
  addressOf: suiteAddress,
  tell: tellFailure,
  isOffline,
  userId: () => VeltoConstants.userId,
  position: async () => (VeltoConstants.GEO_POS_OPTION === '0' ? null : nativeShell.position().catch(() => null)),
  store,
  createDetailForm: (details, settings) => new DetailPanel(details, settings),
  async prepare() {
    const form = import('./detail-panel.ts');
    await sheets.ContentPluginSheet.ensureInjected();
    ({ DetailPanel } = await form);
  },
  listenToPhone: (take) => listenToPush('UPLOAD_DELEGATE', (data) => take(String(data ?? ''))),
  lendHeaderBar,
};
