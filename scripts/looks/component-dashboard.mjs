import signIn from '../sign-in.mjs';

// A dashboard of the component bundle: its filters with their pickers, another view, another dashboard over it.
export default async function componentDashboard(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  const open = (text) => page.getByText(text, { exact: true }).last().click();
  await signIn(page);
  await page.waitForLoadState('networkidle');
  if (!(await page.getByText('Dashboards', { exact: true }).first().isVisible())) await open('Explorer');
  await open('Dashboards');
  await open('Sales Pulse');
  await page.locator('canvas').nth(1).waitFor();
  await page.getByRole('button', { name: /^SO-/ }).first().waitFor();
  await look('dashboard');
  await press('Filter');
  await page.getByRole('combobox', { name: 'Region' }).waitFor();
  await look('dashboard filter');
  await page.getByRole('button', { name: /^Month/ }).click();
  await look('month');
  await open('NOV');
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
