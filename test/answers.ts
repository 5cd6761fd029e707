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
