/*
 * Drives the document field of an open editor in a real browser, from the user's clicks to what
 * the field passes on to its transaction. The contributions run once, when the module loads, and
 * each test then starts its own session and enters a home panel before it opens a screen. The
 * tests look at the results from outside: a question on leaving, the requests that the session
 * recorded, and the value of an input that a script filled.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { findObject } from '../../../server/company/index.ts';
import { startSession } from '../../../test/session.ts';
import { openScreen } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { contribute as offerPlugins } from '../../plugins/contribution.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import { forgetLocalItemChange, registerLocalItemChange } from '../transaction/index.ts';

contribute();
offerPlugins();

test('a document that waits with its transaction is not given up without a question', async () => {
  startSession();
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T', isOfflineEnabled: 'true' });
  await openScreen('editor', entry, { keyValues: 'SO-1140:' });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('Edit');
  await press('Add new attachment.');
  await page.getByRole('button', { name: 'Other documents' }).click();
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['Left at the gate'], 'note.txt'));
  // The drop is dispatched directly, without the waiting that a locator does, so its target must
  // already be in the page.
  await vi.waitFor(() => expect(document.querySelector('.addPage')).toBeTruthy());
  document.querySelector('.addPage')!.dispatchEvent(new DragEvent('drop', { dataTransfer }));
  await press('Done');
  await expect.element(page.getByRole('button', { name: 'note.txt' })).toBeVisible();
  // No field was edited, so the question can only come from the document: for an offline
  // transaction, the field's onDone marks an added one as a change.
  await press('Abort');
  await expect.element(page.getByText('You will loose the changes')).toBeVisible();
  await press('OK');
});

test('a line of a saved record has documents of its own', async () => {
  const suite = startSession();
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName: 'goods_return', objType: 'T', isOfflineEnabled: 'false' });
  await openScreen('editor', entry, { mode: 'E', keyValues: 'RT-1001:' });
  await page.getByRole('button', { name: 'Next', exact: true }).click();
  await page.getByText('Olive oil').click();
  // The field loads its plugin asynchronously. Its button shows that the pictures are drawn, so
  // the requests are not collected too early.
  await vi.waitFor(() => expect(document.querySelector('[id$=pictures] button')).toBeTruthy());
  const requests = suite.requests.filter(({ url, body }) => /REF_ID=RT-1001/.test(url + String(body)));
  // The record's key is used only for its own documents, not for the pictures of a line.
  expect(requests.every(({ url, body }) => !/pictures/.test(url + String(body)))).toBe(true);
});

test("the object's script hears what the assistant's camera has seen", async () => {
  const suite = startSession();
  const { types } = findObject(suite.company, 'sales_order')!.documents!;
  const shelf = { docType: 'Shelf', minAttachmentRequired: 0, maxAttachmentAllowed: 0 };
  types.push({ ...shelf, contentType: ['AI_OBJECT', 'IMAGE'] });
  // This takes away the last entry, which is the shelf only as long as nothing is pushed after it.
  onTestFinished(() => void types.pop());
  await nativeShell.files.write('base/seen.png', new Blob(['picture']));
  // Taken before the spy replaces it; otherwise the fallback below would call the mock again
  // without end.
  const { exec } = nativeShell;
  vi.spyOn(nativeShell, 'exec').mockImplementation((service, ...call) =>
    service === 'TesselSenseCamera'
      ? (Promise.resolve(JSON.stringify([{ PHOTO_URL: 'base/seen.png', PHOTO_DESCR: '12 boxes' }])) as never)
      : exec(service, ...call),
  );
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T', isOfflineEnabled: 'false' });
  await openScreen('editor', entry, { mode: 'E', keyValues: 'SO-1140:' });
  // The field runs the script with an empty field name, hence the test for !field. The answer puts
  // the camera's text into "reference" of the row whose id came in: "12 boxes" from PHOTO_DESCR
  // ends up there.
  const fill = (
    _form: string,
    action: string,
    _name: string,
    _xml: string,
    field: string,
    id: number,
    ...values: string[]
  ) =>
    action === 'tesselSenseCamera' && !field
      ? `<Root><Detail1 domID="${id}"><reference>${values[1]}</reference></Detail1></Root>`
      : '';
  Object.assign(window, { localItemChange: fill });
  registerLocalItemChange('sales_order');
  onTestFinished(() => forgetLocalItemChange('sales_order'));
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
  await press('Add new attachment.');
  await press(/Shelf/);
  await page.getByRole('tab', { name: 'AI Object' }).click();
  await press('Sense camera');
  await press('Done');
  // The text reaches the input through several asynchronous steps after Done, so the value is
  // polled.
  await expect.poll(() => document.querySelector<HTMLInputElement>('[id$=reference]')?.value).toBe('12 boxes');
});
