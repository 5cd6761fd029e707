// WebKit, the engine of iPhones and of Safari, behind the calls of playwright-core that scripts/looks and flows use.
// Debian's MiniBrowser runs on a display of its own, and its driver speaks plain WebDriver. Playwright drives only its
// own build of WebKit, which is not among the packages that all machines can install.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { WebKitPage } from './page.mjs';

async function findFreePort() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address();
  server.close();
  await once(server, 'close');
  return port;
}

/** The number of a display that is free, as Xvfb reports it on its first line. */
async function startDisplay() {
  const display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1200x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [number] = await Promise.race([
    once(display.stdout, 'data'),
    once(display, 'exit').then(() => Promise.reject(new Error('Xvfb has ended'))),
  ]);
  return { display, name: `:${String(number).trim()}` };
}

async function send(address, method, body) {
  const response = await fetch(address, { method, body: body && JSON.stringify(body) });
  const { value } = await response.json();
  if (value?.error) throw new Error(`${value.error}: ${value.message}`);
  return value;
}

async function startDriver(env) {
  const port = await findFreePort();
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], { stdio: 'ignore', env });
  const address = `http://127.0.0.1:${port}`;
  while (driver.exitCode === null) {
    if (await send(`${address}/status`, 'GET').catch(() => null)) return { driver, address };
    await new Promise((done) => setTimeout(done, 50));
  }
  throw new Error('WebKitWebDriver has ended');
}

/**
 * Opens a page in a browser of its own, which ends with the page. `browser` is the path that `ensureWebKit()` returns.
 * A feature of WebKit that is turned off is missing as in an older version: `without: ['PopoverAttribute']`.
 * @param {string} browser
 * @param {{ width: number, height: number, without?: readonly string[] }} settings
 * @returns {Promise<import('playwright-core').Page & { rest(): Promise<void>, readFaults(): Promise<string[]> }>}
 */
export async function openWebKitPage(browser, { width, height, without = [] }) {
  const { display, name } = await startDisplay();
  const started = [display];
  const end = () => {
    process.off('exit', end);
    for (const one of started) one.kill();
  };
  process.once('exit', end);
  try {
    const { driver, address } = await startDriver({
      ...process.env,
      DISPLAY: name,
      // Some computers have a language without a valid tag. Here the browser calls it "C".
      LC_ALL: 'C.UTF-8',
      // Without a graphics card, drawing in layers takes half of the browser's time.
      WEBKIT_DISABLE_COMPOSITING_MODE: '1',
    });
    started.push(driver);
    const args = ['--automation', '--full-screen', ...without.map((feature) => `--features=-${feature}`)];
    const { sessionId } = await send(`${address}/session`, 'POST', {
      capabilities: {
        alwaysMatch: {
          'webkitgtk:browserOptions': { binary: browser, args },
          unhandledPromptBehavior: 'ignore',
        },
      },
    });
    const session = `${address}/session/${sessionId}`;
    const ask = (path, body, method = 'POST') => send(session + path, method, body);
    await ask('/window/rect', { x: 0, y: 0, width, height });
    return new WebKitPage(ask, async () => {
      await send(session, 'DELETE').catch(() => {});
      end();
    });
  } catch (error) {
    end();
    throw error;
  }
}
