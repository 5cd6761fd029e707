import { busyStack, messageOf, plainAlert, VeltoGlobal, writeLog } from '../base/index.ts';
import { sessionCodes, unclearOutcome } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { appendDeviceParams } from './address.ts';
import { throwIfRefused, throwIfFailed, type Expectation } from './answers.ts';
import { SuiteFailure, type Answer } from './failure.ts';
import { isNetworkPoor, isOffline } from './network.ts';
import { plainRequest, type Method, type PlainOptions } from './plain.ts';
import { currentSession, hasSession } from './session.ts';
import { findPosition, confirmMissingPosition, goOnQuietly, isPositionWanted } from './position.ts';

export interface RequestOptions extends Expectation, Omit<PlainOptions, 'body'> {
  /** The request shows no busy indicator and asks the user nothing. Only the caller learns of a failure. */
  quiet?: boolean;
  /** Sends the request instead of the page. By this, the device sends large files. */
  sendBy?: (address: string, transfer: Pick<PlainOptions, 'signal' | 'onProgress'>) => Promise<Answer>;
  /** Ends the request without a message. */
  signal?: AbortSignal;
  /**
   * The request can be sent twice: it changes nothing on the server, or the server takes a change once by its
   * reference.
   */
  isRepeatable?: boolean;
  /**
   * The request changes something on the server. Without an answer, nobody knows whether it has: the failure's reason
   * is then "unclear", and nothing is sent again by itself.
   */
  isChange?: boolean;
  /** The request changes nothing, although it is a POST: its parameters are too long for an address. */
  isLongQuestion?: boolean;
  /** Longest time to wait for an answer, in milliseconds. */
  patience?: number;
  /** The request belongs to the work that holds all others back: see `whileOthersWait`. */
  isExempt?: boolean;
  /** A quiet request waits for the device's position too, if the suite wants one. All others always do. */
  needsPosition?: boolean;
  /** The request comes from an editor that can go on without the server, so that a weak network isn't worth a try. */
  isOfflineEnabled?: boolean;
  /** The request ends the transaction of such an editor. */
  endsTransaction?: boolean;
}

/** Longest time to wait for an answer, in milliseconds, where the question sets none. */
const defaultPatience = 180_000;

/** How a request has ended: by an answer or failure, by the time limit, by the user ('left') or by the caller. */
type Ending = 'answered' | 'limit' | 'left' | 'caller';

/**
 * Limits the time of a request. The time counts anew whenever a part of the body has arrived. A user who waits can end
 * the request himself. A change that must not be sent twice has no time limit, because it may set off long work.
 */
class Limit {
  /** The limits of all requests that are under way. */
  static readonly open = new Set<Limit>();
  private readonly controller = new AbortController();
  private readonly withdrawWayOut: () => void;
  private timer = 0;
  ending: Ending = 'answered';

  constructor(
    private readonly patience: number | null,
    private readonly caller?: AbortSignal,
    readonly isQuestion = false,
  ) {
    Limit.open.add(this);
    const leave = () => this.end('left');
    this.withdrawWayOut = busyStack.size ? busyStack.offerWayOut(leave, isQuestion) : () => {};
    caller?.addEventListener('abort', this.endByCaller);
    if (caller?.aborted) this.endByCaller();
    this.begin();
  }

  get signal(): AbortSignal {
    return this.controller.signal;
  }

  begin(): void {
    clearTimeout(this.timer);
    if (this.patience !== null) this.timer = window.setTimeout(() => this.end('limit'), this.patience);
  }

  readonly endByCaller = () => this.end('caller');

  private end(ending: Ending): void {
    if (this.signal.aborted) return;
    this.ending = ending;
    this.controller.abort();
  }

  /** Waits for work that cannot take a signal, until it is done or the request has ended. */
  async waitFor<T>(work: Promise<T>): Promise<T> {
    const { signal } = this;
    return Promise.race([
      work,
      new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason as Error))),
    ]);
  }

  stop(): void {
    Limit.open.delete(this);
    clearTimeout(this.timer);
    this.withdrawWayOut();
    this.caller?.removeEventListener('abort', this.endByCaller);
  }
}

const noAnswer = 'The server has not answered. ';
/** Messages for the user when a request was sent and no answer came. */
const unanswered = {
  repeatable: `${noAnswer}Please try again.`,
  change: noAnswer + unclearOutcome,
};

/** Answer for an editor that finishes on a weak network: nothing has been sent. */
const notFinished: Answer = {
  status: 200,
  text:
    '<?xml version="1.0"?><Root><Header><editFlag>null</editFlag></Header><Errors></Errors>' +
    '<Detail1>endTransactionWizard</Detail1></Root>',
};

/** Whether an answer to a finish says that nothing was sent, because the network is too weak. */
export const isUnsentFinish = (text: string): boolean => text === notFinished.text;

/** Resolves when the work has ended that holds requests back. */
let heldBack: Promise<unknown> = Promise.resolve();

/**
 * Does work that changes what the server answers to everything else: the choice of another site. Questions that are
 * under way end without a message, because their answers could belong to either site. New requests wait for the work.
 */
export async function whileOthersWait<Result>(work: () => Promise<Result>): Promise<Result> {
  const running = heldBack.then(work);
  heldBack = running.catch(() => {});
  for (const limit of Limit.open) if (limit.isQuestion) limit.endByCaller();
  return running;
}

let networkWarning: Promise<boolean> | undefined;

