import { buildQueryString } from '../../base/index.ts';
import { checkResponse, getHostUrl, plainRequest } from '../../net/index.ts';

/** A picture or machine that the server tells of, as the phone page reaches it. */
export const addressOf = (told: string): string => (told.startsWith('/') ? getHostUrl() + told : told);

/** Asks a servlet past the request road; null when its answer may not be read, which the user knows by then. */
export async function askServer(servlet: string, params: Record<string, string>): Promise<string | null> {
  const address = `${getHostUrl()}/tarvex/${servlet}?${buildQueryString(Object.entries(params))}`;
  const answer = await plainRequest('POST', address, { body: '' });
  return answer.status === 200 && checkResponse(answer) ? answer.text : null;
}
