import { debugLog, messageOf } from '../base/index.ts';
import type { PushType } from '../contract/index.ts';

/**
 * Hears what the server tells of by itself. One line serves all: it opens for the first listener and connects again
 * when it breaks. What was told meanwhile is lost, so who must not miss anything asks the server whenever `connected`
 * is called, the first time included. Gives back what ends the listening.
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
