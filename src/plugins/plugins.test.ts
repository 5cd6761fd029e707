/*
 * Drives the plugins in a browser as a user would, against a server made for tests, and checks
 * tiles, messages, events and requests. Before each test the session is new, the page is empty and
 * confirmations are answered with yes. The helpers open a record's attachments, choose files and
 * read the titles of the tiles. Failures are set up with `suite.try` or a replaced `fetch` before
 * the step that should meet them. Since the plugins work asynchronously, the tests poll for a
 * result before they take the next step that depends on it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { documentsOf } from '../../server/company/documents.ts';
import type { TestSuite } from '../../server/for-tests.ts';
import { rewriteAnswers } from '../../test/answers.ts';
import { expectFreshStartToShowTheSame, signIn, startSession } from '../../test/session.ts';
import { replacePlainAlert, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { AttachmentsPlugin } from './attachments/index.ts';
import { hostPlugins } from './core/surroundings.ts';
import { ContentPlugin, RecordDocuments } from './documents/index.ts';
import { ContentCache } from './host/content-cache.ts';
import { appSurroundings } from './host/surroundings.ts';
import { syncLoose } from './host/waiting-files.ts';
import { installNamespace } from './page/index.ts';
import type { DoneEvent, PluginOptions } from './index.ts';

let suite: TestSuite;
/**
 * Holds the text of the latest plain alert. Empty means that there was none since the test began.
 */
let lastNews = '';
/**
 * Tests spread their own options over these, so `show({ REF_ID: 'SO-1140' })` changes the record
 * and keeps the object name and series.
 */
const record: PluginOptions = {
  OBJ_NAME: 'sales_order',
  REF_SERIES: 'S-ORD',
  REF_ID: 'SO-1001',
  PLUGIN_MODE: 'AUTO',
};

beforeEach(() => {
  suite = startSession();
  hostPlugins(() => appSurroundings);
  // Yes is the default answer. A test that needs a no adds it with `mockResolvedValueOnce(false)`,
  // which is used up by one question.
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  lastNews = '';
  replacePlainAlert((message) => (lastNews = message));
  // Elements left by an earlier test would satisfy the wait in `show` before the new strip exists.
  document.body.replaceChildren();
});

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Titles come in document order, so comparing them with a list also checks the order of the tiles.
 */
const tiles = () => [...document.querySelectorAll<HTMLElement>('.attachedFile')].map(({ title }) => title);

/**
 * Opens the edit screen and returns once its strip is in the document. `events` is filled as the
 * plugin reports, so a test can read it after later steps.
 */
async function show(options: PluginOptions = {}) {
  const plugin = new AttachmentsPlugin();
  const events: DoneEvent[] = [];
  plugin.addHandler({ onDone: (event) => void events.push(event) });
  plugin.init({ ...record, ...options });
  document.body.append(plugin.getEditUI().element);
  await expect.poll(() => document.querySelector('.attachmentStrip')).toBeTruthy();
  return { plugin, events };
}

/**
 * Dispatches the drop on the page for adding files, which has to be open or about to open. The
 * files keep the order of the arguments.
 */
async function drop(...files: File[]): Promise<void> {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  await expect.poll(() => document.querySelector('.addPage')).toBeTruthy();
  document.querySelector('.addPage')!.dispatchEvent(new DragEvent('drop', { dataTransfer }));
}
/**
 * Each file has its name as its content, so files with different names also differ in their bytes.
 */
async function choose(docType: string, ...names: string[]): Promise<void> {
  await button('Add new attachment.').click();
  await page.getByRole('button', { name: docType }).click();
  await drop(...names.map((name) => new File([name], name)));
}

test('files that are refused stay chosen beside their reason; the others have arrived', async () => {
  const { events } = await show();
  await choose('Other documents', 'one.pdf', 'two.pdf');
  // Has to be set before Done, which starts the upload. Only one of the two files is refused, as
  // the lists below show.
  suite.try('errors', { match: 'UPLOAD_D0CMENT' });
  await button('Done').click();
  await expect.element(page.getByText('Description : Set by a trial.')).toBeVisible();
  // The refused file has no tile, but its name is still on the page once, among the chosen files.
  expect([tiles(), page.getByText('one.pdf').elements().length]).toEqual([['two.pdf'], 1]);
  await button('Try again').click();
  // The order is that of arrival: one.pdf was chosen first but comes second, because it needed
  // another try. The events follow the same order.
  await expect.poll(tiles).toEqual(['two.pdf', 'one.pdf']);
  expect(events.map(({ action, fileName }) => `${action} ${fileName}`)).toEqual(['ADD two.pdf', 'ADD one.pdf']);
  expect(document.querySelector('.contentPluginPopup')).toBeNull();
});

