/*
 * Uses the plugins as a foreign page does: through the global object `veltopluginext`, in a real
 * browser, with a test suite answering the requests. Before each test a new session starts and the
 * module is started again; afterwards the body is emptied and the created plugins are disposed.
 * Most tests make a plugin with `create`, put its widget into the page, and press buttons by their
 * accessible names. Results are read in three places: the document, the `news` that the page's
 * handlers collect, and the requests that the suite has noted.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../server/for-tests.ts';
import { startSession } from '../../test/session.ts';
import { DeviceFileUtil } from '../bridges/index.ts';
import { readDocuments } from '../contract/index.ts';
import type { Widget } from '../kit/index.ts';
import type { ImageInfo } from '../plugins/attachments/index.ts';
import { ContentCache, surroundingsFor } from './host/index.ts';
import { PageTexts } from './host/page-texts.ts';
import { startModule } from './start.ts';

/**
 * The part of the global object that these tests touch. Many arguments are `unknown` on purpose,
 * so that a test can hand over wrong things without a type error.
 */
interface Ext {
  plugins: Record<string, new () => PagePlugin>;
  enums: Record<string, Record<string, { name: string }>>;
  metadata: { MetadataValue(value?: unknown): object; PluginMetadata: new () => Metadata };
  gwtwidgets: { Widget: new (widget: Widget) => PageWidget; PopupPanel: new (...given: unknown[]) => PagePopup };
  misc: Record<string, (...given: unknown[]) => unknown>;
  cordova: { file: Record<string, (...given: unknown[]) => unknown> };
  JSException: { message: string | null };
}
interface Metadata {
  put(key: unknown, value: unknown): void;
}
interface PageWidget {
  getElement(): HTMLElement;
}
interface PagePopup {
  show(): void;
  setPopupPosition(left: number, top: number): void;
  getElement(): HTMLElement;
}
interface PagePlugin {
  init(metadata: unknown): void;
  addHandler(handler: (news: object) => void, type: unknown): void;
  getEditUI(): Widget;
  getAddUI(): Widget;
  getViewUI(): Widget;
  setPluginData(data: Map<string, string>): void;
  disableSwipeNavigation(): void;
  dispose(): void;
}

/**
 * Looked up on each call, because `startModule` runs in `beforeEach`, long after this line has
 * been evaluated.
 */
const ext = () => (window as unknown as { veltopluginext: Ext }).veltopluginext;
/**
 * The record that `create` takes unless a test names another one. Its seven documents are D1 to
 * D7, so the first one added gets the id D8.
 */
const order = { OBJ_NAME: 'sales_order', REF_SERIES: 'S-ORD', REF_ID: 'SO-1140', USER_ID: 'MAYA', HOST_URL: '' };
let suite: TestSuite;

beforeEach(() => {
  suite = startSession();
  // The module's loader listens to the shell, which fires its event once.
  const services = new Promise((resolve) => document.addEventListener('deviceready', resolve, { once: true }));
  // Among these tests, only those that call `startShell` fire the event. In the others this
  // promise stays pending, as in a browser without a shell.
  Object.assign(window, { veltoriaExtServices: services });
  startModule();
});
afterEach(() => document.body.replaceChildren());

/** A plugin as a page makes it, and what the page hears. */
function create(kind: string, options: Record<string, unknown> = {}) {
  // Makes the options the way a page has to: keys come from `MetadataKey` and values are wrapped
  // by `MetadataValue`, because `put` refuses plain ones. Later spreads win, so `options` can
  // replace the record as well as the hosted mode.
  const { plugins, metadata, enums } = ext();
  const pluginMetadata = new metadata.PluginMetadata();
  for (const [name, value] of Object.entries({ ...order, IS_HOSTED_MODE: true, ...options }))
    pluginMetadata.put(enums.MetadataKey![name], metadata.MetadataValue(value));
  const plugin = new plugins[kind]!();
  const news: object[] = [];
  plugin.init(pluginMetadata);
  // One list hears the handlers of all types. A test that compares `news` as a whole therefore
  // also proves that no other type of handler was called.
  for (const type of Object.values(enums.HandlerType!)) plugin.addHandler((heard) => news.push(heard), type);
  // Disposing belongs to `create`, so a test that fails halfway leaves no plugin behind for the
  // next one.
  onTestFinished(() => plugin.dispose());
  return { plugin, news };
}
const show = (widget: Widget) => document.body.append(new (ext().gwtwidgets.Widget)(widget).getElement());
/**
 * The titles are the names of the documents, in the order in which the tiles stand in the page.
 */
const tiles = () => [...document.querySelectorAll<HTMLElement>('.attachedFile')].map(({ title }) => title);
/**
 * `exact` keeps a name such as "Delete" from matching a longer one that contains it. It has no
 * effect on a regular expression.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

async function drop(file: File): Promise<void> {
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(file);
  // The place for files appears some time after the click that asks for it, and an event sent
  // earlier would find no element.
  await expect.poll(() => document.querySelector('.addPage')).toBeTruthy();
  document.querySelector('.addPage')!.dispatchEvent(new DragEvent('drop', { dataTransfer }));
}
/**
 * The file's content is just its own name, which will do where nobody decodes it. Tests that need
 * a real picture build one and call `drop` themselves.
 */
