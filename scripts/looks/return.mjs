import { waitForStart } from '../sign-in.mjs';

// A user who sets a PIN, logs out and comes back to his device.
export default async function comeBack(page, look) {
  // A page that the server hosts keeps nothing on the device.
  if (page.url().includes('browser.html')) return;
  const press = (name) => page.getByRole('button', { name, exact: true }).first().click();
  await page.getByLabel('User Id').fill('MAYA');
  await page.getByLabel('Password', { exact: true }).fill('welcome');
  await press('Login');
  await press('OK');
  await page.getByText('Generate New PIN').first().waitFor();
  await look('new PIN');
  for (let row = 0; row < 2; row++) {
    await page.keyboard.type('1234', { delay: 60 });
    await page.waitForTimeout(200);
  }
  await press('Submit');
  await page.getByText('Sales Force Automation', { exact: true }).click();
  await press('Ok');
  await waitForStart(page);
  await page.locator('.outerHeader .userImage').filter({ visible: true }).first().click();
  await press('Logout');
  await page.getByText('Forgot PIN').waitFor();
  await look('PIN');
  await press('Cancel');
  await page.getByText('Add New').waitFor();
  await look('connections');
}
