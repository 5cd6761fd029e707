import { SuiteFailure, askForChange, isOffline } from '../../net/index.ts';
import { cachedSource, SuiteAnswer } from '../../objects/index.ts';
import {
  expectContent,
  expectNoRefusal,
  parseRecords,
  socialNumbers,
  socialServlet,
  type AfterLoss,
} from '../../contract/index.ts';

type Parameters = Record<string, string | number>;

const noAnswer = () => new SuiteFailure('answer', { words: 'The server has not answered. Please try again.' });

/** Reads an answer by a function that may throw a `SyntaxError`. The user then gets a message in plain words. */
export function readAnswer<Answer>(text: string, read: (text: string) => Answer): Answer {
  try {
    return read(text);
  } catch (error) {
    throw error instanceof SyntaxError ? noAnswer() : error;
  }
}

/** Reads an answer with data. Throws if the suite says no in it. */
export function parseJson<Answer>(text: string): Answer {
  expectNoRefusal(expectContent(text));
  return readAnswer(text, (json) => parseRecords(json, socialNumbers) as Answer);
}

/** Returns the records of a list. The suite may leave out an empty list, and write a single record without one. */
export const listOf = <Row>(list: Row[] | Row | '' | undefined): Row[] => [list || []].flat() as Row[];

function isJson(text: string): boolean {
  try {
    return typeof parseJson(text) === 'object';
  } catch {
    return false;
  }
}

/** A list that `reload` or `get` loads from the server. The device keeps the last answer under the given name. */
export const cachedList = <Answer, Row>(
  name: string,
  servlet: string,
  parameters: Parameters,
  read: (answer: Answer) => readonly Row[],
): SuiteAnswer<readonly Row[]> =>
  new SuiteAnswer(
    cachedSource({ name, servlet, parameters, isUsable: isJson }, (text) =>
      read(parseRecords(text, socialNumbers) as Answer),
    ),
  );

/** Asks the server whether a list has such a record now. Throws if the server does not answer. */
export async function hasRecord<Row>(
  list: SuiteAnswer<readonly Row[]>,
  isWanted: (record: Row) => boolean,
): Promise<boolean> {
  await list.reload();
  if (list.failure !== null) throw new Error(list.failure);
  return (await list.get()).some(isWanted);
}

/**
 * Returns the function that looks for a new record after a lost answer. Equal records that the device's copy of the
 * list already holds do not count.
 */
export async function lookForNew<Row>(
  list: SuiteAnswer<readonly Row[]>,
  idOf: (record: Row) => string,
  isSent: (record: Row) => boolean,
): Promise<AfterLoss> {
  await list.loadCopy();
  const earlierIds = new Set(list.value?.map(idOf));
  return () => hasRecord(list, (record) => isSent(record) && !earlierIds.has(idOf(record)));
}

export function throwIfOffline(): void {
  if (isOffline()) throw new SuiteFailure('network', { words: 'This needs a network connection.' });
}

/** Changes that the suite takes by POST. It takes all others by GET. */
const postedChanges = ['DELETE_COLLAB_POST', 'MAKE_COMMENT', 'SAVE_POST'];

/** Sends a change. If the server refuses it or does not answer, throws an error with a message for the user. */
export async function sendChange(
  action: string,
  parameters: Parameters,
  afterLoss: AfterLoss,
  servlet = socialServlet,
): Promise<string> {
  throwIfOffline();
  const method = postedChanges.includes(action) ? 'POST' : 'GET';
  return askForChange(
    { servlet, method, parameters: { action, ...parameters }, patience: 30_000, quiet: true },
    afterLoss,
  );
}