test('a replaced document makes room for the new one, and stays where the server refuses to let it go', async () => {
  const { events } = await show({ REF_ID: 'SO-1140', DOC_TYPE_ATTACH_FILTER: 'Delivery note', MAX_ALLOWED: 7 });
  // The record has seven documents, which is also the limit here, so adding is not offered
  // although a replacement is still possible.
  expect(button('Add new attachment.').elements()).toEqual([]);
  // Acts on whichever tile is first. The second round therefore replaces new.pdf, the result of
  // the first round.
  const replaceFirst = async (name: string) => {
    document.querySelector<HTMLElement>('.attachedFile')!.click();
    await button('Replace').click();
    await drop(new File([name], name));
    await button('Done').click();
  };
  await replaceFirst('new.pdf');
  await expect.poll(tiles).toEqual(['new.pdf', 'second-page.png']);
  await button('Back').click();
  suite.try('errors', { match: 'REMOVE_ATTACHMENT' });
  await replaceFirst('newer.pdf');
  await expect.poll(() => lastNews).toContain('The server refused this.');
  // The new file has arrived but the old one could not be removed, so three tiles remain. The
  // plugin reports this as ADD, not as REPLACE.
  expect(tiles()).toEqual(['newer.pdf', 'new.pdf', 'second-page.png']);
  expect(events.map(({ action }) => action)).toEqual(['REPLACE', 'ADD']);
});

test('a document is gone when the list lacks it, whichever words the server has for it; otherwise it stays', async () => {
  const documents = new RecordDocuments({ ...record, REF_ID: 'SO-1140' });
  await documents.load();
  const [first, second] = documents.shown;
  // Changes only the words of the removal's answer; null stands for other requests. The document
  // is gone from the list, and that decides the outcome, not the text.
  rewriteAnswers(suite, (_, request) => (request.includes('REMOVE_ATTACHMENT') ? 'Success' : null));
  await documents.remove(first!.id);
  expect(documents.shown.map(({ id }) => id)).not.toContain(first!.id);
  // This time the document is still in the list afterwards, so `remove` has to reject and keep it
  // among the shown ones.
  suite.try('no', { match: 'REMOVE_ATTACHMENT' });
  await expect(documents.remove(second!.id)).rejects.toThrow('Fail to delete attachment.');
  expect(documents.shown.map(({ id }) => id)).toContain(second!.id);
});

test('documents are added and deleted once, although the answers get lost', async () => {
  // Hides the outer `record` within this test. `show` still spreads it over the outer one, so the
  // other options stay.
  const record = { REF_ID: 'SO-1140' };
  await show(record);
  // The list has to be there before it is copied. An empty `before` would make the later
  // comparisons wrong.
  await expect.poll(tiles).not.toEqual([]);
  const before = tiles();
  suite.try('lost', { match: 'UPLOAD_D0CMENT' });
  await choose('Other documents', 'shop.png');
  await button('Done').click();
  // A second upload after the lost answer would show shop.png twice, and the comparison of the
  // whole list would fail.
  await expect.poll(tiles).toEqual([...before, 'shop.png']);
  suite.try('lost', { match: 'REMOVE_ATTACHMENT' });
  document.querySelector<HTMLElement>('.attachedFile[title="shop.png"]')!.click();
  await button('Delete').click();
  await expect.poll(tiles).toEqual(before);
  expect(lastNews).toBe('');
  // The page is emptied first, so that `show` waits for a new strip and not for the old one.
  const reopen = () => {
    document.body.replaceChildren();
    return show(record);
  };
  await expectFreshStartToShowTheSame(suite, reopen, tiles);
});

