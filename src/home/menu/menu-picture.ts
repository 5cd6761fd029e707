import { VeltoGlobal } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { downloadPicture, findPicture, showPicture, suiteAddress } from '../../net/index.ts';

const addressOf = (fileName: string) => suiteAddress(`images/menuImages/mob/${encodeURIComponent(fileName)}`);

/** Addresses of the device's copies, by file name. */
const copyAddresses = new Map<string, string>();

/**
 * Returns the address of the device's copy of a picture, which shows it without a network. Downloads the picture if
 * there is no copy, for instance after an update of the app, which deletes the folder.
 */
async function findCopy(fileName: string): Promise<string> {
  const path = `base/menuImages/${encodeURIComponent(fileName)}`;
  let picture = await findPicture(path);
  if (!picture) {
    await downloadPicture(addressOf(fileName), path);
    picture = await findPicture(path);
  }
  if (picture) copyAddresses.set(fileName, picture);
  return picture ?? addressOf(fileName);
}

async function findAddress({ imageFileName: fileName, clientImgPath }: MenuEntry): Promise<string> {
  if (VeltoGlobal.getInstance().isHostedMode() || !fileName) return clientImgPath || addressOf(fileName);
  return copyAddresses.get(fileName) ?? findCopy(fileName).catch(() => addressOf(fileName));
}

/** An entry's picture. A placeholder is shown until it is loaded, or if the entry has none. */
export function menuPicture(entry: MenuEntry): HTMLElement {
  const placeholder = h('span', { class: 'iconListImage' });
  if (!entry.imageFileName && !entry.clientImgPath) return placeholder;
  const image = h('img', { class: 'menuImg', alt: '' });
  const fallbacks = [addressOf('errMenu.png')];
  image.addEventListener('error', () => {
    const fallback = fallbacks.pop();
    if (fallback) showPicture(image, fallback);
    else image.replaceWith(placeholder);
  });
  image.addEventListener('load', () => placeholder.replaceWith(image));
  void findAddress(entry).then((address) => {
    entry.clientImgPath = address;
    showPicture(image, address);
  });
  return placeholder;
}

/** Marks an entry that the user may open for a limited time only. */
export const grantedBadge = (): HTMLElement =>
  h('img', { class: 'menu-badge', src: addressOf('grant_access.png'), alt: 'Access granted' });
