import { buildQueryString, readText, webPageMessage, isWebPage, messageOf, writeLog } from '../../base/index.ts';
import { isInvalidDocument, reportsErrors, SuiteFailure, tellsSessionEnd, type Answer } from '../../contract/index.ts';
import { readServerError, type PluginRequest } from '../../plugins/core/index.ts';

const sessionEnded = 'Session timeout, can not continue.';
/** Actions whose parameters are sent in the request's body, because they may be too long for an address. */
const bodyActions = ['SAVE_DOC_USAGE_DATA'];
/** Longest time to wait for an answer, in milliseconds. An upload has no limit, because the user can stop it. */
const patience = 180_000;

type Parameters = NonNullable<PluginRequest['parameters']>;

/** Uploads a form. Uses `XMLHttpRequest`, because `fetch` does not report the progress of an upload. */
function upload(address: string, { form, signal, onProgress }: PluginRequest): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('POST', address);
    request.withCredentials = true;
    request.upload.onprogress = ({ loaded, total }) => total && onProgress?.(loaded / total);
    request.onload = () => resolve({ status: request.status, text: request.responseText });
    request.onerror = () => reject(new TypeError('Error while sending request !'));
    request.onabort = () => reject(signal?.reason as Error);
    signal?.addEventListener('abort', () => request.abort());
    signal?.throwIfAborted();
    request.send(form);
  });
}

async function exchange(address: string, request: PluginRequest, isFile: boolean): Promise<Answer> {
  const { method = 'GET', form, sendBy, signal, onProgress } = request;
  if (sendBy) return sendBy(address, { signal, onProgress });
  if (form) return upload(address, request);
  const isInBody = bodyActions.includes(String(request.parameters?.ACTION));
  const [url = '', body] = isInBody ? address.split('?') : [address];
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), patience);
  signal?.addEventListener('abort', () => controller.abort());
  signal?.throwIfAborted();
  try {
    const response = await fetch(url, {
      method,
      body: body === undefined ? undefined : new URLSearchParams(body),
      credentials: 'include',
      signal: controller.signal,
    });
    const file = isFile ? await response.blob() : undefined;
    const isText = !file || /^text\/|xml|json/.test(file.type);
    return { status: response.status, text: isText ? await readText(file ?? response) : '', file };
  } finally {
    clearTimeout(timer);
  }
}

/** Throws a `SuiteFailure` with a message for the user if the answer cannot be used. */
function throwIfUnusable(answer: Answer): void {
  const { status, text } = answer;
  const isFile = answer.file !== undefined;
  if (tellsSessionEnd(text, isFile) || isInvalidDocument(text))
    throw new SuiteFailure('session', { words: sessionEnded, answer });
  if (status < 200 || status > 299) {
    const words = `The server has not answered (status ${status}). Please try again.`;
    throw new SuiteFailure('answer', { words, answer });
  }
  if (isWebPage(text)) throw new SuiteFailure('answer', { words: webPageMessage, answer });
  if (reportsErrors(text, isFile))
    throw new SuiteFailure('errors', { words: readServerError(text)?.message || true, answer });
}

/** Sends requests to the server that a plugin's options name. They use the session of the page. */
export class SuiteRequests {
  constructor(private readonly host: string) {}

  addressOf = (servlet: string, parameters: Parameters = {}): string => {
    const values = Object.entries(parameters).filter(([, value]) => value !== undefined);
    const query = buildQueryString(values.map(([name, value]) => [name, value === null ? null : String(value)]));
    return `${this.host}/tarvex/${servlet}${query && '?'}${query}`;
  };

  private async send(request: PluginRequest, isFile = false): Promise<Answer> {
    const { servlet, parameters, signal } = request;
    const answer = await exchange(this.addressOf(servlet, parameters), request, isFile).catch((error) => {
      if (error instanceof SuiteFailure || request.sendBy) throw error;
      if (!signal?.aborted) writeLog(`No answer from the server: ${messageOf(error)}`);
      throw new SuiteFailure('network', { words: signal?.aborted ? undefined : true });
    });
    throwIfUnusable(answer);
    return answer;
  }

  ask = async (request: PluginRequest): Promise<string> => (await this.send(request)).text;
  askFile = async (request: PluginRequest): Promise<Blob> => (await this.send(request, true)).file ?? new Blob();
}