test('two lists of one record show the same documents', async () => {
  const lists = [1, 2].map(() => new RecordDocuments({ ...record, REF_ID: 'SO-1140' }));
  // Both lists have to follow before the removal, or the second would not hear of it. Each call
  // gives a function that ends the following.
  const stops = lists.map((list) => list.follow());
  await Promise.all(lists.map((list) => list.load()));
  const [changed, other] = lists;
  const { id } = changed!.shown[0]!;
  await changed!.remove(id);
  expect(changed!.shown.map((document) => document.id)).not.toContain(id);
  // The second list was never told to remove or load again. It is compared without polling, so it
  // has to be up to date once `remove` resolves.
  expect(other!.shown).toEqual(changed!.shown);
  stops.forEach((stop) => stop());
});

test('the viewer follows a replacement, which needs a network before it takes a file', async () => {
  await show({ REF_ID: 'SO-1140', DOC_TYPE_ATTACH_FILTER: 'Delivery note' });
  document.querySelector<HTMLElement>('.attachedFile')!.click();
  await expect.element(button('Replace')).toBeVisible();
  VeltoGlobal.getInstance().offline = true;
  await button('Replace').click();
  // The message has to come before the page for adding files opens; the next check makes sure that
  // no such page is there.
  await expect.poll(() => lastNews).toContain('requires network connection');
  expect(document.querySelector('.addPage')).toBeNull();
  VeltoGlobal.getInstance().offline = false;
  await button('Replace').click();
  await drop(new File(['new'], 'new.pdf'));
  // The user stays after the question whether to discard the chosen file.
  const confirm = vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValueOnce(false);
  // The no keeps the chosen file, so the following Done still has something to send.
  await button('Back').click();
  await expect.poll(() => confirm.mock.calls.length).toBe(1);
  await button('Done').click();
  await expect.poll(tiles).toEqual(['new.pdf', 'second-page.png']);
  await expect.poll(() => document.querySelector('.documentName')?.textContent).toBe('new.pdf');
  // The first Delete gets a no, which makes two questions in all with the one before. The second
  // Delete falls back to the default yes and removes the document.
  confirm.mockResolvedValueOnce(false);
  await button('Delete').click();
  await expect.poll(() => confirm.mock.calls.length).toBe(2);
  await button('Delete').click();
  await expect.poll(tiles).toEqual(['second-page.png']);
  // The other one belongs to the replacement.
  expect(suite.requests.filter(({ url, body }) => (url + body).includes('REMOVE_ATTACHMENT'))).toHaveLength(2);
});

test('changed details of a document stay until the user agrees to lose them', async () => {
  await show({ REF_ID: 'SO-1140', DOC_TYPE_ATTACH_FILTER: 'Delivery note' });
  document.querySelector<HTMLElement>('.attachedFile')!.click();
  await button('Details').click();
  await page.getByLabelText('Description').fill('Seen by the depot');
  // Answers no to the first Back only. The text has to survive it, and the second Back gets the
  // default yes, which closes the field.
  const confirm = vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValueOnce(false);
  await button('Back').click();
  await expect.poll(() => confirm.mock.calls.length).toBe(1);
  await expect.element(page.getByLabelText('Description')).toHaveValue('Seen by the depot');
  await button('Back').click();
  await expect.element(page.getByLabelText('Description')).not.toBeInTheDocument();
});

test('whoever has to sign in again loses no file', async () => {
  await show();
  await choose('Other documents', 'note.pdf');
  // Ends the session at an upload request, so the file cannot reach the server and has to be kept
  // on the device.
  suite.try('session', { match: 'UPLOAD_PROFILE_IMG' });
  await button('Done').click();
  const waiting = async () => (await ContentCache.getInstance().listOwn()).map(({ org_file_name: name }) => name);
  // The file has to be in the cache before the new sign-in. Otherwise the empty list at the end
  // would prove nothing.
  await expect.poll(waiting).toEqual(['note.pdf']);
  signIn(suite, 'MAYA');
  await syncLoose(false);
  expect(await waiting()).toEqual([]);
});

test('what was chosen for a transaction comes back with it after the next sign-in', async () => {
  const { plugin } = await show({ REF_ID: 'R1' });
  // Ties the files chosen from here on to the key 'A1', under which the last check finds them
  // again.
  plugin.setOffline(true, 'A1');
  suite.try('session', { match: 'EXTRACT_SELECTED_DOCUMENT', times: 2 });
  await choose('Delivery note', 'one.pdf', 'two.pdf');
  await expect.poll(tiles).toEqual(['one.pdf', 'two.pdf']);
  // Done is never pressed in this test: both files are stored as soon as they have been chosen.
  expect(await ContentCache.getInstance().listForTransactions(['A1'])).toHaveLength(2);
});

