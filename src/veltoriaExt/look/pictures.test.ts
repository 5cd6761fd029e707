/*
 * Paints a few pictures of each bundle, decodes them as a browser would, and compares their type
 * and real size with fixed values.
 */
import { expect, test } from 'vitest';
import { CommonResources, ContentPluginResources, VeltoPluginResources } from './index.ts';

test.each([
  [CommonResources, 'get_WORD_Icon', 'png', 80, 80],
  [ContentPluginResources, 'getUnknownLogo', 'png', 80, 80],
  [VeltoPluginResources, 'getUnknownLogo', 'png', 48, 48],
  [VeltoPluginResources, 'getAttachmentPin', 'png', 21, 20],
  [VeltoPluginResources, 'selectIcon', 'jpeg', 121, 121],
])('a picture by its name has the size that pages expect: %#', async (bundle, name, type, width, height) => {
  const picture = bundle.getResource(name)!;
  const image = new Image();
  image.src = picture.uri;
  await image.decode();
  expect(picture.uri).toMatch(`data:image/${type};base64,`);
  expect([image.naturalWidth, image.naturalHeight, picture.width]).toEqual([width, height, width]);
  // A second call must give the same object, not a new painting.
  expect(bundle.getResource(name)).toBe(picture);
  // Each name here contains a capital, so its lower-case form must be unknown.
  expect(bundle.getResource(name.toLowerCase())).toBeNull();
});
