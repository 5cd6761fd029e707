import { VeltoGlobal } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { downloadPicture, findPicture, suiteAddress } from '../../net/index.ts';

const addressOf = (fileName: string) => suiteAddress(`images/menuImages/mob/${encodeURIComponent(fileName)}`);

const kept = new Map<string, string>();

/**
 * Address of the device's own copy, so that the menu looks the same without a network. The folder goes with each update
 * of the app.
 */
async function keep(fileName: string): Promise<string> {
  const path = `base/menuImages/${encodeURIComponent(fileName)}`;
  let picture = await findPicture(path);
  if (!picture) {
    await downloadPicture(addressOf(fileName), path);
    picture = await findPicture(path);
  }
  if (picture) kept.set(fileName, picture);
  return picture ?? addressOf(fileName);
}

async function find({ imageFileName: fileName, clientImgPath }: MenuEntry): Promise<string> {
  if (VeltoGlobal.getInstance().isHostedMode() || !fileName) return clientImgPath || addressOf(fileName);
  return kept.get(fileName) ?? keep(fileName).catch(() => addressOf(fileName));
}

/** An entry's picture. A plain one stands in its place until it has come, and where there is none. */
export function menuPicture(entry: MenuEntry): HTMLElement {
  const plain = h('span', { class: 'iconListImage' });
  if (!entry.imageFileName && !entry.clientImgPath) return plain;
  const image = h('img', { class: 'menuImg', alt: '' });
  const others = [addressOf('errMenu.png')];
  image.addEventListener('error', () => {
    const other = others.pop();
    if (other) image.src = other;
    else image.replaceWith(plain);
  });
  void find(entry).then((address) => {
    entry.clientImgPath = image.src = address;
    plain.replaceWith(image);
  });
  return plain;
}

/** Tells that the user may use an entry for a while only. */
export const grantedBadge = (): HTMLElement =>
  h('img', { class: 'menu-badge', src: addressOf('grant_access.png'), alt: 'Access granted' });