async function choose(name: string): Promise<void> {
  await drop(new File([name], name));
  await button('Done').click();
}
/**
 * Reads the requests of the current session, so the count begins at zero in each test.
 */
const removals = () => suite.requests.filter(({ url }) => url.includes('ACTION=REMOVE_ATTACHMENT')).length;

test('a page that hands over the wrong things hears which', () => {
  const { metadata, enums, gwtwidgets, plugins, JSException } = ext();
  // The comparison covers the order of the names, too: a part that is added to the global object
  // has to be added here.
  expect(Object.keys(ext())).toEqual(['plugins', 'enums', 'metadata', 'gwtwidgets', 'misc', 'cordova', 'JSException']);
  const options = new metadata.PluginMetadata();
  const value = metadata.MetadataValue('x');
  const wrong: [() => unknown, string][] = [
    [() => options.put('COLOUR', value), 'key is not'],
    [() => options.put(enums.MetadataKey!.OBJ_NAME, 'x'), 'value is not'],
    [() => new plugins.AttachmentsPlugin!().init({}), 'given metadata is not'],
    [() => new gwtwidgets.PopupPanel(), 'Invalid arguments for PopupPanel.'],
  ];
  for (const [call, words] of wrong) {
    // What is thrown is not looked at, because a page finds the reason in `JSException.message`.
    // Each call has to overwrite the message of the one before.
    expect(call).toThrow();
    expect(JSException.message).toContain(words);
  }
});

test('comments, shares and usage have one screen each', () => {
  const screens = ['CommentsPlugin', 'SharePlugin', 'UsagePlugin'].flatMap((kind) => {
    const { plugin } = create(kind);
    return [plugin.getEditUI(), plugin.getViewUI()];
  });
  // Three plugins with two calls each give six nulls, which the set reduces to one. Their screen
  // comes from `getAddUI`, as the later tests show.
  expect(new Set(screens)).toEqual(new Set([null]));
});

test('a page changes the documents of a record, and its form holds their ids', async () => {
  const { plugin, news } = create('AttachmentsPlugin');
  show(plugin.getEditUI());
  await expect.poll(tiles).toHaveLength(7);
  // The first tile is D1. Replacing it stores the new file as D8 and removes D1; deleting then
  // removes D8. This is why two removals reach the server although the user deletes once.
  document.querySelector<HTMLElement>('.attachedFile')!.click();
  await button('Replace').click();
  await choose('new.pdf');
  await expect.poll(() => tiles()[0]).toBe('new.pdf');
  await button('Delete').click();
  // The name "Delete" now stands on two buttons, so the search is limited to the dialog that asks
  // for confirmation.
  await page.getByRole('dialog', { name: 'Delete' }).getByRole('button', { name: 'Delete' }).click();
  await expect.poll(tiles).toHaveLength(6);
  expect(news).toEqual([
    { DOC_ID: 'D8', ACTION: 'REPLACE' },
    { DOC_ID: 'D8', ACTION: 'REMOVE' },
  ]);
  // The field for the page's form has the record's id as its element id, and holds the remaining
  // document ids with commas between them.
  expect(document.querySelector<HTMLInputElement>('#SO-1140')!.value).toBe('D2,D3,D4,D5,D6,D7');
  // The copy on the device has to follow each change, or a deleted document would come back when
  // the list is shown without a network.
  const stored = JSON.parse(localStorage.getItem('attachments_list_<S-ORD><SO-1140>')!) as object;
  expect(Object.keys(stored)).toEqual(['D2', 'D3', 'D4', 'D5', 'D6', 'D7']);
  expect(removals()).toBe(2);
});

test('documents that a page shows itself stay on the server: the page hears what the user wants', async () => {
  const { plugin, news } = create('ContentPlugin');
  const popup = plugin.getEditUI();
  // `ContentPlugin` gives a popup that is not in the page yet. It appears when `PopupPanel` shows
  // it.
  expect(popup.element.isConnected).toBe(false);
  new (ext().gwtwidgets.PopupPanel)(popup).show();
  await button('Delete').click();
  await page.getByRole('dialog', { name: 'Delete' }).getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => news).toHaveLength(1);
  // The plugin only passes on the wish: "DELETE" with the id, and null for the file.
  // `AttachmentsPlugin` reports "REMOVE" instead, after a request to the server.
  expect(news).toMatchObject([{ ACTION: 'DELETE', DOC_ID: 'D1', FILE_NAME: null, FILE_URL: null }]);
  expect(removals()).toBe(0);
});

test('on a computer, a swipe leads from picture to picture; any other document stands alone', async () => {
  const { plugin } = create('AttachmentsPlugin', { VIEW_ONLY: true });
  show(plugin.getViewUI());
  // Opens a document and returns the ids of the pages between which the user can swipe. It closes
  // the viewer again, so that the next call does not count old pages.
  const open = async (title: string) => {
    await button(title).click();
    await expect.poll(() => document.querySelector('.documentName')?.textContent).toBe(title);
    const pages = [...document.querySelectorAll('.documentPage')].map(({ id }) => id);
    await button('Close').click();
    return pages;
  };
  // D7 was opened, yet D1 is there as well, since both are pictures. The text file D6 gets no
  // neighbours.
  expect([await open('second-page.png'), await open('gate.txt')]).toEqual([['D1', 'D7'], ['D6']]);
  // Ids that are numbers come first and by size, then the others: 20, 3, a7 becomes 3, 20, a7.
  // Compared as texts, "20" would stand before "3".
  const contents = ['20', '3', 'a7'].map((ID) => ({ ID, NAME: `${ID}.png` }));
  (create('ContentPlugin', { CONTENTS: contents }).plugin.getViewUI() as unknown as PagePopup).show();
  await expect
    .poll(() => [...document.querySelectorAll('.documentPage')].map(({ id }) => id))
    .toEqual(['3', '20', 'a7']);
});

