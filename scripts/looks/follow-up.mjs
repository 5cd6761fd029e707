import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// What follows when orders change: the list, a new action, and the e-mail of one.
export default async function followUp(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Administration', 'Follow-up Actions');
  await page.getByLabel('Object', { exact: true }).selectOption('sales_order');
  await press('Search Actions');
  await page.getByText('Tell the depot what to pack').waitFor();
  await look('follow-up actions');
  await press('Add');
  await page.getByRole('textbox', { name: 'What is to be done' }).fill('Ask how the delivery was');
  await look('follow-up action');
  await press('Save');
  await page.getByText('Ask how the delivery was').waitFor();
  await press('More for line 3');
  await look('follow-up menu');
  await press('SMS');
  await page.getByRole('textbox', { name: 'Code of the format' }).waitFor();
  await look('follow-up message');
}
