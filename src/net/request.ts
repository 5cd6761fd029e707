import {
  busyStack,
  DynamicHashMap,
  equalsIgnoreCase,
  isTrue,
  messageOf,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
} from '../base/index.ts';
import { isPoor, nativeShell } from '../bridges/index.ts';
import { sessionCodes } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { VeltoStorage } from '../storage/index.ts';
import { appendDeviceParams } from './address.ts';
import { currentSession, hasSession, refusalOf, type Answer, type TakeError } from './answers.ts';
import { findPosition, goesOnWithoutPosition, isPositionWanted } from './position.ts';

export type Method = 'GET' | 'POST';
export type StopReason = 'network' | 'poor' | 'gps' | 'session' | 'errors';

/** A request that gave no usable answer. The user has been told already. */
export class RequestStopped extends Error {
  constructor(
    readonly reason: StopReason,
    readonly answer?: Answer,
  ) {
    super(`Request stopped: ${reason}`);
  }
}

/** Tells the user of a failure, after the words that say where. What stopped a request he knows already. */
export function tellFailure(error: unknown, words = ''): void {
  if (error instanceof RequestStopped) return;
  plainAlert(words + messageOf(error));
  writeLog((error instanceof Error && error.stack) || messageOf(error));
}

export interface OfflineRequest {
  method: Method;
  url: string;
  envelope: DynamicHashMap;
}

/** Takes the requests of offline-enabled editors; `send` asks the server after all. */
export type OfflineRoad = (request: OfflineRequest, send: () => Promise<Answer>) => Promise<Answer>;

let offlineRoad: OfflineRoad | undefined;

export function registerOfflineRoad(road: OfflineRoad): void {
  offlineRoad = road;
}

/**
 * Asks an address as it stands: no busy indicator, no position, no check of the answer. A text as body is form data.
 * Rejects when nothing comes back, or comes too late for the user who has asked.
 */
export async function plainRequest(
  method: Method,
  url: string,
  options: Pick<RequestInit, 'body' | 'headers' | 'signal'> = {},
): Promise<Answer> {
  const headers = new Headers(options.headers);
  if (typeof options.body === 'string' && !headers.has('Content-Type'))
    headers.set('Content-Type', 'application/x-www-form-urlencoded');
  const { userId } = VeltoConstants;
  const response = await fetch(url, { credentials: 'include', method, ...options, headers });
  const answer = { status: response.status, text: await response.text() };
  // Who has signed in since would see and keep it as his own.
  if (userId && userId !== VeltoConstants.userId) throw new RequestStopped('session');
  return answer;
}

/** So long the server may take over what can be asked again: nobody waits for ever behind the busy indicator. */
const patience = 180_000;

/** Whether the network is too weak to work on. */
export async function isNetworkPoor(): Promise<boolean> {
  try {
    return isPoor(await nativeShell.checkBandwidth());
  } catch {
    return nativeShell.connectionType() === 'none';
  }
}

/** What an editor gets when it finishes on a poor network: nothing has been sent. */
const notFinished: Answer = {
  status: 200,
  text:
    '<?xml version="1.0"?><Root><Header><editFlag>null</editFlag></Header><Errors></Errors>' +
    '<Detail1>endTransactionWizard</Detail1></Root>',
};

let networkWarning: Promise<boolean> | undefined;

/** One question for all requests that lose the network together; OK tries again. */
function warnOfNetwork(): Promise<boolean> {
  return (networkWarning ??= VeltoAlertBox.getInstance()
    .showConfirm('This functionality requires network connection. \nPlease connect and try again', 'Warning')
    .finally(() => (networkWarning = undefined)));
}

/** Takes a request of the app to the server and gives the checked answer. Each request has a builder of its own. */
export class VeltoRequestBuilder {
  /** Shows the busy indicator while the request runs. */
  showLoading = true;
  takeError?: TakeError;
  /** Ends the request like a lost network. */
  signal?: AbortSignal;
  /** Asking again does no harm. What only reads needs not say so. */
  isRepeatable: boolean;
  private busy = false;