/** A native shell whose actions are functions, until the test ends. */
function startShell(actions: Record<string, () => unknown> = {}) {
  // The native player is replaced by a spy, which is returned so that tests can count the films
  // and see what was handed over.
  const player = vi.spyOn(DeviceFileUtil, 'openInNativeViewer').mockResolvedValue();
  const files = new Map<string, ArrayBuffer>();
  const shell: Record<string, (path: string, content: ArrayBuffer) => unknown> = {
    list: () => [...files.keys()],
    // A file that was never written is answered with null. What `write` stores lives in the map
    // above, and so is gone with the next call of `startShell`.
    read: (path) => files.get(path) ?? null,
    write: (path, content) => files.set(path, content),
    getLog: () => '{}',
    getDeviceInfo: () => ({ platform: 'Android' }),
    ...actions,
  };
  type Done = (answer: unknown) => void;
  // Has the parameters of Cordova's `exec`: success, failure, service, action and arguments.
  // Failure is never called; an action without a function succeeds with undefined.
  const exec = (done: Done, _: Done, __: string, action: string, args: [string, ArrayBuffer]) =>
    done(shell[action]?.(...args));
  vi.stubGlobal('cordova', { exec });
  // Comes after `cordova` is in place, because whoever waits for the event may call `exec` at
  // once.
  document.dispatchEvent(new Event('deviceready'));
  onTestFinished(() => void vi.unstubAllGlobals());
  return player;
}

test('a phone opens a film in its own player, which logs its use; the second time it has the file', async () => {
  const player = startShell();
  const { plugin } = create('AttachmentsPlugin', { IS_HOSTED_MODE: false, VIEW_ONLY: true });
  show(plugin.getViewUI());
  // Looks at address and body together, since a parameter may travel in either.
  const countRequests = (text: string) =>
    suite.requests.filter(({ url, body }) => `${url}${String(body)}`.includes(text)).length;
  for (const times of [1, 2]) {
    await button('unloading-bay.mp4').click();
    await button('Play').click();
    await expect.poll(() => player.mock.calls.length).toBe(times);
    await button('Back').click();
    // Use is saved when the user goes back. Waiting for it here keeps the two rounds apart: one
    // request after the first, two after the second.
    await expect.poll(() => countRequests('SAVE_DOC_USAGE_DATA')).toBe(times);
  }
  // The second argument names the kind of player. Over both rounds the film itself was requested
  // once, so the second showing used the stored file.
  expect([player.mock.lastCall!.slice(1, 2), countRequests('DOC_ID=D5')]).toEqual([['VIDEO'], 1]);
});

test('a picture that the user replaces keeps its document type, also if the page has loaded no list', async () => {
  const { plugin } = create('AttachmentsPlugin');
  const heard = vi.fn();
  const extras = plugin as unknown as Record<string, (...given: unknown[]) => HTMLElement>;
  const mode = ext().enums.VeltoPluginUI!.EDIT;
  // No screen of the plugin was asked for before this call, and the page names only the file type
  // "png". The document type expected below has to be found by the plugin itself.
  document.body.append(extras.createImageElement!('D1', 'png', 'delivery-note.png', mode, heard, heard));
  document.querySelector('img')!.click();
  await button('Replace').click();
  // `query` does not wait and gives null when nothing matches, which suits a check that something
  // is absent.
  expect(button('Content Library').query()).toBeNull();
  await choose('new.png');
  await expect.poll(() => heard.mock.lastCall).toBeTruthy();
  expect(heard.mock.lastCall).toMatchObject([{ ACTION: 'REPLACE', DOC_ID: 'D8', DOC_TYPE: 'Delivery note' }]);
});

test('pages may name documents by numbers; an entry without a name is a wrong option', async () => {
  const { misc } = ext();
  const names = () => [...document.querySelectorAll('.documentName')].map(({ textContent }) => textContent);
  // The id is a number here, and so is the 6 given to `previewFile` below. Code that calls text
  // functions on an id would throw.
  misc.previewMultipleDocument!({ IS_HOSTED_MODE: true, CONTENTS: [{ ID: 1, NAME: 'one.png' }] });
  await expect.poll(names).toEqual(['one.png']);
  await button('Close').click();
  (create('AttachmentsPlugin').plugin as unknown as Ext['misc']).previewFile!(6, 'gate.txt', 'txt');
  await expect.poll(names).toEqual(['gate.txt']);
  await button('Close').click();
  // Without `NAME` the page has made a mistake, which the user sees as a message instead of an
  // empty viewer.
  misc.previewMultipleDocument!({ CONTENTS: [{ ID: 1 }] });
  await expect.element(page.getByText('Exception while extracting metadata')).toBeVisible();
  await button('OK').click();
});

