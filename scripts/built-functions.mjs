// Check of the built files: classes that Chrome 109, Firefox 115 or Safari 16.4 lack, and functions of a class itself
// (`URL.parse`). Packages use them, too, and lint reads only our own code. An argument names another folder than
// `dist`.
import { readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { root } from './setup.mjs';

const oldest = { chrome: 109, firefox: 115, safari_ios: 16.4 };

/** Newer names that may stand in a file, because they are added there or not needed. */
const exceptions = [
  // `src/base/old-browsers.ts` adds it.
  { file: /./, names: ['new Intl.Segmenter'] },
  // pdf.js adds them when it loads.
  {
    file: /library-|pdf\.worker/,
    names: `AbortSignal.any JSON.isRawJSON JSON.rawJSON Math.sumPrecise Promise.try Promise.withResolvers
      Uint8Array.fromBase64 URL.parse`.split(/\s+/),
  },
  // pdf.js looks for these classes in its own way, and does without them.
  { file: /library-|pdf\.worker/, names: ['new Float16Array', 'new ImageDecoder', 'ImageDecoder.isTypeSupported'] },
  // The annotator draws its marks in another way where `CSS.highlights` is missing.
  { file: /text-annotator/, names: ['new Highlight'] },
  // The XSLT engine names a function by it that only `using` calls.
  { file: /dist-/, names: ['Symbol.dispose'] },
];

/** Whether one of the oldest browsers lacks it. A browser that has it behind a setting lacks it. */
const isNewer = ({ support }) =>
  Object.entries(oldest).some(
    ([browser, version]) =>
      ![support[browser]]
        .flat()
        .some(
          (entry) =>
            entry &&
            !entry.flags &&
            !entry.prefix &&
            parseFloat(String(entry.version_added).replace('≤', '')) <= version,
        ),
  );

/**
 * Yields the newer ones of a class: `new Name` for itself, `Name.member` for each of its own functions. The list marks
 * those of the page's classes. Of the language's classes, a member of their objects never stands behind their name.
 */
function* newerOf(name, members, isOfPage) {
  const ownName = name.split('.').at(-1);
  for (const [member, { __compat: compat }] of Object.entries(members)) {
    if (member === '__compat' || !compat || !isNewer(compat)) continue;
    if (member === ownName) yield `new ${name}`;
    else if (!isOfPage || member.endsWith('_static')) yield `${name}.${member.replace('_static', '')}`;
  }
}

const { api, javascript } = createRequire(import.meta.url)('@mdn/browser-compat-data');
const { builtins } = javascript;
const newer = [
  ...Object.entries(api).flatMap(([name, members]) => [...newerOf(name, members, true)]),
  ...Object.entries(builtins).flatMap(([name, members]) => [...newerOf(name, members, false)]),
  ...Object.entries(builtins.Intl).flatMap(([name, members]) => [...newerOf(`Intl.${name}`, members, false)]),
];
const pattern = new RegExp(`(?<![\\w$.])(?:${newer.join('|').replaceAll('.', '\\.')})(?![\\w$])`, 'g');

/** Whether a file asks for a function before it calls it. */
const asksFor = (name, text) =>
  [`!${name}`, `typeof ${name}`, `${name}&&`, `${name}?`].some((question) => text.includes(question));

const folder = process.argv[2] ?? join(root, 'dist');
const faults = readdirSync(folder, { recursive: true })
  .filter((file) => /\.m?js$/.test(file))
  .flatMap((file) => {
    const text = readFileSync(join(folder, file), 'utf8');
    const names = new Set(text.match(pattern));
    for (const name of names) if (asksFor(name, text)) names.delete(name);
    for (const exception of exceptions)
      if (exception.file.test(file)) for (const name of exception.names) names.delete(name);
    return [...names].map((name) => `${file}: "${name}" is missing in the oldest browsers that the app supports`);
  });
for (const fault of faults) console.error(fault);
process.exitCode = faults.length ? 1 : 0;
