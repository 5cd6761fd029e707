import { fileURLToPath } from 'node:url';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

export default defineConfig({
  cacheDir: here('.cache/vitest'),
  test: {
    projects: [
      {
        // Found at the first test otherwise, and then the page reloads in the middle of it.
        optimizeDeps: {
          include: [
            'idb',
            'jsep',
            'date-fns',
            'dompurify',
            '@noble/hashes/sha2.js',
            '@noble/hashes/hmac.js',
            '@noble/hashes/utils.js',
            'sql.js',
            'libxslt-wasm',
            '@mdi/js',
          ],
        },
        // A unit's tests stand beside it and run in a real browser.
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'server/**/*.test.ts'],
          setupFiles: [here('test/setup.ts')],
          expect: { poll: { timeout: 8000 } },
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
          include: ['test/**/*.flow.ts'],
          environment: 'node',
          globalSetup: [here('test/built-app.ts')],
          testTimeout: 60_000,
          hookTimeout: 60_000,
          fileParallelism: false,
        },
      },
    ],
  },
});
