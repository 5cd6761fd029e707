/*
 * Builds a filter of two conditions on deliveries and runs the search, handing each stage to
 * `look` under a name. Each step works on the screen that the one before it left, so the order
 * matters.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// An object, a customer, a filter that asks for an amount, and the deliveries that were found.
export default async function searchMenu(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Sales', 'Search Menu');
  await page.getByRole('button', { name: 'Deliveries delivery' }).waitFor();
  await look('search menu objects');
  await press('Deliveries delivery');
  await page.getByLabel('Amount >').fill('500');
  await look('search menu');
  await press('Add');
  // Controls with the same label are counted from 0, so `at` = 1 means the second condition:
  // Region = North And Delivered = No.
  const choose = (label, text, at = 0) => page.getByLabel(label, { exact: true }).nth(at).selectOption(text);
  await choose('Field', 'Region');
  await choose('Operator', '=');
  await choose('Value', 'North');
  await choose('Joined by', 'And');
  await choose('Field', 'Delivered', 1);
  await choose('Operator', '=', 1);
  await choose('Value', 'No', 1);
  await look('search menu filter');
  await press('Done');
  await press('Search');
  await page.getByText('These are search results only.').waitFor();
  await look('search menu found');
}
