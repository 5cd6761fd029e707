import { isWebPage, parseXml, webPageMessage } from '../base/index.ts';
import { errorWords, noReason, readErrors, refusedResult, reportsErrors } from './errors.ts';
import { SuiteFailure, unclearOutcome } from './failure.ts';

/** Words with which the suite says no, as its whole answer. */
const refusal = /^(false|fail(ed|ure)?|error|unsuccessful|no?)$/i;
/** Words with which it says only yes, and codes of saved records. There is nothing in them to show. */
const consent = /^(|true|success(ful(ly)?)?|ok|done|updated|yes|y|null|\S*\d\S*)$/i;
const notDone = 'The server has not done this. Please try again.';

const halfAnswer = () =>
  new SuiteFailure('answer', {
    words: 'The server has sent only a part of its answer. Please look before you try again.',
  });

/** Members and elements that may hold the result of a change, and those that may hold the reason of a refusal. */
const wholeText = 'whole text';
const resultNames = ['result', 'status', 'success', wholeText];
const reasonNames = ['error', 'message', 'msg', 'description', 'errormsg'];

type Fields = [name: string, value: unknown][];

/**
 * Returns the outermost fields of an answer in XML or JSON; undefined for an answer in plain words. Where XML has no
 * element for the result, its whole text is the result: `<Root>false</Root>`.
 */
function readFields(text: string): Fields | undefined {
  try {
    if (text.startsWith('<')) {
      const { documentElement: root } = parseXml(text);
      const fields = [root, ...root.children].map(({ tagName, children, textContent }): Fields[number] => [
        tagName,
        children.length ? undefined : textContent,
      ]);
      return [...fields, [wholeText, root.textContent]];
    }
    if (/^[{[]/.test(text)) return Object.entries(JSON.parse(text) as object);
  } catch {
    throw halfAnswer();
  }
  return undefined;
}

const findText = (fields: Fields, names: string[]): string | undefined => {
  const found = fields.find(
    ([name, value]) => names.includes(name.toLowerCase()) && ['string', 'boolean', 'number'].includes(typeof value),
  );
  return found && String(found[1]).trim();
};

/**
 * Reads the answer to a change. Throws if the suite refuses it (the reason is then "errors"), if only a part of the
 * answer has come, or if a web page came in its place. A `result` with other words says neither yes nor no: the reason
 * is then "unclear". Otherwise the change counts as made. The function returns the suite's own sentence, which the
 * caller shows, since it may say otherwise; the empty text if there is none.
 */
export function expectNoRefusal(answer: string): string {
  const text = answer.trim();
  if (isWebPage(text)) throw new SuiteFailure('answer', { words: webPageMessage });
  if (reportsErrors(text)) {
    const reasons = readErrors(text).map(errorWords).filter(Boolean).join('\n');
    throw new SuiteFailure('errors', { words: reasons || true });
  }
  const fields = readFields(text);
  if (fields) {
    // Only an answer to a change says no by this element, because records may have such a column.
    const error = text.startsWith('<') ? (findText(fields, ['error']) ?? '') : '';
    if (error && !noReason.test(error)) throw new SuiteFailure('errors', { words: error });
    if (refusedResult.test(findText(fields, resultNames) ?? '')) {
      const reason = findText(fields, reasonNames) ?? '';
      throw new SuiteFailure('errors', { words: reason && !refusedResult.test(reason) ? reason : notDone });
    }
    const result = findText(fields, ['result']) ?? '';
    if (!consent.test(result)) throw new SuiteFailure('unclear', { words: `${result}\n${unclearOutcome}` });
    return '';
  }
  const words = text.replace(/^"(.*)"$/s, '$1').trim();
  if (refusal.test(words)) throw new SuiteFailure('errors', { words: notDone });
  if (consent.test(words)) return '';
  if ('success'.startsWith(words.toLowerCase())) throw halfAnswer();
  return words;
}

/**
 * Reads the answer to a change that has been sent, as `expectNoRefusal` does. An answer that cannot be read leaves open
 * whether the change was made: the reason is then "unclear".
 */
export function readOutcome(text: string): string {
  try {
    return expectNoRefusal(text);
  } catch (error) {
    if (!(error instanceof SuiteFailure) || error.reason !== 'answer') throw error;
    throw new SuiteFailure('unclear', { words: error.message, answer: { status: 200, text } });
  }
}

/**
 * Returns the answer to a request for data. Throws if the suite says no, or nothing: where an empty answer means that
 * there are no data, the caller asks for that before.
 */
export function expectContent(answer: string): string {
  if (refusal.test(answer.trim())) throw new SuiteFailure('errors', { words: true });
  if (!answer.trim()) throw new SuiteFailure('answer', { words: true });
  return answer;
}

/**
 * Reads the answer to a change that the suite confirms by an agreed word. Throws if the answer lacks it as a whole
 * word, since "Unsuccessful" confirms nothing. The server's own sentence is then the reason.
 */
export function expectWord(answer: string, word: string): void {
  const words = expectNoRefusal(answer);
  if (new RegExp(`(^|[^\\p{L}\\d])${word}($|[^\\p{L}\\d])`, 'iu').test(answer)) return;
  throw new SuiteFailure('answer', { words: words || notDone });
}