test('two suites on one page keep their pictures apart', async () => {
  // The two stores differ in nothing but the host. The same id D1 is then found in one and not in
  // the other, so the host has to be part of what a store goes by.
  const [one, other] = ['https://one.example', 'https://other.example'].map(
    (HOST_URL) => surroundingsFor({ HOST_URL, ENABLE_IMAGE_CACHING: true }).store,
  );
  await one!.saveCopy('D1', 'a.png', new Blob(['picture'], { type: 'image/png' }));
  expect([await (await one!.read('D1'))?.text(), await other!.read('D1')]).toEqual(['picture', null]);
});

test('documents are read on a page with an older Array.from', () => {
  const { from } = Array;
  // This `Array.from` ignores its second argument, the mapping function. A reader that relied on
  // it would return raw elements instead of documents. `readDocuments` works synchronously, so the
  // real function can be put back on the next line.
  Array.from = (list: ArrayLike<unknown>) => from(list);
  const documents = readDocuments('<Document><ID Document_Id="D1"><Name>a.pdf</Name></ID></Document>');
  Array.from = from;
  expect(documents).toMatchObject([{ id: 'D1', name: 'a.pdf' }]);
});

test('a film opens by itself when the page or the connected device asks for it', async () => {
  const disconnect = vi.fn();
  const player = startShell({ connect: () => 'openfile', disconnect });
  const open = async (options: object) => {
    const { plugin } = create('AttachmentsPlugin', { IS_HOSTED_MODE: false, ...options });
    // The player is shared by both openings, so the count is taken before each. Nobody presses
    // "Play" here, unlike in the test of the film above.
    const { length } = player.mock.calls;
    show(plugin.getViewUI());
    await button('unloading-bay.mp4').click();
    await expect.poll(() => player.mock.calls.length).toBe(length + 1);
    await button('Back').click();
    // Empties the page, or the second opening would find two buttons with the film's name.
    document.body.replaceChildren();
    return disconnect.mock.calls.length;
  };
  // The elements of the array are awaited one after the other. The spy counts over both, so 0 and
  // 1 mean that only the second opening has disconnected a device.
  expect([await open({ AUTO_DOWNLOAD: 'y' }), await open({ ENABLE_BTLE_ADVERTISING: true })]).toEqual([0, 1]);
  const saved = suite.requests.filter(({ url }) => url.includes('SAVE_USER_DOC'));
  const film = { DOC_ID: 'D5', DOC_NAME: 'unloading-bay.mp4', DOC_TYPE: 'mp4', SHORT_DESCR: 'unloading-bay.mp4' };
  // Two openings lead to one such request. The addresses may be relative, so they are resolved
  // against the page before `DATA` is read.
  expect(saved.map(({ url }) => JSON.parse(new URL(url, location.href).searchParams.get('DATA')!) as object)).toEqual([
    film,
  ]);
});

test('the picture of a user is cut by the tool of the page, and has an address on the server', async () => {
  let canvas: HTMLCanvasElement | null = null;
  // Returns null as long as `canvas` is unset, like a tool that is not ready. The plugin must then
  // wait for `ready` and ask again.
  const cut = vi.fn(() => canvas);
  class Cropper {
    constructor(_: HTMLElement, { ready }: { ready(): void }) {
      // Runs in a timer after the click, so the plugin's own handler for "Done" has already asked
      // once and got null.
      const finish = () => {
        canvas = Object.assign(document.createElement('canvas'), { width: 2, height: 2 });
        ready();
      };
      // The user presses Done before the tool has prepared the picture.
      document.addEventListener('click', () => setTimeout(finish), { once: true });
    }
    getCroppedCanvas = cut;
    destroy(): void {}
  }
  // Pages know the older tool by this function of its class.
  Object.assign(Cropper.prototype, { getCroppedCanvas: cut });
  vi.stubGlobal('Cropper', Cropper);
  onTestFinished(() => void vi.unstubAllGlobals());
  const { plugin, news } = create('ContentPlugin', { IS_PROFILE_IMAGE: true });
  new (ext().gwtwidgets.PopupPanel)(plugin.getAddUI()).show();
  // The picture has to be a real PNG, because the crop screen loads it into an image element.
  const portrait = new OffscreenCanvas(4, 4);
  portrait.getContext('2d')!.fillRect(0, 0, 4, 4);
  await drop(new File([await portrait.convertToBlob()], 'me.png', { type: 'image/png' }));
  await button('Crop me.png').click();
  await expect.poll(() => document.querySelector('.cropPlace img')).toBeTruthy();
  await button('Done').click();
  await expect.element(button('Crop me.png')).toBeVisible();
  // One call came too early and one after `ready`. A third would mean that the picture is cut
  // twice.
  expect(cut).toHaveBeenCalledTimes(2);
  // The first "Done" ended the cropping; this one closes the popup's work and tells the page.
  await button('Done').click();
  await expect.poll(() => news).toHaveLength(1);
  const { FILE_URL, ACTION } = news[0] as Record<string, string>;
  // The address must lead to a picture when fetched. The news carry no `ACTION`, unlike those of a
  // replaced or deleted document.
  expect([(await fetch(FILE_URL!)).headers.get('content-type'), ACTION]).toEqual(['image/png', undefined]);
});

