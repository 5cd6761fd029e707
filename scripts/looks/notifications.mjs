import signIn from '../sign-in.mjs';

// What the suite has told the user.
export default async function notifications(page, look) {
  await signIn(page);
  const open = (text) => page.getByText(text, { exact: true }).first().click();
  await page.waitForLoadState('networkidle');
  if (!(await page.getByText('People', { exact: true }).first().isVisible())) await open('Explorer');
  await open('People');
  await open('Notifications');
  await page.getByText('Please look at order').waitFor();
  await look('notifications');
}
