/**
 * Steps for look.mjs and flows: opens an entry of the menu after `signIn(page)`, on every device and from every screen.
 * On a tablet the menu stands beside the page, or under the dashboard where the tablet stands upright.
 */
export default async function openEntry(page, folder, title) {
  const option = (text) => page.locator('button').getByText(text, { exact: true }).filter({ visible: true }).first();
  const shows = (text) => option(text).isVisible();
  const anyOption = option(title).or(option(folder)).or(option('Explorer')).first();
  for (let steps = 0; steps < 3 && !(await anyOption.isVisible()); steps++) {
    await page.getByRole('button', { name: 'Back', exact: true }).last().click();
    await anyOption.waitFor({ timeout: 2000 }).catch(() => {});
  }
  if (!(await shows(title))) {
    if (!(await shows(folder))) await option('Explorer').click();
    await option(folder).click();
  }
  await option(title).click();
  // The menu opens nothing until the first data models are on the device.
  while (await page.getByText('The option set up is going on').isVisible()) {
    await page.getByRole('button', { name: 'OK', exact: true }).click();
    await page.waitForTimeout(500);
    await option(title).click();
  }
}
