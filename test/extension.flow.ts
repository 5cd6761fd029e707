import { expect, test } from 'vitest';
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

test('a page beside the app gets the module once, and keeps its own look while documents are shown and opened', async () => {
  const page = await app.browser.newPage();
  const { address } = app;
  await page.route('**/orders.html', (route) =>
    route.fulfill({ contentType: 'text/html', headers: onlyOwnStyles, body: otherPage }),
  );
  await page.goto(`${address}/orders.html`);
  const user = { USER: 'MAYA', PASSWORD: passwordDigest('welcome'), action: 'MVLOGIN', isSHA256Appld: 'true' };
  await page.request.post(`${address}/tarvex/AuthenticateServlet`, { form: { ...user, conApplNm: 'SFA' } });
  const look = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('body, [data-own]')].map((element) =>
        [...getComputedStyle(element)].map((name) => getComputedStyle(element).getPropertyValue(name)),
      ),
    );
  const before = await look();

  await page.addScriptTag({ url: '/veltoriaExt.js?version=2' });
  await page.addScriptTag({ url: '/veltoriaExt.js', type: 'module' });
  await page.waitForFunction('window.veltopluginext');
  await page.evaluate(`(() => {
    const { plugins, metadata, enums } = veltopluginext;
    const told = new metadata.PluginMetadata();
    const record = { OBJ_NAME: 'sales_order', REF_SERIES: 'S-ORD', REF_ID: 'SO-1140', IS_HOSTED_MODE: true };
    for (const name in record) told.put(enums.MetadataKey[name], metadata.MetadataValue(record[name]));
    const plugin = new plugins.AttachmentsPlugin();
    plugin.init(told);
    document.getElementById('documents').append(plugin.getEditUI().element);
  })()`);
  await page.getByRole('button', { name: 'gate.txt' }).waitFor();
  const lookOfModule = () =>
    page.evaluate(() => {
      const names = ['color', 'border', 'padding', 'width', 'height', 'text-transform', 'font-style', 'float'];
      return [...document.querySelectorAll('#documents > *, #documents > * *')].map((element) =>
        names.map((name) => getComputedStyle(element).getPropertyValue(name)),
      );
    });
  const own = await lookOfModule();
  await page.evaluate((rules) => {
    const sheet = document.createElement('style');
    sheet.nonce = 'own';
    sheet.textContent = rules;
    document.head.prepend(sheet);
  }, rulesForElements);
  expect(await lookOfModule()).toEqual(own);
  await page.evaluate(() => document.head.querySelector('style')!.remove());
  await page.getByRole('button', { name: 'gate.txt' }).click();
  await page.getByText('Deliver before nine.').waitFor();
  await page.getByRole('button', { name: 'Close' }).click();
  // The strip makes the page higher, which its body's own size tells.
  const differences = (await look()).flatMap((style, index) =>
    style.filter((value, at) => value !== before[index]![at]),
  );
  expect(differences.filter((value) => !/px/.test(value))).toEqual([]);
  expect(await page.evaluate('starts')).toBe(1);
  await page.close();
});