test('a popup on a computer has the size and place that a page gives it, until the user enlarges it', async () => {
  // Wide enough to count as a computer. The usual size is restored at the end, because the
  // viewport outlives the test.
  await page.viewport(1100, 800);
  onTestFinished(() => page.viewport(414, 896));
  const popup = new (ext().gwtwidgets.PopupPanel)(create('ContentPlugin').plugin.getViewUI());
  popup.setPopupPosition(700, 50);
  // The second round proves that enlarging is forgotten on closing: the popup must open at 700, 50
  // again and have its first size.
  for (const _ of ['first', 'again']) {
    popup.show();
    await expect.element(page.getByText('delivery-note.png')).toBeVisible();
    const { left, top } = popup.getElement().getBoundingClientRect();
    const { width, height } = document.querySelector('.fileAttachmentContent')!.getBoundingClientRect();
    expect([left, top, width, height]).toEqual([700, 50, 290, 380]);
    await button('Larger').click();
    // Enlarged, it leaves 15 pixels at each side: 1100 − 15 = 1085.
    expect(popup.getElement().getBoundingClientRect()).toMatchObject({ left: 15, right: 1085 });
    await button('Close').click();
  }
});

test('a page shows a document by an address, but never runs one as code', async () => {
  const open = (fileUrl: string, fileName: string) => {
    const { plugin } = create('ContentPlugin', { REF_ID: 'SO-1002' });
    plugin.disableSwipeNavigation();
    // The document comes from the page as an address and a name, not from the record's list.
    plugin.setPluginData(new Map(Object.entries({ fileUrl, fileName })));
    new (ext().gwtwidgets.PopupPanel)(plugin.getViewUI()).show();
    return plugin;
  };
  const image = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
  for (const [address, name] of [
    [image, 'plan.png'],
    ['about:blank#plan', 'plan.html'],
  ] as const) {
    const plugin = open(address, name);
    // A picture is drawn by an `img` and other content by an `iframe`, so the query accepts
    // either. The address must arrive there unchanged.
    const shown = () => document.querySelector('.documentPage :is(img, iframe)')?.getAttribute('src');
    await expect.poll(shown).toBe(address);
    // Takes the viewer away, or the next round could read the address of this one.
    plugin.dispose();
  }
  // Browsers drop leading spaces before they read an address, so a check of the raw text's
  // beginning would not recognise this one. It counts as no document at all.
  open(' javascript:alert(1)', 'plan.html');
  await expect.element(page.getByText('There are no documents.')).toBeVisible();
});

test('a page hears which server plugins ask that are told of none', () => {
  const heard = vi.fn();
  vi.stubGlobal('getGlobalHostUrl', heard);
  onTestFinished(() => void vi.unstubAllGlobals());
  // Making and initialising the plugin is enough: the page's function is called and `hostURL` is
  // set before any screen is asked for.
  create('AttachmentsPlugin');
  expect([heard.mock.lastCall, (window as { hostURL?: string }).hostURL]).toEqual([[''], '']);
});

test('an ended session is told where the documents would be', async () => {
  // Spoils the answer to the request for the list. The message takes the place of the tiles, and
  // "Try again" loads them there after the user has signed in.
  suite.try('session', { match: 'DOCUMENT_GET_DATA' });
  const { plugin } = create('AttachmentsPlugin');
  show(plugin.getViewUI());
  await expect.element(page.getByText('Session timeout, can not continue.')).toBeVisible();
  suite.signIn('MAYA');
  await button('Try again').click();
  await expect.poll(tiles).toHaveLength(7);
});

test('a stored list shows only without a network, and only to the user who has seen it', async () => {
  // Both callbacks resolve the same promise: a list means success and a text is the message of a
  // failure. The expectations tell them apart by type.
  const ask = (USER_ID: string) =>
    new Promise<string[] | string>((resolve) =>
      (create('AttachmentsPlugin', { USER_ID }).plugin as unknown as Ext['misc']).requestImagesInfoArray!(
        (infos: ImageInfo[]) => resolve(infos.map(({ DOC_ID }) => DOC_ID)),
        resolve,
      ),
    );
  const seen = ['D1', 'D7'];
  expect(await ask('MAYA')).toEqual(seen);
  // The list is written to the device after the answer has been given. Without this wait, the
  // checks below could pass merely because nothing is stored yet.
  await expect.poll(() => localStorage.getItem('attachments_list_<S-ORD><SO-1140>')).toBeTruthy();
  // A server that answers badly is not the same as no network. In each of these cases the user
  // must read a message, though a stored list exists. `kind` is in the comparison so that a
  // failure names its case.
  for (const kind of ['errors', 'no', 'status500', 'page', 'half'] as const) {
    suite.try(kind, { match: 'DOCUMENT_GET_DATA' });
    expect([kind, await ask('MAYA')]).toEqual([kind, expect.any(String)]);
  }
  suite.network = false;
  // The list was stored while MAYA was the user, so she gets it back. For another user the stored
  // list must not be shown, and the message speaks of the network.
  expect([await ask('MAYA'), await ask('NORA'), await ask('')]).toEqual([
    seen,
    expect.stringContaining('network'),
    expect.stringContaining('network'),
  ]);
});

