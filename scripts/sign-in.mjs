// Steps for look.mjs and flows: signs a user in on a fresh page, as far as the start panel.
export default async function signIn(page, application = 'Sales Force Automation', user = 'MAYA') {
  const press = (name) => page.getByText(name, { exact: true }).click();
  await page.getByLabel('User Id').fill(user);
  await page.getByLabel('Password', { exact: true }).fill('welcome');
  // In a native shell the page comes with the app, which has to be told the server.
  const server = page.getByLabel('Server', { exact: true });
  if ((await server.count()) && !(await server.inputValue())) await server.fill(new URL(page.url()).origin);
  await press('Login');
  // A page that the server hosts keeps no password, and does not ask.
  if (!page.url().includes('browser.html')) await press('Cancel');
  await press(application);
  await press('Ok');
  await waitForStart(page);
}

/** Waits until the start panel shows. On a tablet it becomes the menu, and the dashboard opens beside it or over it. */
export async function waitForStart(page) {
  await page.getByText('Connected to').waitFor({ state: 'detached' });
  await page.getByText('Explorer', { exact: true }).first().waitFor({ state: 'attached' });
  if (await page.locator('#PageComponentContents').count())
    await page.locator('.report-tools').first().waitFor({ state: 'attached' });
}
