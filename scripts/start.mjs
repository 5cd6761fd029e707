import { ensurePackages, root } from './setup.mjs';

ensurePackages();
const { createServer } = await import('vite');
const port = Number(process.env.PORT ?? 8080);
const server = await createServer({
  configFile: `${root}/vite.config.ts`,
  server: { port, strictPort: true, host: process.env.HOST },
  // Vite prints only warnings, because the address is printed below.
  logLevel: 'warn',
});
await server.listen().catch((error) => {
  console.error(`${error.message}. Name another one: PORT=${port + 1} npm start`);
  process.exit(1);
});
const address = `http://localhost:${port}`;
console.log(`
  Phone:    ${address}/
  Browser:  ${address}/browser.html

  Server    ${address}
  User      MAYA
  Password  welcome
`);
