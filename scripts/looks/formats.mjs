/*
 * Looks at the visits on a map, then opens a driver's day, edits it and saves it with Finish. The
 * place chosen for "Parked at" is kept with Done, while the route is left with Cancel. Maps go on
 * loading after their element exists, so `rest` waits for the network to fall quiet before a look
 * at one.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A form with a field of each format, its maps opened, and the visits of a day on a map.
export default async function formats(page, look) {
  await signIn(page);
  const open = (text) => page.getByText(text, { exact: true }).first().click();
  const rest = () => page.waitForLoadState('networkidle');
  await openEntry(page, 'Planning', 'Visit Map');
  await page.getByRole('button', { name: 'Next day' }).waitFor();
  await rest();
  await look('visit map');
  const emptyDay = page.getByText('There are no visits on this day.');
  // Goes forward day by day until the message for an empty day shows, so it ends only once such a
  // day is reached. With visits today and tomorrow only, it presses twice.
  while (!(await emptyDay.isVisible())) {
    await page.getByRole('button', { name: 'Next day' }).click();
    // The list is marked busy while it loads. Without this wait the loop would test the old day's
    // content and press once too often.
    await page.locator('.visitList:not([aria-busy])').waitFor();
  }
  await look('visit map without visits');
  if (!(await page.getByText('Driver Days', { exact: true }).first().isVisible()))
    await page.getByRole('button', { name: 'Back' }).first().click();
  await open('Driver Days');
  await page.getByText('Nadia Brandt').first().click();
  await page.locator('.warehouseMap').waitFor();
  await rest();
  await look('formats to look at');
  await page.getByRole('button', { name: 'Edit' }).first().click();
  await page.getByRole('button', { name: 'Parked at: choose on the map' }).click();
  await page.getByLabel('Search for a place').fill('harbour');
  await page.getByRole('option', { name: /Harbour Hotel/ }).click();
  await rest();
  await look('place on a map');
  await page.getByRole('button', { name: 'Done' }).click();
  await look('formats');
  await page.getByRole('button', { name: 'Route: choose on the map' }).click();
  await rest();
  await look('route');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.locator('.healthRecord').scrollIntoViewIfNeeded();
  await look('health and goods');
  await page.getByRole('button', { name: /Finish/ }).click();
  // Accepts either wording, in any case, as the sign that the record was stored.
  await page.getByText(/Transaction Completed|saved/i).waitFor();
}
