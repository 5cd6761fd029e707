import { getRandomNumber } from '../../base/index.ts';
import { socialServlet } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { throwIfServerError, type Surroundings } from '../../plugins/core/index.ts';
import { VeltoPluginResources } from '../look/index.ts';

/**
 * Sends a request about shares, comments or users. Throws an error with a message for the user when the server refuses.
 */
export async function askPeople(
  surroundings: Surroundings,
  action: string,
  parameters: Record<string, string | number | boolean>,
): Promise<string> {
  // The suite takes requests about comments by POST, all others by GET.
  const method = action.includes('COMMENT') ? 'POST' : 'GET';
  const request = { servlet: socialServlet, method, quiet: true } as const;
  return throwIfServerError(await surroundings.ask({ ...request, parameters: { action, ...parameters } }));
}

/** Creates an id for a share or a comment, by which the server recognises one that is sent again. */
export const newReference = (): string => `X${Date.now().toString(36)}${getRandomNumber().toString(36)}`;

export const userPictureAddress = (userId: string, { addressOf }: Pick<Surroundings, 'addressOf'>): string =>
  addressOf(`resource/images/users/${encodeURIComponent(userId.trim())}.png`);

/** Creates a user's picture. It has no text for screen readers, because the user's name stands beside it. */
export function createUserPicture(userId: string, surroundings: Surroundings, style: string): HTMLImageElement {
  const picture = h('img', { class: style, alt: '', src: userPictureAddress(userId, surroundings) });
  const replace = () => (picture.src = VeltoPluginResources.getResource('getDefaultUserIcon').uri);
  picture.addEventListener('error', replace, { once: true });
  return picture;
}
