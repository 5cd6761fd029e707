import { buildQueryString } from '../../base/index.ts';
import { checkResponse, getHostUrl, plainRequest } from '../../net/index.ts';

/** Asks a servlet past the request road; null when its answer may not be read, which the user knows by then. */
export async function askServer(servlet: string, params: Record<string, string>): Promise<string | null> {
  const address = `${getHostUrl()}/tarvex/${servlet}?${buildQueryString(Object.entries(params))}`;
  const answer = await plainRequest('POST', address, { body: '' });
  return answer.status === 200 && checkResponse(answer) ? answer.text : null;
}
