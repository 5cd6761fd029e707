/*
 * Runs the suite inside the page for tests, by replacing the global `fetch`, `XMLHttpRequest` and
 * `WebSocket`. Uploads are turned into calls of the replaced `fetch`, so that function logs and
 * answers them as well. One session id, held by `startSuite`, serves as the cookie for requests
 * and sockets. Call `stop` at the end, or the replacements stay in place.
 */
import { createSuite, type Suite } from './index.ts';
import { createSuiteSocket } from './socket-for-tests.ts';

export interface TestSuite extends Suite {
  /** All requests of the page since the start. */
  readonly requests: { method: string; url: string; body: string }[];
  /** False while the page has no network. */
  network: boolean;
  /** Closes the sockets for push messages. The pages may open new ones. */
  breakSockets(): void;
  /** Starts a session of a user, as if he had signed in on the page. */
  signIn(userCode: string, application?: string): void;
  stop(): void;
}

const isSuites = (url: string) => new URL(url, location.href).pathname.startsWith('/tarvex/');

/** Sends uploads through `fetch`, which the suite answers. Reports their progress in two steps. */
class SuiteUpload extends XMLHttpRequest {
  private readonly aborter = new AbortController();
  private request = { method: '', url: '' };

  override open(method: string, url: string | URL): void {
    // `send` needs both values later, and XMLHttpRequest offers no way to read them back.
    this.request = { method, url: String(url) };
    super.open(method, url);
  }

  override abort(): void {
    this.aborter.abort();
  }

  override send(body?: XMLHttpRequestBodyInit | null): void {
    const { method, url } = this.request;
    if (!isSuites(url)) return super.send(body);
    const reportProgress = (loaded: number) =>
      this.upload.dispatchEvent(new ProgressEvent('progress', { loaded, total: 2 }));
    reportProgress(1);
    fetch(url, { method, body, signal: this.aborter.signal }).then(
      async (answer) => {
        reportProgress(2);
        const response = await answer.blob();
        const members = {
          status: answer.status,
          response,
          getResponseHeader: (name: string) => answer.headers.get(name),
        };
        // `status` and `response` are read-only on the prototype, so own properties must cover
        // them before the load event is sent.
        for (const [name, value] of Object.entries(members)) Object.defineProperty(this, name, { value });
        this.dispatchEvent(new ProgressEvent('load'));
      },
      () => this.dispatchEvent(new ProgressEvent(this.aborter.signal.aborted ? 'abort' : 'error')),
    );
  }
}

/** Lets a new suite answer the page's requests to /tarvex/, with a session cookie. `stop` restores the network. */
export function startSuite(): TestSuite {
  const { fetch: realFetch, XMLHttpRequest: realUpload, WebSocket: realSocket } = globalThis;
  let cookie = '';
  const server = createSuite();
  if (import.meta.env.VITE_OTHERWISE) server.try('otherwise', { times: Infinity });
  if (import.meta.env.VITE_LITERAL) server.try('literal', { times: Infinity });
  const SuiteSocket = createSuiteSocket({
    suite: server,
    isSuites,
    // A function, not a value, because the session changes with each sign-in.
    sessionId: () => cookie,
    isConnected: () => suite.network,
  });
  const suite: TestSuite = Object.assign(server, {
    requests: [] as TestSuite['requests'],
    network: true,
    breakSockets: () => SuiteSocket.breakAll(),
    signIn(userCode: string, application = 'SFA') {
      const user = server.company.users.find(({ code }) => code === userCode);
      if (!user) throw new Error(`nobody is called ${userCode}`);
      cookie = server.startSession(user, application).id;
    },
    stop() {
      SuiteSocket.breakAll();
      // Puts back the objects that were global when this suite started.
      Object.assign(globalThis, { fetch: realFetch, XMLHttpRequest: realUpload, WebSocket: realSocket });
    },
  });
  Object.assign(globalThis, { WebSocket: SuiteSocket });
  globalThis.XMLHttpRequest = SuiteUpload;
  globalThis.fetch = async (input, init) => {
    const request = new Request(input, init);
    if (!isSuites(request.url)) return realFetch(input, init);
    const { pathname, search } = new URL(request.url);
    const body = new Uint8Array(await request.arrayBuffer());
    // Logged before the network is checked, so requests that fail offline are in the list too.
    suite.requests.push({ method: request.method, url: pathname + search, body: new TextDecoder().decode(body) });
    if (!suite.network) throw new TypeError('Failed to fetch');
    const answering = suite.answer({
      method: request.method,
      url: pathname + search,
      contentType: request.headers.get('content-type') ?? '',
      body,
      sessionId: cookie,
    });
    // A signal that is already aborted sends no further event, so it is checked before the
    // listener is added. The suite has begun its answer by now: an abort keeps the reply from the
    // page, but does not undo the work.
    request.signal.throwIfAborted();
    const aborted = new Promise<never>((_, fail) =>
      request.signal.addEventListener('abort', () => fail(request.signal.reason)),
    );
    const answer = await Promise.race([answering, aborted]);
    // An answer without a session id leaves the present session as it is.
    cookie = answer.sessionId ?? cookie;
    return new Response(answer.body as BodyInit, {
      status: answer.status,
      headers: { 'content-type': answer.type, ...answer.headers },
    });
  };
  return suite;
}
