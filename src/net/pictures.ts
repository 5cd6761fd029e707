import { nativeShell } from '../bridges/index.ts';

/** Has the device keep a picture under a path of its own, for when there is no network. */
export async function downloadPicture(address: string, path: string): Promise<void> {
  const answer = await fetch(address, { credentials: 'include' });
  const picture = await answer.blob();
  // The page of a network that wants to be signed in to would stand for the picture from now on.
  if (!answer.ok || picture.type.startsWith('text/html')) throw new Error(`There is no picture at ${address}`);
  await nativeShell.files.write(path, picture);
}

/** Address of the device's own copy, good as long as the page lives. Null where there is none. */
export async function findPicture(path: string): Promise<string | null> {
  const picture = await nativeShell.files.read(path);
  if (!picture) return null;
  // A file tells no type, and a drawing shows by its type only.
  const type = (await picture.slice(0, 1).text()) === '<' ? 'image/svg+xml' : '';
  return URL.createObjectURL(picture.slice(0, picture.size, type));
}