test('a file whose answer was lost waits when the network has gone too, and the server takes it once', async () => {
  await show({ REF_ID: 'SO-1003' });
  await choose('Other documents', 'lost.pdf');
  // The server has taken the file, but its answer is cut short, so the plugin cannot know that it
  // arrived.
  suite.try('half', { match: 'UPLOAD_D0CMENT' });
  await button('Done').click();
  await expect.element(page.getByText('The answer came only in part.')).toBeVisible();
  VeltoGlobal.getInstance().offline = true;
  await button('Try again').click();
  // Without a network the file counts as waiting and shows a tile with a mark, although the server
  // may already have it.
  await expect.poll(tiles).toEqual(['lost.pdf']);
  VeltoGlobal.getInstance().offline = false;
  expect(document.querySelector('.waitingMark')).toBeTruthy();
  await syncLoose(false);
  expect(document.querySelector('.waitingMark')).toBeNull();
  document.body.replaceChildren();
  // Opens the record afresh. One tile means that the sync did not add the file a second time.
  await show({ REF_ID: 'SO-1003' });
  expect(tiles()).toEqual(['lost.pdf']);
});

const warning = '<Root><Errors><error id="W1" type="W"><message>Is it the right one?</message></error></Errors></Root>';
// Each row gives the case, the action whose answer is replaced, the new answer and the tiles
// expected at the end. In the first row the warning is accepted by the default yes.
test.each([
  ['the user accepts a warning about the file', 'UPLOAD_PROFILE_IMG', warning, ['new.pdf']],
  ['the last answer names no document, but the list has it', 'UPLOAD_D0CMENT', 'Success', ['new.pdf']],
  ['the second request is refused, and never asks', 'UPLOAD_D0CMENT', warning, []],
])('a file is sent: %s', async (_, action, text, expected) => {
  await show({ REF_ID: 'SO-1003' });
  await choose('Other documents', 'new.pdf');
  // Takes the present function before the spy replaces it. Otherwise the replacement would call
  // itself without end.
  const { fetch } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, settings) => {
    // The request still reaches the server, and only its answer is exchanged. That is how the list
    // can have a document which the answer 'Success' does not name.
    const answer = await fetch(address, settings);
    return `${String(address)} ${String(settings?.body)}`.includes(`ACTION=${action}`) ? new Response(text) : answer;
  });
  await button('Done').click();
  // An empty list of tiles is there from the start, so the message has to be awaited first to show
  // that the upload was really refused.
  if (!expected.length) await expect.element(page.getByText('Is it the right one?')).toBeVisible();
  await expect.poll(tiles).toEqual(expected);
});

test('the second tap of a double tap is not for the button that has come in its place', async () => {
  await show();
  await choose('Other documents', 'note.pdf');
  suite.try('delay', { match: 'UPLOAD_PROFILE_IMG' });
  const done = document.querySelector<HTMLElement>('#ContentPlugin_initUI_Done')!;
  const { left, top, width, height } = done.getBoundingClientRect();
  // Finds what a tap at the middle of the button would hit. With left 100 and width 80, the
  // horizontal place is 140.
  const tapped = () => document.elementFromPoint(left + width / 2, top + height / 2);
  // Looks at the place in the moment when the label changes to Stop, which the delayed upload
  // gives time for. The observer has to be in place before the click.
  const atStop = new Promise((resolve) =>
    new MutationObserver(() => done.textContent === 'Stop' && resolve(tapped())).observe(done, { childList: true }),
  );
  done.click();
  // The button itself now says Stop, but something else has to lie at its place, or a second tap
  // would end the upload.
  expect(await atStop).not.toBe(done);
  await expect.poll(tiles).toEqual(['note.pdf']);
});

test('without a network, what was seen is there, and a record never seen takes new files', async () => {
  const open = async () => {
    document.querySelector<HTMLElement>('.attachedFile[title="gate.txt"]')!.click();
    await expect.element(page.getByText('Deliver before nine.')).toBeVisible();
    await button('Back').click();
  };
  await show({ REF_ID: 'SO-1140' });
  // Opening the document once with a network is what makes it available later, when the same steps
  // run without one.
  await open();
  document.body.replaceChildren();
  suite.network = false;
  await show({ REF_ID: 'SO-1140' });
  await open();
  document.body.replaceChildren();
  // This record was not opened before the network went, so a note takes the place of its
  // documents. New files can still be added.
  const { plugin } = await show({ REF_ID: 'SO-1002' });
  await expect.element(page.getByText('Earlier documents show when there is a network.')).toBeVisible();
  plugin.setOffline(true, 'A1');
  await choose('Other documents', 'late.pdf');
  await button('Done').click();
  await expect.poll(tiles).toEqual(['late.pdf']);
});

