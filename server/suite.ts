import { errorAnswer, writePush, type PushType } from '../src/contract/index.ts';
import { createCompany, type Company, type User } from './company/index.ts';

/** One request to the suite, whoever carried it: the development server, a test or a flow. */
export interface SuiteRequest {
  method: string;
  /** Address behind the host, query included. */
  url: string;
  contentType?: string;
  body?: Uint8Array;
  /** Value of the session cookie. */
  sessionId?: string;
}

export interface SuiteAnswer {
  status: number;
  type: string;
  body: string | Uint8Array;
  /** Set when the client is to keep a new session cookie; the empty text ends it. */
  sessionId?: string;
  headers?: Record<string, string>;
}

export interface Session {
  id: string;
  user: User;
  application: string;
  site: string;
}

/** What a conversation gets to see of a request. */
export interface Call {
  suite: Suite;
  method: string;
  /** Path below /tarvex/, for instance "AuthenticateServlet". */
  path: string;
  /** Query and form body in one. */
  parameters: URLSearchParams;
  /** Value of a parameter; the empty text when it is missing. */
  get(name: string): string;
  /** Uploaded files, when the body is a multipart form. */
  files: File[];
  body: string;
  session: Session | undefined;
  sessionId?: string;
}

export type Reply = string | Partial<SuiteAnswer>;

/**
 * A conversation of the suite: the path below /tarvex/, the value of `ACTION` (or `action`) where the path has
 * several, and the answer. A path that ends in "/" takes everything below it.
 */
export interface Conversation {
  path: string;
  action?: string;
  /** Answered without a session too. */
  open?: boolean;
  answer(call: Call & { session: Session }): Reply | Promise<Reply>;
}

/** What the next answers do, for trials: set by a request to /tarvex/trial or by a test. */
export interface Trial {
  /** "no" answers "false" with status 200, and changes nothing. */
  kind: 'session' | 'errors' | 'no' | 'status500' | 'page' | 'half' | 'never' | 'delay';
  /** How many answers it holds for. */
  times: number;
  /** Only for requests whose address or form holds this text. */
  match: string;
  milliseconds: number;
}

const sessionOver = (code = 'SESSIONEXP') =>
  errorAnswer({ id: code, message: 'Your session has expired.', description: 'Please sign in again.' });

/** The sign-in page by which a hotel's network answers every request. */
const foreignPage = '<html><head><title>Welcome</title></head><body>Please accept our terms of use.</body></html>';

/** Stands in for the suite's server: one company in memory and the conversations that work on it. */
export class Suite {
  company: Company = createCompany();
  readonly sessions = new Map<string, Session>();
  readonly trials: Trial[] = [];
  /** Open pages, each with the user who looks at it. */
  private readonly pages = new Set<{ userCode: string; take: (frame: string) => void }>();
  private counter = 0;

  constructor(private readonly conversations: Conversation[]) {}

  /** Puts the company back to its first day. */
  reset(): void {
    this.company = createCompany();
    this.sessions.clear();
    this.trials.length = 0;
  }

  try(kind: Trial['kind'], options: Partial<Omit<Trial, 'kind'>> = {}): void {
    this.trials.push({ kind, times: 1, match: '', milliseconds: 1000, ...options });
  }

  startSession(user: User, application = '', site = ''): Session {
    const id = `S${++this.counter}-${crypto.randomUUID()}`;
    const session = { id, user, application, site };
    this.sessions.set(id, session);
    return session;
  }

  /** Lets a page hear what is pushed to its user. Null when the room is another one's; else it gives what ends it. */
  openRoom(userCode: string, sessionId = '', take: (frame: string) => void): (() => void) | null {
    if (this.sessions.get(sessionId)?.user.code !== userCode) return null;
    const page = { userCode, take };
    this.pages.add(page);
    return () => this.pages.delete(page);
  }

  push(userCode: string, type: PushType, data: unknown): void {
    for (const page of this.pages) if (page.userCode === userCode) page.take(writePush(type, data));
  }

