import { readText } from '../../base/index.ts';
import { errorWords, readErrors, reportsErrors, SuiteFailure, tellsSessionEnd } from '../../contract/index.ts';

/** Greatest size in bytes of an answer that refuses a file. */
const longestRefusal = 10_000;

/** Throws if a file only holds the suite's refusal. Servers also send that under the type of the file. */
export async function throwIfRefusal(file: Blob): Promise<void> {
  if (file.size > longestRefusal) return;
  const text = await readText(file);
  const isFile = true;
  if (tellsSessionEnd(text, isFile)) throw new SuiteFailure('session', { words: true });
  if (!reportsErrors(text, isFile)) return;
  // The value true stands for the usual message.
  throw new SuiteFailure('errors', { words: readErrors(text, isFile).map(errorWords).join('\n') || true });
}
