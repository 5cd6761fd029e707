/*
 * Puts the attachments module into pages that are not the app's own and checks that both sides get
 * along. Each test signs in by a plain request, opens a small page of its own and has
 * `showDocuments` build the plugin inside `#documents`. The pages differ in what they put in the
 * module's way: strict style rules, another origin, or a shell that is ready too early.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { passwordDigest } from '../src/contract/index.ts';
import { useApp } from './served-app.ts';

const app = useApp();

/** A page of somebody else, with a look and habits of its own. */
const otherPage = `<!doctype html><title>Orders</title>
<style nonce="own">:root { --ink: brown } * { letter-spacing: 1px } button, h2, p, dialog { color: var(--ink); border: 2px dotted; padding: 9px }</style>
<h2 class="title" data-own>Orders</h2><p class="icon" data-own>Today</p><button class="doneButton" data-own>Print</button><select data-own><option>All</select>
<dialog open class="floating" data-own>Hello</dialog><div id="documents"></div>
<script>starts = 0; onVeltoRIALoaded = () => starts++</script>`;

/** The security policy of a page that takes no style elements of others. */
const onlyOwnStyles = { 'Content-Security-Policy': "style-src 'nonce-own'" };

/** Rules of a page for bare elements, which must not reach the module's widgets. */
const rulesForElements = `:is(div, span, img, svg, button):where(:not(#documents, [data-own])) { color: red; border: 3px solid;
  padding: 5px; float: left; text-transform: uppercase; font-style: italic; max-width: 9px }`;

/** The page has a session of the suite, as if its user had signed in there. */
async function signIn(page: Page): Promise<void> {
  const user = { USER: 'MAYA', PASSWORD: passwordDigest('welcome'), action: 'MVLOGIN', isSHA256Appld: 'true' };
  // Requests of `page.request` share their cookies with the page's browser context, so the session
  // holds for the page as well, even if it is opened later.
  await page.request.post(`${app.address}/tarvex/AuthenticateServlet`, { form: { ...user, conApplNm: 'SFA' } });
}

/** Shows the documents of an order in the page, once the module is there. */
async function showDocuments(page: Page, options: { HOST_URL?: string; IS_HOSTED_MODE: boolean }): Promise<void> {
  // `veltopluginext` is a global that the module's script brings, so nothing below can run before
  // it is there.
  await page.waitForFunction('window.veltopluginext');
  const record = { OBJ_NAME: 'sales_order', REF_SERIES: 'S-ORD', REF_ID: 'SO-1140', ...options };
  // The code goes over as text, because the module's globals have no types here. The record is
  // written into it as JSON, and each of its names must also be a key of `MetadataKey`.
  await page.evaluate(`(() => {
    const { plugins, metadata, enums } = veltopluginext;
    const record = ${JSON.stringify(record)};
    const told = new metadata.PluginMetadata();
    for (const name in record) told.put(enums.MetadataKey[name], metadata.MetadataValue(record[name]));
    const plugin = new plugins.AttachmentsPlugin();
    plugin.init(told);
    document.getElementById('documents').append(plugin.getEditUI().element);
  })()`);
}

