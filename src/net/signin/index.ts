// What the sign-in alone needs: it asks the suite while there is no session yet.
import { suiteAddress, queryOf, type Parameters } from '../ask.ts';
import { refuseFailure } from '../answers.ts';
import { plainRequest, type Method } from '../plain.ts';

export { waitForSession } from '../session.ts';

/** Every other request may be waiting meanwhile. */
const patience = 20_000;

/**
 * Asks the suite without waiting for a session, and without a word to the user. What the server refuses is for the
 * caller to read.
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
  refuseFailure(answer);
  return answer.text;
}
