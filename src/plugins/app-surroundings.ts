/*
 * Gives plugins one object for reaching the network, storage, device position and push messages.
 * User and host are read at each call, not fixed at load.
 */
import { VeltoConstants } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { askFile, askSuite, getHostUrl, isOffline, listenToPush, suiteAddress, tellFailure } from '../net/index.ts';
import { looseAttachmentsKey } from '../offline/uploader/index.ts';
import { rawStore, VeltoStorage } from '../storage/index.ts';
import { lendHeaderBar } from '../widgets/index.ts';
import type { Surroundings } from './core/surroundings.ts';

/**
 * Has the same form as the start of `looseAttachmentsKey`; a relative host address is resolved
 * against the page's.
 */
const owner = () => `${VeltoConstants.userId.toUpperCase()}@${new URL(getHostUrl(), document.baseURI).host}`;

/** The app, as its plugins see it. */
export const appSurroundings: Surroundings = {
  ask: askSuite,
  askFile,
  addressOf: suiteAddress,
  tell: tellFailure,
  isOffline,
  userId: () => VeltoConstants.userId,
  owner,
  // Null means either switched off by the option or a failed request.
  position: async () => (VeltoConstants.GEO_POS_OPTION === '0' ? null : nativeShell.position().catch(() => null)),
  notes: {
    find: (name) => VeltoStorage.findItem(name),
    keep: (name, text) => VeltoStorage.keepCopy(name, text),
    drop: (name) => VeltoStorage.removeItem(name),
  },
  // The set keeps a repeated id from being listed twice.
  noteWaiting: (id) => rawStore.updateList(looseAttachmentsKey(), (ids) => [...new Set([...ids, id])]),
  listenToPhone: (take) => listenToPush('UPLOAD_DELEGATE', (data) => take(String(data ?? ''))),
  lendHeaderBar,
};
