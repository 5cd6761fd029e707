/*
 * Both functions return an element at once and let the browser load the image later. If loading
 * fails, a user gets the default image and a group its sign.
 */
import { mdiAccountGroup } from '@mdi/js';
import { documentRequest, documentServlet } from '../../contract/index.ts';
import { h, icon } from '../../kit/index.ts';
import { suiteAddress } from '../../net/index.ts';
import { Resources } from '../../styles/index.ts';

/** A user's picture. Screen readers skip it, because the name stands beside it. */
export function userPicture(userId: string): HTMLImageElement {
  const picture = h('img', { class: 'person-picture', alt: '', loading: 'lazy' });
  // Runs once, because a default image that fails too would otherwise set itself again without
  // end.
  picture.addEventListener('error', () => (picture.src = Resources.defaultUserImage.uri), { once: true });
  picture.src = suiteAddress(`resource/images/users/${encodeURIComponent(userId.trim())}.png`);
  return picture;
}

/** The picture of a group or a circle. */
export function groupPicture(docId: string): HTMLElement {
  const symbol = h('span', { class: 'person-picture group-sign' }, icon(mdiAccountGroup));
  // A blank id gets the sign without a request to the server.
  if (!docId.trim()) return symbol;
  const question = documentRequest(docId.trim(), 'png');
  const picture = h('img', { class: 'person-picture', alt: '', loading: 'lazy' });
  picture.addEventListener('error', () => picture.replaceWith(symbol), { once: true });
  picture.src = suiteAddress(documentServlet, question);
  return picture;
}
