/*
 * Checks the socket wrapper by itself, then the shared line through `listenToPush`. The first test
 * hands frames straight to the dispatcher and needs no connection. The others start a session
 * whose `push` and `breakSockets` play the server's part, and wait for each opening or close,
 * because these are reported by events.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { signIn, startSession } from '../../../test/session.ts';
import { listenToPush } from '../listen.ts';
import { randomString, WebSocketWrapper, wsapi } from './socket.ts';

const page = window as { _getHostURL?: () => string };
// `_getSocketProtocol` prefers this function to the page's own address, so one left behind would
// decide the scheme in later tests.
afterEach(() => delete page._getHostURL);

/**
 * The socket is never opened. The plain function under 'all' hears every message, the other
 * handler only those of type GROUP_POST.
 */
const pushed = () => {
  const socket = new WebSocketWrapper(location.origin, 'MAYA', 'a page');
  const heard: [string, unknown][] = [];
  socket.handlers.set('all', (data) => heard.push(['all', data]));
  socket.addMessageHandler((data) => heard.push(['post', data]), wsapi.WebSocketMessageType.GROUP_POST);
  return { socket, heard };
};

test('each message reaches the handlers of its type and those of all, whatever one of them does', () => {
  const { socket, heard } = pushed();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  socket.addMessageHandler(() => {
    throw new Error('broken');
  }, wsapi.WebSocketMessageType.GROUP_POST);
  // Only the first frame has the type of 'post'. 'plain' fails to parse and '7' parses to a
  // number, not an object, so both are passed on as raw text without a type: the string '7', not
  // the number.
  for (const frame of ['{"type":"GROUP_POST","data":1}', '{"type":"SUMMARY","data":2}', 'plain', '7'])
    socket._filterAndDispatchMessage(frame);
  expect(heard).toEqual([
    ['all', 1],
    ['post', 1],
    ['all', 2],
    ['all', 'plain'],
    ['all', '7'],
  ]);
  expect(() => socket.addMessageHandler(() => {}, 'GROUP_POST' as never)).toThrow('window.wsapi.MessageType');
  expect(randomString()).toMatch(/^[A-Z0-9]{10}$/);
});

test('a page opens the room of its user, by the scheme that the app knows, and is found by its name', async () => {
  const suite = startSession('MAYA');
  const open = (room: string) => {
    const socket = new WebSocketWrapper('https://suite.example:8443', room, room);
    const onNews = vi.fn();
    Object.assign(socket, { onOpen: () => onNews('open'), onClose: () => onNews('closed') });
    socket.open();
    return { socket, told: onNews };
  };
  page._getHostURL = () => 'https://suite.example:8443';
  const { socket, told } = open('MAYA');
  expect([socket._getSocketProtocol(), socket.host]).toEqual(['wss', 'suite.example:8443']);
  // The scheme is worked out anew at each call. The socket opened above keeps the address it was
  // given.
  page._getHostURL = () => 'http://suite.example';
  expect(socket._getSocketProtocol()).toBe('ws');
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith('open'));
  expect(WebSocketWrapper.getWebSocketWrapperObjectByName('MAYA')).toBe(socket);
  // A user cannot listen to the messages of another one.
  const other = open('OMAR');
  await vi.waitFor(() => expect(other.told).toHaveBeenCalledWith('closed'));
  // `send` throws here because a socket was made and has closed. Before `open` it would return
  // silently.
  expect(() => other.socket.send('{}')).toThrow('Can not send data via socket, socket is closed.');
  suite.breakSockets();
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith('closed'));
  // The name still leads to the old id, but the socket's entry under that id is deleted before
  // `onClose` is called, so the lookup finds nothing.
  expect(WebSocketWrapper.getWebSocketWrapperObjectByName('MAYA')).toBeUndefined();
});

test('a line that breaks connects again, and goes over to the next user', async () => {
  const suite = startSession('MAYA');
  const [heard, connected] = [vi.fn(), vi.fn()];
  const stop = listenToPush('GROUP_POST', heard, connected);
  await vi.waitFor(() => expect(connected).toHaveBeenCalledOnce());
  suite.push('MAYA', 'GROUP_POST', 'one');
  suite.push('OMAR', 'GROUP_POST', 'not for her');
  suite.breakSockets();
  // The second call proves that a new socket is open. Without this wait, 'two' could be pushed
  // while the line is still between two tries.
  await vi.waitFor(() => expect(connected).toHaveBeenCalledTimes(2));
  suite.push('MAYA', 'GROUP_POST', 'two');
  signIn(suite, 'OMAR');
  await vi.waitFor(() => expect(connected).toHaveBeenCalledTimes(3));
  suite.push('MAYA', 'GROUP_POST', 'not for him');
  suite.push('OMAR', 'GROUP_POST', 'three');
  // Each call has one argument, so the flat list holds the messages in order, from three sockets
  // and through one listener.
  expect(heard.mock.calls.flat()).toEqual(['one', 'two', 'three']);
  stop();
  suite.push('OMAR', 'GROUP_POST', 'nobody listens');
  expect(heard).toHaveBeenCalledTimes(3);
});
