import signIn from '../sign-in.mjs';

// Entries that wait for the user's signature: the list, its filter, an entry, a note to its text and the decision on
// it.
export default async function approvals(page, look) {
  await signIn(page);
  const open = (text) => page.getByText(text, { exact: true }).first().click();
  await page.waitForLoadState('networkidle');
  if (!(await page.getByText('Workflow', { exact: true }).first().isVisible()))
    await page.getByRole('button', { name: 'Menu' }).first().click();
  await open('Workflow');
  await page.getByText('Leon Brandt').first().waitFor();
  await look('inbox');
  await page.getByRole('button', { name: 'Filter Inbox' }).click();
  await look('inbox filter');
  await page.getByRole('button', { name: 'Cancel' }).last().click();
  await open('Leon Brandt');
  await page.getByText('Spent this year').click();
  await page.getByText('Approved requests').click();
  await look('approval');
  await page.getByRole('button', { name: 'Review' }).click();
  await page.getByText('Select the words').waitFor();
  // The code that handles selected words is still loading.
  await page.waitForLoadState('networkidle');
  await page.getByText('Asked for at').dblclick({ position: { x: 30, y: 12 } });
  // Notes of other devices to the same words may be open, too.
  const note = page.getByPlaceholder('Write a note').last();
  await note.fill('Which one?');
  await look('approval note');
  await page.getByRole('button', { name: 'Save' }).last().click();
  await note.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Approve', exact: true }).click();
  await look('approval remarks');
}
