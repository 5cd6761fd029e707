import { h } from '../kit/index.ts';
import { isSuiteAddress } from '../net/index.ts';

/** Everything that a page does in its frame; the app around it is not the guest's to replace. */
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