/** One question for all requests that lose the network together; OK tries again. */
function warnOfNetwork(): Promise<boolean> {
  return (networkWarning ??= VeltoAlertBox.getInstance()
    .showConfirm(new SuiteFailure('network').message, 'Warning')
    .finally(() => (networkWarning = undefined)));
}

/** Sends one request of the app to the server, and returns the checked answer. */
export class VeltoRequestBuilder {
  private busy = false;

  constructor(
    readonly method: Method,
    readonly url: string,
    readonly options: RequestOptions = {},
  ) {}

  async sendDataRequest(body?: string | FormData): Promise<Answer> {
    this.setBusy(true);
    try {
      return await this.send(body);
    } finally {
      this.setBusy(false);
    }
  }

  /** Shows or hides the busy indicator. It is hidden while the user is asked something. */
  private setBusy(busy: boolean): void {
    if (this.options.quiet || busy === this.busy) return;
    this.busy = busy;
    VeltoGlobal.getInstance().setLoading(busy);
  }

  private async send(body?: string | FormData): Promise<Answer> {
    const { quiet, isOfflineEnabled, endsTransaction, needsPosition = !quiet } = this.options;
    const hasSignedInOffline = VeltoGlobal.getInstance().connectionMode === 'AUTO';
    if (isOfflineEnabled && (hasSignedInOffline || endsTransaction) && (await this.checkBandwidth())) {
      if (!hasSignedInOffline) return notFinished;
      this.setBusy(false);
      if (quiet) throw new SuiteFailure('poor', { words: true });
      plainAlert('Poor Network');
      throw new SuiteFailure('poor');
    }
    if (needsPosition && isPositionWanted()) await this.waitForPosition();
    return this.exchange(body);
  }

  /** Measures the network while the busy indicator says so. Returns true when it is too weak to work on. */
  private async checkBandwidth(): Promise<boolean> {
    const text = busyStack.info;
    busyStack.setInfo('Checking Bandwidth');
    try {
      return await isNetworkPoor();
    } finally {
      busyStack.setInfo(text);
    }
  }

  /** Waits until the position is known. The caller's signal and the user can end that. */
  private async waitForPosition(): Promise<void> {
    const { quiet, signal } = this.options;
    let withdraw = () => {};
    const ended = new Promise<never>((_, reject) => {
      const leave = () => reject(new SuiteFailure('network'));
      if (signal?.aborted) leave();
      signal?.addEventListener('abort', leave, { once: true });
      if (busyStack.size) withdraw = busyStack.offerWayOut(leave);
    });
    try {
      await Promise.race([findPosition(quiet), ended]).finally(() => withdraw());
    } catch (error) {
      if (error instanceof SuiteFailure) throw error;
      if (quiet) return goOnQuietly(error);
      this.setBusy(false);
      if (!(await confirmMissingPosition(error))) throw new SuiteFailure('gps');
    }
  }

  private async exchange(body?: string | FormData, isRepeat = false): Promise<Answer> {
    this.setBusy(true);
    const { quiet, sendBy, signal, onProgress, isLongQuestion = false } = this.options;
    const { isRepeatable = this.method === 'GET' || isLongQuestion } = this.options;
    const session = currentSession();
    const wasOffline = isOffline();
    // An invalid address throws here, or it would be reported as a lost network.
    const { href } = new URL(await appendDeviceParams(this.url), document.baseURI);
    const hasLimit = quiet || isRepeatable;
    const isQuestion = (this.method === 'GET' && isRepeatable) || isLongQuestion;
    const limit = new Limit(hasLimit ? (this.options.patience ?? defaultPatience) : null, signal, isQuestion);
    const ask = async () => {
      if (!this.options.isExempt) await heldBack;
      // Reads like the suite's own answer when a session has ended.
      if (!(await hasSession())) return { status: 200, text: sessionCodes[0] };
      const onPartSent = (fraction: number) => {
        limit.begin();
        onProgress?.(fraction);
      };
      if (sendBy) return sendBy(href, { signal: limit.signal, onProgress: onPartSent });
      const options = { ...this.options, body, signal: limit.signal };
      return plainRequest(this.method, href, {
        ...options,
        onProgress: body instanceof FormData ? onPartSent : undefined,
      });
    };
    const answer = await limit
      .waitFor(ask())
      .catch((error) => {
        if (limit.ending === 'answered' && (sendBy || error instanceof SuiteFailure)) throw error;
        writeLog(`No answer from the server: ${messageOf(error)}`);
        return null;
      })
      .finally(() => limit.stop());
    this.setBusy(false);
    if (answer) {
      throwIfRefused(answer, this.options, session);
      throwIfFailed(answer, this.options);
      return answer;
    }
    if (limit.ending === 'caller') throw new SuiteFailure('network');
    if (this.options.isChange && !wasOffline) throw new SuiteFailure('unclear', { words: true });
    // Only a request that was sent without a network has certainly not arrived.
    if (!isRepeatable && !wasOffline) throw new SuiteFailure('network', { words: unanswered.change });
    if (limit.ending === 'left') throw new SuiteFailure('network');
    // The question comes only once. After a second failure the caller tells the user.
    if (quiet || isRepeat)
      throw new SuiteFailure('network', { words: limit.ending === 'limit' ? unanswered.repeatable : true });
    if (!(await warnOfNetwork()) || isOffline()) throw new SuiteFailure('network');
    return this.exchange(body, true);
  }
}
