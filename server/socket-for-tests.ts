import { pushPath } from '../src/contract/index.ts';
import type { Suite } from './suite.ts';

/** The page of a test, as its sockets know it. */
interface TestedPage {
  suite: Suite;
  isSuites(url: string): boolean;
  sessionId(): string;
  isConnected(): boolean;
}

/** Creates a `WebSocket` class for tests: it delivers the suite's push messages without a network. */
export function createSuiteSocket({ suite, isSuites, sessionId, isConnected }: TestedPage) {
  const RealSocket = WebSocket;
  const open = new Set<SuiteSocket>();
  class SuiteSocket extends EventTarget {
    static readonly OPEN = 1;
    readyState = 0;
    private leaveRoom: (() => void) | null = null;

    constructor(url: string) {
      super();
      // The test runner's own sockets stay real.
      if (!isSuites(url)) return new RealSocket(url) as never;
      const room = decodeURIComponent(new URL(url).pathname.slice(pushPath.length));
      queueMicrotask(() => {
        const receive = (data: string) => this.dispatchEvent(new MessageEvent('message', { data }));
        this.leaveRoom = isConnected() ? suite.openRoom(room, sessionId(), receive) : null;
        if (!this.leaveRoom) return this.close();
        open.add(this);
        this.readyState = 1;
        this.dispatchEvent(new Event('open'));
      });
    }

    send(): void {}

    close(): void {
      if (this.readyState === 3) return;
      this.readyState = 3;
      this.leaveRoom?.();
      open.delete(this);
      queueMicrotask(() => this.dispatchEvent(new Event('close')));
    }
  }
  return Object.assign(SuiteSocket, { breakAll: () => open.forEach((socket) => socket.close()) });
}