test('an earlier list stays with a note while the server fails; a refusal never shows it', async () => {
  await show({ REF_ID: 'SO-1140' });
  // Set after the first visit, which has loaded the list. The second visit then fails and has to
  // fall back on what was seen.
  suite.try('status500', { match: 'DOCUMENT_GET_DATA' });
  document.body.replaceChildren();
  await show({ REF_ID: 'SO-1140' });
  await expect.element(page.getByText('These are the documents of the last time.')).toBeVisible();
  expect(tiles()).toHaveLength(7);
  // A refusal differs from a failing server: the seven earlier tiles have to go, and only an alert
  // remains.
  suite.try('errors', { match: 'DOCUMENT_GET_DATA' });
  await button('Try again').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(tiles()).toEqual([]);
});

test('office files and archives that wait, or were seen before, open in another app without a network', async () => {
  const open = (title: string) => document.querySelector<HTMLElement>(`.attachedFile[title="${title}"]`)!.click();
  // Keeps the browser from starting a download, while the spy records each link on which a click
  // was made.
  const saved = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  await show({ REF_ID: 'SO-1140' });
  open('presentation.zip');
  // The archive has to be stored on the device before the network is turned off, or there would be
  // nothing to open later.
  await expect.poll(() => appSurroundings.store.findPath('D4')).toBeTruthy();
  await button('Back').click();
  document.body.replaceChildren();
  suite.network = false;
  for (const name of ['presentation.zip', 'new.odt']) {
    // Covers both sources of a file: the archive was seen before in its record, while new.odt is
    // added without a network and waits.
    const isNew = name === 'new.odt';
    const { plugin } = await show({ REF_ID: isNew ? 'SO-1004' : 'SO-1140' });
    if (isNew) {
      plugin.setOffline(true, 'A1');
      await choose('Other documents', name);
      await button('Done').click();
      await expect.poll(tiles).toContain(name);
    }
    open(name);
    // Pages that are inert are left out, so the button belongs to the page which the user can
    // reach.
    const find = () => document.querySelector<HTMLElement>('.documentPage:not([inert]) .htmlFileName button');
    await expect.poll(find).toBeTruthy();
    find()!.click();
    // `contexts` holds the link of each recorded click, and its `download` attribute is the name
    // under which the file would be saved.
    await expect.poll(() => saved.mock.contexts.map((link) => (link as HTMLAnchorElement).download)).toContain(name);
    await button('Back').click();
    document.body.replaceChildren();
  }
});

test('a document that its host wants to open in another app is only named, until the user opens it', async () => {
  const plugin = new ContentPlugin();
  plugin.init({ ...record, REF_ID: 'SO-1140', SWIPE_NAVIGATION: false });
  plugin.setPluginData({ docId: 'D6', COIN: '' });
  plugin.getViewUI();
  // The text may show only after this click; until then the viewer offers the button in its place.
  await button('Open').click();
  await expect.element(page.getByText('Deliver before nine.')).toBeVisible();
});

test('a document that is only viewed, and alone, is saved for the user if its host wants that', async () => {
  const plugin = new ContentPlugin();
  // Returns the number of save requests since the test began, not just those of this call. The
  // calls below run one after another, so [0, 0, 1] means that only the third one saved.
  const open = async (getUI: () => unknown, options: PluginOptions) => {
    plugin.init({ ...record, REF_ID: 'SO-1140', IS_HOSTED_MODE: true, AUTO_DOWNLOAD: 'Y', ...options });
    plugin.setPluginData({ docId: 'D6' });
    getUI();
    await expect.element(page.getByText('Deliver before nine.')).toBeVisible();
    return suite.requests.filter(({ url, body }) => `${url}${String(body)}`.includes('SAVE_USER_DOC')).length;
  };
  const alone = { SWIPE_NAVIGATION: false };
  expect([
    await open(() => plugin.getViewUI(), {}),
    await open(() => plugin.getEditUI(), alone),
    await open(() => plugin.getViewUI(), alone),
  ]).toEqual([0, 0, 1]);
  // On a computer, the key F changes the size.
  const popup = document.querySelector('.contentPluginPopup')!;
  const isLarge = popup.classList.contains('maximised');
  await userEvent.keyboard('f');
  // The popup starts at full size, so pressing the key once has to take the class away.
  expect([isLarge, popup.classList.contains('maximised')]).toEqual([true, false]);
  plugin.dispose();
});

