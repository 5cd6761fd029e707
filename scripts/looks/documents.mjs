/*
 * Starts from order SO-1140, opens its attachments, steps from the picture to the PDF with Next,
 * and then goes through adding an attachment as far as the choice of a source. Nothing is signed
 * or uploaded on the way.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// The documents of an order: their list, a picture, a PDF, and the way to a new one.
export default async function documents(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  const open = (text) => page.getByText(text, { exact: true }).first().click();
  await signIn(page);
  await openEntry(page, 'Sales', 'Sales Orders');
  // The delay holds the mouse button down for 700 ms before it is released, which makes this a
  // long press instead of a plain click.
  await page.getByRole('option', { name: 'SO-1140' }).click({ delay: 700 });
  await press('Attachments');
  await page.getByText('price-list.pdf').waitFor();
  await look('documents');
  await open('delivery-note.png');
  await press('Details');
  await page.getByLabel('Carrier').waitFor();
  await look('picture');
  await press('Details');
  await press('Next');
  await page.locator('.pdf-page canvas').first().waitFor();
  await look('pdf');
  await press('Back');
  await press('Add new attachment.');
  // The count shows that the screen for a new attachment has loaded; it holds only while the order
  // has two.
  await page.getByText(/^2 attached/).waitFor();
  await look('document types');
  await page.getByText('Signature', { exact: true }).last().click();
  await page.getByLabel('Sign here').waitFor();
  await look('signature');
  await press('Back');
  await page.getByText('Delivery note', { exact: true }).last().click();
  await look('sources');
}
