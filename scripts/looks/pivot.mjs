import openDashboard from '../open-dashboard.mjs';
import signIn from '../sign-in.mjs';

// A pivot report: its groups, fields, filter, records, chart and layouts; then charts and tables of pivot tiles.
export default async function pivot(page, look) {
  const button = (name) => page.getByRole('button', { name, exact: true }).last();
  const press = (name) => button(name).click();
  const open = (text) => page.getByText(text, { exact: true }).last().click();
  await signIn(page);
  await openDashboard(page, 'Sales by region and month');

  await page.getByRole('rowheader', { name: 'North' }).click();
  await button('Expand All').waitFor();
  await look('pivot report');
  await press('Fields');
  await look('pivot fields');
  await press('Sort and filter Region');
  await look('pivot filter');
  await press('Done');
  await press('Done');
  const figure = page.getByRole('gridcell').filter({ hasText: /\d/ }).first();
  // The second press on a figure opens its records.
  await figure.click();
  await figure.click();
  await page.getByRole('grid', { name: 'Records' }).waitFor();
  await look('pivot records');
  await press('Close');
  await press('Chart');
  await page.getByRole('menuitem', { name: 'Bars', exact: true }).click();
  await page.locator('canvas').waitFor();
  await button('Expand All').waitFor({ state: 'hidden' });
  await look('pivot chart');
  await press('Save');
  await page.getByLabel('Name').fill('Regions');
  await look('pivot save');
  // Other devices of this user would begin with what is saved here.
  await press('Cancel');
  await press('Open');
  await look('pivot open');
  await press('Cancel');

  await press('Views');
  await open('Charts');
  await page.locator('canvas').nth(2).waitFor();
  await look('pivot charts');
  await press('Views');
  await open('Tables');
  await page.getByRole('rowheader', { name: 'South' }).waitFor();
  await look('pivot tables');
  await page.locator('.drill-down-link').first().click();
  await page.getByText('Customers', { exact: true }).waitFor();
  await look('pivot drill-down');
}
