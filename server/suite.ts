import { errorAnswer, writePush, type PushType } from '../src/contract/index.ts';
import { createCompany, type Company, type User } from './company/index.ts';
import { findFault } from './expected-requests.ts';
import { writeOtherwise } from './otherwise.ts';

/** A request to the suite. It comes from the development server, or directly from a test. */
export interface SuiteRequest {
  method: string;
  /** Path and query. */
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
  /** New value of the client's session cookie; the empty text deletes the cookie. */
  sessionId?: string;
  headers?: Record<string, string>;
}

export interface Session {
  id: string;
  user: User;
  application: string;
  site: string;
}

/** A request as conversations read it. */
export interface Call {
  suite: Suite;
  method: string;
  /** Path below /tarvex/, for instance "AuthenticateServlet". */
  path: string;
  /** Parameters of the query and of the form body. */
  parameters: URLSearchParams;
  /** Value of a parameter; the empty text when it is missing. */
  get(name: string): string;
  /** Uploaded files, when the body is a multipart form. */
  files: File[];
  body: string;
  session: Session | undefined;
  sessionId?: string;
}

/** A request of a signed-in user. */
export type SessionCall = Call & { session: Session };

/** Answer of a conversation: a text as its body, or some parts of an answer. `completeAnswer` adds the others. */
export type Reply = string | Partial<SuiteAnswer>;

/** A kind of request that the suite answers. */
export interface Conversation {
  /** Path below /tarvex/. One that ends in "/" stands for all paths below it. */
  path: string;
  /** Value of the parameter `ACTION` (or `action`). Without it, it answers the actions that no other one answers. */
  action?: string;
  /** Also answers without a session. */
  isPublic?: boolean;
  answer(call: SessionCall): Reply | Promise<Reply>;
}

/** A fault or another form of the next answers, set by a request to /tarvex/trial or by a test. */
export interface Trial {
  /**
   * "session" ends the session, "errors" answers an error document, "no" the text "false" with status 200, "status500"
   * a server error, "page" a foreign web page. None of these carries out the request. "half" cuts the answer in the
   * middle, "lost" breaks the connection after the request was carried out, "never" does not answer, and "delay"
   * answers later. Two are no faults, and hold beside all others: "otherwise" writes the same answers in another form
   * (`otherwise.ts`), and "literal" works out only what the client asks for (`company/working-out.ts`).
   */
  kind:
    'session' | 'errors' | 'no' | 'status500' | 'page' | 'half' | 'lost' | 'never' | 'delay' | 'otherwise' | 'literal';
  /** Number of answers that have the fault. */
  times: number;
  /** Only requests whose address or body contains this text get the fault. */
  match: string;
  /** Length of a delay. */
  milliseconds: number;
}

const sessionOver = (code = 'SESSIONEXP') =>
  errorAnswer({ id: code, message: 'Your session has expired.', description: 'Please sign in again.' });

/** Sign-in page of a hotel's network, which answers all requests in place of the suite. */
const foreignPage = '<html><head><title>Welcome</title></head><body>Please accept our terms of use.</body></html>';

/** Status of an answer that does not arrive. */
export const lostStatus = 0;

/** Stands in for the suite's server, with one company in memory. */
export class Suite {
  company: Company = createCompany();
  readonly sessions = new Map<string, Session>();
  readonly trials: Trial[] = [];
  /** Refuses requests that the suite's own server would not understand: see `expected-requests.ts`. */
  isStrict = true;
  /** Open pages that receive push messages. A frame is a message as it travels. */
  private readonly pages = new Set<{ userCode: string; receive: (frame: string) => void }>();
  private counter = 0;

  constructor(private readonly conversations: Conversation[]) {}

  /** Creates the company anew, and ends all sessions and trials. */
  reset(): void {
    this.company = createCompany();
    this.sessions.clear();
    this.trials.length = 0;
  }

  /** Sets a fault for the next answer, or for the next `times` answers. */
  try(kind: Trial['kind'], options: Partial<Omit<Trial, 'kind'>> = {}): void {
    this.trials.push({ kind, times: 1, match: '', milliseconds: 1000, ...options });
  }

  startSession(user: User, application = '', site = ''): Session {
    const id = `S${++this.counter}-${crypto.randomUUID()}`;
    const session = { id, user, application, site };
    this.sessions.set(id, session);
    return session;
  }

