import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// Follow-up actions of orders: their list, a new action, its menu and the format of its SMS.
export default async function followUp(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Administration', 'Follow-up Actions');
  await page.getByLabel('Object', { exact: true }).selectOption('sales_order');
  await press('Search Actions');
  await page.getByText('Tell the depot what to pack').waitFor();
  await look('follow-up actions');
  await press('Add');
  await page.getByRole('textbox', { name: 'What to do' }).fill('Ask how the delivery was');
  // Other devices add lines at the same time.
  const line = 10 + Math.floor(Math.random() * 1e6);
  await page.getByRole('spinbutton', { name: 'Line' }).fill(String(line));
  await look('follow-up action');
  await press('Save');
  await press(`More for line ${line}`);
  await look('follow-up menu');
  await press('SMS');
  await page.getByRole('textbox', { name: 'Code of the format' }).waitFor();
  await look('follow-up message');
}