test('documents show although the request for their types fails; the user hears of it when he adds one', async () => {
  // The device has no earlier answer that could take the place of this one.
  vi.spyOn(PageTexts.prototype, 'find').mockResolvedValue(null);
  // Two failures are needed: one for the request while the list loads, and one for the click on
  // the button, which ends in a message. The second click then gets a proper answer.
  suite.try('errors', { match: 'GET_ATT_CONFIG_DATA', times: 2 });
  show(create('AttachmentsPlugin').plugin.getEditUI());
  await expect.poll(tiles).toHaveLength(7);
  await button('Add new attachment.').click();
  await button('OK').click();
  await button('Add new attachment.').click();
  await expect.element(page.getByText('Signature')).toBeVisible();
});

test('a plugin that only adds documents knows how many the record has, and still shows new ones after a refresh', async () => {
  show(create('AttachmentsPlugin').plugin.getAddUI());
  await button('Add new attachment.').click();
  // The two documents of the record count towards the limits although this screen shows no tiles
  // for them.
  await expect.element(page.getByText('2 attached (Min : 1, Max : 3)')).toBeVisible();
  // The button's name goes on after the document type, hence the pattern for its beginning.
  await button(/^Delivery note/).click();
  await choose('new.pdf');
  await expect.poll(tiles).toEqual(['new.pdf']);
  await button('Add new attachment.').click();
  await button('Refresh').click();
  await expect.element(page.getByText('3 attached (Min : 1, Max : 3)')).toBeVisible();
  // The refresh brings the count to 3. It must neither drop the tile of the new file nor add tiles
  // for the two older ones.
  expect(tiles()).toEqual(['new.pdf']);
});

test('what a page has closed or disposed shows again', async () => {
  const { plugin } = create('AttachmentsPlugin');
  show(plugin.getViewUI());
  await expect.poll(tiles).toHaveLength(7);
  // Disposing empties what is shown at once, but the plugin stays usable: the next `getViewUI`
  // loads the list anew.
  plugin.dispose();
  expect(tiles()).toEqual([]);
  show(plugin.getViewUI());
  await expect.poll(tiles).toHaveLength(7);
  const popup = new (ext().gwtwidgets.PopupPanel)(create('ContentPlugin').plugin.getViewUI());
  for (const _ of [1, 2]) {
    popup.show();
    await expect.element(page.getByText('delivery-note.png')).toBeVisible();
    await button('Close').click();
    // The dialog has to leave the document, not just be hidden, or each showing would add one
    // more.
    expect(document.querySelector('dialog')).toBeNull();
  }
});

test('lists of two servers, of which one is slower, get the document types of their own', async () => {
  // Kept before the spy is set, because the function below would otherwise call itself.
  const real = globalThis.fetch;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, settings) => {
    // Both hosts are served by the same suite, so "/other" is cut out of the address. Only its
    // document types are changed, from "Signature" to "Seal", and reading the text makes that
    // answer the later one.
    const answer = await real(String(address).replace('/other', ''), settings);
    if (!String(address).includes('/other') || !String(address).includes('GET_ATT_CONFIG_DATA')) return answer;
    return new Response((await answer.text()).replaceAll('Signature', 'Seal'));
  });
  // Both lists are in the page together and load at the same time. If they shared one store of
  // types, one of the two words would not appear.
  for (const HOST_URL of ['', '/other'])
    show(create('AttachmentsPlugin', { HOST_URL, LAYOUT: ext().enums.Layout!.FULLVIEW }).plugin.getViewUI());
  await expect.element(page.getByText('Seal')).toBeVisible();
  await expect.element(page.getByText('Signature')).toBeVisible();
});

test('a fault in the function of a page is reported to the page, and the user goes on', async () => {
  const { plugin } = create('AttachmentsPlugin');
  // The spy catches the report, which would otherwise count as an uncaught error and fail the test
  // run.
  const reported = vi.spyOn(globalThis, 'reportError').mockReturnValue();
  const fault = new Error('The page is wrong.');
  const fail = () => {
    throw fault;
  };
  for (const type of Object.values(ext().enums.HandlerType!)) plugin.addHandler(fail, type);
  show(plugin.getEditUI());
  await expect.poll(tiles).toHaveLength(7);
  document.querySelector<HTMLElement>('.attachedFile')!.click();
  await button('Delete').click();
  await page.getByRole('dialog', { name: 'Delete' }).getByRole('button', { name: 'Delete' }).click();
  // The handler throws in the middle of the deletion. The tile must go nevertheless, and the next
  // document, D2, must be shown.
  await expect.poll(tiles).toHaveLength(6);
  await expect.element(page.getByText('price-list.pdf').first()).toBeVisible();
  // Each type of handler would throw, but deleting calls one of them once. The page gets the very
  // error it has thrown, and the user never reads its text.
  expect(reported.mock.calls).toEqual([[fault]]);
  expect(page.getByText(fault.message).query()).toBeNull();
});

test('records that are asked for together each get their own pictures', async () => {
  const ask = (REF_ID: string) =>
    new Promise<HTMLImageElement[]>((resolve) =>
      ext().misc.requestImageArray!({ ...order, REF_ID }, (images: HTMLImageElement[]) => resolve(images)),
    );
  // The same record is asked for twice with another one between, while no answer has come yet. The
  // answers must fit by position, and the empty record must not receive its neighbours' pictures.
  const answers = await Promise.all(['SO-1140', 'SO-1002', 'SO-1140'].map(ask));
  expect(answers.map((images) => images.map(({ dataset }) => dataset.docId))).toEqual([['D1', 'D7'], [], ['D1', 'D7']]);
});

