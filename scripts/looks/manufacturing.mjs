/*
 * Fills in and finishes a batch record, then starts Stock Posting and follows it to its end. Both
 * save for real, and the first must be closed before the menu is used for the second.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A batch record: special fields, scans and a weighing. Then a process, while it runs and when it has ended.
export default async function manufacturing(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Goods', 'Batch Records');
  await page.getByRole('textbox', { name: 'Batch' }).fill('B-77');
  await page.getByRole('combobox', { name: 'Made by' }).fill('E00103');
  await page.getByLabel('Add a place').fill('Hall 2');
  await press('Add the place');
  await look('special fields');
  await press('Next');
  // The scans go in one after another, each ended by Enter as a scanner would do. The three
  // together make up one line, which is why "1 line" is awaited below.
  for (const scanned of ['I2001', 'L-5', 'M1']) {
    await page.locator('.scanboxinput').fill(scanned);
    await page.locator('.scanboxinput').press('Enter');
  }
  await page.getByText('1 line').waitFor();
  await look('scanned lines');
  await press('Next');
  await page.getByRole('slider', { name: 'Look' }).waitFor();
  await look('checks');
  await press('Finish');
  await page.getByText('Transaction Completed').waitFor();
  await press('Close');
  await openEntry(page, 'Goods', 'Stock Posting');
  await page.getByLabel('Site').selectOption('S001');
  await press('Finish');
  // This message is there only while the process runs, so it has to be awaited directly after
  // Finish, before the wait for completion.
  await page.getByText('Stock Posting is running').waitFor();
  await look('running process');
  await page.getByText('Transaction Completed').waitFor();
}
