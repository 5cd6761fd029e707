/*
 * Walks through the built app in WebKit, once as an iPhone and, for chosen walks, as an older
 * phone that lacks a newer function. Each test goes through `visit`, which starts an app and a
 * page, runs the given steps, expects no faults and closes both. The walks are modules that take
 * the page and a `look` callback, and here that callback searches for fields with small text.
 */
import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { describe, expect, inject, test } from 'vitest';
import signIn from '../scripts/sign-in.mjs';
import { openWebKitPage } from '../scripts/webkit/browser.mjs';
import { serveApp } from './served-app.ts';

type Page = Awaited<ReturnType<typeof openWebKitPage>>;
type Walk = (page: Page, look: () => Promise<void>) => Promise<void>;

const looks = fileURLToPath(new URL('../scripts/looks/', import.meta.url));
/**
 * Every file in the folder becomes a walk: `calendar.mjs` gives the name 'calendar', which `walk`
 * turns back into a path.
 */
const walks = readdirSync(looks).map((file) => file.replace('.mjs', ''));
const webKit = inject('webKit');

/** Each page has a browser and a stand-in of its own, so that several can be used at once. */
async function visit(path: string, without: readonly string[], use: (page: Page) => Promise<void>): Promise<void> {
  const app = await serveApp();
  const page = await openWebKitPage(webKit!, { width: 390, height: 844, without });
  try {
    await page.goto(`${app.address}/${path}`);
    await use(page);
    // Stands inside the `try`, so that page and app are closed also when faults fail the test.
    expect(await page.readFaults()).toEqual([]);
  } finally {
    await page.close();
    await app.close();
  }
}

/** Fields with text below 16 points. iOS zooms into them, and the user has to zoom out again. */
const findSmallFields = () =>
  [...document.querySelectorAll('input:not([type=checkbox], [type=radio], [type=file]), select, textarea')]
    .filter((field) => field.getClientRects().length > 0 && parseFloat(getComputedStyle(field).fontSize) < 16)
    .map(({ outerHTML }) => outerHTML);

/**
 * The walk decides when to call `look`, so fields are measured only at those moments. A field that
 * shows up between two calls goes unnoticed.
 */
const walk = (name: string) => async (page: Page) => {
  const { default: follow } = (await import(`${looks}${name}.mjs`)) as { default: Walk };
  await follow(page, async () => {
    await page.rest();
    expect(await page.evaluate(findSmallFields)).toEqual([]);
  });
};

/**
 * The first two arguments of `visit`. `as const` keeps them a tuple, which the spread below needs
 * to fit the parameters.
 */
const oldPhone = ['old-phone.html', ['PopoverAttribute']] as const;

// Without a WebKit to run, the whole group is skipped, which is why `visit` may rely on `webKit`
// being there.
describe.runIf(webKit).concurrent('in WebKit', () => {
  test.each(walks)('an iPhone walks through %s', (name) => visit('', [], walk(name)));

  test.each(['first-walk', 'approvals', 'dashboards', 'documents', 'calendar', 'social', 'search', 'surveys'])(
    'the oldest supported phone walks through %s',
    (name) => visit(...oldPhone, walk(name)),
  );

  test('a finger on a date reaches the picker of the device, which iOS opens for nothing else', () =>
    visit(...oldPhone, async (page) => {
      const open = (text: string) => page.getByText(text, { exact: true }).filter({ visible: true }).first().click();
      await signIn(page);
      for (const entry of ['Explorer', 'Sales', 'Invoices']) await open(entry);
      await page.getByRole('button', { name: 'Scope', exact: true }).first().click();
      const from = page.getByRole('textbox', { name: 'From', exact: true });
      await page.rest();
      const { x, y, width, height } = (await from.boundingBox())!;
      // Clicks a point, not an element, so whatever lies on top there receives it. For a field at
      // x 20 that is 100 wide, the point is at x 70. The focus then has to be in an input of type
      // date, not in the text field itself.
      await page.mouse.click(x + width / 2, y + height / 2);
      expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).type)).toBe('date');
      // A date input takes its value as year, month and day; the text field must then show the
      // same day as 24/12/2026.
      await page.getByLabel('Choose From').fill('2026-12-24');
      await page.getByLabel('Kind of period').focus();
      expect(await from.inputValue()).toBe('24/12/2026');
    }));
});
