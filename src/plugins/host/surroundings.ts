import { VeltoConstants } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { askFile, askSuite, isOffline, listenToPush, suiteAddress, tellFailure } from '../../net/index.ts';
import { sheets } from '../../styles/index.ts';
import { lendHeaderBar } from '../../widgets/index.ts';
import type { Surroundings } from '../core/index.ts';
import { ContentCache } from './content-cache.ts';

let DetailPanel: typeof import('./detail-panel.ts').DetailPanel;

/** The app, as its plugins see it. It has one server and one user at a time, whatever a plugin's options say. */
export const appSurroundings: Surroundings = {
  ask: askSuite,
  askFile,
  addressOf: suiteAddress,
  tell: tellFailure,
  isOffline,
  userId: () => VeltoConstants.userId,
  position: async () => (VeltoConstants.GEO_POS_OPTION === '0' ? null : nativeShell.position().catch(() => null)),
  store: ContentCache.getInstance(),
  createDetailForm: (details, settings) => new DetailPanel(details, settings),
  async prepare() {
    const form = import('./detail-panel.ts');
    await sheets.ContentPluginSheet.ensureInjected();
    ({ DetailPanel } = await form);
  },
  listenToPhone: (take) => listenToPush('UPLOAD_DELEGATE', (data) => take(String(data ?? ''))),
  lendHeaderBar,
};
