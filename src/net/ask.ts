import { buildQueryString, dummyInt, plainAlert } from '../base/index.ts';
import { longestAddress, readOutcome, sendChangeOnce, type AfterLoss } from '../contract/index.ts';
import { getHostUrl } from './address.ts';
import type { Answer } from './failure.ts';
import type { BackgroundWork } from './background.ts';
import type { Method } from './plain.ts';
import { VeltoRequestBuilder, type RequestOptions } from './request.ts';

/** Parameters of a request, not encoded: `queryOf` does that once. Undefined ones are left out. */
export type Parameters = Record<string, string | number | boolean | null | undefined>;

export const queryOf = (parameters: Parameters): string =>
  buildQueryString(
    Object.entries(parameters)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name, value === null ? null : String(value)]),
  );

/** A request to the suite, for `askSuite` and `askFile`. */
export interface SuiteQuestion extends Omit<RequestOptions, 'isFile' | 'headers'> {
  /** Path below /tarvex/, or an address as the server gives it: "/a/b.json", "https://…". */
  servlet: string;
  parameters?: Parameters;
  /**
   * By default POST for a request with a form or JSON, else GET. A POST carries its parameters in the body. So does a
   * GET that is too long for an address.
   */
  method?: Method;
  /** Form with files for the suite. The parameters are then part of the address. */
  form?: FormData;
  /** The work to which the request belongs, if the user does not wait for it. */
  background?: BackgroundWork;
  /** Body that is sent as JSON; null leaves the body empty. The parameters are then part of the address, too. */
  json?: unknown;
}

/** Address of a picture or page of the suite; `servlet` is the same as in `SuiteQuestion`. */
export function suiteAddress(servlet: string, parameters: Parameters = {}): string {
  const query = queryOf(parameters);
  const isWhole = /^[a-z]+:/i.test(servlet);
  const folder = isWhole ? '' : getHostUrl() + (servlet.startsWith('/') ? '' : '/tarvex/');
  return `${folder}${servlet}${query && (servlet.includes('?') ? '&' : '?')}${query}`;
}

function ask(question: SuiteQuestion, isFile = false): Promise<Answer> {
  const { servlet, parameters = {}, form, json, background, ...rest } = question;
  const isJson = json !== undefined;
  const { method: askedMethod = form || isJson ? 'POST' : 'GET', ...options } = rest;
  const isTooLong = askedMethod === 'GET' && queryOf(parameters).length > longestAddress;
  const method = isTooLong ? 'POST' : askedMethod;
  const inBody = method === 'POST' && !form && !isJson && !options.sendBy;
  // The time in the address keeps caches from answering. The suite also expects it of changes.
  const time = method === 'GET' || inBody ? { dummyInt: dummyInt() } : {};
  const address = suiteAddress(servlet, { ...time, ...(inBody ? {} : parameters) });
  const request = new VeltoRequestBuilder(method, address, {
    isLongQuestion: isTooLong,
    ...options,
    isFile,
    headers: isJson ? { 'Content-Type': 'application/json' } : undefined,
  });
  const content = json === null ? '' : isJson ? JSON.stringify(json) : form;
  const send = () => request.sendDataRequest(inBody ? queryOf(parameters) : content);
  return background ? background.run(send) : send();
}

/**
 * Asks the suite's server and returns the text of its answer. Waits for the session, and throws a `SuiteFailure` if no
 * usable answer comes. The caller hands that to `tellFailure`, which tells the user unless he knows already.
 */
export const askSuite = async (question: SuiteQuestion): Promise<string> => (await ask(question)).text;

/**
 * Sends a change to the suite's server. Throws if the server refuses it. The user reads the sentence with which the
 * server answers, because it may say that the change is not made.
 *
 * `afterLoss` finds out whether a change was made whose answer got lost. If so, the returned answer is empty.
 */
export function askForChange(question: SuiteQuestion, afterLoss: AfterLoss): Promise<string> {
  const send = async () => {
    // Some changes go out by GET, which is sent again after a lost answer if nothing else is said.
    const answer = await askSuite({ isRepeatable: false, isChange: true, ...question });
    const words = readOutcome(answer);
    if (words) plainAlert(words);
    return answer;
  };
  const { servlet, parameters, json } = question;
  return sendChangeOnce(JSON.stringify([servlet, parameters, json]), send, afterLoss);
}

/** Asks the suite's server for a file. */
export const askFile = async (question: SuiteQuestion): Promise<Blob> => (await ask(question, true)).file ?? new Blob();
