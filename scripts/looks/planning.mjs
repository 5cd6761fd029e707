/*
 * Fills in a sales plan and a customer's stock, saves both, and ends on the Sell-out dashboard.
 * The figures typed are fixed, 120 and 24, so another run enters the same ones. After each Save
 * the confirmation is awaited before the form is left, because leaving sooner could overtake the
 * saving.
 */
import openDashboard from '../open-dashboard.mjs';
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A sales plan with what has been sold, the stock of a customer, and sell-out on a dashboard.
export default async function planning(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Planning', 'Sales Planning');
  await page.getByRole('button', { name: /^Territory: Port/ }).waitFor();
  await look('sales plan criteria');
  await press('Next');
  const cell = (name) => page.getByRole('textbox', { name });
  // The pattern finds fields whose name begins with Sell-out and mentions Rice later on; several
  // can match, so the first is filled.
  await cell(/^Sell-out.*Rice/)
    .first()
    .fill('120');
  await look('sales plan');
  const option = page.getByRole('button', { name: 'Sell-out performance' });
  // The button stands on the page or inside the More menu. `isVisible` doesn't wait, which is
  // enough here because the plan is already on screen.
  if (await option.isVisible()) await option.click();
  else {
    await press('More');
    await page.getByRole('menuitem', { name: 'Sell-out performance' }).click();
  }
  await page.getByText("(This includes current month's planned)").waitFor();
  await look('sales plan beside sell-out');
  // The sell-out figures are closed first, so that Save and Cancel below reach the plan itself.
  await press('Close');
  await press('Save');
  await page.getByText('The plan is saved.').waitFor();
  await press('Cancel');
  await press('Back');

  await openEntry(page, 'Planning', 'Stock and Sell-out');
  await page.getByRole('button', { name: 'Customer: Choose' }).click();
  await page.locator('.qv-lookup-row').first().click();
  await press('Done');
  await look('stock criteria');
  await press('Next');
  await page.getByRole('textbox', { name: 'Rice, long grain, single: Stock' }).fill('24');
  await look('stock');
  await press('Save');
  await page.getByText('The figures are saved.').waitFor();
  // Two steps back are needed, as Next led from the criteria to the figures.
  await press('Back');
  await press('Back');

  await openDashboard(page, 'Sell-out');
  await page.locator('#sell_performance_YTD').waitFor();
  await look('sell-out dashboard');
}
