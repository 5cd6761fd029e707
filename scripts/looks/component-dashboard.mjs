/*
 * Signs in, then goes through Stock Ledger, Uploads and Sales Pulse in that order, calling `look`
 * with a name whenever a screen has settled. The steps share one page and have no reset between
 * them, so each starts on the screen the one before left open. Stock Ledger and Uploads are
 * therefore left with Back before `openDashboard` is called again, while the Sales Pulse part
 * stays open to the end.
 */
import signIn from '../sign-in.mjs';

// Dashboards of the component bundle: their filters with all pickers, another view, another dashboard over the page.
export default async function componentDashboard(page, look) {
  // A click on a locator with several matches throws, so one must be picked. `last()` takes the
  // one latest in the document, such as a button in a panel that was added after the page.
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  const open = (text) => page.getByText(text, { exact: true }).last().click();
  await signIn(page);
  const back = page.getByRole('button', { name: 'Back', exact: true });
  // Explorer and Back can both be there, and waiting on two matches would throw, hence the filter
  // and `first()`.
  await page.getByText('Explorer', { exact: true }).or(back).filter({ visible: true }).first().waitFor();
  await page.waitForLoadState('networkidle');
  // `isVisible` answers at once and doesn't wait, so it is only meaningful on a screen that has
  // settled.
  const shows = (text) => page.getByText(text, { exact: true }).first().isVisible();
  // Finds its way from several starting points. With Dashboards in view it opens the title
  // directly; with only Explorer in view it opens that first; with neither it goes Back once
  // before looking again.
  const openDashboard = async (title) => {
    // On an upright tablet the app's own dashboard lies between.
    if (!(await shows('Dashboards')) && !(await shows('Explorer'))) await press('Back');
    if (!(await shows('Dashboards'))) await open('Explorer');
    await open('Dashboards');
    await open(title);
  };
  await openDashboard('Stock Ledger');
  await press('Filter');
  await press('Calendar');
  await look('date');
  await page.keyboard.press('Escape');
  await press('Choose sites');
  await open('Harbour Depot');
  await press('Done');
  await look('sites');
  await press('Apply');
  await press('Back');
  await openDashboard('Uploads');
  await page.getByRole('button', { name: /^New outlets/ }).click();
  await page.getByText('Quay Kiosk').waitFor();
  await look('uploads');
  await press('Close');
  await press('Back');
  await openDashboard('Sales Pulse');
  // `nth` counts from zero, so this waits until there are two canvases.
  await page.locator('canvas').nth(1).waitFor();
  await page.getByRole('button', { name: /^SO-/ }).first().waitFor();
  await look('component dashboard');
  await press('Filter');
  await page.getByRole('combobox', { name: 'Region' }).waitFor();
  await look('component dashboard filter');
  await page.getByRole('button', { name: /^Month/ }).click();
  await look('month');
  await open('NOV');
  // The button's name carries its present value, so this matches only while the filter still reads
  // All.
  await page.getByRole('button', { name: 'Customer: All' }).click();
  await page.getByText('Albion Stores').last().waitFor();
  await look('dashboard look-up');
  await page.getByText('Albion Stores').last().click();
  await press('Done');
  await press('Apply');
  await press('Views');
  await look('views');
  await open('Goods');
  await page.getByText('Lines by group').waitFor();
  await look('goods');
  await press('Links');
  await look('dashboard links');
  await open('Visits');
  await page.getByText('How it went').waitFor();
  await look('dashboard over the page');
}
