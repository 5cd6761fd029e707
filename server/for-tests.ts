import { createSuite, type Suite } from './index.ts';
import { createSuiteSocket } from './socket-for-tests.ts';

export interface TestSuite extends Suite {
  /** Addresses asked for since the start, bodies behind them. */
  readonly requests: { method: string; url: string; body: string }[];
  /** Switches the network of the page off and on. */
  network: boolean;
  /** Ends the lines by which pages hear of push messages. They may connect again. */
  breakLines(): void;
  /** Gives the page a session of that user, as if he had signed in. */
  signIn(userCode: string, application?: string): void;
  stop(): void;
}

const isSuites = (url: string) => new URL(url, location.href).pathname.startsWith('/tarvex/');

/** An upload tells how far it is, which `fetch` can't. Here it goes the way of all requests, in two steps. */
class SuiteUpload extends XMLHttpRequest {
  private readonly leaving = new AbortController();
  private asked = { method: '', url: '' };

  override open(method: string, url: string | URL): void {
    this.asked = { method, url: String(url) };
    super.open(method, url);
  }

  override abort(): void {
    this.leaving.abort();
  }

  override send(body?: XMLHttpRequestBodyInit | null): void {
    const { method, url } = this.asked;
    if (!isSuites(url)) return super.send(body);
    const tell = (loaded: number) => this.upload.dispatchEvent(new ProgressEvent('progress', { loaded, total: 2 }));
    tell(1);
    fetch(url, { method, body, signal: this.leaving.signal }).then(
      async (answer) => {
        tell(2);
        const response = await answer.blob();
        const told = { status: answer.status, response, getResponseHeader: (name: string) => answer.headers.get(name) };
        for (const [name, value] of Object.entries(told)) Object.defineProperty(this, name, { value });
        this.dispatchEvent(new ProgressEvent('load'));
      },
      () => this.dispatchEvent(new ProgressEvent(this.leaving.signal.aborted ? 'abort' : 'error')),
    );
  }
}

/** Lets the suite answer the page's own requests to /tarvex/, session cookie included. Give it back with `stop`. */
export function startSuite(): TestSuite {
  const { fetch: realFetch, XMLHttpRequest: realUpload, WebSocket: realSocket } = globalThis;
  let cookie = '';
  const server = createSuite();
  const SuiteSocket = createSuiteSocket({
    suite: server,
    isSuites,
    sessionId: () => cookie,
    isConnected: () => suite.network,
  });
  const suite: TestSuite = Object.assign(server, {
    requests: [] as TestSuite['requests'],
    network: true,
    breakLines: () => SuiteSocket.breakAll(),
    signIn(userCode: string, application = 'SFA') {
      const user = server.company.users.find(({ code }) => code === userCode);
      if (!user) throw new Error(`nobody is called ${userCode}`);
      cookie = server.startSession(user, application).id;
    },
    stop() {
      SuiteSocket.breakAll();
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
    suite.requests.push({ method: request.method, url: pathname + search, body: new TextDecoder().decode(body) });
    if (!suite.network) throw new TypeError('Failed to fetch');
    const answering = suite.answer({
      method: request.method,
      url: pathname + search,
      contentType: request.headers.get('content-type') ?? '',
      body,
      sessionId: cookie,
    });
    request.signal.throwIfAborted();
    const given = new Promise<never>((_, fail) =>
      request.signal.addEventListener('abort', () => fail(request.signal.reason)),
    );
    const answer = await Promise.race([answering, given]);
    cookie = answer.sessionId ?? cookie;
    return new Response(answer.body as BodyInit, {
      status: answer.status,
      headers: { 'content-type': answer.type, ...answer.headers },
    });
  };
  return suite;
}
