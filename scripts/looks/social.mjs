/*
 * Walks from the start panel through a group and the group editor to the circle, and goes back
 * between them because each is reached from the screen before.
 */
import signIn from '../sign-in.mjs';

// People: a group with its posts, its editor, and the circle.
export default async function social(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  await signIn(page);
  await page.waitForLoadState('networkidle');
  // `isVisible` answers at once and does not wait, so the page has to settle first. Otherwise Menu
  // could be pressed although Social was about to show.
  if (!(await page.getByText('Social', { exact: true }).first().isVisible())) await press('Menu');
  await page.getByText('Social', { exact: true }).first().click();
  await press('My Groups');
  await page.getByText('Product Questions').waitFor();
  await look('my groups');
  await page.getByText('Field Sales North').click();
  await page.getByText('Lindgren & Sons').waitFor();
  await page.getByRole('article').nth(1).getByRole('button', { name: 'Comment' }).click();
  await look('group');
  await press('Back');
  await press('New group');
  await press('Settings');
  await look('group editor');
  await press('Cancel');
  await press('Back');
  await press('My Circle');
  // The pattern fixes only the start of the name, so more text may follow it.
  await page.getByRole('button', { name: /^Fair Team/ }).click();
  await look('circle');
}
