import { busyStack, whileBusy } from '../../base/index.ts';
import {
  componentCopies,
  expectNoRefusal,
  parseAnswer,
  readOutcome,
  sendChangeOnce,
  type AfterLoss,
  type PageQuestion,
  type SuiteFailure,
} from '../../contract/index.ts';
import { page } from './page.ts';

/** The error for an answer that cannot be read, also for one with status 200. */
export const unreadable = (): Error => new Error('The answer of the server cannot be read. Please try again.');

/** Asks quietly: the page shows no busy sign and no message, because components have their own. */
async function ask<Answer>(question: PageQuestion): Promise<{ text: string; answer: Answer }> {
  const text = await page.askSuite({ quiet: true, ...question });
  let answer: Answer;
  try {
    answer = parseAnswer(text) as Answer;
  } catch {
    throw unreadable();
  }
  // The suite answers `false` to a request that it does not carry out.
  if (answer === false) throw new Error('The server has refused this.');
  return { text, answer };
}

/** Asks the suite and reads its answer. Its errors have words for the user. */
export const askForJson = async <Answer>(question: PageQuestion): Promise<Answer> =>
  (await ask<Answer>(question)).answer;

/** An answer with more characters is drawn before its copy is stored, which would take as long as the drawing. */
const longAnswer = 50_000;

/**
 * Asks the suite for data and keeps a copy of the answer under a key. `read` throws if there are no data in the answer,
 * a refusal for instance: then the earlier copy stays.
 */
export async function askAndKeep<Data>(
  question: PageQuestion,
  copyKey: string,
  read: (answer: unknown) => Data,
): Promise<Data> {
  const { text, answer } = await ask<unknown>(question);
  const data = read(answer);
  const store = () => componentCopies.put(copyKey, text);
  if (text.length > longAnswer) setTimeout(store, 200);
  else store();
  return data;
}

/**
 * Throws if a record that the suite has answered says no, with the suite's reason. A record without a result says
 * nothing against it.
 */
export const throwIfRefused = (answer: object | null): void => void expectNoRefusal(JSON.stringify(answer));

/**
 * Sends a change. Rejects with the suite's reason if it refuses. Resolves to the record in the answer, if there is one,
 * and to the suite's sentence for the user, which may be empty. `afterLoss` finds out whether a change was made whose
 * answer got lost: then there is no record.
 */
export async function askForChange<Answer extends object>(
  question: PageQuestion,
  afterLoss: AfterLoss,
): Promise<{ answer: Partial<Answer>; sentence: string }> {
  const { servlet, parameters, json, reference } = question;
  const key = JSON.stringify([servlet, parameters, json, reference]);
  let sentence = '';
  const send = async () => {
    const text = await page.askSuite({ quiet: true, isChange: true, ...question });
    sentence = readOutcome(text);
    return text;
  };
  const text = await sendChangeOnce(key, send, afterLoss);
  return { answer: text.trim().startsWith('{') ? (parseAnswer(text) as Partial<Answer>) : {}, sentence };
}

/**
 * Runs a save while the page waits: its form can neither be left nor changed under it. When it takes long, the user may
 * stop waiting. `send` hands the signal to its request.
 */
export async function whileSaving<Answer>(
  send: (signal: AbortSignal) => Promise<Answer>,
  info = 'Saving',
): Promise<Answer> {
  const controller = new AbortController();
  const removeWayOut = busyStack.offerWayOut(() => controller.abort());
  try {
    return await whileBusy(() => send(controller.signal), info);
  } catch (error) {
    if (!controller.signal.aborted) throw error;
    throw new Error('The server has not answered yet. Please try again: what has arrived counts once.');
  } finally {
    removeWayOut();
  }
}

/**
 * Whether a request has failed because the server was out of reach. Then an earlier copy may replace the answer, and a
 * change that the server takes once can be sent again later.
 */
export function isOutOfReach(error: unknown): boolean {
  const { reason, answer } = (error ?? {}) as Partial<SuiteFailure>;
  return reason === 'network' || reason === 'poor' || (reason === 'unclear' && !answer);
}
