import { readFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium, type Browser } from 'playwright-core';
import { preview, type Plugin } from 'vite';
import { afterAll, beforeAll, inject } from 'vitest';
import { allowOrigins } from '../scripts/extension-module.ts';
import { answerOverHttp, answerSocket } from '../server/http.ts';
import { createSuite, type Suite } from '../server/index.ts';

export const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
export const computer = { viewport: { width: 1280, height: 800 } };

export interface ServedApp {
  address: string;
  /** The stand-in that answers at this address. */
  suite: Suite;
  close(): Promise<void>;
}

/** Decides how the stand-in of a flow behaves: `(suite) => suite.try('delay', { times: Infinity })`. */
export type PrepareSuite = (suite: Suite) => void;

const answerWith = (suite: Suite): Plugin => ({
  name: 'suite-of-the-flow',
  configurePreviewServer({ middlewares, httpServer }) {
    middlewares.use(allowOrigins);
    middlewares.use((request, response, next) => {
      if (!request.url?.startsWith('/tarvex/')) return next();
      answerOverHttp(request, response, suite).catch(next);
    });
    httpServer.on('upgrade', (request, socket, head) => answerSocket(request, socket, head, suite));
  },
});

/** Offers `old-phone.html`: the start page on a phone that lacks newer functions. */
const oldPhone = (outDir: string): Plugin => ({
  name: 'old-phone',
  configurePreviewServer: ({ middlewares }) =>
    void middlewares.use('/old-phone.html', (_, response) => {
      const page = readFileSync(join(outDir, 'index.html'), 'utf8');
      const script = readFileSync(fileURLToPath(new URL('old-phone.js', import.meta.url)), 'utf8');
      response.setHeader('content-type', 'text/html');
      response.end(page.replace('<head>', `<head><script>${script}</script>`));
    }),
});

/** Serves the built app beside a stand-in of its own. */
export async function serveApp(prepareSuite?: PrepareSuite): Promise<ServedApp> {
  const suite = createSuite();
  prepareSuite?.(suite);
  const outDir = inject('outDir');
  const server = await preview({
    configFile: false,
    logLevel: 'warn',
    plugins: [answerWith(suite), oldPhone(outDir)],
    build: { outDir },
    // Pages of other origins ask the stand-in, as in development.
    preview: { port: 0, cors: false },
  });
  const { port } = server.httpServer.address() as AddressInfo;
  return { address: `http://localhost:${port}`, suite, close: () => server.close() };
}

/** Serves the built app, and starts a browser for it. */
export async function startApp(prepareSuite?: PrepareSuite): Promise<ServedApp & { browser: Browser }> {
  const [app, browser] = await Promise.all([
    serveApp(prepareSuite),
    chromium.launch({ executablePath: process.env.CHROMIUM }),
  ]);
  return {
    ...app,
    browser,
    async close() {
      await browser.close();
      await app.close();
    },
  };
}

/** The app and the browser of a flow file. They are there when its first test starts. */
export function useApp(prepareSuite?: PrepareSuite): Awaited<ReturnType<typeof startApp>> {
  const app = {} as Awaited<ReturnType<typeof startApp>>;
  beforeAll(async () => void Object.assign(app, await startApp(prepareSuite)));
  afterAll(() => app.close());
  return app;
}
