import { ensurePackages, root } from './setup.mjs';

ensurePackages();
const { createServer } = await import('vite');
const port = Number(process.env.PORT ?? 8080);
const server = await createServer({
  configFile: `${root}/vite.config.ts`,
  server: { port, strictPort: true, host: process.env.HOST },
  clearScreen: false,
});
await server.listen();
const address = `http://localhost:${port}`;
console.log(`
  Phone:    ${address}/
  Browser:  ${address}/browser.html

  Server    ${address}
  User      MAYA
  Password  welcome
`);
