/*
 * Visits the library through several menu entries in one signed-in session, and calls `look` along
 * the way. In between it links the document "The whole range" to order SO-1140 and takes that link
 * away again, so a run that stops halfway leaves the link behind. Back is pressed before
 * `openEntry` is called for the next entry.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// The content library as a tile and by itself, a document that joins an order, and QR codes.
export default async function contentLibrary(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  const open = (text) => page.getByText(text, { exact: true }).filter({ visible: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Dashboards', 'Documents');
  await page.getByText('The whole range').waitFor();
  await look('library tile');
  await press('Links');
  await look('library links');
  await open('Group By Association');
  await page
    .getByRole('button', { name: /^See all/ })
    .last()
    .click();
  await press('More: The whole range');
  await open('Associate');
  // The digit in the pattern asks for a name such as "Sales Orders 3", and so passes over a button
  // that reads just "Sales Orders".
  await page.getByRole('button', { name: /^Sales Orders \d/ }).click();
  await page.getByRole('searchbox', { name: 'Search existing ones' }).fill('SO-1140');
  await page.getByRole('button', { name: /SO-1140/ }).click();
  await look('association');
  await page.getByRole('button', { name: /12 pages: 1-12/ }).click();
  // Waits for the second canvas, so more than the first page has its place before the look.
  await page.locator('canvas').nth(1).waitFor();
  await look('pages of a document');
  await press('Back');
  // Other devices walk here at the same time, and expect the document as it was.
  await press('Remove SO-1140');
  await press('Close');
  await look('library by association');
  await press('Back');
  await openEntry(page, 'Library', 'Content Library');
  await page.getByRole('searchbox', { name: 'Search documents' }).fill('#s');
  await look('library search');
  await press('Back');
  await openEntry(page, 'Library', 'My QR Code');
  await page.getByRole('img', { name: 'Your QR code' }).waitFor();
  await look('employee qr');
  await press('Back');
  await openEntry(page, 'Dashboards', 'Shipping Notices');
  await press('ASN-2041');
  await page.getByRole('img', { name: 'QR code of line 3' }).waitFor();
  await press('Regenerate');
  await look('shipping notice');
}
