import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Plugin } from 'vite';

/** Puts `pages/too-old.js` into the start pages: they need no file of the app to tell that a browser is too old. */
export function tooOldNotice(): Plugin {
  const file = fileURLToPath(new URL('../pages/too-old.js', import.meta.url));
  return {
    name: 'too-old-notice',
    transformIndexHtml: () => [{ tag: 'script', children: readFileSync(file, 'utf8'), injectTo: 'body' }],
  };
}
