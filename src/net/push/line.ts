import { debugLog, Events, messageOf, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { pushTypes, type PushType } from '../../contract/index.ts';
import { getHostUrl } from '../address.ts';
import { WebSocketWrapper } from './socket.ts';

type News = Record<PushType, unknown> & { connected: null };

/** Waits in milliseconds before each further try to connect. The last one holds from then on. */
const waits = [1000, 2000, 5000, 15_000, 30_000];

/** The one line by which the server reaches the page of the signed-in user. It stands while somebody listens. */
class PushLine {
  private readonly events = new Events<News>();
  private listeners = 0;
  private socket: WebSocketWrapper | null = null;
  private failures = 0;
  private timer = 0;

  constructor() {
    VeltoGlobal.getInstance().events.on('signedIn', (signedIn) => {
      this.hangUp();
      if (signedIn) this.connect();
    });
    window.addEventListener('online', () => {
      this.failures = 0;
      this.connect();
    });
  }

  listen<Name extends keyof News>(name: Name, listener: (data: News[Name]) => void): () => void {
    const stop = this.events.on(name, listener);
    this.listeners++;
    this.connect();
    let isEnded = false;
    return () => {
      if (isEnded) return;
      isEnded = true;
      stop();
      if (!--this.listeners) this.hangUp();
    };
  }

  get isStanding(): boolean {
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
    this.timer = window.setTimeout(() => this.connect(), waits[Math.min(this.failures++, waits.length - 1)]);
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
const theLine = () => (line ??= new PushLine());

/** See `listenToPush`. */
export function listen(type: PushType, take: (data: unknown) => void, connected?: () => void): () => void {
  const stops = [theLine().listen(type, take)];
  if (connected) {
    stops.push(theLine().listen('connected', connected));
    if (theLine().isStanding) connected();
  }
  return () => stops.forEach((stop) => stop());
}
