import { vi } from 'vitest';
import type { TestSuite } from '../server/for-tests.ts';

/**
 * Changes the suite's answers, as another server might write them. `request` is the address and the body of the request
 * that is answered. Returning null leaves an answer as it is.
 */
export function rewriteAnswers(suite: TestSuite, rewrite: (text: string, request: string) => string | null): void {
  const answer = suite.answer.bind(suite);
  vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    const reply = await answer(request);
    if (typeof reply.body !== 'string') return reply;
    const body = rewrite(reply.body, `${request.url} ${new TextDecoder().decode(request.body)}`);
    return body === null ? reply : { ...reply, body };
  });
}

/**
 * Holds back the requests whose address or body contains a text, until the returned function is called. A test needs no
 * clock by that, which runs too fast on a busy machine.
 */
export function holdRequests(suite: TestSuite, text: string): () => void {
  const answer = suite.answer.bind(suite);
  let release = () => {};
  const isReleased = new Promise<void>((done) => (release = done));
  vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    if (`${request.url} ${new TextDecoder().decode(request.body)}`.includes(text)) await isReleased;
    return answer(request);
  });
  return release;
}
