import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { preview, type Plugin } from 'vite';
import type { TestProject } from 'vitest/node';
import { ensureWebKit } from '../scripts/setup.mjs';

declare module 'vitest' {
  export interface ProvidedContext {
    address: string;
    /** Path of WebKit's browser; null where it cannot be installed. */
    webKit: string | null;
  }
}

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/**
 * Builds the app in a process without the test's settings, with which the component compiler would translate one
 * component at a time.
 */
function build(outDir: string): void {
  const { VITEST: _, NODE_ENV: __, ...env } = process.env;
  const vite = here('../node_modules/vite/bin/vite.js');
  execFileSync(process.execPath, [vite, 'build', '--logLevel', 'warn'], {
    cwd: here('..'),
    env: { ...env, OUT_DIR: outDir },
    stdio: 'inherit',
  });
}

/** Offers `old-phone.html`: the start page on a phone that lacks newer functions. */
const oldPhone = (outDir: string): Plugin => ({
  name: 'old-phone',
  configurePreviewServer: ({ middlewares }) =>
    void middlewares.use('/old-phone.html', (_, response) => {
      const page = readFileSync(join(outDir, 'index.html'), 'utf8');
      const script = readFileSync(here('old-phone.js'), 'utf8');
      response.setHeader('content-type', 'text/html');
      response.end(page.replace('<head>', `<head><script>${script}</script>`));
    }),
});

/** Builds the app and serves it beside the suite's stand-in, at the address that the flows ask for. */
export default async function serveBuiltApp(project: TestProject): Promise<() => Promise<void>> {
  // A build of its own, so that several can run side by side; DIST takes one that is there.
  const outDir = process.env.DIST ? here(`../${process.env.DIST}`) : here(`../.cache/flow-${process.pid}`);
  const configFile = here('../vite.config.ts');
  if (!process.env.DIST) build(outDir);
  const server = await preview({
    configFile,
    logLevel: 'warn',
    plugins: [oldPhone(outDir)],
    build: { outDir },
    preview: { port: 0 },
  });
  project.provide('address', `http://localhost:${(server.httpServer.address() as { port: number }).port}`);
  project.provide('webKit', ensureWebKit());
  return async () => {
    await server.close();
    if (!process.env.DIST) await (await import('node:fs/promises')).rm(outDir, { recursive: true, force: true });
  };
}
