// Steps for look.mjs and flows: signs a user in on a fresh page, as far as the start panel.
export default async function signIn(page, application = 'Sales Force Automation', user = 'MAYA') {
  const press = (name) => page.getByText(name, { exact: true }).click();
  await page.getByLabel('User Id').fill(user);
  await page.getByLabel('Password', { exact: true }).fill('welcome');
  await press('Login');
  // A page that the server hosts keeps no password, and does not ask.
  if (!page.url().includes('browser.html')) await press('Cancel');
  await press(application);
  await press('Ok');
  await page.getByText('Connected to').waitFor({ state: 'detached' });
  // On a tablet the start panel becomes the menu as soon as the dashboard opens.
  if (await page.locator('#PageComponentContents').count())
    await page.locator('#MenuComponentContents').waitFor({ state: 'attached' });
}
