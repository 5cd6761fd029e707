import { SuiteFailure } from '../net/index.ts';

const refusals = /^(false|fail(ed|ure)?|error|no?)$/i;

const throwRefusal = (answer: string): never => {
  const isReason = answer !== '' && answer.length < 200 && !answer.startsWith('<') && !refusals.test(answer);
  throw new SuiteFailure('answer', { words: isReason ? answer : 'The server has not done this. Please try again.' });
};

/** Throws unless the answer to a change is "Success". An answer in other words is shown to the user as the reason. */
export function expectSuccess(answer: string): void {
  const text = answer.trim();
  if (text.toLowerCase() !== 'success') throwRefusal(text);
}

/** For changes that the server confirms in several ways: throws only if the answer says no, as "false" or "Failure". */
export function expectNoRefusal(answer: string): void {
  const text = answer.trim();
  if (refusals.test(text)) throwRefusal(text);
}
