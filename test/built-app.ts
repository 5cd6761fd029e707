import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { preview } from 'vite';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  export interface ProvidedContext {
    address: string;
  }
}

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** In a process that knows nothing of a test: the component compiler would translate one component at a time there. */
function build(outDir: string): void {
  const { VITEST: _, NODE_ENV: __, ...env } = process.env;
  const vite = here('../node_modules/vite/bin/vite.js');
  execFileSync(process.execPath, [vite, 'build', '--logLevel', 'warn'], {
    cwd: here('..'),
    env: { ...env, OUT_DIR: outDir },
    stdio: 'inherit',
  });
}

/** Builds the app and serves it beside the suite's stand-in, at the address that the flows ask for. */
export default async function serveBuiltApp(project: TestProject): Promise<() => Promise<void>> {
  // A build of its own, so that several can run side by side; DIST takes one that is there.
  const outDir = process.env.DIST ? here(`../${process.env.DIST}`) : here(`../.cache/flow-${process.pid}`);
  const configFile = here('../vite.config.ts');
  if (!process.env.DIST) build(outDir);
  const server = await preview({ configFile, logLevel: 'warn', build: { outDir }, preview: { port: 0 } });
  project.provide('address', `http://localhost:${(server.httpServer.address() as { port: number }).port}`);
  return async () => {
    await server.close();
    if (!process.env.DIST) await (await import('node:fs/promises')).rm(outDir, { recursive: true, force: true });
  };
}
