/*
 * Runs the app in a browser page as if it were inside an Android shell, with the real Cordova
 * scripts and a played native side. `openInPublishedShell` installs the native side first, then
 * serves the bridge, the plugin scripts and a start page that loads them. A call from the page
 * goes through `_cordovaNative.exec` to `answer`, which runs the matching service, and the result
 * returns through `callbackFromNative`. Files live in memory and are gone with the document.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';

const require = createRequire(import.meta.url);
const packageFolder = (name: string) => dirname(require.resolve(`${name}/package.json`));

/** Returns the page scripts of the published file plugin, as its installation lists them for Android. */
function readPlugin(): string {
  const folder = packageFolder('cordova-plugin-file');
  const plugin = readFileSync(join(folder, 'plugin.xml'), 'utf8');
  // What stands before the first platform block holds for all platforms; the Android block is
  // added to it below.
  const platforms = plugin.indexOf('<platform');
  const android = plugin.slice(plugin.indexOf('<platform name="android">')).split('</platform>')[0]!;
  // A match of the second form leaves the first three groups undefined, so `targets` becomes an
  // empty text. A match of the first leaves the last two undefined, and `source` and `name` fall
  // back to the long ones.
  const modules = [
    ...(plugin.slice(0, platforms) + android).matchAll(
      /<js-module src="(.+?)" name="(.+?)"(.*?)<\/js-module>|<js-module src="(.+?)" name="(.+?)" \/>/gs,
    ),
  ].map(([, longSource, longName, targets = '', source = longSource!, name = longName!]) => ({
    source,
    name,
    targets,
  }));
  const idOf = (name: string) => `cordova-plugin-file.${name}`;
  const scripts = modules.map(({ source, name }) => {
    const script = readFileSync(join(folder, source), 'utf8');
    // The wrapper gives each script its own `require`, `exports` and `module`. The line break
    // before the closing brace keeps a comment at the script's end from swallowing it.
    return `cordova.define(${JSON.stringify(idOf(name))}, function (require, exports, module) {${script}\n});`;
  });
  // Collects the globals that a module replaces or extends; a module without such tags gets empty
  // lists.
  const targetsOf = (targets: string, kind: string) =>
    [...targets.matchAll(new RegExp(`<${kind} target="(.+?)"`, 'g'))].map(([, target]) => target);
  const list = modules.map(({ name, targets }) => ({
    id: idOf(name),
    clobbers: targetsOf(targets, 'clobbers'),
    merges: targetsOf(targets, 'merges'),
    runs: targets.includes('<runs'),
  }));
  const listing = `cordova.define('cordova/plugin_list', (require, exports, module) => { module.exports = ${JSON.stringify(list)}; });`;
  return `${scripts.join('\n')}\n${listing}`;
}

/**
 * The two cases are told apart by the key and not by the value, so a service that returns
 * undefined still counts as a success.
 */
type Answer = { value: unknown } | { failure: unknown };

/**
 * Plays the native side behind the published scripts: a phone with a camera, and files in memory. All other services
 * are missing.
 */
