/*
 * Shares one push socket among all callers of `listen` and passes its messages on as events named
 * by their push type. Listeners belong to the line and not to the socket, so they outlast a lost
 * connection or a change of user. `connect` does nothing unless a socket is both missing and
 * wanted. A lost socket comes back to it through `tryLater`, while `hangUp` ends that cycle.
 */
import { debugLog, Events, messageOf, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { pushTypes, type PushType } from '../../contract/index.ts';
import { getHostUrl } from '../address.ts';
import { WebSocketWrapper } from './socket.ts';

type PushEvents = Record<PushType, unknown> & { connected: null };

/** Milliseconds before each further try to connect. The last delay is used for all later tries. */
const retryDelays = [1000, 2000, 5000, 15_000, 30_000];

/** The socket for push messages to the signed-in user. It is open while there are listeners. */
class PushLine {
  private readonly events = new Events<PushEvents>();
  private listeners = 0;
  private socket: WebSocketWrapper | null = null;
  private failures = 0;
  private timer = 0;

  constructor() {
    VeltoGlobal.getInstance().events.on('sessionChanged', (signedIn) => {
      // `connect` keeps a socket that it finds, so the old user's must go before one is opened for
      // the new id.
      this.hangUp();
      if (signedIn) this.connect();
    });
    window.addEventListener('online', () => {
      this.failures = 0;
      this.connect();
    });
  }

  listen<Name extends keyof PushEvents>(name: Name, listener: (data: PushEvents[Name]) => void): () => void {
    const stop = this.events.on(name, listener);
    this.listeners++;
    this.connect();
    // A second call of the same stop function must not lower the count again, or the socket would
    // close under the other listeners.
    let isEnded = false;
    return () => {
      if (isEnded) return;
      isEnded = true;
      stop();
      if (!--this.listeners) this.hangUp();
    };
  }

  get isConnected(): boolean {
    return this.socket?.isOpen() ?? false;
  }

  private connect(): void {
    clearTimeout(this.timer);
    const { userId } = VeltoConstants;
    if (this.socket || !this.listeners || !userId || !WebSocketWrapper.isSupported()) return;
    const socket = new WebSocketWrapper(getHostUrl() || location.origin, userId, 'velto');
    this.socket = socket;
    socket.onOpen = () => {
      this.failures = 0;
      this.events.emit('connected', null);
    };
    // `hangUp` clears the field before it closes, so a close that the line itself asked for starts
    // no new try.
    socket.onClose = () => socket === this.socket && this.tryLater();
    for (const type of pushTypes) socket.handlers.set(type, { type, handler: (data) => this.events.emit(type, data) });
    try {
      socket.open();
    } catch (error) {
      debugLog(`No push messages: ${messageOf(error)}`);
      this.tryLater();
    }
  }

  private tryLater(): void {
    this.socket = null;
    // The count rises after its use: the first failure waits 1000 ms, the fifth and all later ones
    // 30,000 ms, until an opening resets it.
    this.timer = window.setTimeout(
      () => this.connect(),
      retryDelays[Math.min(this.failures++, retryDelays.length - 1)],
    );
  }

  private hangUp(): void {
    clearTimeout(this.timer);
    const { socket } = this;
    this.socket = null;
    this.failures = 0;
    socket?.close();
  }
}

let line: PushLine | undefined;
const sharedLine = () => (line ??= new PushLine());

/** See `listenToPush`. */
export function listen(type: PushType, onMessage: (data: unknown) => void, onConnected?: () => void): () => void {
  const stops = [sharedLine().listen(type, onMessage)];
  if (onConnected) {
    stops.push(sharedLine().listen('connected', onConnected));
    // On a line that is already open the event has passed, so this caller is told at once.
    if (sharedLine().isConnected) onConnected();
  }
  return () => stops.forEach((stop) => stop());
}
