/*
 * Draws pictures as SVG text and hands them out as base64 data URIs, which need no request of
 * their own. A table holds functions that draw, and `bundle` turns it into an object whose
 * properties run them at the first read. Callers see plain properties, though the first read of
 * each does the work.
 */
import * as icon from '@mdi/js';

/** A picture that screens show themselves. Pictures that only style sheets draw stand in the sheets. */
export interface ImageResource {
  readonly uri: string;
  /** In pixels. */
  readonly width: number;
  readonly height: number;
}

const ink = '#52606d';

function draw(content: string, width: number, height = width, viewBox = `0 0 ${width} ${height}`): ImageResource {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${viewBox}">${content}</svg>`;
  // btoa throws on characters above U+00FF, so the content of a drawing must keep to Latin-1.
  return { uri: `data:image/svg+xml;base64,${btoa(svg)}`, width, height };
}
export const glyph =
  (path: string, size: number, colour = ink) =>
  () =>
    draw(`<path fill="${colour}" d="${path}"/>`, size, size, '0 0 24 24');

/** Each picture is made when it is first asked for, and stays the same object. */
export function bundle<Name extends string>(
  drawings: Record<Name, () => ImageResource>,
): Readonly<Record<Name, ImageResource>> {
  const images = {} as Record<Name, ImageResource>;
  for (const [name, make] of Object.entries<() => ImageResource>(drawings)) {
    const get = () => {
      const value = make();
      // Puts the finished picture in place of the getter. If `make` throws, the getter stays and
      // the next read tries again.
      Object.defineProperty(images, name, { value });
      return value;
    };
    // Without `configurable` the getter could not be replaced, and the first read would throw. The
    // property is not enumerable, so Object.keys finds nothing in a bundle, while Object.hasOwn
    // finds each name.
    Object.defineProperty(images, name, { get, configurable: true });
  }
  return images;
}

const logo = `<rect x="22" y="38" width="124" height="124" rx="32" fill="#1a63d6"/>
  <g fill="none" stroke-linecap="round" stroke-linejoin="round" stroke-width="17">
    <path stroke="#fff" d="M57 78l27 46 27-46"/>
    <path stroke="#1f2933" d="M184 58l33 84 33-84M274 112h58a29 29 0 1 0-9 21M364 54v88M396 66v54q0 22 22 22M384 88h34"/>
    <circle stroke="#1f2933" cx="470" cy="113" r="29"/>
  </g>`;

const phoneWithCode = `<circle cx="200" cy="200" r="190" fill="#e8f0fd"/>
  <rect x="125" y="70" width="150" height="260" rx="22" fill="#fff" stroke="#1a63d6" stroke-width="10"/>
  <path stroke="#1a63d6" stroke-width="8" stroke-linecap="round" d="M185 306h30"/>
  <rect x="90" y="145" width="220" height="84" rx="18" fill="#1a63d6"/>
  <g fill="#fff"><circle cx="135" cy="187" r="12"/><circle cx="178" cy="187" r="12"/><circle cx="221" cy="187" r="12"/><circle cx="264" cy="187" r="12"/></g>`;

export const Resources = bundle({
  // No view box is given, so it becomes 0 0 530 201, the grid on which the logo is drawn. Other
  // numbers here would crop or pad the logo, not scale it.
  appLogo: () => draw(logo, 530, 201),
  otpImage: () => draw(phoneWithCode, 400),
  defaultUserImage: glyph(icon.mdiAccountCircle, 38),

  linkViewIcon: glyph(icon.mdiEye, 21),
  linkEditIcon: glyph(icon.mdiPencil, 21),
  linkReportIcon: glyph(icon.mdiChartBoxOutline, 21),
  linkAddIcon: glyph(icon.mdiPlus, 18),
  linkProcessIcon: glyph(icon.mdiPlayCircleOutline, 21),
  tagFilterIcon: glyph(icon.mdiTagOutline, 18),
  summaryDoneIcon: glyph(icon.mdiCheckCircle, 32, '#1b7f4b'),
  syncImage: glyph(icon.mdiSync, 24),
  dataModelImage: glyph(icon.mdiDatabaseOutline, 20),
  deleteImage: glyph(icon.mdiTrashCanOutline, 24),
});
