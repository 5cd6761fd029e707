import signIn from '../sign-in.mjs';

// The content library as a tile and by itself, a document that joins an order, and QR codes.
export default async function contentLibrary(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  const open = (text) => page.getByText(text, { exact: true }).last().click();
  await signIn(page);
  const back = page.getByRole('button', { name: 'Back', exact: true });
  await page.getByText('Explorer', { exact: true }).or(back).filter({ visible: true }).first().waitFor();
  await page.waitForLoadState('networkidle');
  const shows = (text) => page.getByText(text, { exact: true }).first().isVisible();
  const openEntry = async (folder, title) => {
    // On an upright tablet the app's own dashboard lies between.
    if (!(await shows(folder)) && !(await shows('Explorer'))) await press('Back');
    if (!(await shows(folder))) await open('Explorer');
    await open(folder);
    await open(title);
  };
  await openEntry('Dashboards', 'Documents');
  await page.getByText('The whole range').waitFor();
  await look('library tile');
  await press('Links');
  await look('library links');
  await open('Group By Association');
  await page.getByRole('button', { name: /^See all/ }).last().click();
  await press('More: The whole range');
  await open('Associate');
  await open('Sales Orders');
  await page.getByRole('searchbox', { name: 'Search existing ones' }).fill('SO-1140');
  await page.getByRole('button', { name: /SO-1140/ }).click();
  await look('association');
  await page.getByRole('button', { name: /12 pages: 1-12/ }).click();
  await page.locator('canvas').nth(3).waitFor();
  await look('pages');
  await press('Back');
  await press('Done');
  await page.getByText('1 associated').waitFor();
  await press('Close');
  await look('library by association');
  await press('Back');
  await openEntry('Library', 'Content Library');
  await page.getByRole('searchbox', { name: 'Search documents' }).fill('#s');
  await look('library search');
  await press('Back');
  await openEntry('Library', 'My QR Code');
  await page.getByRole('img', { name: 'Your QR code' }).waitFor();
  await look('employee qr');
  await press('Back');
  await openEntry('Dashboards', 'Shipping Notices');
  await press('ASN-2041');
  await page.getByRole('img', { name: 'QR code of line 3' }).waitFor();
  await press('Regenerate');
  await look('shipping notice');
}
