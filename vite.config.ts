import type { EventEmitter } from 'node:events';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { defineConfig, runnerImport, type Connect, type Plugin } from 'vite';
import { componentBundle } from './scripts/component-bundle.ts';
import { assetNames, extensionModule } from './scripts/extension-module.ts';
import { singleIcons } from './scripts/single-icons.ts';
import { componentGroup, iconGroup, sessionGroup, startGroup, startSheets } from './scripts/start-files.ts';
import { tooOldNotice } from './scripts/too-old-notice.ts';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The suite's stand-in answers /tarvex/ beside the pages, for the development server and for the built app. */
function suiteServer(): Plugin {
  type Http = typeof import('./server/http.ts');
  const answerWith =
    (load: () => Promise<Http>): Connect.NextHandleFunction =>
    (request, response, next) => {
      if (!request.originalUrl?.startsWith('/tarvex/')) return next();
      request.url = request.originalUrl;
      load()
        .then((http) => http.answerOverHttp(request, response))
        .catch(next);
    };
  /** Push messages come over a web socket on the same port. */
  const connectWith = (load: () => Promise<Http>, server: EventEmitter | null) =>
    server?.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
      if (request.url?.startsWith('/tarvex/'))
        load().then(
          (http) => http.answerSocket(request, socket, head),
          () => socket.destroy(),
        );
    });
  return {
    name: 'suite-server',
    configureServer(server) {
      const load = () => server.ssrLoadModule(here('server/http.ts')) as Promise<Http>;
      server.middlewares.use(answerWith(load));
      connectWith(load, server.httpServer);
    },
    configurePreviewServer(server) {
      const loaded = runnerImport<Http>(here('server/http.ts')).then(({ module }) => module);
      server.middlewares.use(answerWith(() => loaded));
      connectWith(() => loaded, server.httpServer);
    },
  };
}

export default defineConfig({
  root: here('pages'),
  publicDir: here('pages/public'),
  // Relative addresses: the native shell ships the folder, and the suite's server may serve it from any path.
  base: './',
  cacheDir: here('.cache/vite'),
  // Named, or Angular's compiler turns off the translation of all other files.
  oxc: {},
  plugins: [suiteServer(), tooOldNotice(), startSheets, singleIcons(), componentBundle(), extensionModule()],
  // Pages of other origins ask the stand-in, which answers the browser's question before a request itself.
  server: { fs: { allow: [here('.')] }, port: 8080, cors: false },
  build: {
    outDir: process.env.OUT_DIR ?? here('dist'),
    emptyOutDir: true,
    target: 'es2022',
    assetsInlineLimit: 2048,
    rolldownOptions: {
      input: [here('pages/index.html'), here('pages/browser.html')],
      output: {
        codeSplitting: { groups: [startGroup, sessionGroup, iconGroup, componentGroup] },
        assetFileNames: assetNames('assets/'),
      },
      // The XSLT engine also runs on Node, and names Node's modules for it; a browser never reaches them.
      onLog: (level, log, report) => void (/externalized .*libxslt-wasm/.test(log.message) || report(level, log)),
    },
  },
  worker: { format: 'es' },
});
