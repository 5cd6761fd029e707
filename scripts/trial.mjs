// What the trials share: a page of `pages/trials/` as the app builds it, the suite in this process, and random numbers.
import { rm } from 'node:fs/promises';
import { ownPage } from './own-page.mjs';
import { ensureChromium, ensurePackages, root } from './setup.mjs';

ensurePackages();
export const executablePath = ensureChromium();
const { build, preview, runnerImport } = await import('vite');
const { JSDOM } = await import('jsdom');

const configFile = `${root}/vite.config.ts`;
const quiet = { configFile, logLevel: 'error' };

/** Returns a function that gives random numbers from 0 to 1. The same seed gives the same numbers. */
export function createRandom(seed) {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Builds the page, and serves it. `folder` is there for the trial's own files; `end` removes it. */
export async function servePage(name) {
  const folder = `${root}/.cache/trial-${process.pid}`;
  const outDir = `${folder}/page`;
  await build({
    ...quiet,
    build: { outDir },
    plugins: [ownPage(`pages/trials/${name}.html`)],
  });
  const server = await preview({ ...quiet, build: { outDir }, preview: { port: 0 } });
  return {
    folder,
    address: `http://localhost:${server.httpServer.address().port}/trials/${name}.html`,
    async end() {
      await server.close();
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

// The suite runs here, so that the trial sees what has arrived.
const { DOMParser, XMLSerializer } = new JSDOM('').window;
Object.assign(globalThis, { DOMParser, XMLSerializer });
export const { createSuite } = (await runnerImport(`${root}/server/index.ts`, quiet)).module;
export const { errorAnswer } = (await runnerImport(`${root}/src/contract/index.ts`, quiet)).module;

/** Returns a function that has the suite answer requests in one session, in the form that a browser takes. */
export function connect(suite) {
  let sessionId;
  return async (request) => {
    const { sessionId: newId, type: contentType, ...answer } = await suite.answer({ ...request, sessionId });
    sessionId = newId ?? sessionId;
    return { ...answer, contentType };
  };
}

/** A browser's request, as the suite reads it. */
export function readRequest(request) {
  const { pathname, search } = new URL(request.url());
  return {
    method: request.method(),
    url: pathname + search,
    contentType: request.headers()['content-type'],
    body: request.postDataBuffer() ?? undefined,
  };
}
