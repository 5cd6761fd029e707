import { pushPath } from '../src/contract/index.ts';
import type { Suite } from './suite.ts';

interface Line {
  suite: Suite;
  isSuites(url: string): boolean;
  sessionId(): string;
  isConnected(): boolean;
}

/** Makes the class by which a page of a test hears what the suite pushes, without a network. */
export function createSuiteSocket({ suite, isSuites, sessionId, isConnected }: Line) {
  const RealSocket = WebSocket;
  const open = new Set<SuiteSocket>();
  class SuiteSocket extends EventTarget {
    static readonly OPEN = 1;
    readyState = 0;
    private leave: (() => void) | null = null;

    constructor(url: string) {
      super();
      // The test's own tools have sockets, too.
      if (!isSuites(url)) return new RealSocket(url) as never;
      const room = decodeURIComponent(new URL(url).pathname.slice(pushPath.length));
      queueMicrotask(() => {
        const take = (data: string) => this.dispatchEvent(new MessageEvent('message', { data }));
        this.leave = isConnected() ? suite.openRoom(room, sessionId(), take) : null;
        if (!this.leave) return this.close();
        open.add(this);
        this.readyState = 1;
        this.dispatchEvent(new Event('open'));
      });
    }

    send(): void {}

    close(): void {
      if (this.readyState === 3) return;
      this.readyState = 3;
      this.leave?.();
      open.delete(this);
      queueMicrotask(() => this.dispatchEvent(new Event('close')));
    }
  }
  return Object.assign(SuiteSocket, { breakAll: () => open.forEach((socket) => socket.close()) });
}
