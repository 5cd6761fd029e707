import { debugLog, messageOf } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { BackgroundWork } from './background.ts';

const pictures = new BackgroundWork();
/** Milliseconds after which a picture that does not come leaves its connection to others. */
const patience = 20_000;

/** Shows a picture of the server. Screens work without it, so that it gives way to what the user waits for. */
export function showPicture(image: HTMLImageElement, address: string): void {
  const load = () =>
    new Promise((done) => {
      image.addEventListener('load', done, { once: true });
      image.addEventListener('error', done, { once: true });
      setTimeout(done, patience);
      image.src = address;
    });
  // A copy on the device needs no connection.
  if (/^(blob|data):/.test(address)) void load();
  else pictures.run(load).catch((error) => debugLog(`A picture is not shown: ${messageOf(error)}`));
}

/** Stores a picture on the device under a path of its own, for use without a network. */
export async function downloadPicture(address: string, path: string): Promise<void> {
  const answer = await pictures.run(() =>
    fetch(address, { credentials: 'include', signal: AbortSignal.timeout(patience) }),
  );
  const picture = await answer.blob();
  // Some networks answer with their own sign-in page, which must not be stored as the picture.
  if (!answer.ok || picture.type.startsWith('text/html')) throw new Error(`There is no picture at ${address}`);
  await nativeShell.files.write(path, picture);
}

/** Returns the address of a stored picture, which is valid as long as the page lives. Null if there is none. */
export async function findPicture(path: string): Promise<string | null> {
  const picture = await nativeShell.files.read(path);
  if (!picture) return null;
  // Stored files have no type, and browsers show an SVG picture only with its type.
  const type = (await picture.slice(0, 1).text()) === '<' ? 'image/svg+xml' : '';
  return URL.createObjectURL(picture.slice(0, picture.size, type));
}