function installNativeSide(): void {
  const home = 'file:///data/app';
  // Keys are decoded paths from the root, without a slash at the end. The byte arrays are replaced
  // and not changed in place, which lets a copy share its array with the original.
  const files = new Map<string, Uint8Array<ArrayBuffer>>();
  const folders = new Set(['/']);
  const pathOf = (address: string) =>
    decodeURI(address.replace(/^.*__cdvfile_files__/, '').replace(home, '')).replace(/(.)\/$/, '$1');
  const join = (folder: string, name: string) => `${pathOf(folder).replace(/\/$/, '')}/${name}`;
  // Errors are thrown as bare numbers, which `answer` passes on as the failure.
  const [notFound, isInvalid] = [1, 5];
  const entryOf = (path: string) => {
    const isDirectory = folders.has(path);
    if (!isDirectory && !files.has(path)) throw notFound;
    const name = path.slice(path.lastIndexOf('/') + 1);
    const nativeURL = home + encodeURI(path);
    return { isFile: !isDirectory, isDirectory, name, fullPath: path, filesystemName: 'files', nativeURL };
  };
  const place = (from: string, folder: string, name: string) => {
    files.set(join(folder, name), files.get(pathOf(from))!);
    return entryOf(join(folder, name));
  };
  // Without `create`, a missing path fails in `entryOf`. With it, a file that exists keeps its
  // content, and the parent must be there: `/a/b.txt` needs `/a`, and `/b.txt` needs the root.
  const make = (folder: string, name: string, { create }: { create: boolean }, isFolder: boolean) => {
    const path = join(folder, name);
    // Android's plugin makes no folders on the way, and refuses colons.
    if (name.includes(':')) throw isInvalid;
    if (create && !folders.has(path.slice(0, path.lastIndexOf('/')) || '/')) throw notFound;
    if (create && isFolder) folders.add(path);
    if (create && !isFolder && !files.has(path)) files.set(path, new Uint8Array());
    return entryOf(path);
  };
  const services: Record<string, (...args: never[]) => unknown> = {
    'Device.getDeviceInfo': () => ({ platform: 'Android', version: '14', uuid: 'phone-1', model: 'Phone' }),
    'File.requestAllFileSystems': () => [{ ...entryOf('/'), nativeURL: `${home}/` }],
    'File.requestAllPaths': () => ({ applicationStorageDirectory: `${home}/` }),
    'File.resolveLocalFileSystemURI': (address: string) => entryOf(pathOf(address)),
    'File.getFile': (folder: string, name: string, options: { create: boolean }) => make(folder, name, options, false),
    'File.getDirectory': (folder: string, name: string, options: { create: boolean }) =>
      make(folder, name, options, true),
    'File.getFileMetadata': (address: string) => {
      const { name, fullPath } = entryOf(pathOf(address));
      return { name, fullPath, type: 'image/png', size: files.get(fullPath)!.length, lastModifiedDate: 1 };
    },
    'File.readEntries': (folder: string) => {
      // Joining an empty name leaves a slash at the end, so `/docs` becomes `/docs/` and does not
      // match `/docs2`. Paths with a further slash lie deeper and are left out.
      const start = join(folder, '');
      const paths = [...files.keys(), ...folders].filter((path) => path.startsWith(start) && path !== start);
      return paths.filter((path) => !path.slice(start.length).includes('/')).map(entryOf);
    },
    'File.readAsArrayBuffer': (address: string, start: number, end: number) =>
      files.get(pathOf(address))!.slice(start, end).buffer,
    'File.truncate': (address: string, size: number) => {
      files.set(pathOf(address), files.get(pathOf(address))!.slice(0, size));
      return size;
    },
    'File.write': (address: string, base64: string, position: number) => {
      const part = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
      // Only the bytes before the position are kept: 3 bytes written at position 4 of a file of 10
      // leave 7. The answer is the number of bytes written, not the new size.
      const before = files.get(pathOf(address))!.slice(0, position);
      files.set(pathOf(address), new Uint8Array([...before, ...part]));
      return part.length;
    },
    'File.copyTo': place,
    'File.moveTo': (from: string, folder: string, name: string) => {
      const entry = place(from, folder, name);
      files.delete(pathOf(from));
      return entry;
    },
    'File.remove': (address: string) => void files.delete(pathOf(address)),
    'Camera.takePicture': async () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 40 });
      const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
      // The space in the name makes the returned address differ from the stored path, so a caller
      // that mishandles the encoding finds no file.
      files.set('/my photo.png', new Uint8Array(await picture!.arrayBuffer()));
      return `${home}/my%20photo.png`;
    },
    'FileTransfer.upload': async (...args: unknown[]) => {
      // The arguments come by position, and the fifth is skipped.
      const [file, server, field, name, , parameters] = args as [string, string, string, string, string, object];
      const form = new FormData();
      for (const [key, value] of Object.entries(parameters)) form.append(key, value as string);
      form.append(field, new Blob([files.get(pathOf(file))!]), name);
      const response = await fetch(server, { method: 'POST', body: form });
      return { responseCode: response.status, response: await response.text() };
    },
  };
  // Does not reject: an unknown service and an error thrown by a known one both become a failure,
  // so the page gets its callback in either case.
  const answer = async (name: string, args: unknown[]): Promise<Answer> => {
    const run = services[name];
    if (!run) return { failure: 'Class not found' };
    try {
      return { value: await run(...(args as never[])) };
    } catch (failure) {
      return { failure };
    }
  };
  const [okay, failed] = [1, 9];
  type Bridge = { callbackFromNative(id: string, isOkay: boolean, status: number, values: unknown[]): void };
  // Returns an empty text at once and delivers the result later under the same `id`, by which the
  // bridge finds the waiting callback.
  const exec = (_: number, service: string, action: string, id: string, args: string) => {
    void answer(`${service}.${action}`, JSON.parse(args) as unknown[]).then((result) => {
      const isOkay = 'value' in result;
      const values = [isOkay ? result.value : result.failure];
      // Looked up only at the time of the answer, because this code runs before `cordova.js` has
      // created the object.
      const { cordova } = window as unknown as { cordova: Bridge };
      cordova.callbackFromNative(id, isOkay, isOkay ? okay : failed, values);
    });
    return '';
  };
  Object.assign(window, {
    _cordovaNative: { exec, setNativeToJsBridgeMode: () => {}, retrieveJsMessages: () => '' },
    // The bridge asks for its secret by this.
    prompt: () => '1',
  });
}

/** Opens the app in a shell that consists of the published scripts, which stand before those of the app. */
export async function openInPublishedShell(page: Page, address: string): Promise<void> {
  const bridge = join(packageFolder('cordova-android'), 'templates/project/assets/www/cordova.js');
  const asScript = (body: string) => ({ contentType: 'text/javascript', body });
  // The script and the routes must be in place before `goto`, or the first load would miss them.
  await page.addInitScript(installNativeSide);
  await page.route('**/cordova.js', (route) => route.fulfill(asScript(readFileSync(bridge, 'utf8'))));
  await page.route('**/cordova_plugins.js', (route) => route.fulfill(asScript(readPlugin())));
  // Only the start page is changed. The real answer is fetched and the bridge put first in its
  // head, so that it runs before the app's scripts; the bridge then asks for `cordova_plugins.js`
  // itself.
  await page.route(`${address}/`, async (route) => {
    const response = await route.fetch();
    const body = (await response.text()).replace('<head>', '<head><script src="cordova.js"></script>');
    await route.fulfill({ response, body });
  });
  await page.goto(address);
}
