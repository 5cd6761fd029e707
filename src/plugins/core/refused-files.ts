import { errorWords, readErrors, reportsErrors, SuiteFailure, tellsSessionEnd } from '../../contract/index.ts';

/** Greatest size in bytes of an answer that refuses a file. */
const longestRefusal = 10_000;

/** Throws if a file only holds the suite's refusal. Servers also send that under the type of the file. */
export async function throwIfRefusal(file: Blob): Promise<void> {
  if (file.size > longestRefusal) return;
  const text = await file.text();
  if (tellsSessionEnd(text, true)) throw new SuiteFailure('session', { words: true });
  if (!reportsErrors(text, true)) return;
  throw new SuiteFailure('errors', { words: readErrors(text, true).map(errorWords).join('\n') || true });
}
