import { networkInterfaces } from 'node:os';
import { ensurePackages, root } from './setup.mjs';

ensurePackages();
const { createServer } = await import('vite');
const server = await createServer({
  configFile: `${root}/vite.config.ts`,
  server: { port: Number(process.env.PORT ?? 8080), strictPort: true, host: process.env.HOST },
  // Vite prints only warnings, because the address is printed below.
  logLevel: 'warn',
});
await server.listen().catch((error) => {
  console.error(`${error.message}. Name another one, for instance: PORT=8090 npm start`);
  process.exit(1);
});
const { port } = server.httpServer.address();
/** Addresses for phones in the same network, if the setting `HOST` lets them in. */
const { HOST: host = 'localhost' } = process.env;
const ownAddresses = Object.values(networkInterfaces()).flat();
const outside = ['0.0.0.0', '::'].includes(host)
  ? ownAddresses.filter(({ family, internal }) => family === 'IPv4' && !internal).map((one) => one.address)
  : [host].filter((name) => !['localhost', '127.0.0.1', '::1'].includes(name));
const local = `http://localhost:${port}`;
// A phone cannot open the address that only this machine knows.
const [address = local, ...others] = outside.map((name) => `http://${name}:${port}`);
console.log(`
  Phone:    ${address}/${others.map((other) => `\n            ${other}/`).join('')}
  Browser:  ${local}/browser.html

  Server    ${address}
  User      MAYA
  Password  welcome
`);
