import { buildQueryString, foreignPage, isWebPage, messageOf, writeLog } from '../../base/index.ts';
import { reportsErrors, SuiteFailure, tellsSessionEnd, type Answer } from '../../contract/index.ts';
import { readServerError, type DocumentQuestion } from '../../plugins/core/index.ts';

const invalidDocument = 'ERR_MSG :INVALID_DOCUMENT';
const sessionOver = 'Session timeout, can not continue.';
/** How long to wait for an answer. A file may take any time; the user can stop it. */
const patience = 180_000;

type Parameters = NonNullable<DocumentQuestion['parameters']>;

/** `fetch` reports no upload progress. */
function upload(address: string, { form, signal, onProgress }: DocumentQuestion): Promise<Answer> {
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

async function exchange(address: string, question: DocumentQuestion, isFile: boolean): Promise<Answer> {
  const { method = 'GET', form, carry, signal } = question;
  if (carry) return carry(address);
  if (form) return upload(address, question);
  const leaving = new AbortController();
  const timer = setTimeout(() => leaving.abort(), patience);
  signal?.addEventListener('abort', () => leaving.abort());
  signal?.throwIfAborted();
  try {
    const response = await fetch(address, { method, credentials: 'include', signal: leaving.signal });
    const file = isFile ? await response.blob() : undefined;
    const isText = !file || /^text\/|xml|json/.test(file.type);
    return { status: response.status, text: isText ? await (file ?? response).text() : '', file };
  } finally {
    clearTimeout(timer);
  }
}

/** Throws an error with a message for the user when the answer cannot be used. */
function check(answer: Answer, { parameters = {} }: DocumentQuestion): void {
  const { status, text } = answer;
  const isFile = answer.file !== undefined;
  // Removing a document has a message of its own for this.
  const isRefused = text.includes(invalidDocument) && parameters.ACTION !== 'REMOVE_ATTACHMENT';
  if (tellsSessionEnd(text, isFile) || isRefused) throw new SuiteFailure('session', { words: sessionOver, answer });
  if (status < 200 || status > 299) {
    const words = `The server has not answered (status ${status}). Please try again.`;
    throw new SuiteFailure('answer', { words, answer });
  }
  if (isWebPage(text)) throw new SuiteFailure('answer', { words: foreignPage, answer });
  if (reportsErrors(text, isFile))
    throw new SuiteFailure('errors', { words: readServerError(text)?.message || true, answer });
}

/** Requests to the server that a plugin's options name. The page's own session goes along. */
export class SuiteRequests {
  constructor(private readonly host: string) {}

  addressOf = (servlet: string, parameters: Parameters = {}): string => {
    const told = Object.entries(parameters).filter(([, value]) => value !== undefined);
    const query = buildQueryString(told.map(([name, value]) => [name, value === null ? null : String(value)]));
    return `${this.host}/tarvex/${servlet}${query && '?'}${query}`;
  };

  private async send(question: DocumentQuestion, isFile = false): Promise<Answer> {
    const { servlet, parameters, signal } = question;
    const answer = await exchange(this.addressOf(servlet, parameters), question, isFile).catch((error) => {
      if (error instanceof SuiteFailure || question.carry) throw error;
      if (!signal?.aborted) writeLog(`No answer from the server: ${messageOf(error)}`);
      throw new SuiteFailure('network', { words: signal?.aborted ? undefined : true });
    });
    check(answer, question);
    return answer;
  }

  ask = async (question: DocumentQuestion): Promise<string> => (await this.send(question)).text;
  askFile = async (question: DocumentQuestion): Promise<Blob> => (await this.send(question, true)).file ?? new Blob();
}
