import { messageOf, VeltoGlobal, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { h, Slot, type WidgetLike } from '../../kit/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { Resources } from '../../styles/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { account } from '../account/account.ts';
import type { SignInScreen } from './ask-on-screen.ts';
import './sign-in.css';

/** A screen on which the steps of a sign-in replace each other. */
export class StepScreen extends WallToWallPanel implements SignInScreen {
  private readonly stepSlot = this.addToContent(new Slot(h('div')));

  constructor(
    title: string,
    readonly startKey: string,
  ) {
    super(title);
  }

  showStep(title: string, content: WidgetLike, footer: WidgetLike | null): void {
    this.setTitle(title);
    this.setFooter(footer);
    this.stepSlot.put(content);
  }
}

/** An image that shows another one if it can't be loaded. */
export function imageOr(fallback: string, attributes: { class: string; src: string }): HTMLImageElement {
  const image = h('img', { alt: '', ...attributes });
  image.addEventListener('error', () => (image.src = fallback), { once: true });
  return image;
}

/** The logo of the client if the page or the device has one, else that of the app. */
export function createLogo(): HTMLImageElement {
  const { uri } = Resources.appLogo;
  const logo = imageOr(uri, { class: 'sign-in-logo', src: uri });
  findClientLogo().then(
    (path) => path && (logo.src = path),
    (error) => writeLog(`No client image: ${messageOf(error)}`),
  );
  return logo;
}

async function findClientLogo(): Promise<string> {
  if (account.marker === 'Login:True') return 'images/ClientLogoTablet.png';
  const [path] = await nativeShell.files.list('clientLogo');
  await deviceValue('clientLogoPath').keep(path ?? 'Not Available');
  return path ? VeltoGlobal.getInstance().localFilesFolder + path : '';
}
