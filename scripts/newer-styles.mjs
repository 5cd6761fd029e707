// Lint check: what Chrome 109, Firefox 115 or Safari 16.4 lack in style sheets. Such a browser drops the whole rule or
// declaration. A part within `@supports` passes. So does one whose comment says what "older browsers" get instead, or
// that it only "refines the look".
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join, relative } from 'node:path';
import { root } from './setup.mjs';

const selectors = [':has(', ':popover-open', ':state(', ':user-invalid', ':user-valid', '::details-content'];
const functions = ['abs', 'color-mix', 'light-dark', 'linear', 'mod', 'oklab', 'oklch', 'rem', 'round', 'sign'];
const newer = new RegExp(
  [
    ...selectors.map((name) => name.replace('(', '\\(')),
    `(?<![\\w-])(?:${functions.join('|')})\\(`,
    // The height of a line
    '(?<![\\w#.-])[\\d.]+r?lh\\b',
  ].join('|'),
);
const excuse = /refines\s[\s*]*the\s[\s*]*look|older\s[\s*]*browsers/i;

/** Yields each newer part of a sheet with its position. */
function* findNewer(sheet) {
  /** For each open block, whether its parts pass. */
  const blocks = [];
  let comment = '';
  let passes = false;
  for (const { 0: piece, index } of sheet.matchAll(
    /\/\*[^]*?\*\/|(?:"[^"]*"|'[^']*'|\([^()]*\)|[^{};/]|\/(?!\*))+|[{};]/g,
  )) {
    if (piece.startsWith('/*')) comment += piece;
    else if (piece === '}') blocks.pop();
    else if (piece === '{') blocks.push(passes);
    else if (piece !== ';' && piece.trim()) {
      passes = blocks.at(-1) || excuse.test(comment) || /^\s*@supports\b/.test(piece);
      const found = passes ? null : newer.exec(piece);
      if (found) yield { name: found[0], index: index + found.index };
      comment = '';
    }
  }
}

/** The style sheets in a file with their positions: the file itself, or the `styles` of a component. */
const sheetsIn = (path, text) =>
  path.endsWith('.css')
    ? [[text, 0]]
    : [...text.matchAll(/\bstyles: `([^`]*)`/g)].map((match) => [match[1], match.index + match[0].indexOf('`') + 1]);

const filesIn = (path) =>
  statSync(path).isDirectory() ? readdirSync(path, { recursive: true }).map((name) => join(path, name)) : [path];

/** Prints the newer parts of all style sheets in the given files and folders. True if there are none. */
export function checkStyles(paths) {
  const files = (paths.length ? paths : [join(root, 'src')]).flatMap(filesIn);
  const faults = files
    .filter((path) => /\.css$|(?<!\.test)\.ts$/.test(path) && !path.includes('node_modules'))
    .flatMap((path) => {
      const text = readFileSync(path, 'utf8');
      return sheetsIn(path, text).flatMap(([sheet, start]) =>
        [...findNewer(sheet)].map(({ name, index }) => {
          const line = text.slice(0, start + index).split('\n').length;
          return `${relative(root, path)}:${line}: "${name}" is missing in the oldest browsers that the app supports`;
        }),
      );
    });
  for (const fault of faults) console.error(fault);
  return !faults.length;
}
