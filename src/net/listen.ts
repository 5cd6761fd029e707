import { debugLog, messageOf } from '../base/index.ts';
import type { PushType } from '../contract/index.ts';

/**
 * Calls `take` for each push message of a type. All listeners share one line, which opens for the first listener and
 * connects again when it breaks. Messages of the time between are lost, so a listener that must not miss any asks the
 * server whenever `connected` is called, the first time included. Returns a function that ends the listening.
 */
export function listenToPush(type: PushType, take: (data: unknown) => void, connected?: () => void): () => void {
  let stop = () => {};
  let isEnded = false;
  const begin = () =>
    import('./push/line.ts').then(
      ({ listen }) => {
        if (!isEnded) stop = listen(type, take, connected);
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
