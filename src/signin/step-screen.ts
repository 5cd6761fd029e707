import { messageOf, VeltoGlobal, writeLog } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { h, Slot, type WidgetLike } from '../kit/index.ts';
import { Resources } from '../styles/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';
import { storeForAll } from './connections.ts';
import { signInSession, type SignInScreen } from './session.ts';
import './sign-in.css';

/** Lends its place to the steps of a sign-in; what the screen showed before stays whole meanwhile. */
export class StepScreen extends WallToWallPanel implements SignInScreen {
  private readonly place = this.addToContent(new Slot(h('div')));

  constructor(
    title: string,
    readonly startKey: string,
  ) {
    super(title);
  }

  showStep(title: string, content: WidgetLike, footer: WidgetLike | null): void {
    this.setTitle(title);
    this.setFooter(footer);
    this.place.put(content);
  }
}

/** Gives way to another image where it is missing. */
export function imageOr(fallback: string, attributes: { class: string; src: string }): HTMLImageElement {
  const image = h('img', { alt: '', ...attributes });
  image.addEventListener('error', () => (image.src = fallback), { once: true });
  return image;
}

/** The client's own picture where page or device have one, else the app's. */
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
  const state = VeltoGlobal.getInstance();
  if (signInSession.marker === 'Login:True') return (state.clientLogoPath = 'images/ClientLogoTablet.png');
  const [path] = await nativeShell.files.list('clientLogo');
  await storeForAll('clientLogoPath', path ?? 'Not Available');
  return path ? state.localFilesFolder + path : '';
}
