// node scripts/icons.mjs: makes the pictures and the icon font of the style sheets from the free icons of @mdi/js.
// A sheet names a picture var(--i-NAME), or var(--i-NAME-RRGGBB) in a colour of its own. Run this after naming a new
// one.
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { Readable } from 'node:stream';
import * as icons from '@mdi/js';
import { format, resolveConfig } from 'prettier';
import { SVGIcons2SVGFontStream } from 'svgicons2svgfont';
import svg2ttf from 'svg2ttf';
import { root } from './setup.mjs';

const folder = `${root}/src/styles/sheets/common`;
/**
 * Fill of a picture whose name ends in no colour of its own. It has no "#", because the template
 * of the svg adds one.
 */
const ink = '52606d';

/**
 * Letters of the icon font. Screens write the words; sheets put the single letters before and after a button's text.
 */
const glyphs = {
  2: 'arrow-expand',
  3: 'arrow-collapse',
  4: 'chevron-left',
  5: 'chevron-right',
  I: 'play',
  M: 'close',
  N: 'check',
  O: 'trash-can-outline',
  P: 'plus',
  Q: 'help',
  R: 'plus-box-multiple-outline',
  T: 'thumb-down-outline',
  U: 'magnify',
  W: 'flag-checkered',
  j: 'pencil',
  find: 'magnify',
  filter: 'filter-variant',
  action: 'lightning-bolt-outline',
  tag: 'tag-outline',
  scope: 'target',
  attachment: 'paperclip',
};

const paths = new Map(Object.entries(icons));

/**
 * Turns a name with hyphens into the export's name: "chevron-left" becomes "mdi-chevron-left",
 * then "mdiChevronLeft". An unknown name throws, so `makePictures` stops before it writes its
 * sheet, and the promise of `makeFont` rejects.
 */
function pathOf(name) {
  const path = paths.get(`mdi-${name}`.replace(/-(\w)/g, (_, letter) => letter.toUpperCase()));
  if (!path) throw new Error(`There is no icon "${name}".`);
  return path;
}

async function makePictures() {
  // The sheet of the last run is read too, but it only defines `--i-…` and has no `var(…)` around
  // the names. A picture that nothing names any more thus drops out.
  const files = (await readdir(`${root}/src`, { recursive: true })).filter((file) => /\.(css|ts)$/.test(file));
  const texts = await Promise.all(files.map((file) => readFile(`${root}/src/${file}`, 'utf8')));
  const names = new Set([...texts.join('').matchAll(/var\(--i-([\w-]+)\)/g)].map(([, name]) => name));
  const rules = [...names].sort().map((name) => {
    // "pencil-ff0000" gives the icon "pencil" and the colour "ff0000"; "chevron-left" stays whole
    // and takes `ink`. Only small hex letters count: "pencil-FF0000" is looked up as an icon and
    // throws.
    const [, icon, colour = ink] = /^(.+?)(?:-([\da-f]{6}))?$/.exec(name);
    const svg = `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' fill='#${colour}'><path d='${pathOf(icon)}'/></svg>`;
    // The svg has single quotes inside, since double ones enclose the address. A bare "#" would
    // begin the fragment of the address and cut the picture off.
    return `--i-${name}: url("data:image/svg+xml,${svg.replace(/[<>#]/g, encodeURIComponent)}");`;
  });
  const text = `/* Made by scripts/icons.mjs. */\n:root {\n${rules.join('\n')}\n}\n`;
  await writeFile(`${folder}/icons.css`, await format(text, { ...(await resolveConfig(folder)), parser: 'css' }));
  return names.size;
}

function makeFont() {
  return new Promise((resolve, reject) => {
    const font = new SVGIcons2SVGFontStream({
      fontName: 'elegant-icons',
      fontHeight: 480,
      normalize: true,
      descent: 60,
      log() {},
    });
    let text = '';
    font.on('data', (part) => (text += part)).on('error', reject);
    font.on('end', async () => {
      // A fixed time stamp keeps the font's bytes the same as long as its icons are.
      const file = Buffer.from(svg2ttf(text, { ts: 0 }).buffer);
      await writeFile(`${folder}/elegant-icons.ttf`, file);
      resolve(file.length);
    });
    for (const [letters, icon] of Object.entries(glyphs)) {
      const svg = Readable.from([
        `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" width="24" height="24"><path d="${pathOf(icon)}"/></svg>`,
      ]);
      // A key of several letters, such as "find", becomes a ligature. The key in the name tells
      // glyphs of one icon apart: "magnify-U" and "magnify-find".
      font.write(Object.assign(svg, { metadata: { unicode: [letters], name: `${icon}-${letters}` } }));
    }
    font.end();
  });
}

console.log(`${await makePictures()} pictures, a font of ${await makeFont()} bytes`);
