import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A supplier's invoice beside its values, an order that is filled from its document, tags and uploads.
export default async function extraction(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
  await signIn(page);
  /** Shows one side of a form with a document. A wide screen shows both, and has no button for it. */
  const turnTo = async (name) => {
    const button = page.getByRole('button', { name, exact: true }).filter({ visible: true });
    if (await button.count()) await button.first().click();
  };
  const choose = async (title) => {
    await page.getByRole('searchbox', { name: 'Search documents' }).fill(title);
    await press(title);
  };
  await openEntry(page, 'Library', 'Supplier Invoices');
  await press('Choose from the library');
  await choose('Harbour Paper, boxes');
  await page.getByLabel('Quantity, line 2').waitFor();
  await look('invoice values');
  await page.getByLabel('Invoice no', { exact: true }).focus();
  await turnTo('Document');
  await page.getByText('HP/88', { exact: true }).waitFor();
  await look('invoice document');
  await turnTo('Values');
  await press('Cancel');
  await press('Back');

  await openEntry(page, 'Library', 'Tagged Entries');
  await page.getByText('Important').waitFor();
  await look('tagged entries');
  await press('Back');
  await openEntry(page, 'Library', 'File Uploads');
  await look('uploads');
  await press('Back');

  await openEntry(page, 'Sales', 'Orders from Documents');
  await page.getByText('DO-1001').first().waitFor();
  await press('Add');
  await press('Fill from a document');
  await choose('Dockside Kitchen orders');
  await page.getByText('is not known').first().waitFor();
  await look('order from a document');
}
