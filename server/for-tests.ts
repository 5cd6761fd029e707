import { createSuite, type Suite } from './index.ts';

export interface TestSuite extends Suite {
  /** Addresses asked for since the start, bodies behind them. */
  readonly requests: { method: string; url: string; body: string }[];
  /** Switches the network of the page off and on. */
  network: boolean;
  /** Gives the page a session of that user, as if he had signed in. */
  signIn(userCode: string, application?: string): void;
  stop(): void;
}

/** Lets the suite answer the page's own requests to /tarvex/, session cookie included. Give it back with `stop`. */
export function startSuite(): TestSuite {
  const realFetch = globalThis.fetch;
  let cookie = '';
  const server = createSuite();
  const suite = Object.assign(server, {
    requests: [] as TestSuite['requests'],
    network: true,
    signIn(userCode: string, application = 'SFA') {
      const user = server.company.users.find(({ code }) => code === userCode);
      if (!user) throw new Error(`nobody is called ${userCode}`);
      cookie = server.startSession(user, application).id;
    },
    stop: () => void (globalThis.fetch = realFetch),
  });
  globalThis.fetch = async (input, init) => {
    const request = new Request(input, init);
    const { pathname, search } = new URL(request.url);
    if (!pathname.startsWith('/tarvex/')) return realFetch(input, init);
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
