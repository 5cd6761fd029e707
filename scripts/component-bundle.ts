import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Plugin } from 'vite';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const entry = here('../src/components/main.ts');
const name = 'virtual:component-bundle';

/** The build takes the slower compiler, which leaves out what a template doesn't use. */
async function angularPlugins(apply: 'serve' | 'build'): Promise<Plugin[]> {
  const { default: angular } = await import('@analogjs/vite-plugin-angular');
  const plugins = angular({
    tsconfig: here('../tsconfig.components.json'),
    workspaceRoot: here('..'),
    fastCompile: apply === 'serve',
    jit: false,
    transformFilter: (_, id) => id.startsWith(here('../src/components/')),
  });
  return plugins.map((plugin) => ({ ...plugin, apply }));
}

/** Provides the module `virtual:component-bundle`, which exports the address of the bundle. */
function addressPlugin(): Plugin {
  let address = JSON.stringify(`/@fs${entry}`);
  return {
    name: 'component-bundle',
    buildStart() {
      if (this.environment.config.command === 'serve') return;
      const file = this.emitFile({ type: 'chunk', id: entry, name: 'components', preserveSignature: 'strict' });
      address = `import.meta.ROLLDOWN_FILE_URL_${file}`;
    },
    resolveId: (id) => (id === name ? `\0${name}` : undefined),
    load: (id) => (id === `\0${name}` ? `export default ${address};` : undefined),
  };
}

/** Builds the component bundle beside the app. */
export function componentBundle(): (Plugin | Promise<Plugin[]>)[] {
  const packages: Plugin = {
    name: 'component-packages',
    // Vite prepares these packages at the start. Otherwise it finds them when the bundle first opens, and reloads the
    // page.
    config: () => ({ optimizeDeps: { entries: ['*.html', '../src/components/**/*.ts'], include: componentPackages } }),
  };
  return [addressPlugin(), packages, angularPlugins('serve'), angularPlugins('build')];
}

type Exports = Record<string, { default?: string }>;
/** Returns the names by which code can import a package and its parts: "@angular/cdk/overlay". */
function entriesOf(name: string): string[] {
  const { exports } = JSON.parse(readFileSync(here(`../node_modules/${name}/package.json`), 'utf8')) as {
    exports: Exports;
  };
  return Object.keys(exports)
    .filter((path) => exports[path]!.default && !/testing|schematics|json/.test(path))
    .map((path) => name + path.slice(1));
}

/** Packages that the bundle uses. A package that Vite finds only during a test reloads the page in the middle of it. */
export const componentPackages = [
  ...['@angular/compiler', '@angular/core', '@angular/core/rxjs-interop', '@angular/common', '@angular/forms'],
  ...['@angular/platform-browser', 'rxjs'],
  ...entriesOf('@angular/cdk'),
  ...entriesOf('@angular/material'),
];

/**
 * Compiles components for unit tests, in place of `componentBundle()`. The compiler takes a second to load, so it comes
 * with the first file that needs it.
 */
export function componentCompiler(): Plugin[] {
  type Compile = (code: string, id: string) => Promise<{ code: string }>;
  let compile: Promise<Compile> | undefined;
  const load = async (config: unknown, root: string): Promise<Compile> => {
    const compiler = (await angularPlugins('serve')).find((plugin) =>
      plugin.name.endsWith('fast-compile'),
    ) as unknown as {
      config(config: object, env: object): Promise<void>;
      configResolved(config: unknown): void;
      buildStart(): Promise<void>;
      transform: { handler: Compile };
    };
    await compiler.config({ root }, { command: 'serve' });
    compiler.configResolved(config);
    await compiler.buildStart();
    return compiler.transform.handler;
  };
  const compiler: Plugin = {
    name: 'component-compiler',
    enforce: 'pre',
    transform: {
      filter: { id: /\/src\/components\/.*\.ts$/ },
      async handler(code, id) {
        const { config } = this.environment;
        return (await (compile ??= load(config, config.root)))(code, id);
      },
    },
  };
  return [addressPlugin(), compiler];
}