  /**
   * Connects a page to the push messages of its user. Returns the function that ends this, or null if the session
   * belongs to another user.
   */
  openRoom(userCode: string, sessionId = '', receive: (frame: string) => void): (() => void) | null {
    if (this.sessions.get(sessionId)?.user.code !== userCode) return null;
    const page = { userCode, receive };
    this.pages.add(page);
    return () => this.pages.delete(page);
  }

  push(userCode: string, type: PushType, data: unknown): void {
    for (const page of this.pages) if (page.userCode === userCode) page.receive(writePush(type, data));
  }

  async answer(request: SuiteRequest): Promise<SuiteAnswer> {
    const call = await this.readRequest(request);
    if (call.path === 'trial') return completeAnswer(this.setTrial(call));
    const content = `${request.url} ${call.body}`;
    const isOtherwise = this.useTrial(content, 'otherwise');
    this.company.isLiteral = this.useTrial(content, 'literal') !== undefined;
    const answer = await this.answerCall(call, this.useTrial(content));
    return isOtherwise ? writeOtherwise(answer) : answer;
  }

  private async answerCall(call: Call, trial?: Trial): Promise<SuiteAnswer> {
    if (trial?.kind === 'never') return new Promise(() => {});
    if (trial?.kind === 'delay') await new Promise((resolve) => setTimeout(resolve, trial.milliseconds));
    if (trial?.kind === 'status500')
      return completeAnswer({ status: 500, type: 'text/html', body: '<h1>Server error</h1>' });
    if (trial?.kind === 'no') return completeAnswer('false');
    if (trial?.kind === 'page') return completeAnswer({ type: 'text/html', body: foreignPage });
    if (trial?.kind === 'errors')
      return completeAnswer(
        errorAnswer({ id: 'TRIAL', message: 'The server refused this.', description: 'Set by a trial.' }),
      );
    if (trial?.kind === 'session' && call.session) this.sessions.delete(call.session.id);
    if (trial?.kind === 'session') return completeAnswer(sessionOver());

    const conversation = this.findConversation(call);
    if (!conversation) return completeAnswer({ status: 404, type: 'text/plain', body: `Nothing answers ${call.path}` });
    if (!conversation.isPublic && !call.session)
      return completeAnswer(sessionOver(call.sessionId ? 'SESSIONEXP' : 'SESSIONOUT'));
    const fault = this.isStrict && findFault(call.method, call.path, call.parameters);
    if (fault) return completeAnswer({ status: 400, type: 'text/plain', body: fault });
    const answer = completeAnswer(await conversation.answer(call as SessionCall));
    if (trial?.kind === 'lost') return { ...answer, status: lostStatus };
    return trial?.kind === 'half' ? { ...answer, body: answer.body.slice(0, answer.body.length / 2) } : answer;
  }

  private findConversation(call: Call): Conversation | undefined {
    const action = call.get('ACTION') || call.get('action');
    const fits = this.conversations
      .filter(({ path }) =>
        path.endsWith('/') ? call.path.startsWith(path) : path.toLowerCase() === call.path.toLowerCase(),
      )
      // The longest path comes first: a page answers before the folder that contains it.
      .sort((one, other) => other.path.length - one.path.length);
    return fits.find((one) => one.action === action) ?? fits.find((one) => !one.action);
  }

  private async readRequest(request: SuiteRequest): Promise<Call> {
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

  /**
   * Returns the trial for a request, and counts it as used once: that of a kind which is no fault, or the first fault.
   */
  private useTrial(content: string, wanted?: 'otherwise' | 'literal'): Trial | undefined {
    const isWanted = (kind: Trial['kind']) => (wanted ? kind === wanted : kind !== 'otherwise' && kind !== 'literal');
    const index = this.trials.findIndex(({ kind, match }) => isWanted(kind) && content.includes(match));
    const trial = this.trials[index];
    if (trial && --trial.times <= 0) this.trials.splice(index, 1);
    return trial;
  }
}

/** Adds the status and the type that a reply leaves out. */
function completeAnswer(reply: Reply): SuiteAnswer {
  const answer = typeof reply === 'string' ? { body: reply } : reply;
  const body = answer.body ?? '';
  const type = typeof body === 'string' && /^\s*</.test(body) ? 'text/xml' : 'text/plain';
  return { status: 200, type: `${type}; charset=utf-8`, ...answer, body };
}
