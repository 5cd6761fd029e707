// Requests that only the sign-in sends, while there is no session yet.
import { suiteAddress, queryOf, type Parameters } from '../ask.ts';
import { throwIfFailed } from '../answers.ts';
import { plainRequest, type Method } from '../plain.ts';

export { whileOthersWait } from '../request.ts';
export { waitForSession } from '../session.ts';

/** Longest time to wait for an answer, in milliseconds. It is short, because every other request may be waiting. */
const patience = 20_000;

/**
 * Asks the suite without waiting for a session, and without a message to the user. The caller reads from the answer
 * what the server has refused.
 */
export async function askWithoutSession(
  servlet: string,
  parameters: Parameters = {},
  method: Method = 'GET',
): Promise<string> {
  const inBody = method === 'POST';
  const answer = await plainRequest(method, suiteAddress(servlet, inBody ? {} : parameters), {
    body: inBody ? queryOf(parameters) : undefined,
    signal: AbortSignal.timeout(patience),
  });
  throwIfFailed(answer);
  return answer.text;
}
