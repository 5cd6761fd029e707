/*
 * Opens the invoices and goes through the ways to narrow them in one session, calling `look` while
 * each panel is still open.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// How a list is narrowed: filters of the loaded rows, the scope, a filter of one's own, and tags.
export default async function search(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).first().click();
  await signIn(page);
  await openEntry(page, 'Sales', 'Invoices');
  await page.locator('[role=option]').first().waitFor();
  await press('Smart Filter');
  await page.getByLabel('Open').first().check();
  await look('smart filter');
  await press('Done');
  await press('Scope');
  await page.getByLabel('Kind of period').selectOption('Y');
  await look('scope');
  await press('Add');
  await page.getByLabel('Field Name').selectOption({ label: 'Customer' });
  await look('filter builder');
  // Leaves the builder without adding a filter. `press` would take the first Cancel on the page,
  // this takes the last.
  await page.getByRole('button', { name: 'Cancel' }).last().click();
  await press('Search');
  // The delay holds the mouse button down for 700 ms, which makes this a long press instead of a
  // plain click.
  await page.locator('[role=option]').first().click({ delay: 700 });
  await press('Tag');
  await page.getByRole('checkbox', { name: 'Call back' }).first().check();
  await look('tags');
}
