import { fileURLToPath } from 'node:url';
import { defineConfig, runnerImport, type Connect, type Plugin } from 'vite';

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
  return {
    name: 'suite-server',
    configureServer(server) {
      server.middlewares.use(answerWith(() => server.ssrLoadModule(here('server/http.ts')) as Promise<Http>));
    },
    configurePreviewServer(server) {
      const loaded = runnerImport<Http>(here('server/http.ts')).then(({ module }) => module);
      server.middlewares.use(answerWith(() => loaded));
    },
  };
}

export default defineConfig({
  root: here('pages'),
  publicDir: here('pages/public'),
  // Relative addresses: the native shell ships the folder, and the suite's server may serve it from any path.
  base: './',
  cacheDir: here('.cache/vite'),
  plugins: [suiteServer()],
  server: { fs: { allow: [here('.')] }, port: 8080 },
  build: {
    outDir: process.env.OUT_DIR ?? here('dist'),
    emptyOutDir: true,
    target: 'es2022',
    assetsInlineLimit: 2048,
    rolldownOptions: {
      input: [here('pages/index.html'), here('pages/browser.html')],
      // The XSLT engine also runs on Node, and names Node's modules for it; a browser never reaches them.
      onLog: (level, log, report) => void (/externalized .*libxslt-wasm/.test(log.message) || report(level, log)),
    },
  },
  worker: { format: 'es' },
});
