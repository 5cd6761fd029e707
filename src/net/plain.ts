import { readText, VeltoConstants } from '../base/index.ts';
import { sessionCodes } from '../contract/index.ts';
import { isSuiteAddress } from './address.ts';
import { SuiteFailure, type Answer } from './failure.ts';

export type Method = 'GET' | 'POST' | 'DELETE';

export interface PlainOptions {
  /** A text is form data. */
  body?: string | FormData;
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** The answer is wanted as a file. */
  isFile?: boolean;
  /** Called with the fraction of the body that has been sent, from 0 to 1. */
  onProgress?: (fraction: number) => void;
}

/** Sends a request by XMLHttpRequest, because `fetch` reports no upload progress. */
function upload(method: Method, url: string, headers: Headers, options: PlainOptions): Promise<Response> {
  const { body, signal, onProgress } = options;
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open(method, url);
    request.withCredentials = true;
    request.responseType = 'blob';
    for (const [name, value] of headers) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => total && onProgress?.(loaded / total);
    request.onload = () => {
      const type = request.getResponseHeader('content-type') ?? '';
      const response = new Response(request.response as Blob, {
        status: request.status,
        headers: { 'content-type': type },
      });
      resolve(Object.defineProperty(response, 'url', { value: request.responseURL }));
    };
    request.onerror = () => reject(new TypeError('The file could not be sent.'));
    request.onabort = () => reject(signal?.reason as Error);
    signal?.addEventListener('abort', () => request.abort());
    signal?.throwIfAborted();
    request.send(body);
  });
}

/** Whether the suite has led a request on to its own sign-in page, because there is no session any more. */
const isSignInPage = (address: string): boolean =>
  address !== '' && new URL(address).pathname === '/tarvex/jsp/login.html' && isSuiteAddress(address);

const isText = (type: string) => /^text\/|xml|json/.test(type);

/**
 * Sends a request as it is: it waits for no session, shows nothing and doesn't check the answer. Rejects if nothing
 * comes back, or if another user has signed in meanwhile.
 */
export async function plainRequest(method: Method, url: string, options: PlainOptions = {}): Promise<Answer> {
  const { body, signal, isFile, onProgress } = options;
  const headers = new Headers(options.headers);
  if (typeof body === 'string' && !headers.has('Content-Type'))
    // Without the encoding, a server of the suite's age reads names with umlauts wrong.
    headers.set('Content-Type', 'application/x-www-form-urlencoded;charset=UTF-8');
  const { userId } = VeltoConstants;
  const response = onProgress
    ? await upload(method, url, headers, options)
    : await fetch(url, { credentials: 'include', method, body, signal, headers });
  // Reads like the suite's own answer when a session has ended.
  if (isSignInPage(response.url)) return { status: 200, text: sessionCodes[0] };
  const answer: Answer = { status: response.status, text: '' };
  if (isFile) answer.file = await response.blob();
  // If an error or a web page comes instead of the file, its text is needed.
  if (!answer.file) answer.text = await readText(response);
  else if (isText(answer.file.type)) answer.text = await readText(answer.file);
  // Another user has signed in meanwhile. He must not see this answer, nor store it.
  if (userId && userId !== VeltoConstants.userId) throw new SuiteFailure('session');
  return answer;
}
