import signIn from '../sign-in.mjs';

// The screens that open from the signed-in user's picture.
export default async function user(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).first().click();
  await signIn(page);
  // On a tablet the start panel moves beside the dashboard first.
  await page.waitForLoadState('networkidle');
  const picture = page.locator('.outerHeader .userImage').filter({ visible: true }).first();
  await picture.click();
  await page.getByText('Logout').waitFor();
  await look('user panel');
  await press('Change Password');
  await page.getByText('Change Password').first().waitFor();
  await look('change password');
  if (page.url().includes('browser.html')) return;
  await page.keyboard.press('Escape');
  await picture.click();
  await press('Offline Data');
  await page.waitForTimeout(300);
  await look('offline data');
}
