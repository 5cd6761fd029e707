import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// The app's own dashboard with its views and what is behind it, the day's summary, and the form of a report.
export default async function dashboards(page, look) {
  await signIn(page);
  await page.waitForLoadState('networkidle');
  // A second Back may stand in the menu beside the page.
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  // The report that another one was opened from waits in the page.
  const refreshed = () =>
    page
      .getByText(/^Refreshed/)
      .last()
      .waitFor();
  const view = async (name) => {
    await page.getByLabel('View', { exact: true }).selectOption(name);
    await refreshed();
    await look(`dashboard-${name}`);
  };
  const tile = page.getByText('Dashboard', { exact: true }).first();
  if (await tile.isVisible()) await tile.click();
  await refreshed();
  await look('dashboard');
  // Marks of a chart take keys, but have no place on the page.
  await page.locator('[aria-label="Sales by region"] canvas button').evaluate((mark) => mark.focus());
  await page.keyboard.press('Enter');
  const customers = page.getByRole('region', { name: /^Customers: / }).getByRole('table');
  await customers.waitFor();
  await look('dashboard-drilled');
  await customers.getByRole('cell').getByRole('button').first().click();
  await refreshed();
  await look('dashboard-linked');
  await press('<<Back');
  await view('Customers');
  await view('Goods');
  await press('Filter');
  await look('dashboard-filter');
  await press('Cancel');
  await press('Jump to Page');
  await press('My Day');
  await refreshed();
  await look('my-day');
  await openEntry(page, 'Reports', 'Customer Statement');
  await page.getByRole('button', { name: 'Preview' }).waitFor();
  await look('report');
}
