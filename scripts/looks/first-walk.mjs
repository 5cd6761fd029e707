/*
 * Fills in the sign-in form by hand instead of calling `signIn`, so that the form, the question
 * about the password and the choice of application can be looked at too. It then adds an order for
 * Albion Stores with one line of tea, finishes it, and opens the first record of the list. The
 * order of steps is fixed, since every wait names something that the step before should have
 * brought up.
 */
import { waitForStart } from '../sign-in.mjs';

// From the sign-in form to a saved order and back. `look` is told the name of each screen on the way.
export default async function firstWalk(page, look) {
  // There is no `first()` or `last()` here, so the name must belong to exactly one button at that
  // moment, or the click throws.
  const press = (name) => page.getByRole('button', { name, exact: true }).click();
  const open = (text) => page.getByText(text, { exact: true }).first().click();
  // Typing narrows the options, and the first that contains the text is clicked. The value is thus
  // picked from the list and not merely typed.
  const choose = async (field, text) => {
    await page.getByRole('combobox', { name: field }).fill(text);
    await page.getByRole('option', { name: text }).first().click();
  };
  await page.getByLabel('User Id').waitFor();
  await look('sign-in');
  await page.getByLabel('User Id').fill('MAYA');
  await page.getByLabel('Password', { exact: true }).fill('welcome');
  await open('Login');
  // The question about saving the password is expected only when the address does not contain
  // `browser.html`; elsewhere this wait would run into its timeout.
  if (!page.url().includes('browser.html')) {
    await page.getByText('Do you want to save password ?').waitFor();
    await look('question');
    await press('Cancel');
  }
  await page.getByText('Sales Force Automation', { exact: true }).click();
  await look('applications');
  await press('Ok');
  await waitForStart(page);
  await look('start');
  // On an upright tablet the dashboard lies over the menu.
  if (!(await page.getByText('Explorer', { exact: true }).first().isVisible())) await press('Back');
  await press('Explorer');
  // Until the menu is there, "Van Sales" of the start panel would be pressed.
  await page.getByText('Detailing', { exact: true }).first().waitFor();
  // Matches names that end in the whole word Sales, whatever stands before it. "Sales Orders" does
  // not match, but "Van Sales" would, hence the wait above.
  await page.getByRole('button', { name: /\bSales$/ }).click();
  await page.getByText('Sales Orders', { exact: true }).first().waitFor();
  await look('menu');
  await open('Sales Orders');
  // `nth(3)` is the fourth option, so the look is not taken of a list that is still nearly empty.
  await page.locator('[role=option]').nth(3).waitFor();
  await look('list');
  await page.locator('.feed-sort').click();
  await look('sorting');
  await page.keyboard.press('Escape');
  await press('Add');
  await page.getByRole('combobox', { name: 'Customer' }).waitFor();
  await look('order');
  await press('List of Customer');
  await page.locator('[role=option]').nth(2).waitFor();
  await look('lookup');
  await press('Cancel');
  await choose('Customer', 'Albion Stores');
  await press('Next');
  // The next screen has no Customer field, so its removal shows that the form has moved on.
  // Pressing Add earlier could hit the old screen.
  await page.getByRole('combobox', { name: 'Customer' }).waitFor({ state: 'detached' });
  await look('no lines');
  await press('Add');
  await page.getByRole('combobox', { name: 'Item' }).fill('tea');
  await page.locator('[role=option]').first().waitFor();
  await look('suggestions');
  await page.getByRole('option', { name: 'Black tea' }).first().click();
  await page.getByLabel('Quantity').fill('12');
  // Moving the focus to Discount makes Quantity lose it, so that whatever depends on leaving the
  // field can happen before the look.
  await page.getByLabel('Discount').focus();
  await page.waitForTimeout(400);
  await look('line');
  await press('Done');
  await press('Finish');
  await page.getByText(/Transaction Completed/).waitFor();
  await look('summary');
  await press('Close');
  await page.locator('[role=option]').nth(3).waitFor();
  await page.locator('[role=option]').first().click();
  await page.getByRole('button', { name: 'Edit', exact: true }).waitFor();
  await look('record');
}
