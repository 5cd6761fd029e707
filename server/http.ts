import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { JSDOM } from 'jsdom';
import { WebSocketServer } from 'ws';
import { pushPath } from '../src/contract/index.ts';
import { createSuite, lostStatus } from './index.ts';
import { cutRange } from './ranges.ts';

// The contract's readers parse XML as the page does.
const { DOMParser, XMLSerializer } = new JSDOM('').window;
Object.assign(globalThis, { DOMParser, XMLSerializer });

const cookieName = 'TARVEXSESSION';
/** Answers where a server names no suite of its own. */
const commonSuite = createSuite();

const sessionOf = ({ headers }: IncomingMessage) => new RegExp(`${cookieName}=([^;]+)`).exec(headers.cookie ?? '')?.[1];

const sockets = new WebSocketServer({ noServer: true });

/** Connects a page to the push messages of its user. The last part of the path, the room, is the user's code. */
export function answerSocket(request: IncomingMessage, socket: Duplex, head: Buffer, suite = commonSuite): void {
  const { pathname } = new URL(request.url ?? '/', 'http://suite');
  const room = decodeURIComponent(pathname.slice(pushPath.length));
  sockets.handleUpgrade(request, socket, head, (page) => {
    const leave = suite.openRoom(room, sessionOf(request), (frame) => page.send(frame));
    if (!leave) return page.close(1008, 'This room is not yours.');
    page.on('close', leave);
  });
}

/** Answers /tarvex/ over HTTP, for the development server and for the built app in a trial. */
export async function answerOverHttp(
  request: IncomingMessage,
  response: ServerResponse,
  suite = commonSuite,
): Promise<void> {
  const chunks: Buffer[] = [];
  try {
    for await (const chunk of request) chunks.push(chunk as Buffer);
  } catch {
    // The client has cancelled its request.
    return;
  }
  const origin = request.headers.origin;
  // Pages in the native shell have another origin. All origins are allowed, since this server has only sample data.
  if (origin) {
    response.setHeader('Access-Control-Allow-Origin', origin);
    response.setHeader('Access-Control-Allow-Credentials', 'true');
    response.setHeader('Access-Control-Allow-Headers', 'content-type');
  }
  if (request.method === 'OPTIONS') return void response.writeHead(204).end();
  const fullAnswer = await suite.answer({
    method: request.method ?? 'GET',
    url: request.url ?? '/',
    contentType: request.headers['content-type'],
    body: Buffer.concat(chunks),
    sessionId: sessionOf(request),
  });
  if (fullAnswer.status === lostStatus) return void response.destroy();
  const answer = cutRange(fullAnswer, request.headers.range);
  const headers: Record<string, string> = {
    'content-type': answer.type,
    'cache-control': 'no-store',
    ...answer.headers,
  };
  if (answer.sessionId !== undefined)
    headers['set-cookie'] =
      `${cookieName}=${answer.sessionId}; Path=/tarvex; HttpOnly; SameSite=Lax${answer.sessionId ? '' : '; Max-Age=0'}`;
  response.writeHead(answer.status, headers).end(answer.body);
}