test('a page beside the app gets the module once, and keeps its own look while documents are shown and opened', async () => {
  const page = await app.browser.newPage();
  const { address } = app;
  // The page is answered here but has an address of the app, so it shares the app's origin and
  // `/veltoriaExt.js` resolves to the app's server.
  await page.route('**/orders.html', (route) =>
    route.fulfill({ contentType: 'text/html', headers: onlyOwnStyles, body: otherPage }),
  );
  await page.goto(`${address}/orders.html`);
  await signIn(page);
  // Gives one list of computed values for the body and for each element marked `data-own`. The
  // later comparison goes by position, so the number and order of these elements must stay the
  // same.
  const look = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('body, [data-own]')].map((element) =>
        [...getComputedStyle(element)].map((name) => getComputedStyle(element).getPropertyValue(name)),
      ),
    );
  const before = await look();

  // The two script elements differ in address and in kind, yet the page's `starts` counter must
  // end at 1.
  await page.addScriptTag({ url: '/veltoriaExt.js?version=2' });
  await page.addScriptTag({ url: '/veltoriaExt.js', type: 'module' });
  await showDocuments(page, { IS_HOSTED_MODE: true });
  await page.getByRole('button', { name: 'gate.txt' }).waitFor();
  const lookOfModule = () =>
    page.evaluate(() => {
      const names = ['color', 'border', 'padding', 'width', 'height', 'text-transform', 'font-style', 'float'];
      return [...document.querySelectorAll('#documents > *, #documents > * *')].map((element) =>
        names.map((name) => getComputedStyle(element).getPropertyValue(name)),
      );
    });
  // Taken before the page's hostile rules exist, as the measure for the module's look under them.
  const own = await lookOfModule();
  // The selector list counts as one element name and its `:where` part as nothing, so a single
  // class in the module's styles outranks these rules. A property that the module leaves unset
  // would still change.
  await page.evaluate((rules) => {
    const sheet = document.createElement('style');
    // Without the nonce, the page's policy would drop the sheet and the comparison would prove
    // nothing.
    sheet.nonce = 'own';
    sheet.textContent = rules;
    // Standing first in the head, the sheet loses ties against later rules, and the removal below
    // finds it rather than the page's own style.
    document.head.prepend(sheet);
  }, rulesForElements);
  expect(await lookOfModule()).toEqual(own);
  // The rules go before the page's look is compared again, as they would also match the body's
  // other content.
  await page.evaluate(() => document.head.querySelector('style')!.remove());
  await page.getByRole('button', { name: 'gate.txt' }).click();
  await page.getByText('Deliver before nine.').waitFor();
  await page.getByRole('button', { name: 'Close' }).click();
  // The strip makes the page higher, which its body's own size tells.
  const differences = (await look()).flatMap((style, index) =>
    style.filter((value, at) => value !== before[index]![at]),
  );
  // Values with px may differ, since sizes follow the page's height; a changed colour or font
  // style still fails.
  expect(differences.filter((value) => !/px/.test(value))).toEqual([]);
  expect(await page.evaluate('starts')).toBe(1);
  await page.close();
});

test('a page of another origin loads the module by its script line, shows a PDF and adds a file', async () => {
  const page = await app.browser.newPage();
  const body = `<!doctype html><div id="documents"></div><script src="${app.address}/veltoriaExt.js"></script>`;
  // Port 0 lets the system pick a free port. A different port makes a different origin, and each
  // path gets the same page.
  const server = createServer((_, response) => response.setHeader('content-type', 'text/html').end(body)).listen(0);
  onTestFinished(() => void server.close());
  await signIn(page);
  await page.goto(`http://localhost:${(server.address() as AddressInfo).port}`);
  // `HOST_URL` is given here because the page's own address does not lead to the app.
  await showDocuments(page, { HOST_URL: app.address, IS_HOSTED_MODE: true });
  await page.getByRole('button', { name: 'price-list.pdf' }).click();
  await page.locator('.pdf-page canvas').first().waitFor();
  await page.getByRole('button', { name: 'Close' }).click();
  await page.getByRole('button', { name: 'Add new attachment.' }).click();
  await page.getByRole('button', { name: 'Other documents' }).click();
  // The wait begins before the click, or the event could pass unnoticed.
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Select File (Any type)' }).click();
  await (await choosing).setFiles({ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Gate 4') });
  await page.getByRole('button', { name: 'Done' }).click();
  await page.locator('.attachedFile[title="plan.txt"]').waitFor();
  await page.close();
});

test('a shell that is ready before the module shows a picture', async () => {
  const page = await app.browser.newPage();
  // Runs before the page's own scripts, so the module finds a shell from its first line on. The
  // shell answers a `list` with no entries and other actions with null, and does so later, as a
  // real bridge would.
  await page.addInitScript(() => {
    const exec = (done: (value: unknown) => void, _: unknown, __: string, action: string) =>
      void setTimeout(() => done(action === 'list' ? [] : null));
    Object.assign(window, { cordova: { exec } });
    document.addEventListener('DOMContentLoaded', () => document.dispatchEvent(new Event('deviceready')));
  });
  const body = '<!doctype html><div id="documents"></div><script src="/veltoriaExt.js"></script>';
  await page.route('**/orders.html', (route) => route.fulfill({ contentType: 'text/html', body }));
  // The module comes after the shell's event.
  await page.route('**/veltoriaExt/main-*', async (route) => {
    await page.waitForLoadState('domcontentloaded');
    await route.continue();
  });
  await signIn(page);
  await page.goto(`${app.address}/orders.html`);
  await showDocuments(page, { IS_HOSTED_MODE: false });
  await page.getByRole('button', { name: 'delivery-note.png' }).click();
  // A `blob:` address shows that the picture was loaded as data and then put on the page.
  await page.locator('.documentPage img[src^="blob:"]').first().waitFor();
  // Without the event, the picture would have come some seconds later.
  expect(await page.evaluate('veltoriaExtServices.then(() => true)')).toBe(true);
  await page.close();
});
