import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { playwright } from '@vitest/browser-playwright';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { componentCompiler, componentPackages } from './scripts/component-bundle.ts';
import { RetriedTests } from './test/retried-tests.ts';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/**
 * Tests have no pictures of the suite. Vite takes the address of one without a name for a script, and lays a message
 * over the page that keeps clicks from it.
 */
const noPictures: Plugin = {
  name: 'no-pictures',
  configureServer: ({ middlewares }) =>
    void middlewares.use('/tarvex/', (_, response) => void response.writeHead(404).end()),
};

/**
 * Lets the browser keep each module for the whole run. Vitest has it ask again for each test file, since tests could
 * replace modules; ours replace none. Source maps are left out: Vitest finds the places of errors without them.
 */
const keptModules: Plugin = {
  name: 'kept-modules',
  configureServer: ({ middlewares }) =>
    void middlewares.use((_, response, next) => {
      const setHeader = response.setHeader.bind(response);
      response.setHeader = (name, value) => setHeader(name, value === 'no-cache' ? 'max-age=3600' : value);
      const end = response.end.bind(response) as (body?: unknown) => typeof response;
      response.end = (body?: unknown) => {
        const map = typeof body === 'string' ? body.lastIndexOf('\n//# sourceMappingURL=data:') : -1;
        return end(map < 0 ? body : (body as string).slice(0, map));
      };
      next();
    }),
};

/** On a busy machine a browser or its driver fails now and then. The output names each test that needed this. */
const retry = process.env.CI ? 1 : 0;

export default defineConfig({
  cacheDir: here('.cache/vitest'),
  test: {
    reporters: ['default', new RetriedTests()],
    // On a busy machine the first page waits long for its packages.
    browser: { connectTimeout: 240_000 },
    projects: [
      {
        plugins: [componentCompiler(), noPictures, keptModules],
        // Found at the first test otherwise, and then the page reloads in the middle of it.
        optimizeDeps: {
          include: [
            'idb',
            'jsep',
            '@jsep-plugin/assignment',
            '@oddbird/popover-polyfill/fn',
            'qrcode',
            'date-fns',
            'dompurify',
            'nouislider',
            '@noble/hashes/sha2.js',
            '@noble/hashes/hmac.js',
            '@noble/hashes/utils.js',
            'sql.js',
            'libxslt-wasm',
            '@mdi/js',
            ...componentPackages,
            'chart.js',
            'chart.js/helpers',
            'chartjs-chart-matrix',
            'chartjs-plugin-zoom',
            'pdfjs-dist/legacy/build/pdf.mjs',
            'write-excel-file/browser',
            'write-excel-file/universal',
            'signature_pad',
            'cropperjs',
          ],
        },
        // A unit's tests stand beside it and run in a real browser.
        test: {
          name: 'unit',
          retry,
          include: ['src/**/*.test.ts', 'server/**/*.test.ts'],
          setupFiles: [here('test/setup.ts')],
          expect: { poll: { timeout: 30_000 } },
          testTimeout: 60_000,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            api: { port: Number(process.env.VITEST_PORT ?? 0) || undefined },
            viewport: { width: 390, height: 844 },
            provider: playwright({ launchOptions: { executablePath: process.env.CHROMIUM } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        // Walks through the whole built app.
        test: {
          name: 'flow',
          retry,
          include: ['test/**/*.flow.ts'],
          environment: 'node',
          globalSetup: [here('test/built-app.ts')],
          // Several walks share the processors. An element that does not come ends its walk after half a minute.
          testTimeout: 240_000,
          hookTimeout: 60_000,
          // The flows start after the unit tests, which use all processors.
          sequence: { groupOrder: 1 },
          // A walk needs about two processors: for the page, and for its browser and the suite.
          maxConcurrency: Math.max(1, Math.floor(availableParallelism() / 2)),
          // Of three files at a time, two have many walks. More would wait for each other until their time is over.
          maxWorkers: 3,
        },
      },
    ],
  },
});