test('a document that the app itself shows counts as viewed, although no viewer of the device has a log of it', async () => {
  vi.spyOn(nativeShell, 'exec').mockResolvedValue('');
  // Taken before the document is opened, so that usage which the server already holds is filtered
  // out.
  const openedAt = Date.now();
  await show({ REF_ID: 'SO-1140' });
  document.querySelector<HTMLElement>('.attachedFile[title="gate.txt"]')!.click();
  await expect.element(page.getByText('Deliver before nine.')).toBeVisible();
  await button('Back').click();
  const findUsage = () => documentsOf(suite.company).usage.filter(({ start }) => start >= openedAt);
  await expect
    .poll(() => findUsage().map(({ name, activities }) => [name, activities.length]))
    .toEqual([['gate.txt', 2]]);
});

test('keys lead from one document to the next; what an archive brings along cannot reach the app', async () => {
  await show({ REF_ID: 'SO-1140' });
  document.querySelector<HTMLElement>('.attachedFile[title="gate.txt"]')!.click();
  await expect.element(page.getByText('Deliver before nine.')).toBeVisible();
  // gate.txt is the sixth of seven documents, so two steps to the left lead from 6 to 4, which is
  // the archive.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}');
  await expect.element(page.getByText('4 of 7')).toBeVisible();
  // Without `allow-same-origin`, the frame has an origin of its own, so scripts in the archive
  // cannot reach the app's page or storage.
  await expect
    .poll(() => document.querySelector('iframe[title$=zip]')?.getAttribute('sandbox'))
    .toBe('allow-scripts allow-popups');
});

test('a document that came only in part shows when it is tried again', async () => {
  await show({ REF_ID: 'SO-1140' });
  // Cuts one answer for this document short. The second try gets the whole file, and a canvas
  // shows that it could be drawn.
  suite.try('half', { match: 'DOC_ID=D2' });
  document.querySelector<HTMLElement>('.attachedFile[title="price-list.pdf"]')!.click();
  await button('Try again').click();
  await expect.poll(() => document.querySelector('.pdfPlace canvas')).toBeTruthy();
});

test('a refusal in the place of a file is told and never stored; one that was stored is asked for again', async () => {
  const refusal = 'ERR_MSG :INVALID_DOCUMENT';
  // Puts the refusal on the device as if it were the document, so the test begins with a stored
  // copy that must not be shown.
  await ContentCache.getInstance().saveCopy('D6', 'gate.txt', new Blob([refusal]));
  const { fetch } = globalThis;
  let isRefused = true;
  // The answer has status 200 and the type of a plain file, so only its text tells that it is a
  // refusal.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, settings) =>
    isRefused && String(address).includes('DOC_ID=D6')
      ? new Response(refusal, { headers: { 'content-type': 'application/octet-stream' } })
      : fetch(address, settings),
  );
  await show({ REF_ID: 'SO-1140' });
  await button('gate.txt').click();
  const note = page.getByRole('alert').filter({ hasText: 'The server has refused this.' });
  await expect.element(note).toBeVisible();
  // From here the server gives the real file. It appears only if neither the stored refusal nor
  // the new one is used as a copy.
  isRefused = false;
  await note.getByRole('button').click();
  await expect.element(page.getByText('Deliver before nine.')).toBeVisible();
});

