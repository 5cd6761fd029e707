import signIn from '../sign-in.mjs';

// The rows of sub-forms in each of their ways: to tick and fill in, in groups, opened in their place, as cards.
export default async function subForms(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).first().click();
  /** An entry of a menu. The page beside it may have the same title. */
  const entry = (text) => page.locator('button').getByText(text, { exact: true }).first();
  const open = (text) => entry(text).click();
  const choose = async (field, text) => {
    await page.getByRole('combobox', { name: field }).fill(text);
    await page.getByRole('option', { name: text }).first().click();
  };
  const isShown = (text) => entry(text).isVisible();
  /** Back from a list to the menu that it was opened from. */
  const find = async (title) => {
    // An upright tablet has the dashboard between the two.
    for (let steps = 0; steps < 2 && !(await isShown(title)) && !(await isShown('Explorer')); steps++) {
      await press('Back');
      await page.waitForLoadState('networkidle');
    }
    // A tablet has another menu beside the page by then.
    for (const folder of ['Explorer', 'Sales'])
      if (!(await isShown(title)) && (await isShown(folder))) await open(folder);
    await open(title);
  };
  const add = async (title) => {
    await find(title);
    await page.locator('[role=option]').first().waitFor();
    await press('Add');
    await page.getByRole('combobox', { name: 'Customer' }).waitFor();
    await choose('Customer', 'Albion Stores');
    await press('Next');
    await page.locator('.choice-name').first().waitFor();
  };
  const leave = async () => {
    await press('Finish');
    await page.getByText(/Transaction Completed/).waitFor();
    await press('Close');
    await page.locator('[role=option]').first().waitFor();
  };

  await signIn(page);
  await page.getByText('Explorer', { exact: true }).first().waitFor();
  await page.waitForLoadState('networkidle');
  // A tablet has the menu beside the page.
  if (!(await isShown('Sales'))) await open('Explorer');
  await open('Sales');
  await add('Order Pad');
  await page.getByLabel('Quantity').nth(1).fill('12');
  await page.getByLabel('Quantity').nth(1).press('Enter');
  await page.keyboard.type('6');
  await page.locator('.choice-name').first().click();
  await look('order pad');
  await press('Finish');
  await page.getByText('Quantity must be filled.').waitFor();
  await look('what is missing');
  await page.getByLabel('Quantity').first().fill('3');
  await leave();

  await add('Store Checks');
  await page.getByLabel('Facings').first().fill('4');
  await page.getByText('Coffee', { exact: true }).click();
  await look('groups');
  await page.getByRole('searchbox').fill('nuts');
  await look('found groups');
  await page.getByRole('searchbox').fill('');
  await press('Next');
  await press('Open Check the dates');
  await page.getByLabel('Result').selectOption('Done');
  await look('opened in its place');
  await press('Done Check the dates');
  await press('Next');
  await page.getByText('Counter stand', { exact: true }).click();
  await press('Add Window poster');
  await look('cards');
  await leave();

  await find('Van Sales');
  await page.locator('[role=option]').first().click();
  await press('Edit');
  await page.getByRole('combobox', { name: 'Customer' }).waitFor();
  await press('Next');
  await page.locator('.row-links').first().waitFor();
  await look('lines with taxes');
  await press('Select');
  await page.locator('.choice-name').nth(3).click();
  await look('select');
  await press('Done');
  await page.locator('.row-links button').first().click();
  await page.locator('.tax-options').waitFor();
  await look('taxes');
  await page.locator('.line-texts').first().click();
  await page.getByLabel('Percent').waitFor();
  await look('a tax');
}
