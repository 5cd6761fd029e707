// Installs missing packages and browsers. Prints nothing if all are there.
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { createRequire } from 'node:module';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

function run(command, args, options = {}) {
  return spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options }).status === 0;
}

const packagesOf = (lockFile) =>
  existsSync(lockFile) ? Object.entries(JSON.parse(readFileSync(lockFile, 'utf8')).packages) : [];

/** npm leaves a lock file of its own beside what it has installed. Optional packages may be for another platform. */
function isInstalled() {
  const installed = new Map(packagesOf(join(root, 'node_modules', '.package-lock.json')));
  return packagesOf(join(root, 'package-lock.json')).every(
    ([path, { integrity, optional, devOptional }]) =>
      !path || optional || devOptional || installed.get(path)?.integrity === integrity,
  );
}

/** Installs the packages that package-lock.json names, unless exactly these are there. */
export function ensurePackages() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`Node ${process.versions.node} is too old: install Node 20.19 or later.`);
    process.exit(1);
  }
  if (isInstalled()) return;
  const release = waitForTurn();
  if (isInstalled()) return release();
  console.log('Installing packages…');
  if (!run('npm', ['ci', '--no-audit', '--no-fund'], { shell: process.platform === 'win32' })) process.exit(1);
  release();
}

/** Two commands started at once would remove each other's packages. A turn that nobody gave back ends by itself. */
function waitForTurn() {
  const turn = join(root, '.cache', 'installing');
  mkdirSync(join(root, '.cache'), { recursive: true });
  const release = () => rmSync(turn, { recursive: true, force: true });
  for (;;) {
    try {
      mkdirSync(turn);
      process.once('exit', release);
      return release;
    } catch {
      if (Date.now() - (statSync(turn, { throwIfNoEntry: false })?.mtimeMs ?? 0) > 600_000) release();
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300);
    }
  }
}

function onPath(name) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const file = join(folder, name);
    try {
      accessSync(file, constants.X_OK);
      return file;
    } catch {
      // Not in this folder.
    }
  }
}

/** Installs Debian's packages where that is possible. */
function installPackages(name, packages) {
  if (!onPath('apt-get') || process.getuid?.() !== 0) return false;
  console.log(`Installing ${name}…`);
  const quiet = {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  };
  run('apt-get', ['update'], quiet);
  return run('apt-get', ['install', '-y', '--no-install-recommends', ...packages], quiet);
}

/** Files of Chrome and Edge where they are usually installed: on a Mac, and on Windows. */
const usualPlaces = [
  ...['Google Chrome', 'Chromium', 'Microsoft Edge'].map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`),
  ...['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap((folder) =>
    ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'].map((file) =>
      join(process.env[folder] ?? '', file),
    ),
  ),
];
const findChromium = () =>
  ['chromium', 'chromium-browser', 'google-chrome', 'chrome'].map(onPath).find(Boolean) ??
  usualPlaces.find((file) => existsSync(file));

/** Lets Playwright fetch its Chromium, for which nobody has to be root. Undefined if that fails. */
function fetchChromium() {
  const require = createRequire(import.meta.url);
  try {
    const cli = join(dirname(require.resolve('playwright-core/package.json')), 'cli.js');
    run(process.execPath, [cli, 'install', 'chromium']);
    const file = require('playwright-core').chromium.executablePath();
    return existsSync(file) ? file : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Path of a Chromium: the setting CHROMIUM, an installed one, Debian's package where it can be installed, or the one
 * that Playwright fetches.
 */
export function ensureChromium() {
  if (process.env.CHROMIUM) {
    if (existsSync(process.env.CHROMIUM)) return process.env.CHROMIUM;
    console.error(`CHROMIUM names ${process.env.CHROMIUM}, which does not exist.`);
    process.exit(1);
  }
  const found = findChromium();
  if (found) return found;
  installPackages('Chromium', ['chromium', 'fonts-dejavu-core']);
  const installed = findChromium() ?? fetchChromium();
  if (installed) return installed;
  console.error(
    'The tests need a Chromium: install one on PATH (Debian: apt-get install chromium) or name it in CHROMIUM.',
  );
  process.exit(1);
}

/** WebKit's MiniBrowser, which lies beside the library: /usr/lib/x86_64-linux-gnu/webkit2gtk-4.1/MiniBrowser. */
function findWebKit() {
  if (!onPath('WebKitWebDriver') || !onPath('Xvfb')) return;
  const folders = readdirSync('/usr/lib').flatMap((folder) =>
    ['4.1', '4.0', '6.0'].map((version) => `/usr/lib/${folder}/webkit2gtk-${version}/MiniBrowser`),
  );
  return folders.find((file) => existsSync(file));
}

/**
 * Path of WebKit's browser, which stands for iPhones and Safari in tests and pictures. Debian's packages are installed
 * where they are missing. Null on other systems, with a warning.
 */
export function ensureWebKit() {
  const found = findWebKit();
  if (found) return found;
  const isDebian = installPackages('WebKit', ['webkit2gtk-driver', 'xvfb', 'fonts-dejavu-core']);
  const installed = findWebKit();
  if (installed) return installed;
  if (isDebian) throw new Error('webkit2gtk-driver and xvfb are installed, but their programs are missing.');
  console.warn('The walks in WebKit are left out. On Debian they run after: apt-get install webkit2gtk-driver xvfb');
  return null;
}

/** Runs a program of node_modules and ends with its exit code when it fails. */
export function tool(script, args, env = {}) {
  const { status } = spawnSync(process.execPath, [join(root, 'node_modules', script), ...args], {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, ...env },
  });
  if (status !== 0) process.exit(status ?? 1);
}
