import { buildQueryString, dummyInt } from '../base/index.ts';
import { getHostUrl } from './address.ts';
import type { Answer } from './failure.ts';
import type { Method } from './plain.ts';
import { VeltoRequestBuilder, type RequestOptions } from './request.ts';

/** Values as they are: each is encoded once, here. What is undefined is left out. */
export type Parameters = Record<string, string | number | boolean | null | undefined>;

export const queryOf = (parameters: Parameters): string =>
  buildQueryString(
    Object.entries(parameters)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name, value === null ? null : String(value)]),
  );

/** A question to the suite, for `askSuite` and `askFile`. */
export interface SuiteQuestion extends Omit<RequestOptions, 'isFile' | 'headers'> {
  /** Path below /tarvex/. Addresses that the server tells may stand here as they are: "/a/b.json", "https://…". */
  servlet: string;
  parameters?: Parameters;
  /** By default POST for a question with a form or JSON, else GET. A POST carries its parameters in the body. */
  method?: Method;
  /** Form with files for the suite. The parameters travel in the address then. */
  form?: FormData;
  /** Body that is sent as JSON; null leaves the body empty. The parameters travel in the address then, too. */
  json?: unknown;
}

/** Address of a picture or page of the suite, named as in a question to it. */
export function suiteAddress(servlet: string, parameters: Parameters = {}): string {
  const query = queryOf(parameters);
  const isWhole = /^[a-z]+:/i.test(servlet);
  const folder = isWhole ? '' : getHostUrl() + (servlet.startsWith('/') ? '' : '/tarvex/');
  return `${folder}${servlet}${query && (servlet.includes('?') ? '&' : '?')}${query}`;
}

function ask(question: SuiteQuestion, isFile = false): Promise<Answer> {
  const { servlet, parameters = {}, form, json, ...rest } = question;
  const isJson = json !== undefined;
  const { method = form || isJson ? 'POST' : 'GET', ...options } = rest;
  const inBody = method === 'POST' && !form && !isJson && !options.carry;
  // The time in the address keeps caches from answering.
  const inAddress = method === 'GET' ? { dummyInt: dummyInt(), ...parameters } : parameters;
  const request = new VeltoRequestBuilder(method, suiteAddress(servlet, inBody ? {} : inAddress), {
    ...options,
    isFile,
    headers: isJson ? { 'Content-Type': 'application/json' } : undefined,
  });
  const content = json === null ? '' : isJson ? JSON.stringify(json) : form;
  return request.sendDataRequest(inBody ? queryOf(parameters) : content);
}

/**
 * Asks the suite's server and gives the text that it answers. It waits for the session, and throws a `SuiteFailure`
 * where there is no answer that can be used; `tellFailure` tells the user what he doesn't know yet.
 */
export const askSuite = async (question: SuiteQuestion): Promise<string> => (await ask(question)).text;

/** Asks the suite's server for a file. */
export const askFile = async (question: SuiteQuestion): Promise<Blob> => (await ask(question, true)).file ?? new Blob();