test('a signature needs a stroke', async () => {
  await show();
  await button('Add new attachment.').click();
  await page.getByRole('button', { name: 'Signature' }).click();
  await button('Done').click();
  await expect.poll(() => lastNews).toBe('Please provide signature first');
  const canvas = document.querySelector<HTMLElement>('.signatureArea canvas')!;
  const { left, top } = canvas.getBoundingClientRect();
  const pen = { isPrimary: true, bubbles: true, buttons: 1, pressure: 0.5 };
  // One number serves for both directions: from 30 to 90 draws a slanting line, 60 pixels across
  // and 60 down from the corner of the canvas.
  const draw = (type: string, place: number) =>
    canvas.dispatchEvent(new PointerEvent(type, { ...pen, clientX: left + place, clientY: top + place }));
  draw('pointerdown', 30);
  draw('pointermove', 90);
  draw('pointerup', 90);
  // The double click checks that the signature is added once, which the count of tiles below
  // confirms.
  await button('Done').dblClick();
  await expect.poll(tiles).toContain('signature.jpeg');
  expect(tiles().filter((name) => name === 'signature.jpeg')).toHaveLength(1);
});

test('at a computer the phone takes the picture', async () => {
  const { events } = await show({ IS_HOSTED_MODE: true });
  await button('Add new attachment.').click();
  await page.getByRole('button', { name: 'Delivery note' }).click();
  await page.getByText('Your phone').click();
  await expect.element(page.getByText('NOTIFICATION SENT ON YOUR DEVICE. PLEASE CHECK.')).toBeVisible();
  // The test drops no file and never presses Done: the picture comes in by itself after the choice
  // of the phone, and the popup closes.
  await expect.poll(tiles).toContain('photo.png');
  expect(events).toMatchObject([{ action: 'ADD', docType: 'Delivery note', fileType: 'png' }]);
  expect(document.querySelector('.contentPluginPopup')).toBeNull();
});

test('page scripts find the plugins on the window', async () => {
  installNamespace();
  type Page = {
    veltoplugin: {
      enums: Record<string, Record<string, unknown>>;
      metadata: Record<string, new (value?: unknown) => Metadata>;
      plugins: Record<string, new () => PagePlugin>;
    };
  };
  type Metadata = { put(key: unknown, value: unknown): void };
  type PagePlugin = {
    init(metadata: unknown): void;
    getViewUI(): { element: HTMLElement };
    requestImagesInfoArray(take: (images: unknown[]) => void): void;
  };
  const { enums, metadata, plugins } = (window as unknown as Page).veltoplugin;
  const options = new metadata.PluginMetadata!();
  // The value is made without `new`, which a class would refuse with a TypeError, so the namespace
  // has to offer it as a callable function.
  const put = (key: string, value: unknown) =>
    options.put(enums.MetadataKey![key], (metadata.MetadataValue as unknown as (value: unknown) => unknown)(value));
  for (const [key, value] of Object.entries({ ...record, REF_ID: 'SO-1140' })) put(key, value);
  const plugin = new plugins.AttachmentsPlugin!();
  // A plain object has to be refused at once, although the plugin's code may still be loading.
  expect(() => plugin.init({})).toThrow();
  plugin.init(options);
  // The element is put into the page while it may still be empty. The seven tiles show that it is
  // filled later.
  document.body.append(plugin.getViewUI().element);
  await expect.poll(tiles).toHaveLength(7);
  const images = await new Promise<unknown[]>((resolve) => plugin.requestImagesInfoArray(resolve));
  // Only two of the seven documents are pictures. `toMatchObject` also compares the length of the
  // array, so a third entry would fail.
  expect(images).toMatchObject([
    { FILE_NAME: 'delivery-note.png', FILE_TYPE: 'png' },
    { FILE_NAME: 'second-page.png' },
  ]);
});

test('the picture of a user goes to the server in its two steps', async () => {
  const plugin = new ContentPlugin();
  const events: DoneEvent[] = [];
  plugin.addHandler({ onDone: (event) => void events.push(event) });
  plugin.init({ IS_PROFILE_IMAGE: true });
  plugin.getAddUI();
  // Draws a small real picture, since the content of the files made by `choose` is only text.
  const canvas = new OffscreenCanvas(4, 4);
  canvas.getContext('2d')!.fillRect(0, 0, 4, 4);
  await drop(new File([await canvas.convertToBlob()], 'me.png'));
  await button('Done').click();
  await expect.poll(() => events).toMatchObject([{ action: 'ADD', fileUrl: expect.stringMatching(/^data:image/) }]);
  // Requests without the flag give undefined and are filtered out. The text 'false' is not empty,
  // so it stays, and the order of the two steps can be checked.
  const steps = suite.requests.map(({ url, body }) => /isStoreUserImg=(\w+)/.exec(url + body)?.[1]).filter(Boolean);
  expect(steps).toEqual(['false', 'true']);
});
