import { h } from '../kit/index.ts';
import { isSuiteAddress } from '../net/index.ts';

/**
 * Sandbox rights of a page from another server. It may do everything in its frame, but not replace the app around it.
 */
const guestRights = 'allow-scripts allow-same-origin allow-forms allow-modals allow-popups allow-downloads';

/** A frame with a page of the suite, or of another server. It stays empty without an address. */
export function createPageFrame(
  address: string,
  attributes: { title: string; class: string; id?: string },
): HTMLElement {
  const frame = h('iframe', attributes);
  if (!isSuiteAddress(address)) frame.setAttribute('sandbox', guestRights);
  if (address) frame.src = address;
  return frame;
}