  constructor(
    readonly method: Method,
    readonly url: string,
  ) {
    this.isRepeatable = method === 'GET';
  }

  sendDataRequest(data: string): Promise<Answer> {
    return this.sendMapRequest(DynamicHashMap.of<string | null>({ REQUEST_DATA: data }));
  }

  async sendMapRequest(envelope: DynamicHashMap): Promise<Answer> {
    const state = VeltoGlobal.getInstance();
    const staysOffline = isTrue(envelope.get('OFFLINE_ENABLED')) && !state.keepOnline && !state.isHostedMode();
    const send = () => this.send(envelope);
    this.setBusy(true);
    try {
      if (!offlineRoad || !staysOffline) return await send();
      return await offlineRoad({ method: this.method, url: this.url, envelope }, send);
    } finally {
      this.setBusy(false);
    }
  }

  /** The request holds at most one level of the busy stack, and none while the user is asked something. */
  private setBusy(busy: boolean): void {
    if (!this.showLoading || busy === this.busy) return;
    this.busy = busy;
    VeltoGlobal.getInstance().setLoading(busy);
  }

  private async send(envelope: DynamicHashMap): Promise<Answer> {
    VeltoConstants.GEO_POS_OPTION = (await VeltoStorage.getItem('GEO_POS_OPTION')) || VeltoConstants.GEO_POS_OPTION;
    const automatic = VeltoGlobal.getInstance().connectionMode === 'AUTO';
    const finishes = equalsIgnoreCase(envelope.get('METHOD_NAME'), 'endTransaction');
    if (isTrue(envelope.get('OFFLINE_ENABLED')) && (automatic || finishes) && (await this.findsPoorNetwork())) {
      if (!automatic) return notFinished;
      this.setBusy(false);
      plainAlert('Poor Network');
      throw new RequestStopped('poor');
    }
    if (isPositionWanted()) await this.waitForPosition();
    return this.exchange(envelope);
  }

  private async findsPoorNetwork(): Promise<boolean> {
    const text = busyStack.info;
    busyStack.setInfo('Checking Bandwidth');
    try {
      return await isNetworkPoor();
    } finally {
      busyStack.setInfo(text);
    }
  }

  private async waitForPosition(): Promise<void> {
    try {
      await findPosition();
    } catch (error) {
      this.setBusy(false);
      if (!(await goesOnWithoutPosition(error))) throw new RequestStopped('gps');
    }
  }

  private async exchange(envelope: DynamicHashMap): Promise<Answer> {
    this.setBusy(true);
    const session = currentSession();
    const inBackground = isTrue(envelope.get('IS_BACKGROUND_SYNC'));
    // An address that is none fails here, not as a lost network.
    const { href } = new URL(await appendDeviceParams(this.url), document.baseURI);
    const body = this.method === 'POST' ? (envelope.get('REQUEST_DATA') ?? '') : undefined;
    const ask = async () => {
      if (!(await hasSession())) return { status: 200, text: sessionCodes[0] };
      const signal = this.signal ?? (this.isRepeatable ? AbortSignal.timeout(patience) : undefined);
      return plainRequest(this.method, href, { body, signal });
    };
    const answer = await ask().catch((error) => {
      if (error instanceof RequestStopped) throw error;
      writeLog(`No answer from the server: ${messageOf(error)}`);
      return null;
    });
    this.setBusy(false);
    if (inBackground || !answer) VeltoGlobal.getInstance().backgroundSync = answer !== null;
    if (!answer) {
      if (inBackground || !(await warnOfNetwork())) throw new RequestStopped('network');
      return this.exchange(envelope);
    }
    const refusal = refusalOf(answer, this.takeError, session);
    if (refusal) throw new RequestStopped(refusal, answer);
    return answer;
  }
}
