import { messageOf, writeLog } from '../../base/index.ts';
import { pushPath, pushTypes, type PushType } from '../../contract/index.ts';

/** A kind of message. Page scripts get these from `wsapi`. */
export class MessageType {
  constructor(private readonly identity = '') {}
  toString(): string {
    return this.identity || '[object MessageType]';
  }
}

export const WebSocketMessageType = Object.freeze(
  Object.fromEntries(pushTypes.map((type) => [type, new MessageType(type)])),
) as Readonly<Record<PushType, MessageType>>;

const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789';
/** A new identifier of ten characters. */
export const randomString = (): string =>
  Array.from({ length: 10 }, () => letters[Math.floor(Math.random() * letters.length)]).join('');

type Handler = (data: unknown) => void;

/** Open sockets, by their ids. */
export const openSockets: Record<string, WebSocketWrapper> = {};
/** Id of the latest socket of each connection name. */
export const socketIds: Record<string, string> = {};

/** Milliseconds between the messages by which the page keeps a socket open. */
const keepAliveInterval = 60_000;

/**
 * A socket to the server's push messages for one room: a user's id, for the messages to him. Page scripts make sockets
 * of their own, and find them again by the connection name; the app shares one (`line.ts`).
 */
export class WebSocketWrapper {
  readonly host: string;
  webSocket: WebSocket | null = null;
  socketId = '';
  onOpen: ((event: Event) => void) | null = null;
  onError: ((event: Event) => void) | null = null;
  onClose: ((event: Event) => void) | null = null;
  /** Handlers of messages. A plain function gets every message, the others get those of their type. */
  readonly handlers = new Map<string, Handler | { type: string; handler: Handler }>();
  private timer = 0;

  constructor(
    hostUrl: string,
    readonly room: string,
    readonly connectionName: string,
  ) {
    this.host = hostUrl.replace(/https?:\/*/, '');
  }

  static isSupported(): boolean {
    return 'WebSocket' in window;
  }
  static getWebSocketWrapperObjectByName(name: string): WebSocketWrapper | undefined {
    return openSockets[socketIds[name] ?? ''];
  }

  open(): void {
    this.socketId = randomString();
    const room = encodeURIComponent(this.room);
    const address = `${this._getSocketProtocol()}://${this.host}${pushPath}${room}?IS_LOCAL_CONN=false`;
    this.webSocket = new WebSocket(address);
    this.initAllEvents();
  }

  _getSocketProtocol(): 'wss' | 'ws' {
    const hostUrl = (window as { _getHostURL?: () => string })._getHostURL?.();
    const scheme = hostUrl === undefined ? location.protocol : hostUrl.slice(0, hostUrl.indexOf(':') + 1);
    return scheme.includes('https') ? 'wss' : 'ws';
  }

  initAllEvents(): void {
    const socket = this.webSocket!;
    const { socketId } = this;
    const callListener = (listener: ((event: Event) => void) | null, event: Event) => {
      try {
        listener?.(event);
      } catch (error) {
        writeLog(messageOf(error));
      }
    };
    socket.addEventListener('open', (event) => {
      openSockets[socketId] = this;
      socketIds[this.connectionName] = socketId;
      callListener(this.onOpen, event);
      clearInterval(this.timer);
      this.timer = window.setInterval(() => this.send('{}'), keepAliveInterval);
    });
    socket.addEventListener('message', ({ data }) => this._filterAndDispatchMessage(data));
    // A socket that was opened anew meanwhile keeps its timer.
    const stopKeepAlive = () => socket === this.webSocket && clearInterval(this.timer);
    socket.addEventListener('error', (event) => {
      callListener(this.onError, event);
      stopKeepAlive();
    });
    socket.addEventListener('close', (event) => {
      delete openSockets[socketId];
      stopKeepAlive();
      callListener(this.onClose, event);
    });
  }

  _filterAndDispatchMessage(text: unknown): void {
    let message = text;
    try {
      message = JSON.parse(String(text));
    } catch (error) {
      writeLog(`Exception while parsing response : ${messageOf(error)}`);
    }
    if (message === null || typeof message !== 'object') return this._dispatchMessage(text);
    const { data, type } = message as { data?: unknown; type?: unknown };
    this._dispatchMessage(data, String(type));
  }

  _dispatchMessage(data: unknown, type?: string): void {
    for (const entry of [...this.handlers.values()])
      try {
        if (typeof entry === 'function') entry(data);
        else if (entry.type === type) entry.handler(data);
      } catch (error) {
        console.error(error);
      }
  }

  send(text: string): void {
    if (!this.webSocket) return;
    if (!this.isOpen()) throw new Error('Can not send data via socket, socket is closed.');
    this.webSocket.send(text);
  }

  addMessageHandler(handler: Handler, type: MessageType): string {
    if (!(type instanceof MessageType)) throw new Error('Handler type should be of type "window.wsapi.MessageType"');
    const id = randomString();
    this.handlers.set(id, { type: String(type), handler });
    return id;
  }
  removeMessageHandler(id: string): void {
    this.handlers.delete(id);
  }

  isOpen(): boolean {
    return this.webSocket?.readyState === WebSocket.OPEN;
  }
  close(): void {
    this.webSocket?.close();
  }
}

/** Functions for push messages, which page scripts find on the window. */
export const wsapi = {
  OPEN_SOCKETS: openSockets,
  SOCKETS_INFO: socketIds,
  closeSocket: (id: string): void => openSockets[id]?.close(),
  randomString,
  MessageType,
  WebSocketMessageType,
  WebSocketWrapper,
};
