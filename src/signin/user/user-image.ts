import { Events, messageOf, VeltoConstants, VeltoGlobal, writeLog, writeTraceLog } from '../../base/index.ts';
import { h, Panel, TouchWrapper, Widget } from '../../kit/index.ts';
import { downloadPicture, findPicture, suiteAddress } from '../../net/index.ts';
import { Resources } from '../../styles/index.ts';
import './user-image.css';

const addressOf = (userId: string) => suiteAddress(`resource/images/users/${encodeURIComponent(userId)}.png`);
/** Path of the copy on the device. */
const pathOf = (userId: string) => `${encodeURIComponent(userId)}.png`;

const news = new Events<{ picture: string }>();
let currentPicture = '';

/** Shows a picture as that of the signed-in user on every screen. */
function show(picture: string): void {
  currentPicture = picture;
  news.emit('picture', picture);
}

/** Called at each sign-in and logout. Shows the device's copy at once, then the server's picture. */
export async function showUserImage(): Promise<void> {
  const { userId } = VeltoConstants;
  const state = VeltoGlobal.getInstance();
  if (!state.isSignedIn()) return show('');
  if (state.isHostedMode()) return show(addressOf(userId));
  const showCopy = async () => show((await findPicture(pathOf(userId))) ?? '');
  await showCopy();
  if ((await DownloadUserImage(userId)) && userId === VeltoConstants.userId) await showCopy();
}

/** Copies the server's picture of a user to the device. Returns false if it fails, or in hosted mode. */
export async function DownloadUserImage(userId: string): Promise<boolean> {
  if (VeltoGlobal.getInstance().isHostedMode()) return false;
  try {
    await downloadPicture(addressOf(userId), pathOf(userId));
    return true;
  } catch (error) {
    writeTraceLog(`Exception................DownloadUserImage${messageOf(error)}`);
    return false;
  }
}

export class UserImage extends Widget<HTMLImageElement> {
  constructor(attributes: { id?: string; class: string }) {
    super(h('img', { alt: '', ...attributes }));
    this.show(currentPicture);
    this.onDispose(news.on('picture', (picture) => this.show(picture)));
    // A picture that cannot be shown is replaced on the next screens too.
    this.listen(this.element, 'error', () => currentPicture && show(''));
  }

  private show(picture: string): void {
    this.element.src = picture || Resources.defaultUserImage.uri;
  }
}

/**
 * The user's picture for the header of every screen; a tap opens his panel. A badge shows how many transactions and
 * files the server has refused. A refused transaction stops all automatic runs, so the user must learn of it.
 */
export function initVeltoUserInfo(): Widget {
  const open = async () => (await import('./user-panel.ts')).openUserPanel(button.element);
  const button = new Panel(h('button', { type: 'button', class: 'user-corner', onclick: open }));
  button.add(new UserImage({ id: 'userImageHbId_initVeltouserInfo', class: 'userImage' }));
  const badge = button.add(new Widget(h('span', { class: 'count-badge', 'aria-hidden': true })));
  const showRefused = (count: number) => {
    badge.element.hidden = !count;
    badge.element.textContent = String(count);
    const name = `Signed in as ${VeltoConstants.userName || VeltoConstants.userId}`;
    button.element.title = count ? `${name}. Offline Data: ${count} refused` : name;
  };
  const state = VeltoGlobal.getInstance();
  button.onDispose(state.events.on('refusedCount', showRefused));
  showRefused(state.getRefusedCount());
  return new TouchWrapper(button);
}

/** Whether an address names the user by his whole id: u1 is not u12. */
function isPictureOf(address: string, userId: string): boolean {
  const { pathname, searchParams } = new URL(address, document.baseURI);
  const file = pathname.slice(pathname.lastIndexOf('/') + 1).replace(/\.\w+$/, '');
  return file === encodeURIComponent(userId) || [file, ...searchParams.values()].includes(userId);
}

/** Replaces a user's picture everywhere in the page. */
export function changeProfilePicOfPosts(picture: string, userId: string): void {
  try {
    for (const image of document.querySelectorAll<HTMLImageElement>('img[src]'))
      if (isPictureOf(image.src, userId)) image.src = picture;
    if (userId === VeltoConstants.userId) show(picture);
  } catch (error) {
    writeLog(`Exception in native changeProfilePicOfPosts :${messageOf(error)}`);
  }
}