test('a picture comes from the device the second time; the least used leave first, and files of others never', async () => {
  const address = '/tarvex/WebQXTDocumentHandlerServlet?ACTION=GET_DOCUMENT&DOC_ID=D7&DOC_TYPE=png';
  const countRequests = () => suite.requests.filter(({ url }) => url === address).length;
  const load = async () => {
    const image = ext().misc.getCachedImage!(address, 'D7', 'png') as HTMLImageElement;
    // A width above zero means that the picture has arrived and was decoded, whether from the
    // server or from the device.
    await expect.poll(() => image.naturalWidth).toBeGreaterThan(0);
  };
  const cache = ContentCache.getInstance(false);
  await load();
  // The copy is stored after the picture shows, so the loop below must not start before it is
  // there.
  await expect.poll(() => cache.getLocalId(address)).toBeTruthy();
  const picture = (await cache.requestFile(address))!;
  const place = { objName: '', refSeries: '', refId: '', docType: '' };
  const now = vi.spyOn(Date, 'now');
  for (let count = 0; count < 100; count++) {
    // The clock moves on by one with each document, so the order of use is certain and does not
    // depend on the speed of the machine.
    now.mockReturnValue(2e12 + count);
    await cache.cacheDocument(picture, `P${count}`, 'a.png', place);
    // Using the picture again makes it younger than P0 to P50. Without this it would be the oldest
    // and would leave before P0.
    if (count === 50) await load();
  }
  now.mockRestore();
  // P0 had to make room and the picture has stayed. One request in total shows that the second
  // `load` did not go to the server.
  expect([cache.getLocalId(address) !== null, cache.getLocalId('P0'), countRequests()]).toEqual([true, null, 1]);
});

test('a file of the device is found by its folder and name', async () => {
  // The functions call back with an error first and the result second. Collecting all arguments
  // lets a test check that one of them is null.
  const call = (name: string, ...args: unknown[]) =>
    new Promise<unknown[]>((resolve) =>
      ext().cordova.file[name]!(...args, (...results: unknown[]) => resolve(results)),
    );
  expect(await call('fileExists', '', 'none.png')).toEqual(['Error while getting file. ERROR_CODE : 1', null]);
  expect(await call('downloadFile', 'D7', '', 'page.png')).toEqual([null, 'base/downloads/page.png']);
  // A folder of null means the same as an empty one: the file that was just downloaded is found
  // under the same path.
  expect(await call('fileExists', null, 'page.png')).toEqual([null, 'base/downloads/page.png']);
});

const entries = () => [...document.querySelectorAll('.comment-content-body')].map(({ textContent }) => textContent);

test('a refused reply keeps its text; all comments come, though one of them is damaged', async () => {
  const { plugin } = create('CommentsPlugin');
  show(plugin.getAddUI());
  await expect.poll(entries).toEqual(['The invoice is on its way.', 'Two boxes came late.']);
  await button('Reply').first().click();
  const box = page.getByRole('textbox', { name: 'Write a reply' });
  // The signs &, < and > have a meaning in addresses and in markup. The reply must come back
  // exactly as typed.
  await box.fill('By mail & <post>?');
  suite.try('errors', { match: 'MAKE_COMMENT' });
  const post = document.querySelector<HTMLElement>('.comment-button')!;
  post.click();
  await button('OK').click();
  // After the refusal the text is still in the box, so the same button can send it again without
  // more typing.
  await expect.element(box).toHaveValue('By mail & <post>?');
  post.click();
  await expect.poll(entries).toEqual(['The invoice is on its way.', 'By mail & <post>?', 'Two boxes came late.']);
  const real = globalThis.fetch;
  // Applies to the next request only, the one of "Show all". An entry with nothing but an id is
  // put in front, where a reader that gives up at the first fault would show none of the others.
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    const list = (await (await real(...request)).json()) as { CMTS: object[] };
    return Response.json({ CMTS: [{ CI: 'K0' }, ...list.CMTS] });
  });
  await button('Show all').click();
  await expect.poll(() => entries().at(-1)).toBe('Is the gate at the back open?');
  await button('1 Reply').last().click();
  await expect.poll(() => entries().at(-1)).toBe('From seven on.');
});

test('comments are shown when the suite writes numbers as texts, and leaves out an empty list', async () => {
  const real = globalThis.fetch;
  const answer = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const text = await (await real(...request)).text();
    // Puts quotes around three numbers: `"RC":1` becomes `"RC":"1"`. Order, counts and the "Show
    // all" button must work as with numbers.
    return new Response(text.replace(/"(TS|RC|RM)":(\d+)/g, '"$1":"$2"'));
  });
  const { plugin } = create('CommentsPlugin');
  show(plugin.getAddUI());
  await expect.poll(entries).toEqual(['The invoice is on its way.', 'Two boxes came late.']);
  await expect.element(button('Show all')).toBeVisible();
  // Here the answer has no `CMTS` at all. That means an empty list and not a fault, so the button
  // goes away and no error is shown.
  answer.mockImplementation(async () => new Response('{"RM":0}'));
  await button('Show all').click();
  await expect.poll(() => button('Show all').query()).toBeNull();
  expect(document.querySelector('.comments-fault')).toBeNull();
  answer.mockRestore();
});

