import { execFileSync } from 'node:child_process';
import { rm } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { TestProject } from 'vitest/node';
import { ensureWebKit } from '../scripts/setup.mjs';

declare module 'vitest' {
  export interface ProvidedContext {
    /** Folder of the built app. */
    outDir: string;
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

/** Builds the app for all flows. Each of them serves it by itself: see `served-app.ts`. */
export default async function provideBuiltApp(project: TestProject): Promise<() => Promise<void>> {
  // A build of its own, so that several can run side by side; DIST takes one that is there.
  const outDir = process.env.DIST ? here(`../${process.env.DIST}`) : here(`../.cache/flow-${process.pid}`);
  if (!process.env.DIST) build(outDir);
  project.provide('outDir', outDir);
  project.provide('webKit', ensureWebKit());
  return async () => {
    if (!process.env.DIST) await rm(outDir, { recursive: true, force: true });
  };
}