  async answer(request: SuiteRequest): Promise<SuiteAnswer> {
    const call = await this.read(request);
    if (call.path === 'trial') return finish(this.setTrial(call));
    const trial = this.takeTrial(`${request.url} ${call.body}`);
    if (trial?.kind === 'never') return new Promise(() => {});
    if (trial?.kind === 'delay') await new Promise((resolve) => setTimeout(resolve, trial.milliseconds));
    if (trial?.kind === 'status500') return finish({ status: 500, type: 'text/html', body: '<h1>Server error</h1>' });
    if (trial?.kind === 'no') return finish('false');
    if (trial?.kind === 'page') return finish({ type: 'text/html', body: foreignPage });
    if (trial?.kind === 'errors')
      return finish(errorAnswer({ id: 'TRIAL', message: 'The server refused this.', description: 'Set by a trial.' }));
    if (trial?.kind === 'session' && call.session) this.sessions.delete(call.session.id);
    if (trial?.kind === 'session') return finish(sessionOver());

    const conversation = this.find(call);
    if (!conversation) return finish({ status: 404, type: 'text/plain', body: `Nothing answers ${call.path}` });
    if (!conversation.open && !call.session) return finish(sessionOver(call.sessionId ? 'SESSIONEXP' : 'SESSIONOUT'));
    const answer = finish(await conversation.answer(call as Call & { session: Session }));
    return trial?.kind === 'half' ? { ...answer, body: answer.body.slice(0, answer.body.length / 2) } : answer;
  }

  private find(call: Call): Conversation | undefined {
    const action = call.get('ACTION') || call.get('action');
    const fits = this.conversations
      .filter(({ path }) =>
        path.endsWith('/') ? call.path.startsWith(path) : path.toLowerCase() === call.path.toLowerCase(),
      )
      // A page of its own answers before its folder.
      .sort((one, other) => other.path.length - one.path.length);
    return fits.find((conversation) => conversation.action === action) ?? fits.find(({ action: any }) => !any);
  }

  private async read(request: SuiteRequest): Promise<Call> {
    const url = new URL(request.url, 'http://suite');
    const parameters = new URLSearchParams(url.search);
    const type = request.contentType ?? '';
    const files: File[] = [];
    let body = '';
    if (request.body?.length && type.startsWith('multipart/form-data')) {
      const form = await new Response(request.body as BodyInit, { headers: { 'content-type': type } }).formData();
      form.forEach((value, name) => (typeof value === 'string' ? parameters.append(name, value) : files.push(value)));
    } else if (request.body?.length) {
      body = new TextDecoder().decode(request.body);
      if (type.startsWith('application/x-www-form-urlencoded'))
        new URLSearchParams(body).forEach((value, name) => parameters.append(name, value));
    }
    return {
      suite: this,
      method: request.method,
      path: decodeURIComponent(url.pathname).replace(/^\/tarvex\//, ''),
      parameters,
      get: (name) => parameters.get(name) ?? '',
      files,
      body,
      session: this.sessions.get(request.sessionId ?? ''),
      sessionId: request.sessionId,
    };
  }

  private setTrial(call: Call): Reply {
    if (call.get('kind') === 'reset') {
      this.reset();
      return 'The company is as on the first day.\n';
    }
    this.try(call.get('kind') as Trial['kind'], {
      times: Number(call.get('times') || 1),
      match: call.get('match'),
      milliseconds: Number(call.get('milliseconds') || 1000),
    });
    return `Next: ${call.get('kind')}\n`;
  }

  private takeTrial(asked: string): Trial | undefined {
    const index = this.trials.findIndex(({ match }) => asked.includes(match));
    const trial = this.trials[index];
    if (trial && --trial.times <= 0) this.trials.splice(index, 1);
    return trial;
  }
}

function finish(reply: Reply): SuiteAnswer {
  const answer = typeof reply === 'string' ? { body: reply } : reply;
  const body = answer.body ?? '';
  const type = typeof body === 'string' && /^\s*</.test(body) ? 'text/xml' : 'text/plain';
  return { status: 200, type: `${type}; charset=utf-8`, ...answer, body };
}
