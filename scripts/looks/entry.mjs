import signIn from '../sign-in.mjs';

// Forms for fast entry: lines in a table, scans, and documents of a line.
export default async function entry(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).first().click();
  const option = (text) => page.locator('button').getByText(text, { exact: true }).first();
  const isShown = (text) => option(text).isVisible();
  const add = async (folder, title) => {
    // Out of the list and folder that are open.
    for (let steps = 0; steps < 3 && !(await isShown(folder)) && !(await isShown('Explorer')); steps++) {
      await press('Back');
      await page.waitForLoadState('networkidle');
    }
    // A tablet has the menu beside the page.
    if (!(await isShown(folder))) await option('Explorer').click();
    await option(folder).click();
    await option(title).click();
    await page.getByRole('button', { name: 'Add', exact: true }).waitFor();
    await press('Add');
    await page.locator('.main-flowpanel-container').waitFor();
  };
  const finish = async () => {
    await press('Finish');
    await page.getByText(/Transaction Completed/).waitFor();
    await press('Close');
  };

  await signIn(page);
  await option('Explorer').or(option('Sales')).first().waitFor();
  await page.waitForLoadState('networkidle');
  await add('Sales', 'Phone Orders');
  await page.getByRole('combobox', { name: 'Customer' }).fill('c1004');
  await press('Next');
  await page.getByText('There is no entries done').waitFor();
  await press('Add');
  const item = page.getByRole('combobox', { name: 'Item' });
  await item.fill('i2008');
  await item.press('Enter');
  await page.keyboard.type('12');
  // The server works the amount out once the field is left.
  await page.keyboard.press('Tab');
  await page.waitForLoadState('networkidle');
  await look('a line');
  // Where the lines are a table, it ends there.
  await page.keyboard.press('Control+Enter');
  await page.getByText('134.40').first().waitFor();
  await look('lines');
  await finish();

  await add('Goods', 'Goods Receipts');
  await press('Next');
  await page.locator('.scanboxinput').waitFor();
  for (const box of ['B1', 'B2', 'B-TOO-LONG', 'B3']) {
    await page.keyboard.type(box);
    await page.keyboard.press('Enter');
  }
  await page.getByText('3 lines').waitFor();
  await look('scans');
  await page.getByRole('radio', { name: 'Check' }).check();
  for (const text of ['B2', 'Y']) {
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  }
  // A low screen draws the lines below it when they come near.
  await page.waitForLoadState('networkidle');
  await page.getByText('3 lines').evaluate((element) => element.scrollIntoView({ block: 'nearest' }));
  await page.getByText('Yes').first().waitFor();
  await look('checked');
  await finish();
}
