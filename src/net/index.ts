export * from './start-checks.ts';
import { errorMarker, sessionCodes } from '../contract/index.ts';
import { busyStack, isTrue, VeltoConstants, VeltoGlobal, type DynamicHashMap } from '../base/index.ts';

export interface Answer {
  status: number;
  text: string;
}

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

/** Address of the server in front of every path: scheme, host and port. */
export const getHostUrl = (): string => VeltoConstants.hostUrl ?? '';

export interface OfflineRequest {
  method: 'GET' | 'POST';
  url: string;
  envelope: DynamicHashMap;
}

/** Takes the requests of offline-enabled editors; `send` asks the server after all. */
export type OfflineRoad = (request: OfflineRequest, send: () => Promise<Answer>) => Promise<Answer>;

let offlineRoad: OfflineRoad | undefined;

export function registerOfflineRoad(road: OfflineRoad): void {
  offlineRoad = road;
}

/** Takes every request of the app to the server. */
export class VeltoRequestBuilder {
  /** Shows the busy indicator while the request runs. */
  showLoading = true;

  constructor(
    readonly method: 'GET' | 'POST',
    readonly url: string,
  ) {}

  async sendMapRequest(envelope: DynamicHashMap): Promise<Answer> {
    const send = () => this.send(envelope);
    const keepsOffline = isTrue(envelope.get('OFFLINE_ENABLED')) && !VeltoGlobal.getInstance().isHostedMode();
    if (offlineRoad && keepsOffline) return offlineRoad({ method: this.method, url: this.url, envelope }, send);
    return send();
  }

  private async send(envelope: DynamicHashMap): Promise<Answer> {
    if (this.showLoading) busyStack.push();
    try {
      const response = await fetch(this.url.startsWith('/') ? getHostUrl() + this.url : this.url, {
        method: this.method,
        body: this.method === 'POST' ? (envelope.get('REQUEST_DATA') ?? '') : undefined,
        headers: this.method === 'POST' ? { 'Content-Type': 'application/x-www-form-urlencoded' } : {},
        credentials: 'include',
      }).catch(() => {
        throw new RequestStopped('network');
      });
      const answer = { status: response.status, text: await response.text() };
      if (sessionCodes.some((code) => answer.text.includes(code))) throw new RequestStopped('session', answer);
      if (answer.text.includes(errorMarker)) throw new RequestStopped('errors', answer);
      return answer;
    } finally {
      if (this.showLoading) busyStack.pop();
    }
  }

  sendDataRequest(data: string): Promise<Answer> {
    return this.sendMapRequest(new Map([['REQUEST_DATA', data]]) as DynamicHashMap);
  }
}
