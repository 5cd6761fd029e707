import { mdiAccountCircle } from '@mdi/js';
import { getRandomNumber } from '../../base/index.ts';
import { socialServlet } from '../../contract/index.ts';
import { h, icon } from '../../kit/index.ts';
import { refuseServerError, type Surroundings } from '../../plugins/core/index.ts';

/**
 * Sends a request about shares, comments or users. Throws an error with a message for the user when the server refuses.
 */
export async function askPeople(
  surroundings: Surroundings,
  action: string,
  parameters: Record<string, string | number | boolean>,
): Promise<string> {
  const question = { servlet: socialServlet, method: 'POST', quiet: true } as const;
  return refuseServerError(await surroundings.ask({ ...question, parameters: { action, ...parameters } }));
}

/** Creates an id for a share or a comment, by which the server recognises one that is sent again. */
export const newReference = (): string => `X${Date.now().toString(36)}${getRandomNumber().toString(36)}`;

export const userPictureAddress = (userId: string, { addressOf }: Pick<Surroundings, 'addressOf'>): string =>
  addressOf(`resource/images/users/${encodeURIComponent(userId.trim())}.png`);

/** The name stands beside it, so the picture tells nothing to a screen reader. */
export function createUserPicture(userId: string, surroundings: Surroundings): HTMLElement {
  const picture = h('img', { class: 'comment-user-icon', alt: '', src: userPictureAddress(userId, surroundings) });
  const sign = () => picture.replaceWith(h('span', { class: 'comment-user-icon' }, icon(mdiAccountCircle)));
  picture.addEventListener('error', sign, { once: true });
  return picture;
}
