/*
 * Goes through four dashboards, Master Records, Outlets, My Sales Day and Sales Team, and opens
 * something behind each of them. `openDashboard` is called straight from the screen where the
 * previous part ended, without a Back in between. Details opened over a page are closed before the
 * next button on that page is pressed.
 */
import openDashboard from '../open-dashboard.mjs';
import signIn from '../sign-in.mjs';

// Cards of master records, the feed of outlets with a customer behind it, a salesperson's day, and the team's activity.
export default async function fieldActivity(page, look) {
  // Without `exact`, a string matches any part of a name regardless of case, and a pattern is
  // accepted too. The calls below need both: "Albion Stores" may be part of a longer name, and
  // `/^More about/` leaves the rest open.
  const press = (name) => page.getByRole('button', { name }).filter({ visible: true }).last().click();
  const close = () => press('Close');
  await signIn(page);

  await openDashboard(page, 'Master Records');
  await page.getByText('Harbour Mills').first().waitFor();
  await look('master records');
  await page.getByText('Albion Stores').first().click();
  await page.getByText(/^RANK #/).waitFor();
  await look('customer card');
  await close();
  await page.getByText('Harbour Mills').first().click();
  await page.getByText('PAN', { exact: true }).waitFor();
  await look('supplier card');
  await close();

  await openDashboard(page, 'Outlets');
  await page.getByRole('switch').first().waitFor();
  await look('outlets');
  await press('Albion Stores');
  await page.getByLabel('Show', { exact: true }).waitFor();
  await look('customer');
  await page.getByLabel('Show', { exact: true }).selectOption('CALL_HISTORY');
  // A click on a `summary` unfolds its `details`; the Product label awaited next belongs to what
  // that shows.
  await page.locator('summary').first().click();
  await page.getByText('Product', { exact: true }).first().waitFor();
  await look('calls of a customer');

  await openDashboard(page, 'My Sales Day');
  await page.locator('summary').first().click();
  await press(/^More about/);
  await press('Back');
  await look('sales day');

  await openDashboard(page, 'Sales Team');
  await page.getByRole('treeitem').first().waitFor();
  await look('sales team');
  await press('Links');
  await page.getByRole('menuitem', { name: 'Account Activity' }).click();
  await press('Sessions of Omar Haddad');
  // Looks for a button with an en dash in its name; a plain hyphen would not match.
  await page.getByRole('button', { name: /–/ }).first().click();
  await look('account activity');
  await close();
  await press('Filter');
  await press('Sales people');
  await page.getByRole('treeitem').last().waitFor();
  await look('sales people as a tree');
}
