// The build of `src/veltoriaExt`: a script that other pages load to show documents of the suite.
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, type Connect, type Plugin } from 'vite';
import { singleIcons } from './single-icons.ts';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const entry = here('../src/veltoriaExt/index.ts');

/** A part of a selector, as Lightning CSS describes it. */
interface Part {
  type: string;
  kind?: string;
  name?: string;
  value?: string;
  selectors?: Part[][];
}

/** The class and the id of the elements that contain the module's widgets. */
const marks: Part[] = [
  { type: 'class', name: 'veltopluginext' },
  { type: 'id', name: 'customAlertBox' },
];
/** Matches these elements. */
const roots: Part = { type: 'pseudo-class', kind: 'where', selectors: marks.map((mark) => [mark]) };
/** Matches these elements and all that they contain. */
const inside: Part = {
  type: 'pseudo-class',
  kind: 'where',
  selectors: marks.flatMap((mark) => [
    [mark],
    [mark, { type: 'combinator', value: 'descendant' }, { type: 'universal' }],
  ]),
};

/**
 * Limits a rule to the module's widgets, so that the page around them keeps its look. A rule for `:root` holds for the
 * elements that contain them.
 */
function keepInside(selector: Part[]): Part[] {
  const [first, ...more] = selector;
  if (!more.length && first?.type === 'pseudo-class' && first.kind === 'root') return [roots];
  const start = selector.findLastIndex(({ type }) => type === 'combinator') + 1;
  const pseudo = selector.findIndex(({ type }, index) => index >= start && type === 'pseudo-element');
  return selector.toSpliced(pseudo < 0 ? selector.length : pseudo, 0, inside);
}

/** Turns each imported sheet into code that adds it to the page, so that the page has no sheet to link. */
function sheetsInside(): Plugin {
  const [prefix, ending] = ['\0sheet:', '.js'];
  const sheet = here('../src/veltoriaExt/look/sheet.ts');
  return {
    name: 'sheets-inside',
    enforce: 'pre',
    async resolveId(id, importer) {
      if (!id.endsWith('.css') || importer?.startsWith(prefix)) return;
      const found = await this.resolve(id, importer, { skipSelf: true });
      return found && prefix + found.id + ending;
    },
    load(id) {
      if (!id.startsWith(prefix)) return;
      const file = JSON.stringify(`${id.slice(prefix.length, -ending.length)}?inline`);
      return `import { addSheet } from ${JSON.stringify(sheet)}; import text from ${file}; addSheet(text);`;
    },
  };
}

/**
 * The text of `veltoriaExt.js`, which a page loads. It works as a classic script and as a module, and starts the module
 * once, however often and under whatever address the page asks for it. A classic script from another origin has no
 * base for a relative address, so it makes an absolute one. The shell fires "deviceready" once, perhaps before the
 * module has loaded: the loader notes it.
 */
const loader = (file: string) => `{
  window.veltoriaExtServices ??= new Promise((resolve) => document.addEventListener('deviceready', resolve));
  const { src } = document.currentScript ?? {};
  import(src ? new URL('veltoriaExt/${file}', src).href : './veltoriaExt/${file}');
}
`;

/**
 * Names the files beside the code. A worker's ".mjs" becomes ".js": a shell's asset loader or an older server may not
 * know its type, and browsers start no worker of an unknown type.
 */
export const assetNames =
  (folder: string) =>
  ({ names: [name = ''] }: { names: string[] }): string =>
    `${folder}[name]-[hash]${name.endsWith('.mjs') ? '.js' : '[extname]'}`;

async function buildModule(outDir: string): Promise<void> {
  const output = await build({
    configFile: false,
    root: here('..'),
    base: './',
    logLevel: 'warn',
    publicDir: false,
    plugins: [singleIcons(), sheetsInside()],
    css: {
      transformer: 'lightningcss',
      // Names of animations hold for a whole page.
      lightningcss: { visitor: { Selector: keepInside as never, CustomIdent: (name) => `vpx-${name}` } },
    },
    build: {
      outDir: `${outDir}/veltoriaExt`,
      emptyOutDir: true,
      target: 'es2022',
      modulePreload: false,
      rolldownOptions: {
        input: entry,
        output: {
          entryFileNames: 'main-[hash].js',
          chunkFileNames: '[name]-[hash].js',
          assetFileNames: assetNames(''),
        },
      },
    },
  });
  const chunks = [output].flat().flatMap((built) => ('output' in built ? built.output : []));
  const main = chunks.find((chunk) => chunk.type === 'chunk' && chunk.isEntry)!;
  await mkdir(outDir, { recursive: true });
  await writeFile(`${outDir}/veltoriaExt.js`, loader(main.fileName));
}

const types: Record<string, string> = { '.js': 'text/javascript', '.ttf': 'font/ttf' };
const isOfModule = (path: string) => /^\/veltoriaExt(\.js|\/[\w.-]+)$/.test(path);

/** Lets pages of other origins load the module's files. */
export const allowOrigins: Connect.NextHandleFunction = (request, response, next) => {
  if (isOfModule(request.url?.split('?')[0] ?? '')) response.setHeader('Access-Control-Allow-Origin', '*');
  next();
};

/**
 * Builds the extension module beside the app. The development server builds it anew whenever a page loads it, because
 * the module's sheets are translated in another way than those of the app.
 */
export function extensionModule(): Plugin {
  const trialDir = here('../.cache/extension');
  let outDir: string | null = null;
  let building: Promise<void> | undefined;
  return {
    name: 'extension-module',
    configResolved({ command, build: { outDir: folder, rolldownOptions } }) {
      // Benches and trials build pages of their own.
      const isApp = JSON.stringify(rolldownOptions.input).includes('pages/index.html');
      outDir = command === 'build' && isApp ? folder : null;
    },
    closeBundle: {
      sequential: true,
      handler: async () => void (outDir && (await buildModule(outDir))),
    },
    configurePreviewServer: ({ middlewares }) => void middlewares.use(allowOrigins),
    configureServer({ middlewares }) {
      middlewares.use(allowOrigins);
      middlewares.use((request, response, next) => {
        const path = request.url?.split('?')[0] ?? '';
        if (!isOfModule(path)) return next();
        if (path === '/veltoriaExt.js')
          building = (building ?? Promise.resolve()).catch(() => {}).then(() => buildModule(trialDir));
        (building ?? Promise.resolve())
          .then(() => readFile(trialDir + path))
          .then((content) => {
            response.setHeader('Content-Type', types[extname(path)] ?? 'application/octet-stream');
            response.end(content);
          })
          .catch(next);
      });
    },
  };
}
