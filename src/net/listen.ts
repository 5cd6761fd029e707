import { debugLog, messageOf } from '../base/index.ts';
import type { PushType } from '../contract/index.ts';

/**
 * Calls `onMessage` for each push message of a type. All listeners share one socket, which opens for the first one and
 * opens again when it breaks. Messages from the time between are lost, so a listener that must not miss any asks the
 * server whenever `onConnected` is called, also the first time. Returns a function that ends the listening.
 */
export function listenToPush(type: PushType, onMessage: (data: unknown) => void, onConnected?: () => void): () => void {
  let stop = () => {};
  let isEnded = false;
  const begin = () =>
    import('./push/line.ts').then(
      ({ listen }) => {
        if (!isEnded) stop = listen(type, onMessage, onConnected);
      },
      (error) => {
        debugLog(`No push messages yet: ${messageOf(error)}`);
        window.addEventListener('online', begin, { once: true });
        stop = () => window.removeEventListener('online', begin);
      },
    );
  void begin();
  return () => {
    isEnded = true;
    stop();
  };
}
