import { VeltoGlobal } from '../../base/index.ts';
import { flowOf, type Brand } from '../../contract/index.ts';
import { deviceFolders } from './device-files.ts';
import { inAppBrow } from './in-app-browser.ts';
import { nativeShell } from './shell.ts';

const documentsPath = `/${deviceFolders.documents}/`;

/**
 * Whether an address names a file in the device's folder of documents. "..", which leads out of it, is resolved first.
 */
export function isPresentation(address: string): boolean {
  try {
    const { protocol, host, pathname } = new URL(address, 'file:///');
    return protocol === 'file:' && !host && pathname.includes(documentsPath);
  } catch {
    return false;
  }
}

const films = ['.mp4', '.mov', '.3gp', '.avi', '.m4v', '.flv'];

/** Returns the kind of a presentation by its file name. "pages" is an archive of web pages. */
function kindOf(name: string): 'film' | 'pdf' | 'pages' {
  if (films.some((end) => name.includes(end))) return 'film';
  return name.includes('.pdf') ? 'pdf' : 'pages';
}

const sleep = (time: number) => new Promise<void>((resolve) => setTimeout(resolve, time));

/**
 * Calls a service that reports failures at once, but may never report success. So the promise resolves after a moment.
 */
const startService = (service: string, action: string, args: unknown[]) =>
  Promise.race([nativeShell.exec(service, action, args), sleep(500)]);

/** Returns an address without its scheme, as these services expect it. */
const withoutScheme = (address: string) => address.replace('file:///', '');

/** Unpacks an archive beside itself and returns its first page. */
async function unpack(address: string): Promise<string> {
  const firstPage = `${address.replace('.zip', '')}/index.html`;
  const isThere = async () => (await nativeShell.files.info(firstPage)) !== null;
  if (await isThere()) return firstPage;
  await startService('UnzipPlugin', 'readContents', [withoutScheme(address)]);
  for (let tries = 0; !(await isThere()); tries++) {
    if (tries === 50) throw new Error('The presentation could not be unpacked.');
    await sleep(200);
  }
  return firstPage;
}

/** Functions that open the player for each kind of presentation. `brand` is the brand that the user presents by it. */
const players: Record<ReturnType<typeof kindOf>, (address: string, brand: Brand) => Promise<unknown>> = {
  film(address, brand) {
    const playerData = flowOf(brand, address.slice(address.indexOf(documentsPath)));
    // The player takes its data as a list in the list of arguments.
    return startService('PresentationPlayer', 'play', [[JSON.stringify(playerData)]]);
  },
  pdf: (address) => startService('PdfViewer', 'showPdf', [withoutScheme(address), 'application/pdf']),
  async pages(address, brand) {
    // Android's player shows an archive as it is.
    if (VeltoGlobal.getInstance().deviceOS !== 'iOS') return players.film(address, brand);
    // This page of the app (in `pages/public/`) shows the first page of the archive, and a button that closes it.
    inAppBrow(`dcdetPresentation.html?productName=${await unpack(address)}`, 'false');
  },
};

/** Opens the native shell's player for a presentation. The shell does not report when the user closes it. */
export async function playOnDevice(address: string, brand: Brand): Promise<void> {
  if (!isPresentation(address)) throw new Error('This file is not a presentation.');
  await players[kindOf(address.toLowerCase())](address, brand);
}
