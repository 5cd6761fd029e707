import { beforeEach, expect, test, vi } from 'vitest';
import { deviceFolders, DeviceFileUtil } from './device-files.ts';
import { nativeShell } from './shell.ts';

const { files } = nativeShell;
beforeEach(async () => {
  for (const path of await files.list('trial')) await files.remove(path);
  await files.write('trial/a/note.txt', 'hello');
});
const text = async (path: string) => (await files.read(path))?.text() ?? null;

test('a file is named by folder and name, and reading creates none', async () => {
  expect(await DeviceFileUtil.getFileUrl('/trial/a/', 'note.txt')).toBe('trial/a/note.txt');
  expect(await DeviceFileUtil.readFile('trial\\a', 'note.txt')).toBe('hello');
  await expect(DeviceFileUtil.readFile('trial/a', 'other.txt')).rejects.toThrow('Failed while reading file.');
  expect(await DeviceFileUtil.fileExists('trial/a', 'other.txt')).toBe(false);
});

test('a moved file has left its old place when the answer comes', async () => {
  expect(await DeviceFileUtil.moveFile('trial/a/note.txt', 'trial/b/', 'new.txt')).toBe('trial/b/new.txt');
  expect([await text('trial/a/note.txt'), await text('trial/b/new.txt')]).toEqual([null, 'hello']);
  await expect(DeviceFileUtil.moveFile('trial/a/note.txt', 'trial/b/', 'new.txt')).rejects.toThrow('There is no file');
  expect(await text('trial/b/new.txt')).toBe('hello');
});

test('a title in the name of a file that is handed out leads into no other folder', async () => {
  vi.stubGlobal('cordova', { exec: (done: (answer: string) => void) => done('') });
  vi.spyOn(nativeShell, 'deviceInfo').mockResolvedValue({ platform: 'Android' } as never);
  const move = vi.spyOn(DeviceFileUtil, 'moveFile').mockResolvedValue('');
  const write = vi.spyOn(files, 'write').mockResolvedValue();
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  await DeviceFileUtil.saveForUser(new Blob(['a']), '../M/S Rao.xlsx', 'MS_EXCEL');
  expect(write.mock.lastCall![0]).toBe(`${deviceFolders.spreadsheets.replace(/\/$/, '')}/.._M_S Rao.xlsx`);
  expect(move.mock.lastCall![2]).toBe('.._M_S Rao.xlsx');
  expect(alert.mock.lastCall![0]).toContain('downloads');
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('a file opens in the viewer for its kind; without one, another app opens it', async () => {
  const calls: string[] = [];
  const exec = (done: (answer: string) => void, fail: () => void, service: string, _: string, args: string[]) => {
    calls.push([service, ...args].join(' '));
    if (service === 'PdfViewer' && args[1]?.includes('opendocument')) fail();
    else done('');
  };
  vi.stubGlobal('cordova', { exec });
  const playfile = vi.fn();
  vi.stubGlobal('plugins', { videoPlayer: { playfile } });
  const opening = DeviceFileUtil.openInNativeViewer('file:///a/b.pdf', 'PDF', 7, 'b.pdf');
  setTimeout(() => document.dispatchEvent(new Event('deviceready')));
  await opening;
  await DeviceFileUtil.openInNativeViewer('file:///a/b.odt', 'OO_WORD', 8, 'b.odt');
  await DeviceFileUtil.openInNativeViewer('file:///a/b.zip', 'ZIP', 9, 'b.zip');
  const odt = 'application/vnd.oasis.opendocument.text';
  expect(calls).toEqual([
    'PdfViewer /a/b.pdf application/pdf 7',
    `PdfViewer /a/b.odt ${odt} 8`,
    `FileOpener2 file:///a/b.odt ${odt}`,
  ]);
  vi.spyOn(files, 'folder').mockResolvedValueOnce('file:///app/').mockResolvedValueOnce('file:///app/');
  await DeviceFileUtil.openFile('models/oak 5%.usdz', 'AR_OBJECT');
  expect(calls.at(-1)).toBe('OpenARObject file:///app/models/oak%205%25.usdz');
  await DeviceFileUtil.openInNativeViewer('a%40b/plan 5%.pdf', 'PDF', 9, 'plan 5%.pdf');
  expect(calls.at(-1)).toBe('PdfViewer /app/a%40b/plan 5%.pdf application/pdf 9');
  expect(playfile.mock.lastCall![0]).toEqual(['/a/b.zip', '9']);
  vi.unstubAllGlobals();
});

test('a refused permission is a failure, and a new version of the app leaves what waits', async () => {
  const shell = { exec: (_: unknown, fail: (reason: string) => void) => fail('denied') };
  vi.stubGlobal('cordova', shell);
  document.dispatchEvent(new Event('deviceready'));
  const moving = DeviceFileUtil.moveFile('trial/a/note.txt', deviceFolders.public, 'note.txt');
  document.dispatchEvent(new Event('deviceready'));
  await expect(moving).rejects.toThrow('Storage permission is not granted');
  vi.unstubAllGlobals();
  expect(deviceFolders.waiting.startsWith(deviceFolders.base)).toBe(false);
});

test.each([
  ['/storage/a, b.pdf,/storage/c 5%.pdf', ['file:///storage/a%2C%20b.pdf', 'file:///storage/c%205%25.pdf']],
  ['file:///a.png, content://x/1', ['file:///a.png', 'content://x/1']],
  [['/a,/b.png'], ['file:///a%2C/b.png']],
  ['', []],
])('a picker that answers %j has picked %j', async (answer, addresses) => {
  vi.stubGlobal('cordova', { exec: (done: (value: unknown) => void) => done(answer) });
  document.dispatchEvent(new Event('deviceready'));
  const picking = DeviceFileUtil.pickDocument();
  document.dispatchEvent(new Event('deviceready'));
  expect(await picking).toEqual(addresses);
  vi.unstubAllGlobals();
});