test('a plugin that a page gives another record shows only its comments', async () => {
  const { plugin } = create('CommentsPlugin', { REF_ID: 'SO-1139' });
  const options = new (ext().metadata.PluginMetadata)();
  for (const [name, value] of Object.entries(order))
    options.put(ext().enums.MetadataKey![name], ext().metadata.MetadataValue(value));
  // Nothing is awaited between showing and initialising. Answers for the first record, or for an
  // earlier start, may thus arrive after the plugin has moved on, and must be dropped.
  for (const _ of [1, 2]) {
    show(plugin.getAddUI());
    plugin.init(options);
  }
  show(plugin.getAddUI());
  await expect.poll(entries).toEqual(['The invoice is on its way.', 'Two boxes came late.']);
  // The screen was asked for three times, but the page must hold one list and so one such button.
  expect(page.getByText('Show all').all()).toHaveLength(1);
});

test('a share that the server refuses stays as it is; then it arrives once', async () => {
  const { plugin } = create('SharePlugin', { MY_SPACE: 'MySpace', CONTENTS: [{ ID: 'D2', NAME: 'price-list.pdf' }] });
  // The share screen puts itself into the page, so its result is not handed to `show`.
  plugin.getAddUI();
  await page.getByRole('textbox', { name: 'Write a post' }).fill('New prices');
  await page.getByRole('searchbox').fill('oma');
  await page.getByRole('button', { name: /Omar/ }).click();
  suite.try('errors', { match: 'action=Share' });
  await button('Share').click();
  await button('OK').click();
  const answerOnce = (text: string) =>
    vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async () => new Response(text));
  // This refusal has a good status and says "failure" in its content. The spy answers it, so the
  // suite never sees the request.
  answerOnce('{"result":"failure","message":"The group is closed."}');
  await button('Share').click();
  await expect.element(page.getByText('The group is closed.')).toBeInTheDocument();
  await button('OK').click();
  await button('Share').click();
  await expect.poll(() => document.querySelector('.sharePopupPnl')).toBeNull();
  const shares = suite.requests.filter(({ url }) => url.includes('action=Share'));
  // Of three attempts, the suite has noted the refused first one and the accepted last one. A
  // further entry would be a post sent twice.
  expect(shares.map(({ url }) => new URLSearchParams(url.split('?')[1]).get('DocIds'))).toEqual(['D2', 'D2']);
});

test('who has read a document is told by user, and by viewing in either form of the answer', async () => {
  const popup = create('UsagePlugin', { DOC_IDS: 'D2' }).plugin.getAddUI().element;
  const totals = () => [...popup.querySelectorAll('.test')].map((total) => total.closest('.mainFeedData')!.textContent);
  await button('Total time of Omar Haddad').click();
  await button('Total time of Asha Nair').click();
  // Opening the total of one user closes that of the other, so a single one is left.
  expect(totals()).toEqual([expect.stringMatching(/Asha Nair.*Run Time :/)]);
  await page.getByRole('searchbox', { name: 'Search users' }).fill('om');
  await expect.element(page.getByText('2 mins 35 secs')).toBeVisible();
  expect(page.getByText('Asha Nair').query()).not.toBeVisible();
  await page.getByText('Omar Haddad').click();
  await expect.element(page.getByText('Run Time :').first()).toBeVisible();
  await button('Back').click();
  await button('Cancel').click();
  expect(popup.isConnected).toBe(false);
  // On success the callback gets null and the element; on a failure it gets a text alone, as the
  // loop below expects.
  const load = () =>
    new Promise<HTMLElement>((resolve) =>
      ext().misc.getDocUsageLogDetailsWidget!(['D5'], '', (_: null, element: HTMLElement) => resolve(element)),
    );
  for (const kind of ['no', 'half'] as const) {
    suite.try(kind, { match: 'GET_DOC_USAGE_DATA' });
    const heard = vi.fn();
    ext().misc.getDocUsageLogDetailsWidget!(['D5'], '', heard);
    await expect.poll(() => heard.mock.lastCall).toEqual([expect.any(String)]);
  }
  const byUser = (await load()).textContent;
  const viewing = { USER_ID: 'ASHA', USER_NAME: 'Asha Nair', DOC_NAME: 'unloading-bay.mp4', FILE_TYPE: 'MP4' };
  const times = { START_TIME: 1e12, END_TIME: 1e12 + 125_000, TOTAL_TIME: 125_000 };
  // The other form of the answer: one entry for each viewing, with times in milliseconds and the
  // end once more as a text. Its 125,000 ms are 2 minutes and 5 seconds, expected as "2.5 min".
  const list = { DATA: [{ ...viewing, ...times, DETAIL_USAGE_DATA: { 1: { end: '1000000125000' } } }] };
  // Set after `byUser` has been read, so the first widget is built from the suite's answer and the
  // second from this list.
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(Response.json(list));
  expect([byUser, (await load()).textContent]).toEqual([
    expect.stringMatching(/45 sec.*Start.*Pause.*Stop/),
    expect.stringMatching(/2\.5 min.*Stop/),
  ]);
});
